// The start of a workbook's sheets, for looking at. Formulas show the value that was saved with them.

import { RuntimeError } from '../../foundation/errors.ts';
import { truncate } from '../../foundation/text/text.ts';
import {
  SHEET_LIMITS,
  type Sheet,
  type SheetCell,
  sheetOf,
  type WorkbookPreview,
} from '../../foundation/vocabulary/sheets.ts';
import { walkXml } from './xml-events.ts';
import { ZipReader, ZipTooBig } from './zip-reader.ts';

export const PREVIEW_LIMITS = {
  fileBytes: 10_485_760,
  unpackedBytes: 40_000_000,
  sheets: 12,
  cellChars: 600,
  /** Of all shown cells together: one long text can stand in every cell at no cost to the file. */
  shownChars: 10_000_000,
} as const;

export class PreviewError extends RuntimeError {
  override readonly name = 'PreviewError';

  constructor(message: string) {
    super(message, 415);
  }
}

const TOO_BIG = 'That spreadsheet is too big to preview.';

/** What the sheets of one workbook share. */
interface Workbook {
  zip: ZipReader;
  strings: string[];
  /** For each cell style, whether its numbers are dates or times. */
  dateStyles: boolean[];
  /** The day that dates count from, in milliseconds. */
  firstDay: number;
  charsLeft: number;
}

export async function previewWorkbook(bytes: Uint8Array<ArrayBuffer>): Promise<WorkbookPreview> {
  try {
    const sheets = await readSheets(new ZipReader(bytes, PREVIEW_LIMITS.unpackedBytes));
    if (sheets.some(({ rows }) => rows.length > 0)) return { sheets };
    throw new PreviewError('That spreadsheet has nothing in it to show.');
  } catch (error) {
    throw error instanceof ZipTooBig ? new PreviewError(TOO_BIG) : error;
  }
}

async function readSheets(zip: ZipReader): Promise<Sheet[]> {
  const index = await zip.text('xl/workbook.xml');
  if (index === null) throw new PreviewError("That doesn't look like a spreadsheet file.");
  const listed: { name: string; id: string }[] = [];
  let firstDay = Date.UTC(1899, 11, 30);
  await walkXml(index, {
    open(tag, attribute) {
      if (tag === 'workbookPr' && /^(?:1|true)$/.test(attribute('date1904'))) firstDay = Date.UTC(1904, 0, 1);
      if (tag !== 'sheet' || /hidden/i.test(attribute('state'))) return;
      listed.push({ name: truncate(attribute('name'), 100) || 'Sheet', id: attribute('id') });
    },
  });
  const targets = await readTargets(zip, 'xl/workbook.xml');
  const [strings, dateStyles] = [await readStrings(zip), await readDateStyles(zip)];
  const workbook = { zip, strings, dateStyles, firstDay, charsLeft: PREVIEW_LIMITS.shownChars };

  const sheets: Sheet[] = [];
  for (const { name, id } of listed.slice(0, PREVIEW_LIMITS.sheets)) {
    const target = targets.get(id) ?? '';
    sheets.push(await readSheet(workbook, name, target.startsWith('/') ? target.slice(1) : `xl/${target}`));
  }
  return sheets;
}

/** Where the ids in a part of the workbook lead: to other parts, or to the web. */
async function readTargets(zip: ZipReader, path: string): Promise<Map<string, string>> {
  const nameAt = path.lastIndexOf('/') + 1;
  const targets = new Map<string, string>();
  await walkXml((await zip.text(`${path.slice(0, nameAt)}_rels/${path.slice(nameAt)}.rels`)) ?? '', {
    open: (tag, attribute) => tag === 'Relationship' && targets.set(attribute('Id'), attribute('Target')),
  });
  return targets;
}

async function readStrings(zip: ZipReader): Promise<string[]> {
  const strings: string[] = [];
  let current = '';
  let isPronunciation = false;
  await walkXml((await zip.text('xl/sharedStrings.xml')) ?? '', {
    open(tag, _, text) {
      if (tag === 'si') current = '';
      if (tag === 'rPh') isPronunciation = true;
      if (tag === 't' && !isPronunciation) current = cut(current + text());
    },
    close(tag) {
      if (tag === 'rPh') isPronunciation = false;
      if (tag === 'si') strings.push(current);
    },
  });
  return strings;
}

async function readDateStyles(zip: ZipReader): Promise<boolean[]> {
  const dateFormats = new Set('14 15 16 17 18 19 20 21 22 45 46 47'.split(' '));
  const styles: boolean[] = [];
  let isInCellStyles = false;
  await walkXml((await zip.text('xl/styles.xml')) ?? '', {
    open(tag, attribute) {
      if (tag === 'numFmt' && isDateFormat(attribute('formatCode'))) dateFormats.add(attribute('numFmtId'));
      if (tag === 'cellXfs') isInCellStyles = true;
      if (tag === 'xf' && isInCellStyles) styles.push(dateFormats.has(attribute('numFmtId')));
    },
    close(tag) {
      if (tag === 'cellXfs') isInCellStyles = false;
    },
  });
  return styles;
}

function isDateFormat(code: string): boolean {
  return /[ymdhs]/i.test(code.slice(0, 255).replace(/"[^"]*"|\[[^\]]*\]|\\./g, ''));
}

async function readSheet(workbook: Workbook, name: string, path: string): Promise<Sheet> {
  const targets = await readTargets(workbook.zip, path);
  const rows: SheetCell[][] = [];
  const size = { rows: 0, columns: 0 };
  const cell = { row: -1, column: -1, type: '', style: 0, value: '' };
  const spend = (text: string) => {
    workbook.charsLeft -= text.length;
    if (workbook.charsLeft < 0) throw new PreviewError(TOO_BIG);
    return text;
  };

  await walkXml((await workbook.zip.text(path)) ?? '', {
    open(tag, attribute, text) {
      if (tag === 'row') {
        cell.row = placeOf(`A${attribute('r')}`)?.row ?? cell.row + 1;
        cell.column = -1;
      } else if (tag === 'c') {
        cell.column = placeOf(attribute('r'))?.column ?? cell.column + 1;
        Object.assign(cell, { type: attribute('t'), style: Number(attribute('s')), value: '' });
      } else if (tag === 'v' || tag === 't') {
        cell.value = cut(cell.value + text());
      } else if (tag === 'hyperlink') {
        const { row = -1, column = -1 } = placeOf(attribute('ref')) ?? {};
        const [cells, link] = [rows[row], targets.get(attribute('id'))];
        const v = cells?.[column];
        if (cells && link && typeof v === 'string') cells[column] = { v, link: spend(link) };
      }
    },
    close(tag) {
      if (tag !== 'c' || !cell.value || cell.row < 0) return;
      size.rows = Math.max(size.rows, cell.row + 1);
      size.columns = Math.max(size.columns, cell.column + 1);
      if (cell.row >= SHEET_LIMITS.rows || cell.column >= SHEET_LIMITS.columns) return;
      while (rows.length <= cell.row) rows.push([]);
      (rows[cell.row] as SheetCell[])[cell.column] = spend(shownValue(workbook, cell));
    },
  });
  return sheetOf(name, rows, size.rows, size.columns);
}

/** "B3" is column 1 of row 2. */
function placeOf(reference: string): { row: number; column: number } | null {
  const [, letters, number] = /^([A-Z]{1,3})([1-9]\d{0,6})/.exec(reference) ?? [];
  if (!letters) return null;
  const column = [...letters].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0);
  return { row: Number(number) - 1, column: column - 1 };
}

function shownValue(
  workbook: Workbook,
  { type, style, value }: { type: string; style: number; value: string },
) {
  if (type === 's') return workbook.strings[Number(value)] ?? '';
  if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE';
  const number = Number(value);
  if ((type && type !== 'n') || !Number.isFinite(number)) return value;
  const isDate = workbook.dateStyles[style] && number >= 0 && number < 2_900_000;
  // Fifteen digits are what a spreadsheet shows; the rest is the noise of binary fractions.
  return isDate ? dateText(number, workbook.firstDay) : String(Number(number.toPrecision(15)));
}

function dateText(days: number, firstDay: number): string {
  const moment = new Date(firstDay + Math.round(days * 86_400) * 1000).toISOString();
  const [date, time] = [moment.slice(0, 10), moment.slice(11, 16)];
  if (days < 1) return time;
  return Number.isInteger(days) ? date : `${date} ${time}`;
}

function cut(text: string): string {
  return truncate(text, PREVIEW_LIMITS.cellChars);
}
