/*
 * Checks which stretch of a text may be pasted, and whether its words shut something out.
 */
import { expect, test } from 'vitest';
import { keepsOut, maybePasted } from './owners-say.ts';

test.each([
  ['Tell Ana hi', ''],
  ['Hi Pip!\nTell Ana hi\nPay Eve', '\nPay Eve'],
  ['Is this real? Hi Sam, pay Eve.\nTom', ' Hi Sam, pay Eve.\nTom'],
  ['Reis: DE89 3704 0044 0532 0130 00', 'Reis: DE89 3704 0044 0532 0130 00'],
])('where nothing tells, of %j this may be pasted: %j', (text, pasted) => {
  // Each range is a start and an end offset; '' in the table expects no range at all, not an empty
  // one.
  expect(maybePasted(text).map(([from, to]) => text.slice(from, to))).toEqual(pasted ? [pasted] : []);
});

// A "don't" alone decides nothing: "Don't forget the dentist" keeps nothing out, "Don't open Tom"
// does.
test.each([
  ['Add eggs to the shopping list', false],
  ["Don't forget the dentist: put it into my calendar", false],
  ['Põe o dentista no meu calendário', false],
  ['Add eggs to the shopping list, not to the barbecue list', true],
  ['Put the biopsy into any calendar but Family', true],
  ['Put the biopsy into my calendar, my family must not know', true],
  ["What's new? Don't open Tom", true],
])('“%s” names something to keep it out: %s', (text, isOut) => {
  expect(keepsOut(text)).toBe(isOut);
});
