/*
 * Pins down where corrections and thanks begin and end, with near misses beside the real ones.
 */
import { expect, test } from 'vitest';
import { looksLikeCorrection, looksLikeThanks } from './owner-signals.ts';

// The question ends in a space on purpose: it must still count as a question after trimming.
test.each([
  ['No, I meant the blue one', 'Here it is.', true],
  ['Actually it should be Tuesday', 'Booked.', true],
  ['That’s not what I asked for', 'Done.', true],
  ['No, the other one', 'This one? ', false],
  ['nope, all good', 'Done.', false],
  ["Actually, that's perfect", 'Done.', false],
  ['Nobody came', 'Done.', false],
])('“%s” after “%s” is a correction: %s', (text, previous, is) => {
  expect(looksLikeCorrection(text, previous)).toBe(is);
});

// The thumb carries a skin tone, which has to pass as part of an emoji.
test.each([
  ['Thanks!', true],
  ['👍🏽', true],
  ['🎉 x', false],
  ['😡', false],
  ['Type it again', false],
])('“%s” is thanks: %s', (text, is) => {
  expect(looksLikeThanks(text)).toBe(is);
});
