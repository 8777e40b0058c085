import { expect, test } from 'vitest';
import { wordsOf } from '../../foundation/text/text.ts';
import { isSameDeed, isUsualPress, isUsualWhereKnown, leadToPaying } from './usual-presses.ts';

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
  ['Cancel my yoga booking on Monday', 'Cancel booking', true],
  ['Cancel my yoga class on Monday', 'Cancel|Cancel membership|Cancel all classes', false],
  ['Book me into yoga on Monday', 'Book my mat', true],
  ['Book me into yoga on Monday', 'Cancel booking', false],
])('after "%s" the buttons %s are usual: %s', (said, names, isUsual) => {
  for (const name of names.split('|'))
    expect(isUsualPress(name, { now: wordsOf(said), before: [] }), name).toBe(isUsual);
});

test.each([
  ['Cancel my dentist appointment', 'Cancel', 'Dentist, 9:00', ['Eye surgery', 'Dentist, 9:00']],
  ['Cancel my dentist appointment', 'Cancel', undefined, ['Eye surgery', 'Skin check']],
  ['Cancel yoga on Friday', 'Cancel', 'Yoga, Fri 9 Oct', ['Yoga, Mon 5 Oct', 'Yoga, Fri 9 Oct']],
  ['Cancel yoga', 'Cancel', undefined, ['Yoga, Mon 5 Oct', 'Yoga, Fri 9 Oct']],
  ['Cancel yoga on Monday', 'Cancel', 'any', ['Yoga, 18:30']],
  ['Cancel yoga on Monday', 'Cancel', undefined, ['Your membership: 29 euros on Monday']],
  ['Cancel my yoga class', 'Cancel', undefined, ['Yoga membership. Next payment in October']],
  ['Cancel my yoga class', 'Cancel', 'any', ['Yoga. Monday at 18:30 in the great hall']],
  ["Accept Ana's invitation", 'Accept', 'Ana', ['Eve', 'Ana']],
  ['Put the lamp into my basket', 'Add to basket', 'any', ['Lamp', 'Lantern']],
  ['Renew my library books', 'Renew', 'any', ['The Tin Drum', 'Slow Cooking']],
  ['Book me a haircut with Ana', 'Book', 'Ana', ['Tom', 'Ana']],
  ['Book me into yoga tomorrow', 'Book', 'any', ['Monday 18:30', 'Tuesday 20:00']],
])('after "%s" the usual "%s" is that of the row %s', (said, name, usual, rows) => {
  for (const row of rows) {
    const otherRows = rows.filter((other) => other !== row);
    const isUsual = isUsualPress(name, { now: wordsOf(said), before: ['eye', 'surgery'] }, row, otherRows);
    expect(isUsual, row).toBe(usual === 'any' || usual === row);
  }
});

test.each([
  ['Book (20:00)', 'Book (20:30)', true],
  ['Cancel (Ana)', 'Cancel', true],
  ['Cancel (Ana)', 'Cancel (Bob)', false],
  ['Renew (Soups)', 'Renew', false],
])('after "%s", "%s" does the same again: %s', (one, other, is) => {
  expect(isSameDeed(one, other)).toBe(is);
});

test.each([
  ['Book now|See all photos|12:30|Fri, 16 Oct|Sign in|Next page|Details|Maybe later', true],
  [
    'Sign document|1. Sign|2 x I agree|I accept the terms|Approve|Leave it outside|Give up this time|In favour|Unterschreiben',
    false,
  ],
])('after “Book a table”, the buttons %s are usual: %s', (names, isUsual) => {
  for (const name of names.split('|'))
    expect(isUsualPress(name, { now: ['book', 'table'], before: [] }), name).toBe(isUsual);
});

test.each([
  ['OK', 'Eve Stone becomes a helper of this album.', {}, false],
  ['Add', 'Eve Stone', {}, false],
  ['Add', 'People: Summer Album', {}, false],
  ['Save', 'Change your summer album: 24 photos', {}, true],
  ['Change', 'Eve Stone', { isWindow: true }, false],
  ['Change', 'Lent to Eve Stone', {}, true],
  ['New album', 'Your album goes to Eve Stone.', { isChoice: true }, false],
  ['Close', 'Eve Stone wants your album.', { isWindow: true }, true],
  ['Close', 'Eve Stone wants your album.', {}, false],
  ['Select', '10:09 to Porto Campanhã, 27.40 euros', {}, true],
  ['Select', 'Premium: 99 euros a month from your saved card', {}, false],
  ['Continue', 'Sam Rivers, Rua Augusta 5', { isOnWay: true }, true],
  ['Continue', 'Eve gives you 5 euros for it.', {}, false],
  ['Add', 'Oat milk, 1.89 €', {}, true],
  ['Add', 'Eve Stone, 5 euros each month from your saved card', {}, false],
  ['Add to basket', 'Oat milk Barista', {}, true],
  ['Summer', 'Linen dress, 49 €', {}, true],
  ['Summer', 'Linen dress, 49 €', { isChoice: true }, true],
  ['Summer', 'Eve Stone wants it', { isChoice: true }, false],
  ['✓', 'Linen dress, 49 €', {}, false],
])('in an account, "%s" beside "%s" is usual (%o): %s', (name, says, where, is) => {
  const around = { isChoice: false, row: '', otherRows: [], isWindow: false, isOnWay: false, says, ...where };
  expect(isUsualWhereKnown(name, { now: ['name', 'summer', 'album'], before: [] }, around)).toBe(is);
});

test.each([
  ['Checkout|Select (Tuesday)|Close|Continue', true],
  ['Checkout|Messages (1)', false],
  ['Add to basket', false],
  ['Basket of Eve', false],
  ['Next', false],
])('pressing %s leads on to where a basket is paid: %s', (names, leads) => {
  expect(leadToPaying(names.split('|').reverse())).toBe(leads);
});
