// A phone writes into each photo where and when it was taken, and any program can add notes that nobody sees.

import { concatBytes, utf8ToBytes } from '../../foundation/crypto.ts';

const PNG = [0x89, ...utf8ToBytes('PNG\r\n\x1a\n')];
/** Parts of a PNG that change how it looks */
const SEEN_IN_PNG = /^(?:[A-Z]...|tRNS|gAMA|cHRM|sRGB|iCCP|cICP|sBIT|pHYs|bKGD|acTL|fcTL|fdAT)$/;

const START = 0xd8;
const END = 0xd9;
const SCAN = 0xda;
const COMMENT = 0xfe;
const EXIF = 0xe1;
const ORIENTATION = 0x0112;

/** A photo or drawing with all that is seen of it, and nothing else; other kinds, and what can't be read, as they are. */
export function withoutNotes(bytes: Uint8Array): Uint8Array {
  try {
    if (PNG.every((byte, at) => bytes[at] === byte)) return plainPng(bytes);
    return bytes[0] === 0xff && bytes[1] === START ? plainJpeg(bytes) : bytes;
  } catch (error) {
    // A length there leads beyond the end.
    if (error instanceof RangeError) return bytes;
    throw error;
  }
}

function plainPng(bytes: Uint8Array): Uint8Array {
  const view = viewOf(bytes);
  const kept = [bytes.subarray(0, PNG.length)];
  for (let at = PNG.length, kind = ''; kind !== 'IEND'; ) {
    kind = nameAt(bytes, at + 4, 4);
    const next = at + 12 + view.getUint32(at);
    if (SEEN_IN_PNG.test(kind)) kept.push(bytes.subarray(at, next));
    at = next;
  }
  return concatBytes(...kept);
}

function plainJpeg(bytes: Uint8Array): Uint8Array {
  const view = viewOf(bytes);
  const kept = [bytes.subarray(0, 2)];
  // Some lack their end, and are shown all the same.
  for (let at = 2, marker = START; marker !== END && at < bytes.length; ) {
    if (bytes[at] !== 0xff) return bytes;
    marker = view.getUint8(at + 1);
    const inside = at + 4;
    let next = marker === END ? at + 2 : at + 2 + view.getUint16(at + 2);
    if (marker === SCAN) while (next < bytes.length && !isMarker(bytes, next)) next++;
    if (marker === EXIF) kept.push(...turnedLike(bytes.subarray(inside, next)));
    else if (isSeen(marker, nameAt(bytes, inside, 11))) kept.push(bytes.subarray(at, next));
    at = next;
  }
  return concatBytes(...kept);
}

/** Within the dots, 0xff stands before a zero or a number from 0 to 7. */
function isMarker(bytes: Uint8Array, at: number): boolean {
  const marker = bytes[at + 1] ?? 0;
  return bytes[at] === 0xff && marker !== 0 && !(marker >= 0xd0 && marker < START);
}

/** Of what programs add, colours matter. */
const isSeen = (marker: number, name: string): boolean =>
  marker !== COMMENT && (marker < 0xe0 || marker > 0xef || /^(?:JFIF|ICC_PROFILE|Adobe)/.test(name));

/** The same note with nothing but which side is up. */
function turnedLike(note: Uint8Array): Uint8Array[] {
  const tiff = viewOf(note.subarray(6));
  if (nameAt(note, 0, 4) !== 'Exif') return [];
  const isLittle = tiff.getUint8(0) === 0x49;
  const first = tiff.getUint32(4, isLittle);
  for (let entry = 0; entry < tiff.getUint16(first, isLittle); entry++) {
    const at = first + 2 + 12 * entry;
    if (tiff.getUint16(at, isLittle) !== ORIENTATION) continue;
    const side = tiff.getUint16(at + 8, isLittle);
    const told = [0, 42, 0, 0, 0, 8, 0, 1, 1, 0x12, 0, 3, 0, 0, 0, 1, 0, side, 0, 0, 0, 0, 0, 0];
    return [Uint8Array.of(0xff, EXIF, 0, 34, ...utf8ToBytes('Exif\0\0MM'), ...told)];
  }
  return [];
}

const viewOf = (bytes: Uint8Array): DataView => new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
const nameAt = (bytes: Uint8Array, at: number, length: number): string =>
  String.fromCharCode(...bytes.subarray(at, at + length));
