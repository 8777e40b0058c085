/*
 * Checks two limits on acting for an owner: how late an order still opens a door, and when a call
 * counts as a repeat. The first needs a real store in memory, as age and channel come from the
 * saved message.
 */
import { expect, test } from 'vitest';
import { aMessage, aTask } from '../../tests/fixtures/records.ts';
import { openStore, type Store } from '../foundation/storage/store.ts';
import { callChannel } from '../foundation/vocabulary/channels.ts';
import type { Task, TranscriptEntry } from '../foundation/vocabulary/records.ts';
import { opensNoDoor, wasDone } from './late-orders.ts';

// The limit is 15 minutes: 5 after the order pass, 20 don't. By call even 5 seconds don't help, as
// the channel alone decides.
test.each([
  ['web', '2026-10-05T12:05:00.000Z', false],
  ['web', '2026-10-05T12:20:00.000Z', true],
  [callChannel('1'), '2026-10-05T12:00:05.000Z', true],
])('an order by %s opens no door at %s: %s', (channel, now, expected) => {
  const store = openStore(':memory:');
  const order = aMessage({ role: 'owner', channel, createdAt: '2026-10-05T12:00:00.000Z' });
  store.insertMessage(order);
  const task = aTask({ origin: 'owner', originRef: order.id });
  expect(opensNoDoor({ store, clock: { now: () => new Date(now) } }, task)).toBe(expected);
});

test.each([
  ['Taxi', false, true],
  ['Taxi', true, false],
  ['Hotel', false, false],
])('after %s was entered (failed: %s), to enter the taxi is the same again: %s', (name, isError, isAgain) => {
  const taxi = { id: 'b', name: 'trip__add', input: { name: 'Taxi', note: 'Once more' } };
  const before = { ...taxi, id: 'a', input: { name } };
  // Call c equals b but comes after it. Only calls before b count, or the Hotel and failed rows
  // would be true.
  const transcript: TranscriptEntry[] = [
    { role: 'assistant', text: '', toolCalls: [before] },
    { role: 'tool_results', results: [{ callId: 'a', name: 'trip__add', content: '', isError }] },
    { role: 'assistant', text: '', toolCalls: [taxi, { ...taxi, id: 'c' }] },
  ];
  const store = { getTaskTranscript: () => transcript } as unknown as Store;
  expect(wasDone(store, {} as Task, taxi)).toBe(isAgain);
});
