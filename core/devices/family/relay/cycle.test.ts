/*
 * Lets a guardian's device, `mum`, and a child's device talk through a simulated relay whose
 * mailboxes the tests can read, fill, empty or break. The first group treats the relay as curious,
 * hostile or forgetful; the tests after it cover changes made during a call, a restored backup and
 * a clock set back. The last group moves time on in small steps and compares the moments of asking
 * with exact lists, so these depend on the intervals in the pace.
 */
import { describe, expect, test } from 'vitest';
import { copyOf } from '../../../../tests/fixtures/devices.ts';
import { aFamilyDevice, linkedFamily } from '../../../../tests/fixtures/family.ts';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../foundation/clock.ts';
import { Links } from '../links/links.ts';
import { type FamilyMessage, sealFamilyMessage, type Way } from './messages.ts';

type Family = Awaited<ReturnType<typeof linkedFamily>>;

/** The guardian's two ways, and what lies in their mailboxes. */
function waysOf({ mum, relay, id }: Family) {
  const links = new Links(mum.store, mum.runtime.vault, '');
  const { reads, writes } = links.ways(links.require(id));
  // This is the relay's own array, so a push into it plants a message. For a mailbox that doesn't
  // exist yet it is a loose array that nobody reads, so call this once the family is linked.
  const bodiesOf = ({ mailbox }: Way) => relay.mailboxes.get(mailbox.id)?.bodies ?? [];
  return { down: writes, toChild: bodiesOf(writes), toGuardian: bodiesOf(reads) };
}

describe('the relay', () => {
  test('sees no readable word', async () => {
    const { relay, mum, child, id, exchange } = await linkedFamily();
    mum.family.addReminder(id, { text: 'Practise the violin', schedule: { kind: 'daily', time: '16:00' } });
    await exchange();
    // Shows that the reminder did travel; otherwise finding no trace of it would prove nothing.
    expect(child.family.link(id).reminders).toHaveLength(1);
    // Decoded as well, so that text which was merely encoded would be found. Latin-1 turns each
    // byte into one character and loses none.
    const decoded = [...relay.mailboxes.values()].flatMap(({ bodies }) =>
      bodies.map((body) => Buffer.from(body, 'base64url').toString('latin1')),
    );
    expect([...relay.seen, ...decoded].join()).not.toMatch(
      /Robin|violin|Blue tablet|Lisbon|allowWeb|fam_\w{12}"/,
    );
  });

  test('changes nothing with a box that is forged, tampered, oversized or meant for another way', async () => {
    const family = await linkedFamily('6-9');
    const { child, id, pass } = family;
    const { down, toChild } = waysOf(family);
    const before = child.family.link(id);
    // Version 9 is above the child's own, so the child would take this state if a box with it
    // opened.
    const free = {
      t: 'state',
      policy: { ...before.policy, v: 9, allowWeb: true },
      reminders: [],
    } as FamilyMessage;
    const genuine = sealFamilyMessage(down, free);
    // In turn: a wrong key, the other direction, another link, more than the 256,000 characters a
    // reader accepts, one changed character, and no box at all. The two byes would remove the link
    // if they were believed.
    toChild.push(
      sealFamilyMessage({ ...down, key: new Uint8Array(32) }, free),
      sealFamilyMessage({ ...down, kind: 'toGuardian' }, { t: 'bye' }),
      sealFamilyMessage({ ...down, linkId: 'fam_000000000000' }, { t: 'bye' }),
      sealFamilyMessage(down, Object.assign({ padding: 'x'.repeat(300_000) }, free)),
      genuine.slice(0, 60) + (genuine[60] === 'A' ? 'B' : 'A') + genuine.slice(61),
      '<noise>',
    );
    pass(HOUR_MS);
    expect(await child.poll()).toEqual({ problem: null });
    expect(child.family.link(id)).toEqual(before);

    // The counter-check: the same state, unspoiled, is taken, so the refusals above were due to
    // the spoiling.
    toChild.push(genuine);
    await child.poll();
    expect(child.family.allows('web')).toBe(true);
  });

  test('brings back no old limits and no old status by handing them out again', async () => {
    const family = await linkedFamily();
    const { mum, child, id, pass, exchange } = family;
    const { toChild, toGuardian } = waysOf(family);
    const [oldState = '', oldStatus = ''] = [toChild[0], toGuardian[0]];
    mum.family.updatePolicy(id, { allowWeb: false });
    await mum.poll();
    // Lies behind the newer state in the same batch, so taking the last message instead of the
    // highest version would fail here.
    toChild.push(oldState);
    await exchange();
    // Now it comes after the newer state was applied, and only the comparison with the stored
    // version keeps it out.
    toChild.push(oldState);
    await exchange();
    expect(child.family.allows('web')).toBe(false);

    const before = mum.family.link(id);
    toGuardian.push(oldStatus);
    pass(HOUR_MS);
    await mum.poll();
    expect(mum.family.link(id)).toEqual(before);
  });

  test('may lose its mailboxes', async () => {
    const { relay, mum, id, exchange } = await linkedFamily();
    relay.loseEverything();
    mum.family.updatePolicy(id, { allowShop: false });
    await exchange();
    expect(mum.family.link(id).policyApplied).toBe(true);
  });
});

test.each(['put', 'get'] as const)("what the guardian changes during a %s isn't lost", async (call) => {
  const { relay, mum, child, id, pass, exchange } = await linkedFamily();
  pass(HOUR_MS);
  await child.poll();
  // The second change falls into the wait of a call that is already under way. It survives because
  // the link is read again after the wait, and because only the version actually sent is noted as
  // pushed.
  relay.meanwhile[call] = async () => mum.family.updatePolicy(id, { allowPlay: false });
  mum.family.updatePolicy(id, { allowShop: false });
  await exchange();
  // The first exchange may carry only the earlier change; this one brings the rest.
  await exchange();
  expect(child.runtime.vorls.limits().allows).toMatchObject({ play: false, shop: false });
  expect(mum.family.link(id).policy).toEqual(child.family.policy());
});

test.each([1, 2])(
  'a guardian who was restored from a backup is heard again, after %i changes since',
  async (changes) => {
    const { relay, mum, child, id, pass, exchange } = await linkedFamily();
    const backup = await copyOf(mum);
    for (const allowPlay of [false, true]) {
      mum.family.updatePolicy(id, { allowPlay });
      await exchange();
      pass(HOUR_MS);
    }

    const restored = aFamilyDevice(relay, { store: backup });
    // Say the backup holds version 1 and each change adds one: the child is then at 3, and the
    // restored device reaches only 2 or 3, both of which the child would refuse. The child's
    // reported version lifts the next push to 4.
    for (let change = 1; change <= changes; change++)
      restored.family.updatePolicy(id, { allowShop: false, maxVorls: change });
    // The order matters: the restored device learns the child's version and pushes above it, the
    // child applies that and reports, and the restored device hears the report.
    for (const device of [restored, child, restored]) await device.poll();
    expect(child.family.policy()).toMatchObject({ allowShop: false, maxVorls: changes });
    expect(restored.family.link(id).policyApplied).toBe(true);
  },
);

test("the child's news arrive also after its clock was set back", async () => {
  const { mum, child, id } = await linkedFamily();
  // The clock now reads less than the last status stamp, so a stamp taken from it alone would look
  // old to the guardian.
  child.clock.advance(-DAY_MS);
  child.runtime.vorls.create(child.owner.id, { vorlName: 'Mo' });
  await child.family.tick();
  await mum.poll();
  expect(mum.family.link(id).status?.vorlCount).toBe(2);
});

describe('left to itself a link asks the relay', () => {
  /** The seconds at which the guardian does. */
  async function askedAt({ relay, mum, pass }: Family, seconds: number): Promise<number[]> {
    const times = [];
    // Time moves in steps of five seconds, and however many requests one tick makes, its moment
    // counts once.
    for (let second = 5; second <= seconds; second += 5) {
      const before = relay.seen.length;
      pass(5000);
      await mum.family.tick();
      if (relay.seen.length > before) times.push(second);
    }
    return times;
  }

  test('often after a change, then every five minutes, and seldom once the owner is away', async () => {
    const family = await linkedFamily();
    family.mum.runtime.relationship.seen();
    const soon = Array.from({ length: 11 }, (_, i) => 15 * (i + 1));
    // The three-minute window is over at 180, so its last poll is at 165 and the next at 465. At
    // 1965 the owner has been away for over 30 minutes, so the wait from 1665 grows to 900
    // seconds.
    expect(await askedAt(family, 3600)).toEqual([...soon, 465, 765, 1065, 1365, 1665, 2565, 3465]);
  });

  test('ever more seldom while that fails', async () => {
    const family = await linkedFamily();
    family.relay.broken = () => ({ status: 500, text: '' });
    // After a week the state is due to be pushed again at every tick, so only the wait after a
    // failure spaces the attempts: 30, 60, 120, 240 and 480 seconds, then 600 as the cap.
    family.pass(7 * DAY_MS + MINUTE_MS);
    expect(await askedAt(family, 2200)).toEqual([5, 35, 95, 215, 455, 935, 1535, 2135]);
  });
});
