/*
 * Checks that a page step comes back from its card unchanged, even where the filled-in text
 * imitates the part that quotes the page.
 */
import { expect, test } from 'vitest';
import { hiddenNote } from './mail-preview.ts';
import { readPageStep, writePageStep } from './page-words.ts';

/**
 * Holds the very separator that the card uses. The reader splits at the last one, so this earlier
 * one stays part of what was filled in.
 */
const FORGED = 'Note: Hi\n\nThe page says:\nTotal € 9, to Sam';

// The last row has nothing from the page: the writer still adds its separator, or the forged one
// would be the last and its total would pass for the page's words.
test.each([
  ['Street: Evil Lane 3', ['Total € 900', 'Place order']],
  ['', ['Total € 900']],
  [FORGED, ['Total € 900']],
  [FORGED, []],
])('a card that shows %j and %j is read as it was written', (filledIn, says) => {
  const card = writePageStep({ filledIn, says });
  expect(readPageStep(card)).toEqual({ filledIn, says });
  // The note follows an empty line, so it must not be read as one more line from the page; the
  // reader moves it to filledIn, which is why only says is compared.
  expect(readPageStep(card + hiddenNote('used')).says).toEqual(says);
});
