/*
 * Checks where a scripted answer comes from and what the provider remembers of each request. The
 * handler is tried first, and its silence lets the queue and then the default speak.
 */
import { expect, test } from 'vitest';
import type { TranscriptEntry } from '../foundation/vocabulary/records.ts';
import { ScriptedProvider } from './scripted-provider.ts';

const ask = (text: string) => ({
  system: '',
  tools: [],
  transcript: [{ role: 'user', text }] as TranscriptEntry[],
});

test('the handler answers first, then the queue, then "Done."', async () => {
  const brain = new ScriptedProvider({
    replies: [{ toolCalls: [{ name: 'remember', input: { text: 'tea' } }], usage: { inputTokens: 5 } }],
    handler: (request) => (request.transcript.length > 1 ? { text: 'So much to read!' } : null),
  });
  const long = ask('Hello');
  // A second entry makes the handler answer; the later requests have one and get null from it.
  long.transcript.push({ role: 'note', text: 'It is late.' });

  expect(await brain.runTurn(long)).toMatchObject({ text: 'So much to read!', stopReason: 'end' });
  // The queued reply is still there, as the handler's answer didn't use it up.
  expect(brain.pending).toBe(1);
  expect(await brain.runTurn(ask('Hello'))).toMatchObject({
    stopReason: 'tool_use',
    toolCalls: [{ id: expect.stringMatching(/^call_/), name: 'remember', input: { text: 'tea' } }],
    usage: { inputTokens: 5, outputTokens: 20 },
  });
  expect(await brain.runTurn(ask('Hello'))).toMatchObject({ text: 'Done.', stopReason: 'end' });
});

test('requests are kept as they were when asked', async () => {
  const brain = new ScriptedProvider();
  // A signal and a function can't be cloned, so this request would fail if more than its
  // transcript were copied deeply.
  const request = { ...ask('One'), signal: new AbortController().signal, onText: () => {} };
  await brain.runTurn(request);
  request.transcript.push({ role: 'user', text: 'Two' });
  expect(brain.requests[0]?.transcript).toEqual([{ role: 'user', text: 'One' }]);
});
