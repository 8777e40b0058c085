/*
 * Checks three judgements about a turn: whether a reply claims something untrue, whether an order
 * is left undone, and whether a question needs current facts. The first two run on a fresh test
 * runtime, whose store and clock feed the turn they judge; the last needs only the text.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { whatIsUntrue } from './reply-review.ts';
import { needsCurrentInfo } from './requests.ts';
import { startOfTurn, type TurnSoFar } from './turn-so-far.ts';
import { leftUndone } from './undone.ts';

/**
 * Empty content is enough, because hasSearched looks only at the tool's name.
 */
const searched = { results: [{ callId: 'call_1', name: 'search_web', content: '', isError: false }] };

// The door mat row passes because "Write" asks for a text, where anything may be said; the last
// one because quoted words are dropped first.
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
  // The row is spread last so that its heard: 0 beats 40; the shared history check fires only at
  // 0.
  const found = whatIsUntrue(context, reply, { ...turn, heard: 40, ...situation });
  if (problem) expect(found).toMatch(problem);
  else expect(found).toBeNull();
});

test('“Send it” is for the card that waits, and nobody is told that nothing was sent', () => {
  const { addTask, clock, context, send, store, vorl } = testRuntime();
  send('Tell Ana that dinner is at 8');
  // The earlier order is looked up among messages before this turn's first, so the two need
  // different times.
  clock.advance(1000);
  const turn = startOfTurn(context, vorl, { chat: vorl.id, messages: [send('Send it')], canSearch: true });
  // A function, so that the second call reads the store again after the card is added.
  const answers = () => leftUndone(context, turn, 'Okay.');
  expect(answers()?.denial).toMatch(/^Nothing has been sent/);
  const card = {
    id: 'apr_1',
    vorlId: vorl.id,
    taskId: addTask().id,
    callId: 'c',
    tool: 'mail_send',
  } as const;
  const about = {
    app: 'mail',
    effect: 'communicate',
    kind: 'ask',
    summary: 'Ana',
    details: '',
    reason: '',
  } as const;
  const open = {
    source: 'default',
    status: 'pending',
    note: null,
    createdAt: '2026',
    decidedAt: null,
  } as const;
  // A pending card ends leftUndone before it looks for a sent message. The turn's projects were
  // read before addTask, so the new task plays no part.
  store.insertApproval({ ...card, ...about, ...open });
  expect(answers()).toBeNull();
});

// "news?" has 5 characters, under the minimum of 8, and "bad" before "news" rules out that match.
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
