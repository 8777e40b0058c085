// The words of an office file, to look for something in them.

import { decodeEntities } from '../../foundation/text/text.ts';
import { isWorkbook } from '../../foundation/vocabulary/sheets.ts';
import { PREVIEW_LIMITS, previewWorkbook } from './spreadsheet-preview.ts';
import { ZipReader } from './zip-reader.ts';

const HOLDS_WORDS = /(?:^word\/\w+|^content|^ppt\/slides\/\w+)\.xml$/;

/** Its cells have a comma between them. What is no office file has no words. */
export async function officeText(
  file: { name: string; type: string },
  bytes: Uint8Array<ArrayBuffer>,
): Promise<string> {
  if (isWorkbook(file)) {
    const { sheets } = await previewWorkbook(bytes);
    const rows = sheets.flatMap((sheet) => sheet.rows);
    return rows
      .map((row) => row.map((cell) => (typeof cell === 'string' ? cell : cell.v)).join(', '))
      .join('\n');
  }
  const zip = new ZipReader(bytes, PREVIEW_LIMITS.unpackedBytes);
  const parts = await Promise.all(
    zip.names.filter((name) => HOLDS_WORDS.test(name)).map((name) => zip.text(name)),
  );
  const words = parts.join('\n').replace(/<\/\w+:(?:p|table-cell)>/g, '\n');
  return decodeEntities(words.replace(/<[^<>]*>/g, ''));
}
