/*
 * Pins down by example when a voice call may end and when its next reply needs thought, with each
 * table row passing an owner's words and the vorl's own to one pure function.
 */
import { expect, test } from 'vitest';
import { isCallGoodbye, needsThought } from './call-talk.ts';

test.each([
  ['ok thanks, bye!', 'Bye, talk soon.', true],
  ['That’s all for now, thank you so much', 'Any time. Take care!', true],
  ['bye, can you remind me tomorrow?', 'Bye, talk soon.', false],
  ["don't hang up", 'I won’t.', false],
  ['thanks', 'You’re welcome.', false],
  ['bye', 'Before you go, shall I book it?', false],
])('"%s", answered with "%s", ends the call: %s', (ownerText, reply, ends) => {
  expect(isCallGoodbye(ownerText, reply)).toBe(ends);
});

// The two rows on "the blue one" differ only in length: three words after a question count as an
// answer to it, nine don't.
test.each([
  ["I'm just making tea", 'Nice.', false],
  ['haha that is so funny', 'It is.', false],
  ['yes', 'I walked past the sea today.', true],
  ['the blue one', 'Blue or green?', true],
  ['what about the blue one in the window there', 'Blue or green?', false],
  ['let Ana know', 'Hm.', true],
  ["what's today’s plan", 'Hm.', true],
  ['read me my inbox', 'Hm.', true],
  ['table for 2', 'Hm.', true],
])('"%s" after "%s" needs thought: %s', (text, lastVorl, needs) => {
  expect(needsThought({ text, lastVorl })).toBe(needs);
});
