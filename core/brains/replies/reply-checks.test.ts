/*
 * Covers the helpers that look at a reply or a question as plain text: one strips service phrases,
 * one names a claim that the situation contradicts, and one spots questions about current facts.
 * Replies are judged against a shared base situation, of which a row overrides only what it is
 * about.
 */
import { describe, expect, test } from 'vitest';
import { needsCurrentInfo, polishReply, type ReplyCheckInput, replyProblem } from './reply-checks.ts';

describe('polishing', () => {
  test.each([
    ["Certainly! Here's the plan.", "Here's the plan."],
    ['Great question! It rains.', 'It rains.'],
    ['Certainly! I’d be happy to help you with that. Here are two:', 'Here are two:'],
    ['Done. Hope this helps!', 'Done.'],
    ['It rains.\n\n\n\nLet me know if you need anything else! 😊\n\nHow can I help you today?', 'It rains.'],
    ['Then stop 🎉🎉', 'Then stop 🎉'],
  ])('%j becomes %j', (reply, polished) => {
    expect(polishReply(reply, 1)).toBe(polished);
  });

  // The dot of "2." ends no sentence, a single line break makes no paragraph, and a colon
  // announces what follows it, so the closers in those rows stay.
  test.each([
    "Absolutely! Don't wait, call a doctor.",
    'Absolutely Fabulous, from 1992.',
    'Definitely, Maybe. With Ryan Reynolds.',
    "I'd be happy to help! When should I come?",
    'Done. Let me know if there is a leak and call 555 0199 for the plumber.',
    'Hope this helps!',
    '1. Kind regards!\n2. Hope this helps!',
    'Write this:\n\nHope this helps!',
    'How can I help you\nif you never call?\nHow can I help you?',
    'Name:\n\n\n\nAddress:',
  ])('%j stays as it is', (reply) => {
    expect(polishReply(reply, 1)).toBe(reply);
  });

  test.each([
    ['slashes', `Done. a${'/'.repeat(64_000)}a`],
    ['closers', 'Hope this helps. '.repeat(8000)],
    ['stops', `Done. Hope this helps${'.'.repeat(64_000)}\r.`],
  ])('takes no time with thousands of %s', (_, reply) => {
    const start = performance.now();
    polishReply(reply, 1);
    expect(performance.now() - start).toBeLessThan(500);
  });
});

/**
 * With 40 messages heard, shared history is believable; with no project and a search that was
 * possible but not done, claims of work or of searching are not.
 */
const longAgo: ReplyCheckInput = { heard: 40, working: false, searching: { possible: true, done: false } };

test.each<[string, Partial<ReplyCheckInput>, RegExp | null]>([
  ['Welcome back, you!', { heard: 0 }, /only just started/],
  ['Welcome back, you!', {}, null],
  ["I've just started a little research project.", {}, /haven't started any project/],
  ["I've just started a little research project.", { working: true }, null],
  ["I've created a project plan for you: first, the bees.", {}, null],
  ['I looked it up: it rains.', {}, /didn't run a search/],
  ['I looked it up: it rains.', { searching: { possible: true, done: true } }, null],
  ['I looked it up: it rains.', { searching: undefined }, null],
  ['Tell her: "I looked it up."', {}, null],
  ['  ', {}, null],
])('%j with %j', (reply, situation, problem) => {
  // An explicit undefined in a row replaces the base value in this spread, so `searching:
  // undefined` really removes the search state, and then no search claim is objected to.
  const found = replyProblem(reply, { ...longAgo, ...situation });
  if (problem) expect(found).toMatch(problem);
  else expect(found).toBeNull();
});

// "news?" has five characters, below the minimum of eight, and "bad news" is excluded by the word
// in front of it.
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
