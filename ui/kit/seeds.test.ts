/*
 * Pins the text hash and the seeded numbers to exact values, so a change to a constant or a shift
 * in either fails here.
 */
import { expect, test } from 'vitest';
import { fnv1a, hashUnit, seededRandom } from './seeds.ts';

test('a text has the FNV-1a hash that other devices find too', () => {
  expect([fnv1a(''), fnv1a('a'), fnv1a('foobar')]).toEqual([2166136261, 0xe40c292c, 0xbf9cf968]);
});

test('a seed repeats its numbers', () => {
  const draws = Array.from({ length: 3 }, seededRandom(1));
  expect(draws).toEqual([0.6270739405881613, 0.002735721180215478, 0.5274470399599522]);
  expect(hashUnit(1)).toBe(draws[0]);
});
