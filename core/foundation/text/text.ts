// Small text functions that prompts, cards and logs share. Lengths count UTF-16 code units.

import { NAMED_CHARACTERS } from './html/character-references.ts';

/** The first `length` characters, without half an emoji at the end. */
export function firstChars(text: string, length: number): string {
  const end = Math.max(0, length);
  return text.slice(0, splitsPair(text, end) ? end - 1 : end);
}

/** The last `length` characters, without half an emoji at the start. */
export function lastChars(text: string, length: number): string {
  const start = Math.max(0, text.length - Math.max(0, length));
  return text.slice(splitsPair(text, start) ? start + 1 : start);
}

function splitsPair(text: string, at: number): boolean {
  return (text.codePointAt(at - 1) ?? 0) > 0xffff;
}

export function truncate(text: string, max: number): string {
  return text.length <= max ? text : `${firstChars(text, max - 1)}…`;
}

/** As `truncate`, without a blank before the "…". */
export function truncateTrimmed(text: string, max: number): string {
  return text.length <= max ? text : `${firstChars(text, max - 1).trimEnd()}…`;
}

/** At most `kept` characters and "…". It ends with a whole word if one ends at `earliest` or later. */
export function cutAtWord(text: string, kept: number, earliest = kept / 2): string {
  const start = firstChars(text, kept);
  const blank = start.lastIndexOf(' ');
  return `${(blank >= earliest ? start.slice(0, blank) : start).replace(/[\s.,;:!?–—-]+$/, '')}…`;
}

/** Keeps the start and the end of a long text and says how much is missing between them. */
export function truncateMiddle(text: string, max: number): string {
  if (text.length <= max) return text;
  const room = Math.max(0, max - 40);
  const start = firstChars(text, Math.ceil(room * 0.6));
  const end = lastChars(text, room - Math.ceil(room * 0.6));
  const omitted = text.length - start.length - end.length;
  return `${start}\n… [${omitted} characters omitted] …\n${end}`;
}

/** What others call something, as a phrase in which they can't say more in Kelvo's name: no sentences and no lines. */
export const asPhrase = (text: string, max: number): string =>
  truncate(text.replace(/[^\p{L}\p{M}\p{N}_'’()/-]+/gu, ' ').trim(), max);

/** Every run of blanks and line breaks becomes one blank; none at the ends. */
export function collapseSpaces(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

/** With a capital at the start; the rest stays as it is. */
export function capitalized(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** Replaces HTML's references, such as "&eacute;" and "&#233;"; names that it doesn't know stay as they are. */
export function decodeEntities(text: string): string {
  return text.replace(/&(?:#(\d+);?|#x([0-9a-f]+);?|([a-z][a-z0-9]*);)/gi, (written, decimal, hex, name) => {
    if (name) return NAMED_CHARACTERS.get(name) ?? written;
    const code = decimal ? Number.parseInt(decimal, 10) : Number.parseInt(hex, 16);
    const isCharacter = code > 0 && code <= 0x10ffff && !(code >= 0xd800 && code <= 0xdfff);
    return isCharacter ? String.fromCodePoint(code) : '';
  });
}

/** The words and numbers of a text, in lower case. */
export function wordsOf(text: string): string[] {
  return text.toLowerCase().match(/(?:\p{L}\p{M}*|\p{N})+/gu) ?? [];
}

/** "Jose" for "José". The vowel signs of other scripts stay: without them, मीना and मोना would be one. */
export function withoutAccents(text: string): string {
  return text.normalize('NFD').replace(/[\u0300-\u036F]/g, '');
}

/** The words of a list that is written with blanks or line breaks between them. */
export function wordSet(list: string): Set<string> {
  return new Set(list.split(/\s+/));
}

/** "1 step", "3 steps" */
export function counted(count: number, thing: string): string {
  return `${count} ${thing}${count === 1 ? '' : 's'}`;
}

/** A pattern for any of these expressions where it stands as whole words. */
export function wholeWords(expressions: string[], flags = 'i'): RegExp {
  return new RegExp(`\\b(?:${expressions.join('|')})\\b`, flags);
}

/** The host of a web address without "www."; "" for what is no address. */
export function domainOf(address: string): string {
  return URL.parse(address)?.hostname.replace(/^www\./, '') ?? '';
}

/** Text from outside as a brain may read it: between tags that it can't close by itself. */
export function fenced(tag: string, text: string): string {
  // Put in place of the bracket: taking a tag out could join the halves of another.
  const harmless = text.replace(new RegExp(`<(?=\\s*(?:/\\s*)?${tag})`, 'gi'), '‹');
  return `<${tag}>\n${harmless}\n</${tag}>`;
}

/** The text as a pattern that matches just itself. */
export function escapeRegExp(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');
}

/** JSON with sorted keys: the same content always gives the same text, whatever the order it was built in. */
export function stableStringify(value: unknown): string {
  return stableJson(value) ?? 'null';
}

/** Undefined for what JSON leaves out. Written by hand: a sorted copy would reorder keys like "10" and "9". */
function stableJson(value: unknown): string | undefined {
  if (typeof value !== 'object' || value === null) return JSON.stringify(value);
  if ('toJSON' in value && typeof value.toJSON === 'function') return stableJson(value.toJSON());
  if (Array.isArray(value)) return `[${Array.from(value, stableStringify).join(',')}]`;
  const fields = Object.entries(value)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([key, field]) => [JSON.stringify(key), stableJson(field)])
    .filter(([, json]) => json !== undefined);
  return `{${fields.map(([key, json]) => `${key}:${json}`).join(',')}}`;
}

/** A number that stays the same for a text, to pick one of several things by it. */
export function textHash(text: string): number {
  let hash = 0;
  for (const character of text) hash = (Math.imul(hash, 31) + character.charCodeAt(0)) >>> 0;
  return hash;
}

export function sizeText(bytes: number): string {
  if (bytes < 1000) return `${bytes} B`;
  const units = ['KB', 'MB', 'GB', 'TB'];
  let size = bytes / 1000;
  let unit = 0;
  while (size >= 1000 && unit < units.length - 1) {
    size /= 1000;
    unit += 1;
  }
  const rounded = size >= 100 ? Math.round(size) : Math.round(size * 10) / 10;
  return `${rounded} ${units[unit]}`;
}

export function errorMessage(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** A short handle of a-z, 0-9 and "-". */
export function slugify(text: string, fallback = 'vorl'): string {
  const slug = text
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 32);
  return slug || fallback;
}
