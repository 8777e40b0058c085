import { expect, test } from 'vitest';
import { wordsOf } from '../../foundation/text/text.ts';
import { isUsualPress } from './usual-presses.ts';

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
