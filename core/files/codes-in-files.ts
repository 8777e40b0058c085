// What the QR codes in a file say: nobody can read them by eye, and they may pay, or let somebody in.

import { shownCodes } from '#platform/file-formats';
import { fromBase64, utf8ToBytes } from '../foundation/crypto.ts';
import { decodeText } from '../foundation/text/decode-text.ts';
import { sniffType } from './type-sniffing.ts';
import { ZipReader } from './workbooks/zip-reader.ts';

const MOST_UNPACKED_BYTES = 30_000_000;
/** The start of a PNG, JPEG, GIF or PDF file, and all that follows */
const WRITTEN_OUT = /(?:iVBORw|\/9j\/|R0lGOD|JVBERi)[A-Za-z\d+/]{99,}/g;

/** No code fits into an icon. */
const SHORTEST_DRAWING = 500;
const DRAWING = /<(\/?)svg(?=[\s>])/g;
const SVG = '<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"';

/** In a picture, a drawing or a PDF, in those that a page brings along, and in those of a Word file or a .zip. */
export async function codesIn(file: Uint8Array, signal: AbortSignal): Promise<string[]> {
  const pictures = await picturesIn(file);
  return pictures.length > 0 ? shownCodes(pictures, signal) : [];
}

async function picturesIn(file: Uint8Array): Promise<Uint8Array[]> {
  const text = decodeText(file);
  if (text !== null)
    return [...(text.match(WRITTEN_OUT) ?? []).map(fromBase64), ...drawingsIn(text).map(utf8ToBytes)];
  const archive = new ZipReader(Uint8Array.from(file), MOST_UNPACKED_BYTES);
  if (archive.names.length === 0) return /^image\/|pdf$/.test(sniffType(file, '')) ? [file] : [];
  const parts = await Promise.all(archive.names.map((name) => archive.bytes(name)));
  return (await Promise.all(parts.map((part) => (part ? picturesIn(part) : [])))).flat();
}

/** Each from its first tag to its last, with the names of its language, which a page may leave out. */
function drawingsIn(text: string): string[] {
  const drawings: string[] = [];
  let depth = 0;
  let start = 0;
  for (const { 1: isEnd, index } of text.matchAll(DRAWING)) {
    if (!isEnd && depth++ === 0) start = index;
    if (isEnd && depth > 0 && --depth === 0) drawings.push(text.slice(start, index));
  }
  return drawings
    .filter(({ length }) => length > SHORTEST_DRAWING)
    .map((drawing) => `${drawing.replace(/^<svg[^>]*/, withNames).replaceAll('&nbsp;', ' ')}</svg>`);
}

const withNames = (tag: string): string =>
  tag.replace(/\sxmlns(?::xlink)?\s*=\s*(?:"[^"]*"|'[^']*')/g, '').replace('<svg', SVG);
