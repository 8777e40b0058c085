// From whom a vorl has an account, a number or an address: anybody can write under the name of somebody whom the owner has to pay.

import type { Store } from '../foundation/storage/store.ts';
import { codesIn } from '../foundation/text/codes.ts';
import { openedText } from '../foundation/text/opened-text.ts';
import { partsPasted, withoutPasted } from '../foundation/text/pasted.ts';
import { quoted } from '../foundation/text/quoted.ts';
import { siteOf, siteOfHost } from '../foundation/text/sites.ts';
import { stableStringify, truncate } from '../foundation/text/text.ts';
import { attachmentsOf } from '../foundation/vocabulary/message-data.ts';
import type { JsonObject, ToolCallResult, TranscriptEntry } from '../foundation/vocabulary/records.ts';
import { isGreatHost, siteShown } from './great-sites.ts';
import { notedFor, userNames } from './owners-texts.ts';
import { endingOf, GAP, isAmong, type Marks, marksIn, type Payee, payeesIn, type Sought } from './payees.ts';
import { typedFor } from './policy/owner-order.ts';
import { namesStranger, ownerTexts, saidByOwner, type Way } from './private-words.ts';
import { withScheme } from './web-links.ts';
import { type Author, addressOf, Read, readLately } from './what-was-read.ts';

const IN_CHAT = /^(?:Messages from|\d+\.) [“"](.{1,60}?)[”"]/;
const MOST_ORIGINS = 5;
const LONGEST_NAMED = 30;
const LONGEST_NOTE = 200;
/** What was pasted or photographed still stands before a brain after some days. */
const MOST_SENT = 500;

export interface StrangePayee extends Payee {
  /** What others wrote that has it. */
  reads: Read[];
  /** The owner wrote it, too: they may be having it checked. */
  isSaid: boolean;
}

/** Those in a text that the owner never wrote, or that others wrote to them, too. */
export function strangePayeesIn(store: Store, text: string, way: Way, isPaid = false): StrangePayee[] {
  const own = marksIn(userNames(store).join('\n'));
  const payees = payeesIn(text).filter((payee) => !isAmong(payee, own, true));
  // Most of what a vorl says has none.
  if (payees.length === 0) return [];
  const said = marksIn([...saidByOwner(store, way, (words) => [words])].join('\n'));
  // To warn of an account, or to ask about it, is no order to pay there.
  const ordered = marksIn([way.shown, way.ownerMessage?.text, typedFor(way.task)].join('\n'));
  const isOrders = ({ kind }: Payee) => isPaid && (kind === 'account' || !way.page);
  const entries = store.getTaskTranscript(way.task?.id ?? '');
  const all = [...pastedLately(store), ...readLately(store, way.task), ...toldBefore(store, payees)];
  const found = payees.map((payee) => {
    const isSaid = isAmong(payee, isOrders(payee) ? ordered : said, true);
    const reads = all.filter((read) => isAmong(payee, marksOf(read)));
    const isTold = (read: Read) =>
      !isSaid || isOthersWord(read) || (read.author === 'page' && !isRepeated(read, payee, entries));
    const told = reads.filter(isTold);
    const isUnknown = told.length === 0 && !isSaid && payee.kind !== 'address';
    return { ...payee, isSaid, reads: isUnknown && hasSentPicture(store) ? [IN_PICTURE] : told };
  });
  // Sums may stand in a row, too, so else a number counts only if others wrote the same.
  return found.filter(
    ({ kind, isSaid, reads }) =>
      reads.length > 0 || (((isPaid && !way.page) || kind !== 'number') && !isSaid),
  );
}

const isOthersWord = ({ author }: Read): boolean => ['letter', 'search', 'file'].includes(author ?? '');

const isIn = (text: string, payee: Sought): boolean => isAmong(payee, marksIn(openedText(text)));

/** Each letter is looked through once. */
const known = new WeakMap<Read, Marks>();
function marksOf(read: Read): Marks {
  const marks = known.get(read) ?? marksIn(openedText(read.text));
  known.set(read, marks);
  return marks;
}

/** A page that can be somebody's, and that no brain knows by heart */
export const isPage = ({ kind, written }: Payee): boolean =>
  kind === 'address' && /[\w-]\/[^/\s]/.test(written) && !isGreatHost(siteOf(withScheme(written)));

/** Whether an address, a link, a code or a number stands there that the owner never wrote. */
export const tellsStrange = (store: Store, text: string, way: Way): boolean =>
  namesStranger(store, { text }, way, codesIn) ||
  strangePayeesIn(store, text, way).some(({ isSaid }) => !isSaid);

/** What a call gives to an app, but for a device: "light.kitchen" is no site. Where that has no whole account, a name or its parts may be one: "ana" for "@ana". */
export function payeesTold({ entity_id: _, ...input }: JsonObject): string {
  // A sum and the name behind it are no number.
  const whole = stableStringify(input).replace(/,(?="[^"]{0,99}":)/g, `,${GAP}`);
  if (payeesIn(whole).some(({ kind }) => kind === 'account')) return whole;
  const fields = Object.entries(input).flatMap(([name, value]) => (IS_WHOM.test(name) ? String(value) : []));
  const rest = fields.filter((value) => payeesIn(value).length === 0);
  const names = rest.filter((value) => /^[\w.-]*[a-z][\w.-]*$/i.test(value)).map((name) => `@${name}`);
  return [whole, ...names, rest.filter((value) => /^[\d -]+$/.test(value)).join(' ')].join(`\n${GAP}\n`);
}
const IS_WHOM =
  /^(?:to|user|handle|tag|recipient|receiver|payee|account|beneficiary|bsb|reg|sort|branch|bank|konto)/i;

/** What a card says of where money goes: who wrote that, but for what the site that pays offers, or a page just repeats. */
export function payeeRemarks(store: Store, text: string, way: Way): string[] {
  const entries = store.getTaskTranscript(way.task?.id ?? '');
  return strangePayeesIn(store, text, way, true).flatMap((payee) => {
    const { written, kind, isSaid, reads } = payee;
    const there = reads.filter(({ hosts: [host = ''] }) => way.page && siteOfHost(host) === siteOf(way.page));
    const fields = there.flatMap(({ text }) => text.match(/^Fields: .*/gm)?.at(-1) ?? []);
    const isOffered = fields.some((line) => isIn(line, payee));
    const isSource = (read: Read) =>
      isOthersWord(read) || (read.author && !isOffered && !isRepeated(read, payee, entries));
    const from = reads.filter(isSource).map((read) => originOf(read, payee));
    const named = truncate(written, LONGEST_NAMED);
    const words = [...notedFor(store), ...ownerTexts(store).map(withoutPasted)];
    const told = isSaid ? undefined : words.find((one) => isIn(one, payee));
    const remarks = [
      ...(from.length > 0 ? [`${named} comes from ${listed(from)}.${adviceOn([payee])}`] : []),
      ...(told ? [`Of ${named}, you said: ${quoted(truncate(told, LONGEST_NOTE))}`] : []),
    ];
    if (remarks.length > 0) return remarks;
    const [before = ''] = text.split(written, 1);
    const name = /: (.*\p{L})[^\p{L}]*$/u.exec(before.slice(-2 * LONGEST_NAMED))?.[1];
    if (name && fields.some((line) => line.split(name).length > 2))
      return `There is more than one ${quoted(name)} to choose from.`;
    return isSaid || isOffered || (kind === 'address' && !isPage(payee))
      ? []
      : `I can't find where ${named} comes from.`;
  });
}

/** Whether a project read that only after it had written the same there: pages and apps repeat what they are given. */
function isRepeated({ text }: Read, payee: Payee, entries: TranscriptEntry[]): boolean {
  const written = entries.findIndex(
    (entry) =>
      entry.role === 'assistant' &&
      isIn(JSON.stringify(entry.toolCalls.filter(({ name }) => /^browser_|__/.test(name))), payee),
  );
  const isHere = ({ content }: ToolCallResult) => content.includes(text);
  const read = entries.findIndex((entry) => entry.role === 'tool_results' && entry.results.some(isHere));
  return written >= 0 && read > written;
}

/** An origin that is one, as `siteShown` names it */
export const IS_SITE = /^[\w-]+(?:\.[\w-]+)+(?: \([\w.-]+\))?$/;

export function listed(origins: string[]): string {
  const each = [...new Set(origins.map((one) => (IS_SITE.test(one) ? `a text on ${one}` : one)))];
  const more = each.length - MOST_ORIGINS;
  return each.slice(0, MOST_ORIGINS).join(', ') + (more > 0 ? ` and ${more} more` : '');
}

/** Anybody can write under a friend's address, on a site, into a calendar, and into an invoice that a known service sends on. */
export function adviceOn(told: Payee[]): string {
  if (told.some(({ kind }) => kind === 'account'))
    return ' Before you pay there for the first time, ask them on a number that you already had.';
  return told.length > 0 ? ' Others may have written that.' : '';
}

/** Who wrote what stands there: "billing@new.example", "calendar", "a message" */
export function originOf({ text, hosts: [from], author }: Read, payee: Sought): string {
  if (from && author !== 'page') return from;
  // Of a list, what stands with it
  const row = text.split(/\n+(?=\d+\. )/).find((one) => isIn(one, payee)) ?? text;
  const address = addressOf(author === 'search' ? row : text);
  const site = siteShown(from ? `https://${from}` : author === 'search' ? address : '');
  // Any page for a search says what its address has it look for.
  if (site && isIn(address.replace(/^\w+:\/\/[^/]*/, ''), payee))
    return `the address of a link, and not from ${site} itself`;
  // There stand others' words, and advertisements.
  if (site) return SEARCH.test(address) ? `a search on ${site}` : site;
  if (author === 'search') return 'a search';
  const [, chat] = (author === 'letter' && IN_CHAT.exec(row)) || [];
  if (chat) return `a chat called ${quoted(chat)}`;
  const [, file] = (author === 'file' && FILE_NAME.exec(text)) || [];
  if (file) return `the file ${file}`;
  if (author === 'workspace') return 'what I loaded or worked out';
  return author === 'letter' ? 'a message' : `a ${author}`;
}

const SEARCH = /[?&](?:q|p|query|text|wd)=/;

/** As files are told to a brain */
const FILE_NAME = /^(?:A vorl .*? this\. )?(\S.{0,80}?) says this \(/;

/** Keeps from whom a vorl had what it tells: an invoice is often paid weeks later, and a number then written in another way. */
export const noteSources = (store: Store, vorlId: string, payees: StrangePayee[], at: string): void =>
  store.transaction(() => {
    for (const payee of payees)
      for (const read of payee.reads) {
        const origin = read.hosts[0] ?? originOf(read, payee);
        store.db.run(
          'INSERT OR IGNORE INTO payee_sources VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
          ...[`${vorlId} ${payee.sign} ${origin}`, vorlId, endingOf(payee), payee.written, origin],
          ...[read.author ?? '', Number(read.isPrivate), at],
        );
      }
  });

const toldBefore = (store: Store, payees: Payee[]): Read[] =>
  store.db
    .all<{ written: string; origin: string; author: string; is_private: number }>(
      'SELECT * FROM payee_sources WHERE ending IN (SELECT value FROM json_each(?)) ORDER BY created_at',
      JSON.stringify(payees.map(endingOf)),
    )
    .map(
      ({ written, origin, author, is_private }) =>
        new Read(`Told before: ${written}`, is_private === 1, [origin], (author || undefined) as Author),
    );

/** Anybody may have written that. */
const pastedLately = (store: Store): Read[] =>
  ownerTexts(store, MOST_SENT)
    .flatMap(partsPasted)
    .map((text) => new Read(text, true, ['what you pasted'], 'letter'));

const IN_PICTURE = new Read('', true, ["a source that I can't find, such as a picture"], 'letter');
const hasSentPicture = (store: Store): boolean =>
  ownerTexts(store, MOST_SENT, ({ data }) =>
    attachmentsOf(data)
      .map(({ type }) => type)
      .join(),
  ).some((types) => types.includes('image/'));
