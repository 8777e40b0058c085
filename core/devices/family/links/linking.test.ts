/*
 * Takes a guardian's and a child's device through a link's life, from invitation and join to
 * removal. The fixtures hand out devices that share one relay, and a clock that `pass` moves on. A
 * join sends only the hello, so tests call `exchange` or `poll` before they expect the other side
 * to know. Failures come from setting `relay.broken`, and must leave the stored links as they
 * were.
 */
import { describe, expect, test } from 'vitest';
import { aFamilyDevice, invitedFamily, linkedFamily } from '../../../../tests/fixtures/family.ts';
import { DAY_MS, MINUTE_MS } from '../../../foundation/clock.ts';
import { encodeFamilyCode, type FamilyCode, parseFamilyCode } from './family-code.ts';

const unreachable = () => {
  throw new Error('ECONNREFUSED');
};

describe('joining', () => {
  test('brings the limits to the child, with what was changed while waiting, and the status back', async () => {
    const { mum, child, id, code, exchange } = await invitedFamily();
    mum.family.updatePolicy(id, { maxVorls: 4 });
    // `$&` puts the 40 matched characters back before the line break and space, and
    // `parseFamilyCode` strips all whitespace before it looks at the prefix.
    const broken = code.replace(/.{40}/g, '$&\n ');
    expect(await child.family.join(broken)).toMatchObject({
      state: 'waiting',
      peerName: 'Mum',
      canLeave: true,
    });
    expect(child.family.managed()).toBe(false);

    await exchange();
    // 4 vorls allowed, set before the child joined, less the one it has, leaves 3.
    expect(child.runtime.vorls.limits()).toMatchObject({ managed: true, guardianName: 'Mum', vorlsLeft: 3 });
    // `policyApplied` holds only when the version in the child's status equals the guardian's, so
    // the status must have travelled back as well.
    expect(mum.family.link(id)).toMatchObject({
      state: 'active',
      invite: null,
      deviceName: 'Blue tablet',
      policyApplied: true,
      status: { vorlCount: 1, vorls: [{ name: 'Pip' }], timezone: 'Europe/Lisbon' },
    });
    expect(mum.family.managed()).toBe(false);
  });

  test("brings them to the child's other devices, too, for as long as the link lasts", async () => {
    const { relay, mum, child, id, exchange } = await linkedFamily();
    const laptop = aFamilyDevice(relay);
    await laptop.runtime.sync.startOver();
    child.runtime.sync.enable();
    const trade = () =>
      laptop.runtime.sync.apply(child.runtime.sync.changesSince(0).changes, 'the child’s tablet');
    trade();
    expect(laptop.family.policy()).toEqual(child.family.policy());
    // The laptop has no row in `family_links`, so its link is read from the synced
    // `family_limits`, with the role of a child.
    expect(laptop.family.view().links).toMatchObject([{ peerName: 'Mum', state: 'active', canLeave: false }]);
    await expect(
      laptop.family.join(mum.family.invite({ childName: 'Robin', ageBand: '13-17' }).invite?.code ?? ''),
    ).rejects.toThrow('already linked');

    mum.family.updatePolicy(id, { allowWeb: false });
    await exchange();
    trade();
    expect(laptop.family.allows('web')).toBe(false);

    await child.runtime.sync.startOver();
    expect(child.runtime.sync.changesSince(0).changes).toMatchObject([{ t: 'family_limits', id }]);
    // The laptop hears of the end only through the tablet: the poll drops the limits there, and
    // the trade carries that over.
    await mum.family.remove(id);
    await child.poll();
    trade();
    expect([child.family.managed(), laptop.family.managed()]).toEqual([false, false]);
  });

  test("a code that the vault can't open any more can be renewed", async () => {
    const { mum, id } = await invitedFamily();
    // Text that the vault can't open makes `secretIn` answer null; the empty `key` is untouched,
    // so the link still counts as waiting.
    mum.store.db.run("UPDATE family_links SET invite = 'sealed with a lost key'");
    expect(mum.family.view().links).toMatchObject([{ state: 'waiting', invite: null }]);
    expect(mum.family.renewInvite(id).invite).not.toBeNull();
  });

  // Encodes a good code again with one field altered, so that nothing but this field can be the
  // reason for the refusal.
  const changed = (change: Partial<FamilyCode>) => (code: string) =>
    encodeFamilyCode({ ...parseFamilyCode(code), ...change });
  const elsewhere = [
    'http://a.test',
    'https://10.0.0.1',
    'https://[::1]',
    'https://nas',
    'https://nas.',
    'https://nas.local',
    'https://me:x@a.test',
  ];

  // `soon` passes the schema, which only limits the length, and is caught by the date check after
  // it. The code from 2020 parses well and is refused by `join` itself.
  test.each<[string, (code: string) => string]>([
    ["isn't a family code", () => 'vorls1.abc'],
    ['is damaged', (code) => code.slice(0, -9)],
    ['is damaged', changed({ expiresAt: 'soon' })],
    ['has run out. Ask Mum', changed({ expiresAt: '2020-01-01T00:00:00Z' })],
    ...elsewhere.map((relay): [string, (code: string) => string] => ['points somewhere', changed({ relay })]),
  ])('a wrong code says so: %s (%#)', async (why, spoil) => {
    const { child, code } = await invitedFamily();
    await expect(child.family.join(spoil(code))).rejects.toThrow(why);
    expect(child.family.view().links).toEqual([]);
  });

  // A 200 isn't enough by itself: a Wi-Fi login page has to fail like the others, before `join`
  // stores its link.
  test.each([
    ["Couldn't reach", unreachable],
    ['is busy', () => ({ status: 429, text: '' })],
    ['said: Full.', () => ({ status: 507, text: '{"error":"Full."}' })],
    ["didn't answer properly (200)", () => ({ status: 200, text: '<h1>Log in to the Wi-Fi</h1>' })],
  ])('nothing is stored when the relay fails: %s', async (why, broken) => {
    const { relay, child, code } = await invitedFamily();
    relay.broken = broken;
    await expect(child.family.join(code)).rejects.toThrow(why);
    expect(child.family.view().links).toEqual([]);
  });

  test('a code serves one device, once', async () => {
    const { relay, child, code, exchange } = await invitedFamily();
    // Both calls start before a link is stored, the case for which `join` checks again after its
    // send.
    const twice = await Promise.allSettled([child.family.join(code), child.family.join(code)]);
    expect(twice.map(({ status }) => status)).toEqual(['fulfilled', 'rejected']);
    const stranger = aFamilyDevice(relay);
    await stranger.family.join(code);
    await exchange();
    await stranger.poll();
    expect([child.family.managed(), stranger.family.managed()]).toEqual([true, false]);
  });

  test("a hello isn't taken when the code is renewed while it is on its way", async () => {
    const { relay, mum, child, id, code } = await invitedFamily();
    await child.family.join(code);
    await child.poll();
    // Renews the code during the guardian's read, so that the hello fetched belongs to a secret
    // already replaced. The second poll shows that it isn't picked up later either.
    relay.meanwhile.get = () => mum.family.renewInvite(id);
    await mum.poll();
    await mum.poll();
    expect(mum.family.link(id)).toMatchObject({ state: 'waiting', invite: { code: expect.any(String) } });
  });

  test('an invitation that ran out asks nothing of the relay until it is renewed', async () => {
    const { relay, mum, id, pass } = await invitedFamily();
    pass(2 * DAY_MS + MINUTE_MS);
    // With the relay broken, a request would show up as a problem, so `problem: null` proves that
    // none was made.
    relay.broken = unreachable;
    expect(await mum.poll()).toEqual({ problem: null });
    expect(mum.family.link(id).invite).toBeNull();
    expect(mum.family.renewInvite(id).invite).not.toBeNull();
    expect((await mum.poll()).problem).toContain("Couldn't reach");
  });

  test('a child changes nothing and invites nobody, and a guardian joins nobody', async () => {
    const { mum, child, id, code } = await linkedFamily();
    expect(() => child.family.updatePolicy(id, { allowWeb: true })).toThrow('Only Mum can change that.');
    expect(() => child.family.removeReminder(id, 'rem_1')).toThrow('Only Mum can change that.');
    expect(() => child.family.renewInvite(id)).toThrow('already been used');
    expect(() => child.family.invite({ childName: 'Cat', ageBand: '6-9' })).toThrow('Mum looks after');
    await expect(mum.family.join(code)).rejects.toThrow("Use the child's own device.");
  });
});

describe('ending', () => {
  test('the guardian sets the child free, and hears when that failed', async () => {
    const { relay, mum, child, id } = await linkedFamily();
    mum.family.addReminder(id, { text: 'Homework', schedule: { kind: 'daily', time: '16:00' } });
    await mum.poll();
    await child.poll();
    relay.broken = unreachable;
    await expect(mum.family.remove(id)).rejects.toMatchObject({ status: 502 });
    relay.broken = null;
    await mum.family.remove(id);
    await child.poll();

    expect(child.family.managed()).toBe(false);
    expect(child.chat().at(-1)?.text).toBe("Mum stopped looking after your Vorls. They're all yours now.");
    for (const { store } of [mum, child])
      expect([...store.listKv('family.'), ...store.db.all('SELECT * FROM family_reminders')]).toEqual([]);
  });

  test('a child leaves only a guardian who was out of touch for three weeks', async () => {
    const { mum, child, id, pass, exchange } = await linkedFamily();
    pass(20 * DAY_MS);
    await exchange();
    pass(20 * DAY_MS);
    // 40 days have passed, but the exchange halfway reset the count to 20, and `force` helps only
    // a guardian. One more day makes 21, which is enough.
    await expect(child.family.remove(id, { force: true })).rejects.toMatchObject({ status: 403 });
    pass(DAY_MS);
    await child.family.remove(id);
    await mum.poll();
    expect([child, mum].flatMap(({ family }) => family.view().links)).toEqual([]);
  });
});
