// Reads CSV and its relatives, and searches a sheet.

import {
  SHEET_LIMITS,
  type Sheet,
  type SheetCell,
  sheetOf,
} from '../../../../core/foundation/vocabulary/sheets.ts';

const DELIMITERS = [',', ';', '\t', '|'];

/** The mark that the first line has most of; the earlier one in a tie. */
function guessDelimiter(text: string, name: string): string {
  if (/\.tsv$/i.test(name)) return '\t';
  const [firstLine = ''] = text.split(/[\r\n]/, 1);
  const count = (mark: string) => firstLine.split(mark).length;
  return DELIMITERS.reduce((best, mark) => (count(mark) > count(best) ? mark : best));
}

export function parseDelimitedText(whole: string, name = 'data.csv'): Sheet {
  const text = whole.replace(/^\ufeff/, '');
  const shown: string[][] = [];
  let [rowCount, colCount] = [0, 0];
  for (const row of rowsOf(text, guessDelimiter(text, name))) {
    if (row.length === 1 && row[0] === '') continue;
    rowCount += 1;
    colCount = Math.max(colCount, row.length);
    if (rowCount <= SHEET_LIMITS.rows) shown.push(row);
  }
  return sheetOf(name.replace(/\.[^.]*$/, '') || 'Sheet', shown, rowCount, colCount);
}

/** A Windows line end gives an empty row, like a blank line. */
function* rowsOf(text: string, delimiter: string): Generator<string[]> {
  let row: string[] = [];
  let field = '';
  let isQuoted = false;
  for (let at = 0; at < text.length; at++) {
    const character = text[at];
    if (isQuoted) {
      if (character !== '"') field += character;
      else if (text[at + 1] === '"') field += text[++at];
      else isQuoted = false;
    } else if (character === '"' && field === '') {
      isQuoted = true;
    } else if (character === delimiter) {
      row.push(field);
      field = '';
    } else if (character === '\n' || character === '\r') {
      yield [...row, field];
      [row, field] = [[], ''];
    } else {
      field += character;
    }
  }
  yield [...row, field];
}

export const cellText = (cell: SheetCell): string => (typeof cell === 'string' ? cell : cell.v);

/** The rows under the header that hold every word, each with its line in the sheet. */
export function filterSheetRows(rows: SheetCell[][], search: string): { line: number; cells: SheetCell[] }[] {
  const terms = search.toLowerCase().split(/\s+/).filter(Boolean);
  const body = rows.slice(1).map((cells, at) => ({ line: at + 2, cells }));
  return body.filter(({ cells }) =>
    terms.every((term) => cells.some((cell) => cellText(cell).toLowerCase().includes(term))),
  );
}
