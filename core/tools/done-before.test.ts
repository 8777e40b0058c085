import { expect, test } from 'vitest';
import type { Store } from '../foundation/storage/store.ts';
import type { Task, TranscriptEntry } from '../foundation/vocabulary/records.ts';
import { wasDone } from './done-before.ts';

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
