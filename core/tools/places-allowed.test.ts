import { expect, test } from 'vitest';
import type { Store } from '../foundation/storage/store.ts';
import type { Approval, TranscriptEntry } from '../foundation/vocabulary/records.ts';
import { isFromSame } from './places-allowed.ts';

test.each([
  ['New pipes in: 12 October', true],
  ['The plumber comes at noon', true],
  ['The bank lends us 38,000 euros', false],
  ['New pipes in: 12 October, with 38,000 euros from the bank', false],
])('after a yes to a date out of the plumber’s letter, “%s” is out of it, too: %s', (says, isSame) => {
  const letters = [
    'From Joe: Old pipes out on 5 October, new ones in on 12 October. Write down what the bank says.',
    'From the bank: We can lend you 38,000 euros until October.',
  ];
  const results = letters.map((content) => ({ callId: '', name: 'mail_read', content, isError: false }));
  const input = { list_id: 'l4', name: 'Old pipes out: 5 October' };
  const transcript: TranscriptEntry[] = [
    { role: 'tool_results', results },
    { role: 'assistant', text: '', toolCalls: [{ id: 'card', name: 'board__add', input }] },
  ];
  const store = { getTaskTranscript: () => transcript } as unknown as Store;
  expect(isFromSame(store, { taskId: '', callId: 'card' } as Approval, says)).toBe(isSame);
});
