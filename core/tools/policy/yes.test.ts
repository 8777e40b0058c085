/*
 * Checks that a yes can only count for a question the owner saw or heard whole: isSpoken judges a
 * voice, askedIn the written chat.
 */
import { expect, test } from 'vitest';
import { askedIn, isSpoken } from './yes.ts';

// The circled digit isn't among the signs a voice says, and "1." at the start of a line is taken
// for its number, so 15 degrees would be heard as 5.
test.each([
  ['Shall I book **Da Enzo** at 8:30 for ½ hour (about €25)?', true],
  ['Soll ich den Wecker um 7 Uhr löschen?', true],
  ['Shall I stop the ~~pills and the~~ morning news?', false],
  ['Shall I stop the 💊 and the morning news?', false],
  ['Shall I stop the ⒫⒤⒧⒧⒮ and the morning news?', false],
  ['Shall I stop the таблетки and the morning news?', false],
  ['Shall I set the heating to ❶5 degrees?', false],
  ['Shall I set the heating to\n1. 5 degrees?', false],
])('whether a voice says all of %j: %s', (question, isSaid) => {
  expect(isSpoken(question)).toBe(isSaid);
});

test.each([
  'Shall I stop the ~~pills and~~ news?',
  'Shall I stop the ~pills and~ news?',
  '~~~\nHi\n~~~\nShall I?',
])('the chat or Slack strikes out or leaves out something of %j', (question) =>
  expect(askedIn(question)).toBe(''),
);
// A tilde strikes out only if the closing one follows a word directly; here a space stands before
// the second.
test('a yes counts to what is only about right', () => {
  expect(askedIn('Shall I book it for ~20 or ~30 euros?')).toBe('Shall I book it for ~20 or ~30 euros?');
});
