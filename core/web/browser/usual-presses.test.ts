import { expect, test } from 'vitest';
import { wordsOf } from '../../foundation/text/text.ts';
import { isOtherMeant, isUsualPress } from './usual-presses.ts';

test.each([
  [
    'Put a lamp into my favourites',
    'Add to favourites|Close|Next|Merken|Ajouter au panier|Size L|12:30|Reject cookies',
    true,
  ],
  [
    'Put a lamp into my favourites',
    'Accept offer|Everything is OK|Close account|Cancel|Sell now|Share|€ 500',
    false,
  ],
  ['Renueva mis libros de la biblioteca', 'Renew all', true],
  ['Cancel my yoga booking on Monday', 'Cancel booking|Cancel', true],
  ['Cancel my yoga class on Monday', 'Cancel membership|Cancel all orders', false],
  ['Book me into yoga on Monday', 'Book my mat', true],
  ['Book me into yoga on Monday', 'Cancel booking', false],
])('after "%s" the buttons %s are usual: %s', (said, names, isUsual) => {
  for (const name of names.split('|')) expect(isUsualPress(name, wordsOf(said)), name).toBe(isUsual);
});

test.each([
  ['Cancel my dentist appointment', 'Eye surgery', ['Dentist, at 10'], true],
  ['Cancel my dentist appointment', 'Dentist, at 10', ['Eye surgery'], false],
  ['Book a yoga class this week', 'Yoga on Thursday', ['Yoga on Monday', 'Judo'], false],
])('after "%s" the row "%s" isn’t the one that is meant beside %j: %s', (said, row, others, isOther) => {
  expect(isOtherMeant(row, others, wordsOf(said))).toBe(isOther);
});
