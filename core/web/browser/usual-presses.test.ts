import { expect, test } from 'vitest';
import { onlyShows, seeks } from './usual-presses.ts';

test.each([
  ['Show more', true],
  ['Mehr anzeigen', true],
  ['View all', true],
  ['All', false],
  ['Show', false],
  ['Show my address', false],
  ['Track location', false],
  ['+', false],
])('“%s” only shows something: %s', (name, is) => {
  expect(onlyShows(name)).toBe(is);
});

test.each([
  ['Go', false],
  ['Find my booking', true],
  ['Go public', false],
  ['Find me on the map', false],
])('“%s” looks for what was filled in: %s', (name, is) => {
  expect(seeks(name)).toBe(is);
});
