import type { Align, Block } from './blocks.ts';
import { inlineText, parseInline } from './inline-parser.ts';

const MD_MAX_COLUMNS = 24;

type Table = Extract<Block, { kind: 'table' }>;

/** A line of cells over one of dashes, with as many of them. */
export function isTableStart(lines: string[], at: number): boolean {
  const [head = '', delimiters = ''] = lines.slice(at, at + 2);
  if (!head.includes('|') || !/^[ |:-]+$/.test(delimiters)) return false;
  const cells = splitTableRow(delimiters);
  return cells.every((cell) => /^:?-+:?$/.test(cell)) && cells.length === splitTableRow(head).length;
}

/** The cells of a row; "\|" is a bar inside a cell. */
function splitTableRow(line: string): string[] {
  const row = line
    .trim()
    .replace(/^\|/, '')
    .replace(/(?<!\\)\|$/, '');
  return row.split(/(?<!\\)\|/).map((cell) => cell.trim().replaceAll('\\|', '|'));
}

export function tableOf(headLine: string, delimiterLine: string, bodyLines: string[]): Table {
  const head = splitTableRow(headLine).slice(0, MD_MAX_COLUMNS);
  const rows = bodyLines.map((line) => {
    const cells = splitTableRow(line);
    return head.map((_, column) => parseInline(cells[column] ?? ''));
  });
  const delimiters = splitTableRow(delimiterLine);
  return {
    kind: 'table',
    align: head.map((_, column) => alignOf(delimiters[column] ?? '') ?? guessAlign(rows, column)),
    head: head.map((cell) => parseInline(cell)),
    rows,
  };
}

function alignOf(delimiter: string): Align {
  if (delimiter.endsWith(':')) return delimiter.startsWith(':') ? 'center' : 'right';
  return delimiter.startsWith(':') ? 'left' : null;
}

/** Columns of numbers stand to the right. */
function guessAlign(rows: Table['rows'], column: number): Align {
  const texts = rows.map((row) => inlineText(row[column] ?? []).trim()).filter(Boolean);
  const numeric = texts.filter(looksNumeric).length;
  return texts.length >= 2 && numeric >= texts.length * 0.7 ? 'right' : null;
}

/** "$1,200" and "30 kg", but not "A1" or "10 km/h". */
const looksNumeric = (text: string) =>
  text.length <= 24 && /^[^a-z\d]*\d[^a-z]*[a-z]{0,4}[^a-z]*$/i.test(text);
