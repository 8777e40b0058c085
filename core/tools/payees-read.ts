// Whom money, a call or a click could reach, and from whom a vorl has that: anybody can write under the name of somebody whom the
// owner has to pay.

import type { Store } from '../foundation/storage/store.ts';
import { codesIn, DATES, PRICES } from '../foundation/text/codes.ts';
import { withPlainDigits } from '../foundation/text/digits-read.ts';
import { partsPasted } from '../foundation/text/pasted.ts';
import { domainOf, truncate } from '../foundation/text/text.ts';
import { namesStranger, ownerTexts, saidByOwner, type Way } from './private-words.ts';
import { linksIn } from './web-links.ts';
import { addressOf, Read, readLately } from './what-was-read.ts';

/** An IBAN or a wallet. What has fewer than 15 signs is a parcel's number. */
const ACCOUNT =
  /(?<![A-Z\d])(?=(?:[ .-]?[A-Z\d]){15})[A-Z]{2} ?\d\d(?:[ .-]?[A-Z\d]{2,4}){3,8}(?:[ .-]?\d)?(?![A-Z\d])|(?<![a-z])[a-z]{2}\d\d[a-z]{0,4}\d{11,30}(?![a-z\d])|(?<![\w/=.&%-])(?=[A-Za-z]*\d)(?=\d*[A-Za-z])[A-Za-z\d]{25,}(?![\w/])/g;
/** "2026-10-12", "12.10.2026", "12 October 2026", "1914 – 1918", "10.00 – 18.00" */
const MOMENTS =
  /\d{4}([-/.])\d\d?\1\d\d?|\d\d?([-/.])\d\d?\2\d{4}|(?<!\d)\d\d?\.? (?:de )?\p{L}{3,10}\.?,? (?:de )?20\d\d(?!\d)|(?<!\d[ .-]?)(?:(?:1\d|20)\d\d[ /-]{1,3}(?:1\d|20)\d\d|[0-2]?\d\.[0-5]\d[ -]{1,3}[0-2]?\d\.[0-5]\d)(?![ .-]?\d)/gu;
/** Nobody knows all forms of references and phone numbers. */
const NUMBER = /(?<![\p{L}\d_])\+?\d(?:[ ()/.–-]{0,2}\d){7,}/gu;
/** An account or a number as "912, 345, 678", "912, then 345, then 678", or over the rows of a table */
const PARTED =
  /(?<![A-Z\d])(?:[A-Z]{2}(?=\d\d[^\p{L}\d]))?\d(?:(?:[^\p{L}\d]{0,20}|(?<=\d\d)\D{0,12}(?=\d\d))\d){7,}/gu;
const HANDLE = /(?<![\w.-])(?:[\w.-]{0,60}@[\w.-]{3,}|\$[a-z][\w-]{2,})/gi;
/** Parts what stands before it from what stands behind it. */
const GAP = 'x'.repeat(13);
/** So many digits in a row, and two texts have the same number. */
const TELLING = 8;
const IN_CHAT = /^(?:Messages from|\d+\.) [“"](.{1,60}?)[”"]/;
const MOST_ORIGINS = 3;
const LONGEST_NAMED = 30;

export interface Payee {
  written: string;
  /** A number is of a phone or a payment, an address also a name at a payment service. */
  kind: 'account' | 'number' | 'address';
  /** What others wrote that has it. */
  reads: Read[];
}

/** Those in a text that the owner never wrote. */
export function strangePayeesIn(store: Store, text: string, way: Way): Payee[] {
  const payees = payeesIn(text);
  // Most of what a vorl says has none.
  if (payees.length === 0) return [];
  const said = saidByOwner(store, way, (words) => payeesIn(words).flatMap(partsOf));
  const texts = [...pastedLately(store), ...readLately(store, way.task)].map((read) => ({
    read,
    signs: allSignsOf(read.text),
  }));
  return payees.flatMap((written) => {
    const kind = kindOf(written);
    const parts = partsOf(written).filter((part) => !said.has(part));
    const reads = texts.filter(({ signs }) => parts.some((part) => signs.includes(part)));
    // Sums may stand in a row, too, so a number counts only if others wrote the same.
    const isStrange = kind === 'number' ? reads.length > 0 : parts.length > 0;
    return isStrange ? [{ written, kind, reads: reads.map(({ read }) => read) }] : [];
  });
}

/** Whether an address, a link, a code or a number stands there that the owner never wrote. */
export const tellsStrange = (store: Store, text: string, way: Way): boolean =>
  namesStranger(store, { text }, way, codesIn) || strangePayeesIn(store, text, way).length > 0;

/** What a card says of where money goes: who wrote that, but for the page on which it is paid. */
export function payeeRemarks(store: Store, text: string, way: Way, page = ''): string[] {
  const isFromHere = ({ hosts }: Read) => page !== '' && hosts.includes(domainOf(page));
  return strangePayeesIn(store, text, way).flatMap(({ written, kind, reads }) => {
    const origins = reads
      .filter((read) => read.author && !isFromHere(read))
      .map((read) => originOf(read, written));
    const named = truncate(written, LONGEST_NAMED);
    if (origins.length > 0)
      return `${named} comes from ${[...new Set(origins)].slice(0, MOST_ORIGINS).join(' and ')}.`;
    // A page repeats what was typed there.
    const isOffered = reads.some(({ text }) =>
      text.match(/\(one of: .*?\)/g)?.some((list) => holds(list, written)),
    );
    return isOffered || kind !== 'account' ? [] : `Nobody wrote you the account ${named}.`;
  });
}

/** Who wrote what stands there: "billing@new.example", "calendar", "a message" */
export function originOf({ text, hosts: [from], author }: Read, written: string): string {
  if (from) return from;
  // Of a list, what stands with it
  const row = text.split(/\n+(?=\d+\. )/).find((each) => holds(each, written)) ?? '';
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
  let rest = asRead(text);
  const take = (...forms: RegExp[]) =>
    forms.flatMap((form) => {
      const found = rest.match(form) ?? [];
      rest = rest.replace(form, GAP);
      return found;
    });
  const accounts = take(ACCOUNT);
  take(MOMENTS);
  const numbers = take(NUMBER);
  take(/https?:\S+/g, PRICES, DATES);
  const parted = take(PARTED).map((run) => run.replace(/(?<=\d)\D+/g, ' '));
  const addresses = [...linksIn(text), ...(text.match(HANDLE) ?? [])];
  return [...new Set([...accounts, ...numbers, ...parted, ...addresses])];
}

function kindOf(written: string): Payee['kind'] {
  if (written.search(ACCOUNT) >= 0) return 'account';
  return /\p{L}/u.test(written) ? 'address' : 'number';
}

/** As somebody reads it, who sees no markup, and one blank or digit like another. */
const asRead = (text: string): string =>
  withPlainDigits(text)
    .replace(/(?:[*_`~\p{Cf}]|\ufe0f|\u20e3)+/gu, '')
    .replace(/[\s·•‐-―]+/g, (gap) => (gap.includes('\n') ? '\n' : ' '));

/** Whether it stands there, however either is parted. */
function holds(text: string, written: string): boolean {
  const signs = allSignsOf(text);
  return partsOf(written).some((part) => signs.includes(part));
}

/** Each of them tells that a text has it: all its signs, or of a number some digits, as not everybody writes its country. */
function partsOf(written: string): string[] {
  const signs = signsOf(written);
  if (kindOf(written) !== 'number') return [signs];
  return Array.from({ length: Math.max(0, signs.length - TELLING + 1) }, (_, at) =>
    signs.slice(at, at + TELLING),
  );
}

/** With its digits once more, as there may be words between those of a number. */
function allSignsOf(text: string): string {
  const signs = signsOf(text);
  return `${signs} ${signs.replace(/\D/g, '')}`;
}

const signsOf = (text: string): string =>
  asRead(text)
    .toUpperCase()
    .replace(/HTTPS?:|[^\p{L}\p{N}]/gu, '');
