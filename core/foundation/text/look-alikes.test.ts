/*
 * Checks which names pass for one another, and which letters a name keeps when it is put in plain
 * Latin ones.
 */
import { expect, test } from 'vitest';
import { lookSame, looksLatin, plainName } from './look-alikes.ts';

test.each([
  ['Ana Costa', 'Ana Costa\uFE0F', true],
  ['Ana Costa', 'Ana \u03F9osta\u3164', true],
  ['José', '\u0408\u043E\u0455\u0435', true],
  ['Ian', 'lan', true],
  ['Ana', 'Anna', false],
])('“%s” and “%s” look the same: %s', (one, other, isSame) => {
  expect(lookSame(one, other)).toBe(isSame);
});

// “ᴏ” is itself Latin script, so it is replaced without the name counting as foreign.
test.each([
  ['Le\u1D0F', 'Leo', false],
  ['\u0391na', 'Ana', true],
  ['\u0408\u043E\u0455\u0435', '\u0408\u043E\u0455\u0435', true],
  ['Анна', 'Анна', false],
  ['José', 'José', false],
  ['मीना', 'मीना', false],
])('“%s” is “%s” in plain letters, and it only looks Latin: %s', (name, plain, isOther) => {
  expect([plainName(name), looksLatin(name)]).toEqual([plain, isOther]);
});
