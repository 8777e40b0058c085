// What a file is, going by its first bytes. Its name only tells apart what begins alike.

import { decodeText } from '../foundation/text/decode-text.ts';
import { typeByName, UNKNOWN_TYPE } from './file-types.ts';

const LOOKED_AT = 4096;

/** Tried in this order on the start of the file, written in hexadecimal. */
const SIGNATURES: [start: RegExp, type: string][] = [
  [/^89504e470d0a1a0a/, 'image/png'],
  [/^ffd8ff/, 'image/jpeg'],
  [/^474946383[79]61/, 'image/gif'],
  [/^52494646.{8}57454250/, 'image/webp'],
  [/^52494646.{8}57415645/, 'audio/wav'],
  [/^424d.{8}00000000/, 'image/bmp'],
  [/^(?:49492a00|4d4d002a)/, 'image/tiff'],
  [/^255044462d/, 'application/pdf'],
  [/^.{8}66747970617669(?:66|73)/, 'image/avif'],
  [/^.{8}66747970(?:686569|6d696631)/, 'image/heic'],
  [/^.{8}667479704d34(?:41|42)/, 'audio/mp4'],
  [/^.{8}667479707174/, 'video/quicktime'],
  [/^0000.{4}66747970/, 'video/mp4'],
  [/^1a45dfa3/, 'video/webm'],
  [/^4f67675300/, 'audio/ogg'],
  [/^664c6143[08]0/, 'audio/flac'],
  [/^fff[19]/, 'audio/aac'],
  [/^(?:4944330[2-4]|ff[ef][23ab])/, 'audio/mpeg'],
  [/^504b0304/, 'application/zip'],
  [/^1f8b08/, 'application/gzip'],
  [/^377abcaf271c/, 'application/x-7z-compressed'],
  [/^526172211a07/, 'application/vnd.rar'],
  [/^d0cf11e0a1b11ae1/, 'application/x-ole-storage'],
];

/** Wrappers that hold many kinds of file, and the kinds that a name may claim for them. */
const WRAPPERS = new Map([
  ['application/zip', /openxmlformats|opendocument|macroenabled/],
  ['application/x-ole-storage', /msword|ms-excel$|ms-powerpoint/],
  ['video/mp4', /^audio\/mp4$/],
  ['video/webm', /matroska/],
]);

/** Tried in this order on the start of a text. */
const OPENINGS: [start: RegExp, type: string][] = [
  [/^(?:<[?!][^>]*>\s*)*<svg[\s>]/i, 'image/svg+xml'],
  [/^(?:<[?!][^>]*>\s*)*<(?:!doctype html|html|head|body|script|iframe)[\s>]/i, 'text/html'],
  [/^<\?xml/i, 'application/xml'],
  [/^BEGIN:VCALENDAR/i, 'text/calendar'],
  [/^BEGIN:VCARD/i, 'text/vcard'],
  [/^\{\\rtf/, 'application/rtf'],
];

export function sniffType(bytes: Uint8Array, name: string): string {
  const named = typeByName(name);
  const hex = Array.from(bytes.subarray(0, 16), (byte) => byte.toString(16).padStart(2, '0')).join('');
  const signed = SIGNATURES.find(([start]) => start.test(hex))?.[1];
  if (signed) return WRAPPERS.get(signed)?.test(named) ? named : signed;

  const text = decodeText(bytes.subarray(0, LOOKED_AT))?.trimStart();
  if (text === undefined) return named === 'application/x-tar' ? named : UNKNOWN_TYPE;
  const opened = OPENINGS.find(([start]) => start.test(text))?.[1];
  return opened ?? (/^text\/|[/+](?:json|xml)$/.test(named) ? named : 'text/plain');
}
