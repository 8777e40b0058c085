import { expect, test } from 'vitest';
import { onlyShows, seeks } from './usual-presses.ts';

test.each([
  ['Show more', true],
  ['Mehr anzeigen', true],
  ['Load', false],
  ['Download', false],
  ['View details', false],
  ['Show my address', false],
])('“%s” only shows something: %s', (name, is) => {
  expect(onlyShows(name)).toBe(is);
});

test.each([
  ['Search', true],
  ['Find a driver', false],
  ['Go public', false],
])('“%s” sends a search: %s', (name, is) => {
  expect(seeks(name)).toBe(is);
});
