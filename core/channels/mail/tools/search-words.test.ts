/*
 * Pins down how searchWords treats quotes, brackets and numbers: “4-8” has two digits and goes.
 */
import { expect, test } from 'vitest';
import { searchWords } from './search-words.ts';

test.each([
  ['bike “on Saturday” (Eve)', ['bike', 'on Saturday', 'Eve']],
  ['invoice 2026 no 4', ['invoice', '2026', 'no']],
  ['48 “is 48” 4-8', ['is']],
])('“%s” looks for %j', (query, words) => {
  expect(searchWords(query)).toEqual(words);
});
