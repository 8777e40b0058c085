// Where money or a call could go, and from whom a vorl has that: anybody can write under the name of somebody whom the owner has
// to pay.

import type { Store } from '../foundation/storage/store.ts';
import { domainOf, truncate } from '../foundation/text/text.ts';
import { namesStranger, type Way } from './private-words.ts';
import { linksIn } from './web-links.ts';
import { type Read, readLately } from './what-was-read.ts';

/** An IBAN or a wallet */
const ACCOUNT =
  /(?<![A-Z\d])(?:[A-Z]{2} ?\d\d(?:[ .-]?[A-Z\d]{2,4}){3,8}(?![A-Z\d])|(?<![a-z])[a-z]{2}\d\d[a-z]{0,4}\d{10,30}(?![a-z\d])|0x[\da-f]{40}|bc1[a-z\d]{25,})/g;
const DATE = /\d{4}([-/.])\d\d?\1\d\d?|\d\d?([-/.])\d\d?\2\d{4}/g;
/** Nobody knows all forms of accounts, references and phone numbers. */
const LONG_NUMBER = /(?<![\p{L}\d_])\d(?:[ ()/.–-]{0,2}\d){7,}/gu;
const HANDLE = /(?<![\w.-])[\w.-]{0,60}@[\w.-]{3,}/g;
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
  const strange = payeesIn(text).filter((written) => namesStranger(store, { written }, way, signsOfPayees));
  if (strange.length === 0) return [];
  const read = readLately(store, way.task).map((each) => ({ each, signs: signsOf(each.text) }));
  return strange.map((written) => ({
    written,
    signs: signsOf(written),
    isAccount: written.search(ACCOUNT) >= 0,
    reads: read.filter(({ signs }) => signs.includes(signsOf(written))).map(({ each }) => each),
  }));
}

/** What a card says of where money goes: who wrote that, but for the page on which it is paid. */
export function payeeRemarks(store: Store, text: string, way: Way, page = ''): string[] {
  const isFromHere = ({ hosts }: Read) => page !== '' && hosts.includes(domainOf(page));
  return strangePayeesIn(store, text, way).flatMap(({ written, isAccount, reads }) => {
    const origins = reads
      .filter((read) => read.author && !isFromHere(read))
      .map(({ hosts: [from], author }) => from ?? (author === 'letter' ? 'a message' : `a ${author}`));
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

function payeesIn(text: string): string[] {
  const plain = asRead(text).replace(/\n/g, ' ');
  const accounts = plain.match(ACCOUNT) ?? [];
  const rest = plain.replace(ACCOUNT, '|').replace(DATE, '|');
  const found = [accounts, rest.match(LONG_NUMBER) ?? [], linksIn(text), text.match(HANDLE) ?? []];
  return [...new Set(found.flat().map((each) => each.trim()))];
}

/** As somebody reads it, who sees no markup, and one blank like another. */
export const asRead = (text: string): string =>
  text
    .normalize('NFKC')
    .replace(/[*_`~\p{Cf}]+/gu, '')
    .replace(/[\s·•‐-―]+/g, (gap) => (gap.includes('\n') ? '\n' : ' '));

/** However its writer parted them. */
const signsOf = (text: string): string => text.toUpperCase().replace(/HTTPS?:|[^\p{L}\p{N}]/gu, '');
const signsOfPayees = (text: string): string[] => payeesIn(text).map(signsOf);
