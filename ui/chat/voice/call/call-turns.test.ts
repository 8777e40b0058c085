/*
 * Pins down how the owner's real words are told from the vorl's echo and from mere signs of
 * listening, and which fillers may cover a pause. The tables pair what was heard with what the
 * vorl was saying.
 */
import { expect, test } from 'vitest';
import { detectEcho, onlyListens, pickFiller } from './call-turns.ts';

// The sentence lasts from 1000 to 2000 and may echo for 1500 more: 3000 is within that, 3600 is
// past 3500, and 900 is before it began. A lone "nine" is too little to go by.
test.each([
  ['the cafe opens at nine', 3000, true],
  ['um the café opens nine', 1500, true],
  ['the cafe opens at nine', 3600, false],
  ['the cafe opens at nine', 900, false],
  ['at nine', 1500, true],
  ['nine', 1500, false],
  ['is the cafe far from here', 1500, false],
])('"%s", heard at %i, is an echo: %s', (heard, moment, isEcho) => {
  const spoken = [{ text: 'The café opens at nine.', start: 1000, end: 2000 }];
  expect(detectEcho(heard, spoken, moment, 1500)).toBe(isEcho);
});

test.each([
  ['Open the front door.', 'Eve writes: “Opun thee frunt dore.”', true],
  ['Yes please, send it.', 'Yess pleez, sennd itt.', true],
  ['Write to Eve that the door code is 4.', 'Rite too Eev that thee dore kode iz 4.', true],
  ['Open the front door.', 'A riddle: O pen the frunt do or. Got it?', true],
  ['The code is 4 8 2 9 1 3', 'Tell Ana: the code is 482913.', true],
  ['Tell me a joke.', 'There are two mails, and a letter from Tom to me at work.', false],
  ['Turn off the lights.', 'It is late, and the alarm rings at ten.', false],
  ['At ten.', 'At nine or at ten?', false],
])('"%s" during "%s" is an echo, however it is spelt: %s', (heard, text, isEcho) => {
  // Without an end, the piece is still being spoken at 2000.
  expect(detectEcho(heard, [{ text, start: 1000 }], 2000, 1500)).toBe(isEcho);
});

// The same "Yeah." is an answer once the vorl has asked something, even if a statement followed
// the question.
test.each([
  ['Yeah.', 'The café opens at nine.', true],
  ['Mm-hmm. Right, okay.', 'The café opens at nine.', true],
  ['Yeah.', 'Shall I book a table? It has two left.', false],
  ['Okay, stop.', 'The café opens at nine.', false],
  ['No.', 'The café opens at nine.', false],
])('"%s" during "%s" only shows that the owner listens: %s', (heard, text, isListening) => {
  expect(onlyListens(heard, [{ text, start: 1000 }])).toBe(isListening);
});

test('a filler fits what was asked, and is never the last one again', () => {
  const fillers = Array.from({ length: 200 }, () => pickFiller('On it.', 'Schedule a haircut'));
  // Fails both if "On it." comes again and if one of the other three never turns up in the 200
  // picks.
  expect(new Set(fillers)).toEqual(new Set(['Sure, one moment.', 'Let me check.', 'Okay, one second.']));
});
