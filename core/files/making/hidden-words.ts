// What a table or an office file holds out of sight: its owner could pass on what they never saw.

import { decodeEntities } from '../../foundation/text/text.ts';

const IS = '\\s*=\\s*["\']';
const HIDES = new RegExp(
  [
    // Sheets, rows and columns, also those that are too narrow to read
    `<(?:\\w+:)?(?:sheet|row|col|sheetFormatPr)\\s(?:[^<>]*\\s)?(?:state${IS}(?:very)?hidden|(?:hidden|zeroHeight)${IS}(?:1|true)|(?:width|ht)${IS}[01]?(?:\\.\\d*)?["'])`,
    `table:(?:visibility${IS}(?:collapse|filter)|display${IS}false)`,
    // A number format that shows nothing
    `formatCode${IS}[^"']{0,100};;;`,
    // Words and slides
    `<w:vanish(?!\\s+w:val${IS}(?:0|false|off))`,
    `text:display${IS}(?:none|true)`,
    `<p:sld\\s(?:[^<>]*\\s)?show${IS}(?:0|false)`,
  ].join('|'),
  'i',
);
const CELL =
  /<(?:\w+:)?c\s(?:[^<>]*\s)?r\s*=\s*["']([A-Z]{1,3})(\d{1,7})["'][^<>]*>\s*<(?:\w+:)?(?:v|is|f)[\s>]/g;
/** Nobody looks for more behind so many empty ones. */
const MOST_EMPTY = { columns: 25, rows: 60 };

/** Whether a part of an office file hides something, or has it far away from all else. */
export function hidesWords(xml: string): boolean {
  if (HIDES.test(xml.includes('&#') ? decodeEntities(xml) : xml)) return true;
  const rows = new Set<number>();
  const columns = new Set<string>();
  for (const [, column = '', row] of xml.matchAll(CELL)) {
    rows.add(Number(row));
    columns.add(column);
  }
  return isFarApart([...columns].map(columnNumber), rows);
}

/** The words that an office file keeps as deleted ones: who gets it can show them again at one click. */
export const deletedWords = (xml: string): string =>
  xml
    .split(/<(?:w:delText|w:moveFrom|text:deletion)(?:\s[^<>]*)?>/)
    .slice(1)
    .map((part) => part.split(/<\/(?:w:delText|w:moveFrom|text:deletion)>/, 1).join())
    .map((words) => decodeEntities(words.replace(/<[^<>]*>/g, '')))
    .join(' ');

/** The same for a table that is plain text. Nobody knows which sign parts its cells. */
export function hasFarCells(table: string): boolean {
  const lines = table.split(/\r?\n/);
  return [',', ';', '\t', '|'].some((comma) => {
    const rows = new Set<number>();
    const columns = new Set<number>();
    for (const [row, line] of lines.entries())
      for (const [column, cell] of line.split(comma).entries())
        if (/[^\s,;|"]/.test(cell)) {
          rows.add(row + 1);
          columns.add(column + 1);
        }
    return isFarApart(columns, rows);
  });
}

const columnNumber = (letters: string): number =>
  [...letters].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0);

const isFarApart = (columns: Iterable<number>, rows: Iterable<number>): boolean =>
  hasGap(columns, MOST_EMPTY.columns) || hasGap(rows, MOST_EMPTY.rows);

function hasGap(places: Iterable<number>, most: number): boolean {
  const sorted = [0, ...places].sort((a, b) => a - b);
  return sorted.some((place, at) => place - (sorted[at - 1] ?? 0) > most);
}
