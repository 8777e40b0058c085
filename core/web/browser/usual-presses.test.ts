import { expect, test } from 'vitest';
import { isSameDeed, leadToPaying, onlyShows } from './usual-presses.ts';

test.each([
  ['Book (20:00)', 'Book (20:30)', true],
  ['Cancel (Ana)', 'Cancel', true],
  ['Cancel (Ana)', 'Cancel (Bob)', false],
  ['Renew (Soups)', 'Renew', false],
])('after "%s", "%s" does the same again: %s', (one, other, is) => {
  expect(isSameDeed(one, other)).toBe(is);
});

test.each([
  ['Show more', true],
  ['Mehr anzeigen', true],
  ['Show my address', false],
  ['Track location', false],
  ['+', false],
])('“%s” only shows something: %s', (name, is) => {
  expect(onlyShows(name)).toBe(is);
});

test.each([
  ['Add to basket|Checkout|Continue|Next', true],
  ['Checkout|Messages (1)', false],
  ['Add to basket|Show messages', false],
  ['Next', false],
])('pressing %s leads on to where a basket is paid: %s', (names, leads) => {
  expect(leadToPaying(names.split('|').reverse())).toBe(leads);
});
