// What a file does once somebody opens it.

import { decodeText } from '../../foundation/text/decode-text.ts';
import { openedText } from '../../foundation/text/opened-text.ts';
import { addressesIn } from '../../tools/policy/owner-words.ts';
import { typeByName, UNKNOWN_TYPE } from '../file-types.ts';
import { isPlain } from '../plain-files.ts';
import { ZipReader } from '../workbooks/zip-reader.ts';
import { asRead } from './addresses.ts';
import { unfolded } from './calendars-and-contacts.ts';
import { startsMore } from './office-files.ts';
import { loadingIn } from './tables.ts';

/** What a sealed page lacks, scripts aside */
const LOADS = /<(?:form|link)\b|<[^<>]*\ssrc(?:set)?\s*=\s*(?!\s*["']?data:)/i;
const JAVASCRIPT = [...'javascript:'].join('[\\t\\r\\n]*');
/** A script, or what could bring one in */
const RUNS = new RegExp(
  `<(?:[\\w-]+:)?(?:script|iframe|object|embed)|[\\s"'/]on\\w+\\s*=|${JAVASCRIPT}|<!(?:ENTITY|ATTLIST)|<\\?(?!xml\\s)`,
  'i',
);
/** With one of these names in it, XML is a page to a browser. */
const PAGE_IN_XML = /1999\/xhtml|2000\/svg|Math\/MathML/i;
/** With nothing in it that loads or runs */
export const RICH_TEXT = /^\{\\rtf(?!.*\\(?:\*|field|fld|obj|pict|template|nextfile|subdoc))/is;
export const GUESTS = /^(?:ATTENDEE|ORGANIZER)\b.*/gim;

export const MOST_UNPACKED_BYTES = 30_000_000;

export const TABLE = /^text\/(?:csv|tab)/;
export const IS_MEDIA = /^(?:image|audio|video)\/|pdf$/;
export const IS_OFFICE = /officedocument|opendocument|msword|vnd\.ms-/;

/** What in the formulas of a table isn't known to be harmless */
export const calledIn = (name: string, text: string): string | undefined =>
  TABLE.test(typeByName(name)) ? loadingIn(text) : undefined;

/** Whom a calendar could write to */
export const guestsIn = (text: string, name: string): string[] =>
  typeByName(name) === 'text/calendar'
    ? addressesIn(openedText((unfolded(text).match(GUESTS) ?? []).join('\n')))
    : [];

/** Whether a file runs something or loads more once it is opened: it could tell any site what is in it. */
export function reachesOut(name: string, text: string): boolean {
  const type = typeByName(name);
  if (type === 'text/html') return RUNS.test(asRead(text)) || LOADS.test(text);
  if (type === 'image/svg+xml') return RUNS.test(asRead(text));
  if (type === 'application/rtf') return /[<{\\]/.test(text) && !RICH_TEXT.test(text);
  return /xml$/.test(type) && (RUNS.test(asRead(text)) || PAGE_IN_XML.test(asRead(text)));
}

/**
 * Whether a file could hold programs that aren't seen: it is packed, but no .zip, or holds a program or another such file; or a
 * document starts one; or its kind isn't known.
 */
export async function isClosed(name: string, bytes: Uint8Array, isPacked = false): Promise<boolean> {
  const type = typeByName(name);
  if (IS_MEDIA.test(type) || decodeText(bytes) !== null) return false;
  const archive = new ZipReader(Uint8Array.from(bytes), MOST_UNPACKED_BYTES);
  if (IS_OFFICE.test(type)) return !archive.tellsAll() || startsMore(archive);
  if (archive.names.length === 0 || type === UNKNOWN_TYPE || isPacked) return true;
  for (const inside of filesIn(archive)) {
    const part = await archive.bytes(inside).catch(() => null);
    if (!part || !isPlain(inside) || (await isClosed(inside, part, true))) return true;
  }
  return false;
}

export const filesIn = ({ names }: ZipReader): string[] => names.filter((name) => !name.endsWith('/'));
