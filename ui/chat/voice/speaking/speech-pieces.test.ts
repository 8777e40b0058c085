/*
 * Checks how a text is cut into the pieces that the voice says. Finished texts go through both
 * `speechPieces` and `speakable`, so those expectations are the words as read out. The later tests
 * compare raw pieces, trailing spaces included, because these must add up to the text again.
 */
import { expect, test } from 'vitest';
import { speakable } from './speakable.ts';
import { speechPieces } from './speech-pieces.ts';

// Only the first piece ends at its earliest comma, and not before the third word: "Well," stays
// with its sentence, "If you like," goes alone.
test.each([
  ['- **Milk** 🥛\n- [2 eggs](https://x.test/e), see https://x.test/a?b', ['Milk', '2 eggs, see the link']],
  ['Run this:\n```\nrm a. b\nls, c\n```\nDone.', ['Run this:', 'Done.']],
  ['Well, it costs 3.50 today. "Really?" Yes', ['Well, it costs 3.50 today.', '"Really?"', 'Yes']],
  ['If you like, I can. If you like, I will.', ['If you like,', 'I can.', 'If you like, I will.']],
  [
    'Ask Dr. J. Smith, e.g. on Jan. 5 at 3 p.m. EST. Row No. 5.',
    ['Ask Dr. J. Smith,', 'for example on January 5 at 3 p.m. EST.', 'Row number 5.'],
  ],
  ['My answer is No. 5. No. 6 is wrong.', ['My answer is number 5.', 'No.', '6 is wrong.']],
  ['Take 1 – 2 tablets, or none.', ['Take 1 to 2 tablets,', 'or none.']],
  ['No. That is my answer.', ['No.', 'That is my answer.']],
  ['See [what? Is it, well, a](https://a.test/b_(c)) link. Yes.', ['See what? Is it, well, a link.', 'Yes.']],
])('%j is said as %j', (text, pieces) => {
  expect(speechPieces(text).map(speakable).filter(Boolean)).toEqual(pieces);
});

test('long sentences are cut where people breathe, the first one early, and lose nothing', () => {
  const long = `Your appointment with the dentist is on Thursday at half past three ${'and the one after it is a week later, '.repeat(12)}so take care.`;
  const pieces = speechPieces(long);
  // "Thursday " ends at letter 49 of the 50 allowed, and the last joint up to there is "on", so
  // the cut falls before it.
  expect(pieces.slice(0, 3)).toEqual([
    'Your appointment with the dentist is ',
    'on Thursday at half past three and the one after it is a week later, ',
    'and the one after it is a week later, ',
  ]);
  expect(pieces.join('')).toBe(long);
  expect(Math.max(...pieces.map((piece) => piece.split(' ').length))).toBeLessThan(22);
});

// A rest that may still change is held back. The last text has 74 letters, more than 50 + 15, so
// it is cut before "for".
test.each([
  ['It is No. ', []],
  ['Ask Dr. ', []],
  ['See [the page. It](https://a. ', []],
  ['It is 3.', []],
  ['If you like, I', ['If you like, ']],
  ['I can remind you of it when the time has come', []],
  [
    'I can remind you of it when the time has come for us all to leave the house',
    ['I can remind you of it when the time has come '],
  ],
])('of "%s", which still grows, %j is sure', (text, pieces) => {
  expect(speechPieces(text, { isGrowing: true })).toEqual(pieces);
});
