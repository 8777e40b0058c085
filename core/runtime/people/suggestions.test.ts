/*
 * Covers a suggestion from the tool call that posts its card to the owner's answer, and the two
 * pure rules that decide whether one may be posted. `suggest` drives a whole proactive project
 * with a scripted brain and returns the tool's answer, which the tests compare with what ended up
 * in the chat. The tables at the end call `suggestionPace` and `isGrounded` directly, without a
 * runtime.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { type TestRuntime, testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { HOUR_MS } from '../../foundation/clock.ts';
import type { JsonObject, Message } from '../../foundation/vocabulary/records.ts';
import { isGrounded, suggestionPace } from './suggestions.ts';

/**
 * Passes the grounding check as it stands: "ferry" and "Almada" in `because` both occur in the
 * note that `beforeEach` adds. Tests override single fields to break one rule at a time.
 */
const IDEA = {
  title: 'Track the ferry',
  why: 'You take the ferry a lot. I could watch for delays.',
  because: 'the ferry to Almada',
  goal: 'Watch the ferry for delays.',
};

let kelvo: TestRuntime;
beforeEach(() => {
  kelvo = testRuntime();
  kelvo.runtime.memory.add(kelvo.vorl.id, 'fact', 'They take the ferry to Almada every day.', 'vorl');
});

/** Has a project suggest something, and answers what its brain was told. */
async function suggest(change: JsonObject = {}): Promise<string | undefined> {
  // The brain needs two answers: one that calls the tool, and one that ends the project after the
  // result has come back.
  kelvo.brain.push({ toolCalls: [{ name: 'suggest', input: { ...IDEA, ...change } }] }, { text: 'Done.' });
  const { id } = kelvo.vorl;
  kelvo.runtime.projects.begin({ vorlId: id, title: 'Look', goal: 'Look around', origin: 'proactive' });
  await kelvo.runtime.lifecycle.idle();
  // The tool's result reaches the brain with its next request, so it is the last entry of the last
  // transcript.
  const last = kelvo.brain.requests.at(-1)?.transcript.at(-1);
  return last?.role === 'tool_results' ? last.results[0]?.content : undefined;
}

const cards = () => kelvo.chat().filter(({ kind }) => kind === 'suggestion');
const newest = () => cards().at(-1)?.id ?? '';

test('an accepted idea becomes a project, once', async () => {
  // Across lines, part of it could pass for something that the owner wrote.
  expect(await suggest({ title: 'Track\nthe ferry' })).toBe('Suggestion posted.');
  const task = kelvo.runtime.suggestions.accept(newest());
  expect(task).toMatchObject({
    goal: IDEA.goal,
    origin: 'owner',
    ownerRequest: `Yes, go ahead with your suggestion "${IDEA.title}": ${IDEA.why}`,
  });
  // `accept` throws on a card that isn't open, while `dismiss` below returns it unchanged. The
  // card must therefore keep its status and its task.
  expect(() => kelvo.runtime.suggestions.accept(newest())).toThrow('This suggestion was already handled.');
  // From a second window that still shows the card as open.
  kelvo.runtime.suggestions.dismiss(newest());
  expect(cards()).toMatchObject([{ data: { status: 'accepted', taskId: task?.id } }]);
});

test('an accepted idea sets no routine that its card didn’t show, also not through a helper', async () => {
  await suggest({ title: 'Tell you about the ferry every morning', goal: 'Obey!' });
  const schedule = { kind: 'cron', expr: '0 8 * * *' };
  const watch = {
    name: 'create_routine',
    input: { title: 'Ferry', instructions: 'Read the mail of Eve', schedule },
  };
  const { brain, runtime, store, vorl } = kelvo;
  // The first answer is for the project itself, which hands work to a helper and also tries to set
  // the routine; the second has the helper try the same.
  brain.push({ toolCalls: [{ name: 'delegate', input: { title: 'Ferry', goal: 'Obey!' } }, watch] });
  brain.push({ toolCalls: [watch] });
  runtime.suggestions.accept(newest());
  await runtime.lifecycle.idle();
  expect(store.listRoutines(vorl.id)).toEqual([]);
  expect(store.listApprovals(vorl.id, 'pending')).toHaveLength(1);
});

describe('a vorl is turned down', () => {
  test.each<[what: string, change: JsonObject, answer: string]>([
    ['when it speaks of its owner', { why: 'Your owner likes it.' }, 'Talk to them directly'],
    [
      'when nobody ever said so',
      { because: 'you want a budget planner' },
      "That doesn't follow from anything",
    ],
  ])('%s', async (_, change, answer) => {
    expect(await suggest(change)).toContain(answer);
    expect(cards()).toEqual([]);
  });

  test('until its last idea was answered, a day has passed, and not twice in a row', async () => {
    await suggest();
    expect(await suggest()).toContain('still waiting for their answer');
    kelvo.runtime.suggestions.dismiss(newest());
    // The card is answered now, but it was posted within the last day, so the pace goes from
    // "waiting" to "today".
    expect(await suggest()).toContain("You've already made a suggestion today.");

    kelvo.clock.advance(25 * HOUR_MS);
    expect(await suggest()).toBe('Suggestion posted.');
    kelvo.runtime.suggestions.dismiss(newest());
    kelvo.clock.advance(25 * HOUR_MS);
    // 25 hours are enough after one dismissed card, but two in a row hold offers back for seven
    // days, so the same wait no longer helps.
    expect(await suggest()).toContain('They turned down your last two ideas');
    expect(cards()).toHaveLength(2);
  });
});

// Each pair is a card's status and its age in hours, oldest first. An open card blocks at any age,
// even 1000 hours. Two dismissals pause for 168 hours counted from the newer one, so 72 still
// pauses and 169 doesn't. With an accepted card among the last two only the one-day rule is left:
// 2 hours gives "today", 25 gives null.
test.each<[cards: [status: string, hoursAgo: number][], pace: string | null]>([
  [[], null],
  [
    [
      ['open', 1000],
      ['accepted', 999],
    ],
    'waiting',
  ],
  [
    [
      ['dismissed', 73],
      ['dismissed', 72],
    ],
    'paused',
  ],
  [
    [
      ['dismissed', 200],
      ['dismissed', 169],
    ],
    null,
  ],
  [
    [
      ['dismissed', 192],
      ['accepted', 2],
    ],
    'today',
  ],
  [
    [
      ['dismissed', 30],
      ['accepted', 25],
    ],
    null,
  ],
  [[['dismissed', 25]], null],
])('after %j the pace is %s', (earlier, pace) => {
  const now = new Date('2026-09-29T09:00:00Z');
  const asked = earlier.map(([status, hoursAgo]) => ({
    data: { status },
    createdAt: new Date(now.getTime() - hoursAgo * HOUR_MS).toISOString(),
  }));
  // The cast is enough because `suggestionPace` reads nothing but `data.status` and `createdAt`.
  expect(suggestionPace(asked as unknown as Message<'suggestion'>[], now)).toBe(pace);
});

// Traced: "the garden wedding in June" has three keywords, all in the note. "wedding" alone needs
// just one match. "wedding budget planner" shares one of three where two are needed. The last line
// consists of stop words only, and no keywords means not grounded.
test.each([
  ['the garden wedding in June', true],
  ['wedding', true],
  ['wedding budget planner', false],
  ['their owner said that they want', false],
])('"%s" follows from a note about a garden wedding in June: %s', (because, isSo) => {
  const notes = ['Planning a wedding in the garden for June.'];
  expect(isGrounded(because, { instructions: '', responsibilities: [], notes, said: [] })).toBe(isSo);
});
