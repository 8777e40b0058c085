/*
 * Checks how delimited text is split into cells and how an oversized table is reported.
 */
import { expect, test } from 'vitest';
import { parseDelimitedText } from './delimited-text.ts';

test.each([
  ['a.csv', '\ufeffa;b;c\r\n\r\n1,5;2', 'a|b|c / 1,5|2|'],
  ['a.csv', 'a,b;c', 'a|b;c'],
  ['a.tsv', 'a,b,c\td', 'a,b,c|d'],
  ['a.csv', '"say ""hi"",\nyou",5" nail,""\n', 'say "hi",\nyou|5" nail|'],
])('%s holding %j has the cells %j', (name, text, cells) => {
  const { rows } = parseDelimitedText(text, name);
  expect(rows.map((row) => row.join('|')).join(' / ')).toBe(cells);
});

// The last line's 44 commas make 45 cells, so a row beyond the 2000 kept still sets colCount, and
// the first row, a lone "1", is 40 cells wide.
test('a huge table is counted whole and shown in part', () => {
  const { rows, ...sheet } = parseDelimitedText(`${'1\n'.repeat(400_000)}${','.repeat(44)}`, 'big.csv');
  expect([rows.length, rows[0]?.length]).toEqual([2000, 40]);
  expect(sheet).toEqual({ name: 'big', rowCount: 400_001, colCount: 45, truncated: true });
});
