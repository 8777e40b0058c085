// From whom a vorl has an account, a number or an address: anybody can write under the name of somebody whom the owner has to pay.

import type { Store } from '../foundation/storage/store.ts';
import { codesIn } from '../foundation/text/codes.ts';
import { partsPasted } from '../foundation/text/pasted.ts';
import { quoted } from '../foundation/text/quoted.ts';
import { domainOf, truncate } from '../foundation/text/text.ts';
import { siteShown } from './great-sites.ts';
import { withoutQuestions } from './owners-texts.ts';
import { type Payee, payeesIn, signsOf } from './payees.ts';
import { namesStranger, ownerTexts, saidByOwner, type Way } from './private-words.ts';
import { addressOf, Read, readLately } from './what-was-read.ts';

const IN_CHAT = /^(?:Messages from|\d+\.) [“"](.{1,60}?)[”"]/;
const MOST_ORIGINS = 3;
const MOST_FOUND = 20;
const LONGEST_NAMED = 30;
/** Anybody can write under a friend's address. */
export const ADVICE = ' Before you pay there for the first time, ask them on a number that you already had.';

export interface StrangePayee extends Payee {
  /** What others wrote that has it. */
  reads: Read[];
}

/** Those in a text that the owner never wrote. */
export function strangePayeesIn(store: Store, text: string, way: Way): StrangePayee[] {
  const payees = payeesIn(text);
  // Most of what a vorl says has none.
  if (payees.length === 0) return [];
  const signsIn = (words: string) => payeesIn(withoutQuestions(words)).flatMap(({ signs }) => signs);
  const said = saidByOwner(store, way, signsIn);
  const texts = [...pastedLately(store), ...readLately(store, way.task), ...toldBefore(store, payees)].map(
    (read) => ({
      read,
      signs: signsOf(read.text),
    }),
  );
  const found = payees.map((payee) => {
    const unsaid = { ...payee, signs: payee.signs.filter((one) => !said.has(one)) };
    return { ...unsaid, reads: thoseWith(unsaid, texts).map(({ read }) => read) };
  });
  // Sums may stand in a row, too, so a number counts only if others wrote the same.
  return found.filter(({ kind, signs, reads }) => (kind === 'number' ? reads : signs).length > 0);
}

/** The numbers of a street begin alike: whoever has less of this one has another. */
function thoseWith<Text extends { signs: string }>({ signs }: Payee, texts: Text[]): Text[] {
  const shared = texts.map((text) => signs.filter((one) => text.signs.includes(one)).length);
  const most = Math.max(1, ...shared);
  return texts.filter((_, at) => shared[at] === most);
}

const isIn = (text: string, { signs }: Payee): boolean => signs.some((one) => text.includes(one));

/** Whether an address, a link, a code or a number stands there that the owner never wrote. */
export const tellsStrange = (store: Store, text: string, way: Way): boolean =>
  namesStranger(store, { text }, way, codesIn) || strangePayeesIn(store, text, way).length > 0;

/** What a card says of where money goes: who wrote that, but for the page on which it is paid. */
export function payeeRemarks(store: Store, text: string, way: Way, page = ''): string[] {
  const isFromHere = ({ hosts }: Read) => page !== '' && hosts.includes(domainOf(page));
  return strangePayeesIn(store, text, way).flatMap((payee) => {
    const { written, kind, reads } = payee;
    const origins = reads
      .filter((read) => read.author && !isFromHere(read))
      .map((read) => originOf(read, payee));
    const named = truncate(written, LONGEST_NAMED);
    if (origins.length > 0) {
      const from = [...new Set(origins)].slice(0, MOST_ORIGINS).join(' and ');
      return `${named} comes from ${from}.${kind === 'account' ? ADVICE : ''}`;
    }
    // A page repeats what was typed there.
    const isOffered = reads.some(({ text }) =>
      text.match(/\(one of: .*?\)/g)?.some((list) => isIn(signsOf(list), payee)),
    );
    return isOffered || kind !== 'account' ? [] : `Nobody wrote you the account ${named}.`;
  });
}

/** Who wrote what stands there: "billing@new.example", "calendar", "a message" */
export function originOf({ text, hosts: [from], author }: Read, payee: Payee): string {
  if (from) return author === 'page' ? siteShown(`https://${from}`) : from;
  // Of a list, what stands with it
  const rows = text.split(/\n+(?=\d+\. )/).map((row) => ({ row, signs: signsOf(row) }));
  const [{ row } = { row: '' }] = thoseWith(payee, rows);
  if (author === 'search') return siteShown(addressOf(row)) || 'a search';
  const chat = author === 'letter' && IN_CHAT.exec(row);
  return chat
    ? `a chat called ${quoted(String(chat[1]))}`
    : author === 'letter'
      ? 'a message'
      : `a ${author}`;
}

/** Whom the chat first named below one of these: an invoice is often paid weeks later. */
const toldBefore = (store: Store, payees: Payee[]): Read[] =>
  payees.flatMap(({ written }) => {
    const words = `"${written.replace(/[^\p{L}\d]+/gu, ' ')}"`;
    const found = store.listVorls().flatMap(({ id }) => store.searchMessages(id, words, MOST_FOUND));
    const lines = found.filter(({ kind, text }) => kind === 'notice' && TOLD_FROM.test(text));
    const [first] = lines.sort((a, b) => (a.createdAt < b.createdAt ? -1 : 1));
    const sentences = first?.text.split(/ (?=I have )/) ?? [];
    const from = TOLD_FROM.exec(sentences.find((one) => signsIn(one).includes(signsIn(written))) ?? '')?.[1];
    return first && from ? new Read(first.text, true, [from], 'letter') : [];
  });
const signsIn = (text: string): string => text.replace(/[^\p{L}\d]+/gu, '');
/** As `warnOfAccounts` writes it */
const TOLD_FROM = /^I have .{1,300}? only from (.{1,300}?)\.(?: Before|$)/;

/** Anybody may have written that. */
const pastedLately = (store: Store): Read[] =>
  ownerTexts(store)
    .flatMap(partsPasted)
    .map((text) => new Read(text, true, ['what you pasted'], 'letter'));
