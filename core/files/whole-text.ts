// All that somebody can read in a file, to look for something in it.

import { pdfText } from '#platform/file-formats';
import { decodeText } from '../foundation/text/decode-text.ts';
import { decodeEntities } from '../foundation/text/text.ts';
import { isWorkbook } from '../foundation/vocabulary/sheets.ts';
import { typeByName } from './file-types.ts';
import { PREVIEW_LIMITS, previewWorkbook } from './workbooks/spreadsheet-preview.ts';
import { ZipReader } from './workbooks/zip-reader.ts';

const IS_MEDIA = /^(?:image\/(?!svg)|audio|video)/;

/** With all files in an archive, and whatever stands at the foot of a page. The cells of a workbook have a comma between them. */
export async function wholeText(
  file: { name: string; type: string },
  bytes: Uint8Array<ArrayBuffer>,
  signal: AbortSignal,
): Promise<string> {
  // An archive can hold itself.
  signal.throwIfAborted();
  if (file.type === 'application/pdf') return (await pdfText(bytes, Infinity, signal)).text;
  const { sheets } = isWorkbook(file) ? await previewWorkbook(bytes) : { sheets: [] };
  const rows = sheets.flatMap((sheet) => sheet.rows);
  const cells = rows.map((row) => row.map((cell) => (typeof cell === 'string' ? cell : cell.v)).join(', '));
  const archive = new ZipReader(bytes, PREVIEW_LIMITS.unpackedBytes);
  const parts = archive.names.filter((name) => !IS_MEDIA.test(typeByName(name)));
  const textIn = async (name: string) =>
    wholeText({ name, type: typeByName(name) }, Uint8Array.from((await archive.bytes(name)) ?? []), signal);
  const texts = await Promise.all(parts.map(textIn));
  return [...cells, ...texts, shownIn(file.name, decodeText(bytes) ?? '')].join('\n');
}

function shownIn(name: string, text: string): string {
  // An office file has ".rels" and ".rdf" in it, whose tags name sites that nobody sees.
  if (!/html|xml|octet-stream/.test(typeByName(name))) return text;
  // Of a workbook's cells, these are mostly the numbers of their words.
  const words = text
    .replace(/<v>[^<]*/g, '')
    .replace(/<\/(?:\w+:)?(?:p|table-cell|t[dr]|div|li|h\d|si|is)>/g, '\n');
  return decodeEntities(words.replace(/<[^<>]*>/g, ''));
}
