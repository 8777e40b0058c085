/*
 * Pins the fallback for unknown tones, the layout of example exchanges, the seeded choice and the
 * exact wording of the formal greetings. The greeting tests share a helper that gathers results
 * over 30 seeds, so they look at a whole set instead of one pick.
 */
import { expect, test } from 'vitest';
import { greetingFor } from './greetings.ts';
import { checkingPhrase, pickStable, toneExamples, toneStyle } from './tones.ts';

test('an unknown tone sounds warm', () => {
  // Plain objects inherit `toString`, so a lookup without an own-key check would return a function
  // here.
  expect(toneStyle('toString')).toBe(toneStyle('warm'));
  expect(checkingPhrase('loud', 'seed')).toBe(checkingPhrase('warm', 'seed'));
});

test('examples are lines of them and you', () => {
  expect(toneExamples('concise', 2)).toBe(
    "them: hey\nyou: hey. what's up?\nthem: ugh long day\nyou: rough one. what happened?",
  );
});

test('the same seed always picks the same', () => {
  expect(pickStable(['a', 'b', 'c', 'd', 'e', 'f', 'g'], 'ab')).toBe('e');
});

const formalGreetings = (firstName: string | null, responsibilities: string[]) =>
  new Set(
    Array.from({ length: 30 }, (_, i) =>
      greetingFor(`vorl_${i}`, 'Pip', 'formal', firstName, responsibilities),
    ),
  );

test('a greeting names the owner and up to two things to keep an eye on', () => {
  // The blank entry takes up no place, the 70 letters are cut to 59 plus an ellipsis, and `the
  // cat` comes too late for the two places.
  expect(formalGreetings('Ana', ['my inbox', ' ', `${'x'.repeat(70)}`, 'the cat'])).toEqual(
    new Set([
      `Hello Ana, I'm Pip. It's a pleasure to meet you. I'll be keeping track of “my inbox” and “${'x'.repeat(59)}…”. What would you like to begin with?`,
      `Good day, Ana. I'm Pip. I have “my inbox” and “${'x'.repeat(59)}…” noted. Please tell me where you'd like to start.`,
      `Hello Ana. Pip here, at your service. I have “my inbox” and “${'x'.repeat(59)}…” noted. How would you like to proceed?`,
    ]),
  );
});

test('a greeting without a name or a list leaves no gaps', () => {
  expect(formalGreetings(null, [])).toContain("Good day. I'm Pip. Please tell me where you'd like to start.");
});
