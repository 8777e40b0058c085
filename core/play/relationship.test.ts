/*
 * Checks when a vorl may write to its owner unasked, and how the days they talked are counted.
 * together() sets a test clock to noon UTC and stores one owner message; the tests then move that
 * clock, store more messages with writeTo and ask relationship.due() or view(). lookInDaily posts
 * what due() offers and then calls seen(), so its owner looks but never answers. The first test
 * runs lifecycle.tick() with a scripted brain instead.
 */
import { expect, test } from 'vitest';
import { aMessage } from '../../tests/fixtures/records.ts';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { DAY_MS, HOUR_MS } from '../foundation/clock.ts';
import { newId } from '../foundation/identifiers.ts';
import type { Vorl } from '../foundation/vocabulary/records.ts';
import { ScriptedProvider } from '../models/scripted-provider.ts';

/** The owner lives in Lisbon, and has just written to Pip. */
function together(options?: Parameters<typeof testRuntime>[0]) {
  const kelvo = testRuntime(options);
  const { runtime, store, clock, vorl } = kelvo;
  const { relationship } = runtime;
  clock.set(new Date('2030-10-25T12:00Z'));
  runtime.vorls.update(vorl.id, {
    proactive: { checkIns: true, quietHours: { start: '21:00', end: '08:00' } },
  });

  function writeTo({ id }: Vorl, channel = 'web'): void {
    const createdAt = clock.now().toISOString();
    // Stamped from the test clock, so moving that clock is what makes the message old.
    store.insertMessage(aMessage({ id: newId('msg'), vorlId: id, role: 'owner', channel, createdAt }));
  }
  writeTo(vorl);

  /** The owner looks in once a day, two minutes after a check-in could have come. Answers who wrote on which day. */
  function lookInDaily(days: number): string[] {
    return Array.from({ length: days }, (_, day) => {
      clock.advance(DAY_MS);
      const due = relationship.due();
      if (due)
        runtime.writing.postMessage({ id: due.messageId, vorlId: due.vorl.id, kind: 'checkin', text: 'Hi' });
      clock.advance(120_000);
      relationship.seen();
      return due ? [`${day + 1} ${due.vorl.name}`] : [];
    }).flat();
  }

  return { ...kelvo, relationship, writeTo, lookInDaily };
}

test('a vorl checks in once after a day away, and not again after a restart', async () => {
  const brain = new ScriptedProvider({ replies: [{ text: 'How was the trip?' }] });
  const { runtime, clock, store, chat } = together({ brain });
  const checkInsAfter = async (ms: number) => {
    clock.advance(ms);
    runtime.lifecycle.tick();
    await runtime.lifecycle.idle();
    return chat().filter(({ kind }) => kind === 'checkin');
  };
  expect(await checkInsAfter(23 * HOUR_MS)).toEqual([]);
  expect(await checkInsAfter(2 * HOUR_MS)).toMatchObject([
    { text: 'How was the trip?', id: expect.stringMatching(/^msg_[\da-f]{21}$/) },
  ]);

  // The new runtime shares only the store, so what it knows of the earlier check-in has to come
  // from there.
  const restarted = testRuntime({ store });
  restarted.clock.set(new Date('2030-11-20T12:00Z'));
  expect(restarted.runtime.relationship.due()).toBeNull();
});

test("the night is the owner's, also when the clocks have changed; a failed try waits half an hour", () => {
  const { relationship, clock } = together();
  const isDueAt = (time: string) => {
    clock.set(new Date(time));
    return relationship.due() !== null;
  };
  // Lisbon is an hour ahead of UTC on the 26th, so 21:00 is 20:00Z. The clocks go back that night,
  // and 08:00 on the 27th is 08:00Z.
  expect(['26T19:59', '26T20:00', '27T07:59', '27T08:00'].map((at) => isDueAt(`2030-10-${at}Z`))).toEqual([
    true,
    false,
    false,
    true,
  ]);
  // The clock still stands at 08:00Z from the last case above, so the wait ends at 08:30Z.
  relationship.couldntCheckIn();
  expect([isDueAt('2030-10-27T08:29Z'), isDueAt('2030-10-27T08:30Z')]).toEqual([false, true]);
});

test('a vorl that gets no answer waits longer each time and gives up, until it is written to', () => {
  const { vorl, writeTo, lookInDaily } = together();
  // The waits are one, three and seven days. After the third check-in without an answer, days 12
  // to 30 stay empty.
  expect(lookInDaily(30)).toEqual(['1 Pip', '4 Pip', '11 Pip']);
  writeTo(vorl);
  expect(lookInDaily(1)).toEqual(['1 Pip']);
});

test('the vorl last written to goes first, and all together write three times a week', () => {
  const { runtime, owner, clock, writeTo, lookInDaily } = together();
  for (const vorlName of ['Ada', 'Bo', 'Cy', 'Paused']) {
    clock.advance(1000);
    const vorl = runtime.vorls.create(owner.id, { vorlName, proactive: { checkIns: true } });
    writeTo(vorl);
    if (vorlName === 'Paused') runtime.vorls.pause(vorl.id);
  }
  // Paused was written to last but is passed over. Days 4 to 7 are empty though Pip hasn't had a
  // turn, because three check-ins fill the week; by day 8 the one from day 1 is more than a week
  // old.
  expect(lookInDaily(8)).toEqual(['1 Cy', '2 Bo', '3 Ada', '8 Cy']);
});

test("time together is counted in the owner's days, without calls", () => {
  const { relationship, clock, vorl, writeTo } = together();
  for (const [time, channel] of [['25T22:50'], ['25T23:10'], ['26T10:00'], ['28T10:00', 'call:1']]) {
    // For the owner 22:50Z is still the 25th and 23:10Z is 00:10 on the 26th, which makes two days
    // talked. The call on the 28th adds none and leaves lastTalkedAt alone.
    clock.set(new Date(`2030-10-${time}Z`));
    writeTo(vorl, channel);
  }
  // 23:30Z on the 24th is 00:30 on the 25th in Lisbon, so the 25th to the 28th make four days,
  // with both ends counted.
  expect(relationship.view({ ...vorl, createdAt: '2030-10-24T23:30:00.000Z' })).toMatchObject({
    daysTogether: 4,
    daysTalked: 2,
    lastTalkedAt: '2030-10-26T10:00:00.000Z',
  });
});

test('no day is missed after the clocks went forward', () => {
  const { relationship, clock, vorl, writeTo } = together();
  const before = relationship.view(vorl).daysTalked;
  // Early on the last Sunday in March, and just after the midnight that follows.
  for (const time of ['00:30', '23:15']) {
    // Both times are 31 March in UTC, but 23:15Z is already 00:15 on 1 April in Lisbon.
    clock.set(new Date(`2030-03-31T${time}Z`));
    writeTo(vorl);
  }
  expect(relationship.view(vorl).daysTalked - before).toBe(2);
});
