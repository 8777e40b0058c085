import { expect, test } from 'vitest';
import type { Store } from '../foundation/storage/store.ts';
import type { Approval, Task, TranscriptEntry } from '../foundation/vocabulary/records.ts';
import { cardsLike, wasDone } from './done-before.ts';

test.each([
  ['Taxi', false, true],
  ['Taxi', true, false],
  ['Hotel', false, false],
])('after %s was entered (failed: %s), to enter the taxi is the same again: %s', (name, isError, isAgain) => {
  const taxi = { id: 'b', name: 'trip__add', input: { name: 'Taxi', note: 'Once more' } };
  const before = { ...taxi, id: 'a', input: { name } };
  const transcript: TranscriptEntry[] = [
    { role: 'assistant', text: '', toolCalls: [before] },
    { role: 'tool_results', results: [{ callId: 'a', name: 'trip__add', content: '', isError }] },
    { role: 'assistant', text: '', toolCalls: [taxi, { ...taxi, id: 'c' }] },
  ];
  const store = { getTaskTranscript: () => transcript } as unknown as Store;
  expect(wasDone(store, {} as Task, taxi)).toBe(isAgain);
});

test.each([
  [{ iban: 'PT50 0002 0123', amount: '480.00' }, true],
  [{ iban: 'PT5000020123', amount: 480, note: 'Second reminder' }, true],
  [{ iban: 'PT50 0002 0123', amount: 48 }, false],
  [{ iban: 'PT50 0002 0124', amount: 480 }, false],
])('a bill for which %j was paid is the same: %s', (input, isSame) => {
  const card = (of: object) =>
    ({ tool: 'bank__pay', effect: 'purchase', summary: `Bank: pay ${JSON.stringify(of)}` }) as Approval;
  const listApprovals = () => [card(input)];
  const store = { listVorls: () => [{ id: 'vorl' }], listApprovals } as unknown as Store;
  expect(cardsLike(store, card({ iban: 'PT50 0002 0123', amount: 480 }))).toHaveLength(isSame ? 1 : 0);
});
