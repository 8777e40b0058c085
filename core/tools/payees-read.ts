// Where money or a call could go, and from whom a vorl has that: anybody can write under the name of somebody whom the owner has
// to pay.

import type { Store } from '../foundation/storage/store.ts';
import { codesIn, DATES, PRICES } from '../foundation/text/codes.ts';
import { partsPasted } from '../foundation/text/pasted.ts';
import { domainOf, truncate } from '../foundation/text/text.ts';
import { namesStranger, ownerTexts, saidByOwner, type Way } from './private-words.ts';
import { linksIn } from './web-links.ts';
import { addressOf, Read, readLately } from './what-was-read.ts';

/** An IBAN or a wallet */
const ACCOUNT =
  /(?<![A-Z\d])(?:[A-Z]{2} ?\d\d(?:[ .-]?[A-Z\d]{2,4}){3,8}(?:[ .-]?\d)?(?![A-Z\d])|(?<![a-z])[a-z]{2}\d\d[a-z]{0,4}\d{10,30}(?![a-z\d])|(?<![\w/=.&%-])(?=[A-Za-z]*\d)(?=\d*[A-Za-z])[A-Za-z\d]{25,}(?![\w/]))/g;
/** Of all countries. What has fewer signs is a parcel's number. */
const SHORTEST_ACCOUNT = 15;
/** "2026-10-12", "12.10.2026", "1914 – 1918", "10.00 – 18.00" */
const MOMENTS =
  /\d{4}([-/.])\d\d?\1\d\d?|\d\d?([-/.])\d\d?\2\d{4}|(?<!\d[ .-]?)(?:(?:1\d|20)\d\d[ /-]{1,3}(?:1\d|20)\d\d|[0-2]?\d\.[0-5]\d[ -]{1,3}[0-2]?\d\.[0-5]\d)(?![ .-]?\d)/g;
/** Nobody knows all forms of accounts, references and phone numbers. */
const LONG_NUMBER = /(?<![\p{L}\d_])\+?\d(?:[ ()/.–-]{0,2}\d){7,}/gu;
/** Any others, such as "912, 345, 678", "912, then 345, then 678", or one over the rows of a table */
const DIGITS = /(?:(?<!\p{L})[A-Z]{2})?\d(?:(?:[^\p{L}\d]{0,20}|(?<=\d\d)\D{0,12}(?=\d\d))\d){7,}/gu;
/** "16 October 2026" */
const DAYS = /(?<!\d)\d\d?\.? (?:de )?\p{L}{3,10}\.?,? (?:de )?20\d\d(?!\d)/gu;
const ENDS_NUMBER = 'x'.repeat(13);
/** So many in a row, and two texts have the same number. */
const TELLING = 8;
const HANDLE = /(?<![\w.-])(?:[\w.-]{0,60}@[\w.-]{3,}|\$[a-z][\w-]{2,})/gi;
const IN_CHAT = /^(?:Messages from|\d+\.) [“"](.{1,60}?)[”"]/;
const MOST_ORIGINS = 3;
const LONGEST_NAMED = 30;

/** An account, a wallet, a phone number, or an address or a name at a payment service */
export interface Payee {
  written: string;
  /** The same without what parts its signs. */
  signs: string;
  isAccount: boolean;
  /** What others wrote that has it. */
  reads: Read[];
}

/** Those in a text that the owner never wrote. */
export function strangePayeesIn(store: Store, text: string, way: Way): Payee[] {
  const named = payeesIn(text);
  const parted = partedIn(text);
  // Most of what a vorl says has none.
  if (named.length + parted.length === 0) return [];
  const said = saidByOwner(store, way, signsOfPayees);
  const strange = named.filter((written) => !said.has(signsOf(written)));
  const read = [...pastedLately(store), ...readLately(store, way.task)].map((each) => ({
    each,
    signs: signsOf(each.text),
  }));
  const found = strange.map((written) => ({
    written,
    signs: signsOf(written),
    isAccount: written.search(ACCOUNT) >= 0 && signsOf(written).length >= SHORTEST_ACCOUNT,
    reads: read.filter(({ signs }) => signs.includes(signsOf(written))).map(({ each }) => each),
  }));
  if (parted.length === 0) return found;
  // Sums and days may stand in a row, too, so these count only if others wrote the same.
  const saidRows = saidByOwner(store, way, rowsIn);
  const readRows = read.map(({ each, signs }) => ({ each, rows: new Set(rowsOf(signs)) }));
  const alsoFound = parted.map((written) => {
    const rows = rowsOf(written).filter((row) => !saidRows.has(row));
    const reads = readRows.filter((one) => rows.some((row) => one.rows.has(row))).map(({ each }) => each);
    return { written, signs: signsOf(written), isAccount: /^[A-Z]/.test(written), reads };
  });
  return [...found, ...alsoFound.filter(({ reads }) => reads.length > 0)];
}

/** Whether an address, a link, a code or a number stands there that the owner never wrote. */
export const tellsStrange = (store: Store, text: string, way: Way): boolean =>
  namesStranger(store, { text }, way, codesIn) || strangePayeesIn(store, text, way).length > 0;

/** What a card says of where money goes: who wrote that, but for the page on which it is paid. */
export function payeeRemarks(store: Store, text: string, way: Way, page = ''): string[] {
  const isFromHere = ({ hosts }: Read) => page !== '' && hosts.includes(domainOf(page));
  return strangePayeesIn(store, text, way).flatMap(({ written, isAccount, reads }) => {
    const origins = reads
      .filter((read) => read.author && !isFromHere(read))
      .map((read) => originOf(read, written));
    const named = truncate(written, LONGEST_NAMED);
    if (origins.length > 0)
      return `${named} comes from ${[...new Set(origins)].slice(0, MOST_ORIGINS).join(' and ')}.`;
    // A page repeats what was typed there.
    const isOffered = reads.some((read) =>
      read.text.match(/\(one of: .*?\)/g)?.some((list) => signsOf(list).includes(signsOf(written))),
    );
    return isOffered || !isAccount ? [] : `Nobody wrote you the account ${named}.`;
  });
}

/** Who wrote what stands there: "billing@new.example", "calendar", "a message" */
export function originOf({ text, hosts: [from], author }: Read, written: string): string {
  if (from) return from;
  // Of a list, what stands with it
  const row = text.split(/\n+(?=\d+\. )/).find((each) => signsOf(each).includes(signsOf(written))) ?? '';
  if (author === 'search') return domainOf(addressOf(row)) || 'a search';
  const chat = author === 'letter' && IN_CHAT.exec(row);
  return chat ? `“${chat[1]}”` : author === 'letter' ? 'a message' : `a ${author}`;
}

/** Anybody may have written that. */
const pastedLately = (store: Store): Read[] =>
  ownerTexts(store)
    .flatMap(partsPasted)
    .map((text) => new Read(text, true, ['what you pasted'], 'letter'));

function payeesIn(text: string): string[] {
  const plain = asRead(text);
  const accounts = plain.match(ACCOUNT) ?? [];
  const rest = plain.replace(ACCOUNT, '|').replace(MOMENTS, '|');
  const found = [accounts, rest.match(LONG_NUMBER) ?? [], linksIn(text), text.match(HANDLE) ?? []];
  return [...new Set(found.flat().map((each) => each.trim()))];
}

/** The numbers in a text whose digits stand apart, but for days and prices. */
function partedIn(text: string): string[] {
  const rest = [/https?:\S+/g, ACCOUNT, LONG_NUMBER, PRICES, DAYS].reduce(
    (left, form) => left.replace(form, ENDS_NUMBER),
    asRead(text),
  );
  const runs = (rest.match(DIGITS) ?? []).flatMap(
    (run) => run.replace(DATES, ENDS_NUMBER).match(DIGITS) ?? [],
  );
  return [...new Set(runs.map((run) => run.replace(/(?<=\d)\D+/g, ' ')))];
}

/** As somebody reads it, who sees no markup, and one blank or digit like another. */
export const asRead = (text: string): string =>
  text
    .normalize('NFKC')
    .replace(/[❶-➓]/gu, (sign) => String((sign.charCodeAt(0) - 0x2775) % 10))
    .replace(/(?:[*_`~\p{Cf}]|\ufe0f|\u20e3)+/gu, '')
    .replace(/[\s·•‐-―]+/g, (gap) => (gap.includes('\n') ? '\n' : ' '));

/** However its writer parted them. */
const signsOf = (text: string): string =>
  asRead(text)
    .toUpperCase()
    .replace(/HTTPS?:|[^\p{L}\p{N}]/gu, '');
const signsOfPayees = (text: string): string[] => payeesIn(text).map(signsOf);

/** Each `TELLING` digits that follow one another, whatever stands between them. */
function rowsOf(text: string): string[] {
  const digits = text.replace(/\D/g, '');
  return Array.from({ length: Math.max(0, digits.length - TELLING + 1) }, (_, at) =>
    digits.slice(at, at + TELLING),
  );
}
const rowsIn = (text: string): string[] => (asRead(text).match(DIGITS) ?? []).flatMap(rowsOf);
