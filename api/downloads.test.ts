/*
 * Checks by tables how a Range header becomes a byte range and how a file's name is written into a
 * content-disposition header.
 */
import { expect, test } from 'vitest';
import { contentDisposition, parseRange } from './downloads.ts';

// Ends are inclusive, so the last of 10 bytes is 9, and an end beyond it is cut back. Null stands
// for the whole file.
test.each([
  ['bytes=0-', 10, { start: 0, end: 9 }],
  ['bytes=-3', 10, { start: 7, end: 9 }],
  ['bytes=2-99', 10, { start: 2, end: 9 }],
  ['bytes=-20', 10, { start: 0, end: 9 }],
  ['bytes=-0', 10, 'unsatisfiable'],
  ['bytes=10-', 10, 'unsatisfiable'],
  ['bytes=5-2', 10, 'unsatisfiable'],
  ['bytes=-5', 0, 'unsatisfiable'],
  ['bytes=0-1,4-5', 10, null],
  ['bytes=-', 10, null],
  [undefined, 10, null],
])('%s of %d bytes is %j', (header, size, range) => {
  expect(parseRange(header, size)).toEqual(range);
});

test.each([
  ['Café; (1).pdf', `filename="Caf__ (1).pdf"; filename*=UTF-8''Caf%C3%A9%3B%20%281%29.pdf`],
  ['\ud800"', `filename="__"; filename*=UTF-8''__`],
  [' ', `filename="file"; filename*=UTF-8''%20`],
])('a file called %j keeps its name', (name, header) => {
  expect(contentDisposition('inline', name)).toBe(`inline; ${header}`);
});
