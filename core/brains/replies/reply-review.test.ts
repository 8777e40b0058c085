import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { whatIsUntrue } from './reply-review.ts';
import { needsCurrentInfo } from './requests.ts';
import { startOfTurn, type TurnSoFar } from './turn-so-far.ts';

const searched = { results: [{ callId: 'call_1', name: 'search_web', content: '', isError: false }] };

test.each<[string, Partial<TurnSoFar>, RegExp | null]>([
  ['Welcome back, you!', { heard: 0 }, /only just started/],
  ['Welcome back, you!', {}, null],
  ['Welcome back!', { heard: 0, asked: 'Write a line for our door mat' }, null],
  ['I looked it up: it rains.', {}, /didn't run a search/],
  ['I looked it up: it rains.', searched, null],
  ['I looked it up: it rains.', { canSearch: false }, null],
  ['Tell her: "I looked it up."', {}, null],
])('%j with %j', (text, situation, problem) => {
  const { context, vorl } = testRuntime();
  const turn = startOfTurn(context, vorl, { chat: vorl.id, messages: [], canSearch: true });
  const message = { role: 'assistant', text, toolCalls: [] } as const;
  const reply = { text, toolCalls: [], stopReason: 'end', message } as never;
  const found = whatIsUntrue(context, reply, { ...turn, heard: 40, ...situation });
  if (problem) expect(found).toMatch(problem);
  else expect(found).toBeNull();
});

test.each([
  ["what's the weather like", true],
  ['when does the new film come out?', true],
  ['how much are trains to Porto', true],
  ['news?', false],
  ['I have bad news, my cat died', false],
  ['tell me a story about a fox', false],
])('%j needs current information: %s', (text, needed) => {
  expect(needsCurrentInfo(text)).toBe(needed);
});
