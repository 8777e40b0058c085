/*
 * Feeds ReplyPieces the live texts of a reply in the order they grew, then its finished text, and
 * compares what it hands out. The pieces are joined by "|", so the expected string shows where
 * speech is cut as well as what is said.
 */
import { expect, test } from 'vitest';
import { ReplyPieces } from './reply-pieces.ts';

test.each([
  [
    'sentence by sentence',
    ['It is 3.', 'It is 3.5 now. Go ho'],
    'It is 3.5 now. Go home.',
    'It is 3.5 now. |Go home.',
  ],
  [
    'from its first clause',
    ['If you like, I', 'If you like, I can. Or, no'],
    'If you like, I can. Or, not.',
    'If you like, |I can. |Or, not.',
  ],
  [
    'that lost its opener',
    ['Certainly! It is noon. T'],
    'It is noon. Time to eat.',
    'Certainly! |It is noon. |Time to eat.',
  ],
  ['of which only the opener was said', ['Certainly! It'], 'It is noon.', 'Certainly! |It is noon.'],
  [
    'that lost its closing phrase',
    ['It is noon. ', 'It is noon. Anything else? '],
    'It is noon.',
    'It is noon. |Anything else? ',
  ],
  [
    'that repeats itself',
    ['Go on now. Go on now. G'],
    'Go on now. Go on now. Go on now.',
    'Go on now. |Go on now. |Go on now.',
  ],
  [
    'that was taken back',
    ['It is two. ', 'It is noon. '],
    'It is noon. Sorry.',
    'It is two. |It is noon. |Sorry.',
  ],
  [
    'with signs beside its numbers',
    ['It rose by 5 %, and', 'It rose by 5 %, and fell. –'],
    'It rose by 5 %, and fell. –3 °C – cold.',
    'It rose by 5 %, |and fell. |–3 °C – cold.',
  ],
])('a reply %s is said once', (_, typed, finished, said) => {
  // Each row needs a new one, because what was said carries over between calls.
  const reply = new ReplyPieces();
  // The list is filled from left to right, so the live texts have gone through next before finish
  // looks for the place to go on. With "Certainly! It" only the opener is ready, and finish adds
  // "It is noon."
  expect([...typed.flatMap((text) => reply.next(text)), ...reply.finish(finished)].join('|')).toBe(said);
});
