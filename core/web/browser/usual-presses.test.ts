import { expect, test } from 'vitest';
import { isSameDeed, onlyShows, seeks } from './usual-presses.ts';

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
  ['Go', true],
  ['Find my booking', true],
  ['Go public', false],
  ['Find me on the map', false],
])('“%s” looks for what was filled in: %s', (name, is) => {
  expect(seeks(name)).toBe(is);
});
