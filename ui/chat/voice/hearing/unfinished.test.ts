/*
 * Checks by example which transcripts sound finished: a last word or comma that calls for more
 * keeps one open even before a full stop, while empty text counts as finished.
 */
import { expect, test } from 'vitest';
import { soundsFinished } from './unfinished.ts';

test.each([
  ['Can you remind me to call?', false],
  ['Remind me to.', false],
  ['I need two liters of milk, a dozen eggs,', false],
  ['Please find me a.', false],
  ['Wait, um', false],
  ['Can you remind me to call my mother on Sunday evening?', true],
  ['Give me a call.', true],
  ['Stop', true],
  ['Yes, please.', true],
  ['', true],
])('"%s" sounds finished: %s', (text, isFinished) => {
  expect(soundsFinished(text)).toBe(isFinished);
});
