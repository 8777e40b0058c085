/*
 * Checks how a request is cut down to the context of a small model. One oversized request, with
 * long tools and thirty rounds of chat, is fitted to several sizes, and the tests look at what
 * survived: room for an answer, the first and newest words, the owner's long messages and the
 * shorter tools. Sizes are measured with the same estimate that the fitting uses, so no real
 * tokenizer is involved.
 */
import { describe, expect, test } from 'vitest';
import type { TranscriptEntry } from '../foundation/vocabulary/records.ts';
import { fittingRequest, tokensIn } from './context-fit.ts';

/**
 * The schema has a field that is itself called "description", to show that removing explanations
 * leaves such a field in place.
 */
const tool = (name: string, words: number) => ({
  name,
  description: 'what it does '.repeat(words),
  inputSchema: {
    type: 'object',
    properties: { description: { type: 'string', description: 'Why. '.repeat(90) } },
  },
});
const search = { id: 'c1', name: 'search_web', input: { query: 'bees' } };
const page = (text: string): TranscriptEntry => ({
  role: 'tool_results',
  results: [{ callId: 'c1', name: 'search_web', content: text.repeat(4000), isError: false }],
});
/**
 * Each round holds a call and its long result, so a cut at the wrong place would leave a result
 * without its call. The note at the end comes after the owner's last question, as part of the
 * newest turn.
 */
const chat: TranscriptEntry[] = [
  { role: 'user', text: 'You know: they keep bees.' },
  ...Array.from({ length: 30 }, (_, at): TranscriptEntry[] => [
    { role: 'user', text: `${at} ${'and so on '.repeat(50)}` },
    { role: 'assistant', text: '', toolCalls: [search] },
    page('bees '),
    { role: 'assistant', text: 'So it is. '.repeat(50), toolCalls: [] },
  ]).flat(),
  { role: 'user', text: 'What do bees drink?' },
  { role: 'note', text: 'It is late.' },
];
const request = {
  system: 'You are Pip. '.repeat(250),
  tools: [tool('hand_in', 5), tool('search_web', 5), tool('set_alarm', 900)],
  transcript: chat,
  maxOutputTokens: 8000,
};

describe.each([2048, 4096, 8192])('a brain that holds %i tokens', (context) => {
  const fitting = fittingRequest(request, context);

  test('gets a prompt that leaves room for the answer', () => {
    const { maxOutputTokens = 0, ...prompt } = fitting;
    // The tenth on top is for the JSON around the entries, whose keys and quotes are counted here
    // but not when the chat is fitted.
    expect(tokensIn(JSON.stringify(prompt)) + maxOutputTokens).toBeLessThan(context * 1.1);
    expect(maxOutputTokens).toBeGreaterThan(context / 5);
  });

  test('hears the first and the last words whole, and no result without its call', () => {
    const { transcript } = fitting;
    expect([transcript[0], ...transcript.slice(-2)]).toEqual([chat[0], ...chat.slice(-2)]);
    expect(transcript[1]?.role).not.toBe('tool_results');
  });
});

test.each([
  ['one long message', ['bees '.repeat(1400)]],
  ['several at once', ['bees '.repeat(600), 'and '.repeat(600), 'What do they drink?']],
])('%s from the owner is heard whole, before any tool', (_, texts) => {
  // The first case is 7,000 characters, about 1,960 tokens at 0.28 each, which is nearly half of
  // the 4,096.
  const asked = texts.map((text): TranscriptEntry => ({ role: 'user', text }));
  const note: TranscriptEntry = { role: 'note', text: 'It is late. '.repeat(100) };
  const { transcript, maxOutputTokens } = fittingRequest(
    {
      ...request,
      transcript: [...chat, { role: 'assistant', text: 'Water.', toolCalls: [] }, ...asked, note],
    },
    4096,
  );
  // The slice leaves out the final note, which may be shortened to make room for the owner.
  expect(transcript.slice(-1 - asked.length, -1)).toEqual(asked);
  // With this much from the owner the answer may shrink to a twelfth of the context: 4,096 / 12
  // gives 341.
  expect(maxOutputTokens).toBeGreaterThan(300);
});

test('tools lose their explanations first, and then the longest is left out', () => {
  const { tools } = fittingRequest(request, 4096);
  // The description of set_alarm alone has 11,700 characters, about 3,276 tokens, while system
  // prompt and tools may take at most 5/12 of 4,096, about 1,706. Dropping this one tool is
  // enough.
  expect(tools.map(({ name }) => name)).toEqual(['hand_in', 'search_web']);
  expect(tools[0]?.inputSchema).toEqual({ type: 'object', properties: { description: { type: 'string' } } });
});

test('what fits goes out as it is', () => {
  // With a known size a new but equal object comes back; without one it is the very same object,
  // hence toBe below.
  expect(fittingRequest(request, 1_000_000)).toEqual(request);
  expect(fittingRequest(request, null)).toBe(request);
});
