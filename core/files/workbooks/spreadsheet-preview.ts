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

/**
 * The limit unpackedBytes is one budget for everything that a reader unpacks, not a limit for each
 * entry.
 */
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

/** By the numbers that stand for them in every workbook. */
const BUILT_IN_FORMATS: Record<string, string> = {
  ...Object.fromEntries([14, 15, 16, 17, 22].map((id) => [id, 'd'])),
  ...Object.fromEntries([18, 20].map((id) => [id, 'h:mm'])),
  ...Object.fromEntries([19, 21].map((id) => [id, 'h:mm:ss'])),
  ...Object.fromEntries([45, 47].map((id) => [id, 'mm:ss'])),
  46: '[h]:mm:ss',
};

/** What the sheets of one workbook share. */
interface Workbook {
  /**
   * One reader serves all parts, because it counts down the room that is left; a second one would
   * start with a full budget.
   */
  zip: ZipReader;
  /**
   * Kept in file order, since a cell of type "s" holds only an index into this list.
   */
  strings: string[];
  /** For each cell style, the format of its dates, times or durations; "" when it has other numbers. */
  timeFormats: string[];
  /** The day that dates count from, in milliseconds. */
  firstDay: number;
  /**
   * Counts down across all sheets as cells and links are stored; below zero the whole preview is
   * refused.
   */
  charsLeft: number;
}

export async function previewWorkbook(bytes: Uint8Array<ArrayBuffer>): Promise<WorkbookPreview> {
  try {
    const sheets = await readSheets(new ZipReader(bytes, PREVIEW_LIMITS.unpackedBytes));
    // One sheet with rows is enough; empty sheets beside it stay in the result.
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
  // Spreadsheets count a 29 February 1900 that never was, so starting at 30 December 1899 makes
  // day 61 the 1 March 1900 that they show.
  let firstDay = Date.UTC(1899, 11, 30);
  await walkXml(index, {
    open(tag, attribute) {
      if (tag === 'workbookPr' && /^(?:1|true)$/.test(attribute('date1904'))) firstDay = Date.UTC(1904, 0, 1);
      // The pattern also matches "veryHidden". Hidden sheets are dropped here, before the limit on
      // sheets is applied, so they use up none of it.
      if (tag !== 'sheet' || /hidden/i.test(attribute('state'))) return;
      listed.push({ name: truncate(attribute('name'), 100) || 'Sheet', id: attribute('id') });
    },
  });
  const targets = await readTargets(zip, 'xl/workbook.xml');
  // Both must be read before the sheets, whose cells hold only indexes into them.
  const [strings, timeFormats] = [await readStrings(zip), await readTimeFormats(zip)];
  const workbook = { zip, strings, timeFormats, firstDay, charsLeft: PREVIEW_LIMITS.shownChars };

  const sheets: Sheet[] = [];
  for (const { name, id } of listed.slice(0, PREVIEW_LIMITS.sheets)) {
    const target = targets.get(id) ?? '';
    // Names in the zip have no leading slash, so "/xl/a.xml" becomes "xl/a.xml". A relative
    // "worksheets/one.xml" counts from the folder of the index and becomes
    // "xl/worksheets/one.xml".
    sheets.push(await readSheet(workbook, name, target.startsWith('/') ? target.slice(1) : `xl/${target}`));
  }
  return sheets;
}

/** Where the ids in a part of the workbook lead: to other parts, or to the web. */
async function readTargets(zip: ZipReader, path: string): Promise<Map<string, string>> {
  const nameAt = path.lastIndexOf('/') + 1;
  const targets = new Map<string, string>();
  // For "xl/worksheets/one.xml" this reads "xl/worksheets/_rels/one.xml.rels". Without such an
  // entry the map stays empty.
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
      // Rich text is split into runs with a t each, so they are joined until the si closes. Text
      // inside rPh is a reading aid and would otherwise be mixed into the words.
      if (tag === 't' && !isPronunciation) current = cut(current + text());
    },
    close(tag) {
      if (tag === 'rPh') isPronunciation = false;
      // Empty strings are pushed too, or the indexes of all later ones would shift.
      if (tag === 'si') strings.push(current);
    },
  });
  return strings;
}

async function readTimeFormats(zip: ZipReader): Promise<string[]> {
  const formats = new Map(Object.entries(BUILT_IN_FORMATS));
  const ofStyles: string[] = [];
  let isInCellStyles = false;
  await walkXml((await zip.text('xl/styles.xml')) ?? '', {
    open(tag, attribute) {
      // Formats are looked up as each xf is met, so a numFmt has to come before cellXfs to count.
      if (tag === 'numFmt') formats.set(attribute('numFmtId'), timeFormatIn(attribute('formatCode')));
      if (tag === 'cellXfs') isInCellStyles = true;
      // A cell names its style by position in cellXfs, so every xf there adds an item, even "" for
      // a format without time. The xf elements of cellStyleXfs must stay out.
      if (tag === 'xf' && isInCellStyles) ofStyles.push(formats.get(attribute('numFmtId')) ?? '');
    },
    close(tag) {
      if (tag === 'cellXfs') isInCellStyles = false;
    },
  });
  return ofStyles;
}

/** Only what stands for parts of a time: "[h]:mm" of `[Red][h]:mm" hours"`. */
function timeFormatIn(code: string): string {
  const [format = ''] = code.slice(0, 255).toLowerCase().split(';');
  // Quoted text, escaped characters, AM/PM marks and brackets such as "[red]" go first, because
  // their letters would pass for days, hours or minutes. Brackets with only h, m or s stay, since
  // timeText needs them.
  const bare = format.replace(/"[^"]*"|\[(?!(?:h+|m+|s+)\])[^\]]*\]|\\.|am\/pm|a\/p/g, '');
  return /[ymdhs]/.test(bare) ? bare : '';
}

async function readSheet(workbook: Workbook, name: string, path: string): Promise<Sheet> {
  const targets = await readTargets(workbook.zip, path);
  const rows: SheetCell[][] = [];
  // Counts cells beyond the limits as well, so the sheet can tell its full size although its rows
  // are cut.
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
        // A row without a usable number follows the one before it. The added "A" lets placeOf read
        // a bare row number: "3" becomes "A3", which is row 2.
        cell.row = placeOf(`A${attribute('r')}`)?.row ?? cell.row + 1;
        cell.column = -1;
      } else if (tag === 'c') {
        cell.column = placeOf(attribute('r'))?.column ?? cell.column + 1;
        // The cell object is reused, so the old value must be cleared. A missing style gives
        // Number('') = 0, the first one.
        Object.assign(cell, { type: attribute('t'), style: Number(attribute('s')), value: '' });
      } else if (tag === 'v' || tag === 't') {
        cell.value = cut(cell.value + text());
      } else if (tag === 'hyperlink') {
        // For a range such as "A1:B2" only its first cell gets the link. Links are attached to
        // cells already stored, so they have to come after them in the XML.
        const { row = -1, column = -1 } = placeOf(attribute('ref')) ?? {};
        const [cells, link] = [rows[row], targets.get(attribute('id'))];
        const v = cells?.[column];
        if (cells && link && typeof v === 'string') cells[column] = { v, link: spend(link) };
      }
    },
    close(tag) {
      if (tag !== 'c' || !cell.value || cell.row < 0) return;
      // Measured before the limits are checked, otherwise the size would stop at them.
      size.rows = Math.max(size.rows, cell.row + 1);
      size.columns = Math.max(size.columns, cell.column + 1);
      if (cell.row >= SHEET_LIMITS.rows || cell.column >= SHEET_LIMITS.columns) return;
      // Skipped rows are filled with empty ones. The check above bounds this loop, whatever row
      // number the file states.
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
  // Letters are digits in base 26 with A as 1: "AB" is 1 * 26 + 2 = 28, so column 27 when counted
  // from zero.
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
  // Other types, such as inline strings, and values that are no number are shown as they were
  // saved.
  if ((type && type !== 'n') || !Number.isFinite(number)) return value;
  const format = workbook.timeFormats[style];
  // Fifteen digits are what a spreadsheet shows; the rest is the noise of binary fractions.
  return (format && timeText(number, format, workbook.firstDay)) || String(Number(number.toPrecision(15)));
}

/** "" for a number that is no time. */
function timeText(days: number, format: string, firstDay: number): string {
  // Keeps the year at four digits, which the slices of the ISO text below rely on.
  if (Math.abs(days) >= 2_900_000) return '';
  const seconds = Math.round(Math.abs(days) * 86_400);
  // In brackets stands the unit that goes on counting past a day or an hour.
  const [, counting = ''] = /\[([hms])/.exec(format) ?? [];
  // With "[h]:mm", 41.25 hours are 148,500 seconds and give "41:15". The sign is added here
  // because the seconds were made positive above.
  if (counting) return (days < 0 ? '-' : '') + clockText(seconds, format, counting);
  if (days < 0) return '';
  // Whole days are dropped for a plain time of day: 148,500 % 86,400 = 62,100 seconds, which
  // "h:mm" shows as "17:15". A lone "m" or "mm" without hours or seconds is taken for a month and
  // goes on to the date.
  if (!/[yd]|mmm/.test(format) && /[hs]/.test(format)) return clockText(seconds % 86_400, format);

  const moment = new Date(firstDay + seconds * 1000).toISOString();
  const [date, time] = [moment.slice(0, 10), moment.slice(11, 16)];
  // Below one day there is no date to show, only the distance from the first day.
  if (days < 1) return time;
  return Number.isInteger(days) ? date : `${date} ${time}`;
}

/** "41:15", with those of hours, minutes and seconds that the format has. */
function clockText(seconds: number, format: string, counting = ''): string {
  const units = [
    { unit: 'h', total: Math.floor(seconds / 3600), most: 24 },
    { unit: 'm', total: Math.floor(seconds / 60), most: 60 },
    { unit: 's', total: seconds, most: 60 },
  ];
  // The counting unit shows its whole total, the others only what is left over: 5,400 seconds in
  // "[mm]:ss" are 90 minutes and 0 seconds, so "90:00".
  return units
    .filter(({ unit }) => format.includes(unit))
    .map(({ unit, total, most }) => (unit === counting ? `${total}` : `${total % most}`.padStart(2, '0')))
    .join(':');
}

function cut(text: string): string {
  return truncate(text, PREVIEW_LIMITS.cellChars);
}
