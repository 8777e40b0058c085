/*
 * Checks that what was done or asked once isn't done or asked again, on three levels: a call
 * within one project, a card for a payment, and whole runs that leave cards behind. The first two
 * give the functions a bare store with just the methods they reach, cast to Store. The third goes
 * through runToolCalls with a test runtime and counts the cards that wait.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { testTool } from '../../tests/fixtures/test-tool.ts';
import type { Store } from '../foundation/storage/store.ts';
import type { Approval, JsonObject, Task, TranscriptEntry } from '../foundation/vocabulary/records.ts';
import { cardsLike, wasDone } from './done-before.ts';
import { runToolCalls } from './run-calls.ts';

// A failed call doesn't count as made, so the same taxi may be entered again. "Hotel" differs in a
// field that both inputs have, so neither is part of the other.
test.each([
  ['Taxi', false, true],
  ['Taxi', true, false],
  ['Hotel', false, false],
])('after %s was entered (failed: %s), to enter the taxi is the same again: %s', (name, isError, isAgain) => {
  // The note stands in the later call alone. The earlier input is still part of this one, which is
  // enough for wasDone.
  const taxi = { id: 'b', name: 'trip__add', input: { name: 'Taxi', note: 'Once more' } };
  const before = { ...taxi, id: 'a', input: { name } };
  // The last entry holds the asked call "b" and its twin "c". Only what stands before "b" may
  // count: otherwise the row with the hotel would find the taxi too.
  const transcript: TranscriptEntry[] = [
    { role: 'assistant', text: '', toolCalls: [before] },
    { role: 'tool_results', results: [{ callId: 'a', name: 'trip__add', content: '', isError }] },
    { role: 'assistant', text: '', toolCalls: [taxi, { ...taxi, id: 'c' }] },
  ];
  const store = { getTaskTranscript: () => transcript, listApprovals: () => [] } as unknown as Store;
  expect(wasDone(store, {} as Task, taxi)).toBe(isAgain);
});

// "480.00", "480" and 480 all come to "480", while 48 stays another sum. The texts differ or are
// missing, and don't matter once an account is found.
test.each([
  [{ iban: 'PT50 0002 0123 1234 5678 9015 4', amount: '480.00', text: 'Invoice 42' }, true],
  [{ iban: 'PT50000201231234567890154', amount: 480 }, true],
  [{ iban: 'PT50 0002 0123 1234 5678 9015 4', amount: 48 }, false],
  [{ iban: 'DE89 3704 0044 0532 0130 00', amount: 480 }, false],
])('a bill for which %j was paid is the same: %s', (input, isSame) => {
  const iban = 'PT50 0002 0123 1234 5678 9015 4';
  const inputs = [input, { iban, amount: '480', text: 'Second reminder' }];
  const toolCalls = inputs.map((input, at) => ({ id: String(at), name: 'bank__pay', input }));
  // The effect has to be "purchase": by any other, cardsLike goes by summaries, which these cards
  // lack.
  const [paid, asked] = toolCalls.map(
    ({ id, name }) => ({ callId: id, tool: name, effect: 'purchase' }) as Approval,
  );
  const store = {
    getTaskTranscript: () => [{ role: 'assistant', text: '', toolCalls }],
    listVorls: () => [{ id: 'vorl' }],
    listApprovals: () => [paid],
  };
  expect(cardsLike(store as unknown as Store, asked as Approval)).toHaveLength(isSame ? 1 : 0);
});

test('two projects ask once for one rent, but for each month of it', async () => {
  const describe = ({ text }: JsonObject) => ({ summary: `Pay: ${text}` });
  const { tool } = testTool({ name: 'bank__pay', app: 'bank', effect: 'purchase', describe });
  const { addTask, context, runtime, store, vorl } = testRuntime({ tools: [tool] });
  const ownerRequest = 'Pay the rent for September and October';
  const { id: originRef } = runtime.writing.postMessage({
    vorlId: vorl.id,
    role: 'owner',
    text: ownerRequest,
  });
  const { signal } = new AbortController();
  // The space after the second "October" falls away when summaries are compared, so that card is
  // the same as the one before. September has the same account and sum, but another summary.
  for (const text of ['September', 'October', 'October ']) {
    // All three tasks point to one message of the owner, and so count as work for one order.
    const task = addTask({ id: `task_${text}`, origin: 'owner', originRef, ownerRequest });
    const turn = { vorl, task, session: 'task', mode: 'active', ownerMessage: null, signal } as const;
    const input = { iban: 'PT50 0002 0123 1234 5678 9015 4', amount: 700, text };
    await runToolCalls(context, turn, [{ id: task.id, name: 'bank__pay', input }]);
  }
  // Three runs, two cards: one for September, one for October.
  expect(store.listApprovals(vorl.id, 'pending')).toHaveLength(2);
});
