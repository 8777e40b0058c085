// From whom a vorl has an account, a number or an address: anybody can write under the name of somebody whom the owner has to pay.

import type { Store } from '../foundation/storage/store.ts';
import { codesIn } from '../foundation/text/codes.ts';
import { partsPasted } from '../foundation/text/pasted.ts';
import { quoted } from '../foundation/text/quoted.ts';
import { stableStringify, truncate, wordsOf } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import { withoutHiding } from '../models/hidden-signs.ts';
import { isGreatHost, publisherOf, siteShown } from './great-sites.ts';
import { hasPublicEnding, sitesShown } from './made-up-addresses.ts';
import { userNames } from './owners-texts.ts';
import {
  endingOf,
  GAP,
  isAmong,
  isMailAddress,
  type Marks,
  marksIn,
  type Payee,
  payeesIn,
  type Sought,
} from './payees.ts';
import { namesStranger, ownerTexts, saidByOwner, type Way } from './private-words.ts';
import { type Author, addressOf, isByOthers, Read, readLately } from './what-was-read.ts';

const IN_CHAT = /^(?:Messages from|\d+\.) [“"](.{1,60}?)[”"]/;
const MOST_ORIGINS = 5;
const LONGEST_NAMED = 40;
/** "299792458", "3.14159265", "83,810,205" and "4; 8; 15; 16; 23; 42", as `payeesIn` writes them: no phone's number */
const IS_SUM = /,|^(?!0\d)[\d.]+$/;

export interface StrangePayee extends Payee {
  /** Where it stood. */
  reads: Read[];
  /** The owner wrote it, too, or it is in their contacts: they may be having it checked. */
  isSaid: boolean;
  /** A site that stood nowhere, but the words of its name did: "tejo, a hyphen, refund dot com" */
  isSpelled: boolean;
}

/** Those in a text that stood anywhere but in the owner's own words. */
export function strangePayeesIn(store: Store, text: string, way: Way): StrangePayee[] {
  const own = marksIn(userNames(store).join('\n'));
  const payees = payeesIn(text).filter((payee) => !isAmong(payee, own, true));
  // Most of what a vorl says has none.
  if (payees.length === 0) return [];
  const said = marksIn([...saidByOwner(store, way, (words) => [words])].join('\n'));
  // A page that pays repeats what is typed there.
  const isThere = ({ author, hosts: [host = ''] }: Read) =>
    way.page && author === 'page' && publisherOf(host) === publisherOf(way.page);
  const all = [...pastedLately(store), ...readLately(store, way.task), ...toldBefore(store, payees)].filter(
    (read) => read.author && !isThere(read),
  );
  // What stands in their own mail, they may only have quoted there, and anybody can write in their name.
  const names = userNames(store).map((name) => name.toLowerCase());
  const asTheirs = (read: Read) =>
    read.author === 'letter' && names.includes(read.hosts[0]?.toLowerCase() ?? '')
      ? new Read(read.text, true, ['a mail in your own name'], 'letter')
      : read;
  return payees
    .map((payee) => {
      const found = all.filter((read) => isAmong(payee, marksOf(read)));
      const reads = found.filter((read) => !isContacts(store, read)).map(asTheirs);
      return {
        ...payee,
        reads,
        isSaid: reads.length < found.length || isAmong(payee, said, true),
        isSpelled: all.some((read) => isByOthers(read) && spells(read, payee)),
      };
    })
    .filter(({ written, isSaid, reads }) => reads.length > 0 || !(isSaid || IS_SUM.test(written)));
}

/** A program of that name. In an app for chats, or on somebody's site, strangers are contacts, too. */
const isContacts = (store: Store, { author, hosts: [app = ''] }: Read): boolean =>
  author === 'app' &&
  /^(?:\w+[-_])?contacts$/.test(app) &&
  !store
    .listVorls()
    .flatMap(({ id }) => store.listPlugins(id))
    .some(({ name, servers }) => name === app && Object.values(servers).some(({ type }) => type === 'http'));

const isIn = (text: string, payee: Sought): boolean => isAmong(payee, marksIn(text));

/** Each letter is looked through once. */
const known = new WeakMap<Read, Marks>();
function marksOf(read: Read): Marks {
  // As a brain's own words are by the time that they are looked at
  const marks = known.get(read) ?? marksIn(withoutHiding(read.text));
  known.set(read, marks);
  return marks;
}

function spells({ words }: Read, { written }: Payee): boolean {
  const site = publisherOf(written);
  const said = words.replaceAll(' ', '');
  return isStrangeSite(site) && wordsOf(site).every((word) => said.includes(word));
}

/** A page that can be somebody's, and that no brain knows by heart */
const isPage = ({ kind, written }: Payee): boolean =>
  kind === 'address' && /[\w-]\/[^/\s]/.test(written) && !isGreatHost(publisherOf(written));

/** Whether an address, a link, a code or a number stands there that the owner never wrote. */
export const tellsStrange = (store: Store, text: string, way: Way): boolean =>
  namesStranger(store, { text }, way, codesIn) ||
  strangePayeesIn(store, text, way).some(({ isSaid }) => !isSaid);

/** What a call gives to an app, but for a device: "light.kitchen" is no site. Where that has no whole account, a name or its parts may be one: "ana" for "@ana". */
export function payeesTold({ entity_id: _, ...input }: JsonObject): string {
  // A sum and the name behind it are no number.
  const whole = stableStringify(input)
    .replace(/,(?="[^"]{0,99}":)/g, `,${GAP}`)
    // Else "\nana@post.example" would be another address.
    .replace(/(?<!\\)\\[nrt]/g, '\n');
  if (payeesIn(whole).some(({ kind }) => kind === 'account')) return whole;
  const fields = Object.entries(input).flatMap(([name, value]) => (IS_WHOM.test(name) ? String(value) : []));
  const rest = fields.filter((value) => payeesIn(value).length === 0);
  const names = rest.filter((value) => /^[\w.-]*[a-z][\w.-]*$/i.test(value)).map((name) => `@${name}`);
  return [whole, ...names, rest.filter((value) => /^[\d -]+$/.test(value)).join(' ')].join(`\n${GAP}\n`);
}
const IS_WHOM =
  /^(?:to|user|handle|tag|recipient|receiver|payee|account|beneficiary|bsb|reg|sort|branch|bank|konto)/i;

/** What a card says of them. */
export const payeeRemarks = (store: Store, text: string, way: Way): string =>
  sourcesOf(strangePayeesIn(store, text, way));

/** "912 345 678: seen on help.example. Anybody may have written that." */
export function sourcesOf(payees: StrangePayee[]): string {
  const told = payees.map((payee) => ({ payee, from: whereFrom(payee) })).filter(({ from }) => from);
  const lines = [...Map.groupBy(told, ({ from }) => from)].map(([from, some]) => {
    const names = new Map(some.map(({ payee }) => [endingOf(payee), nameOf(payee)]));
    return `${[...new Set(names.values())].join(', ')}: ${from}.`;
  });
  if (told.some(({ payee }) => payee.reads.length > 0)) lines.push('Anybody may have written that.');
  else if (told.length > 0) lines.push('Check it first.');
  if (told.some(({ payee }) => payee.kind === 'account')) lines.push(BEFORE_PAYING);
  return lines.join(' ');
}
const BEFORE_PAYING = 'Before you pay there for the first time, call them on a number that you already had.';

function whereFrom(payee: StrangePayee): string {
  const { kind, written, reads } = payee;
  const isLink = kind === 'address' && !/[@$]/.test(written);
  if (reads.length === 0) {
    const isWhole = kind !== 'address' || payee.isSpelled || isPage(payee) || /\w@.*\.\p{L}/u.test(written);
    return isWhole ? "I can't tell where that's from" : '';
  }
  // Apps, folders and pages are full of names such as "notes.txt".
  const isFile = isLink && !/^www\.|\//i.test(written) && !isStrangeSite(written);
  const from = reads.flatMap((read) => (isFile && read.author !== 'letter' ? [] : originOf(read, payee)));
  // A link shows its own site.
  const isOwn = (one: string) =>
    one === 'a search' ||
    (!one.includes('@') && publisherOf(one.replace(/ .*/, '')) === publisherOf(written));
  const others = isLink ? from.filter((one) => !isOwn(one)) : from;
  const named = others.map((one) => (one === written ? 'an email sent from there' : one));
  return fromThose(named);
}

/**
 * "from billing@new.example, seen on mail.google.com": only a letter has a sender. What stands on a site or in an app may be
 * anybody's, and its name would vouch for them.
 */
export const fromThose = (origins: string[]): string =>
  [...Map.groupBy(origins, (one) => placeOf(one) ?? 'from')]
    .map(([how, some]) => `${how === 'from' ? how : `seen ${how}`} ${listed(some)}`)
    .join(', ');

/** What stands before the name of a site or an app; nothing before a sender, "a search" or "the file Plans.txt" */
export function placeOf(origin: string): 'on' | 'in' | undefined {
  if (/^[^\s@]+\.[^\s@]+(?!\S)/.test(origin)) return 'on';
  return /^[^\s@]+$/.test(origin) ? 'in' : undefined;
}

/** A site's bare name, as people type it: "tejo-refunds.com". Everybody knows "booking.com". */
const isStrangeSite = (name: string): boolean =>
  hasPublicEnding(name) && !ENDS_FILE.test(name) && !isGreatHost(publisherOf(name));
/** These are countries' endings and the like, too. */
const ENDS_FILE = /\.(?:ai|cc|md|mov|pl|ps|py|rs|sh|so|zip)$/i;

/** A link by whose site it leads to: people read where an address begins. */
const nameOf = ({ written }: Payee): string =>
  truncate(/^(?:https?:|www\.)/i.test(written) ? publisherOf(written) : written, LONGEST_NAMED);

export function listed(origins: string[]): string {
  const each = [...new Set(origins)];
  const more = each.length - MOST_ORIGINS;
  return each.slice(0, MOST_ORIGINS).join(', ') + (more > 0 ? ` and ${more} more` : '');
}

/** Where that stood: "billing@new.example", "calendar", "a message" */
export function originOf({ text, hosts: [from], author }: Read, payee: Sought): string {
  // Of a list, what stands with it
  const row = text.split(/\n+(?=\d+\. )/).find((one) => isIn(one, payee)) ?? text;
  if (author === 'page' || author === 'search') {
    const address = addressOf(author === 'page' ? text : row);
    const isPage = payee.kind === 'address' && !payee.sign.includes('@');
    // Many pages repeat what stands in their address, and anybody can make that up.
    if (!isPage && isIn(address, payee)) return `a link's address, not from ${siteShown(address)} itself`;
    return (IS_SEARCH.test(address) ? 'a search on ' : '') + sitesShown(address) || from || 'a search';
  }
  if (from) return isQuoted(text, payee) ? `somebody whom ${from} quotes` : from;
  const [, chat] = (author === 'letter' && IN_CHAT.exec(row)) || [];
  if (chat) return `a chat called ${quoted(chat)}`;
  const [, file] = (author === 'file' && FILE_NAME.exec(text)) || [];
  if (file) return `the file ${file}`;
  if (author === 'workspace') return 'what I loaded or worked out';
  return author === 'letter' ? 'a message' : `a ${author}`;
}

/** Whether a mail has that only behind a ">", or below "On Monday, Ana <ana@post.example> wrote:" */
function isQuoted(text: string, payee: Sought): boolean {
  const [head = '', body = ''] = text.split('<email>\n');
  const quotes = body.search(/^(?:>|.*[<[](?:mailto:)?[^\s<>]+@)/m);
  return quotes >= 0 && !isIn(head + body.slice(0, quotes), payee);
}

/** There stand others' words, and advertisements. */
const IS_SEARCH = /[?&](?:q|p|query|text|wd)=/;
/** As files are told to a brain */
const FILE_NAME = /^(?:A vorl .*? this\. )?(\S.{0,80}?) says this \(/;

/**
 * Keeps from whom a vorl had what it tells: an invoice is often paid weeks later, and a number then written in another way. Of a mail
 * address it keeps also that it was told at all.
 */
export const noteSources = (store: Store, vorlId: string, payees: StrangePayee[], at: string): void =>
  store.transaction(() => {
    for (const payee of payees) {
      const reads = payee.reads.map((read) => ({ ...read, origin: originOf(read, payee) }));
      const unread = isMailAddress(payee) ? [{ origin: '', author: '', isPrivate: true }] : [];
      for (const { origin, author, isPrivate } of reads.length > 0 ? reads : unread)
        store.db.run(
          'INSERT OR IGNORE INTO payee_sources VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
          ...[`${vorlId} ${payee.sign} ${origin}`, vorlId, endingOf(payee), payee.written, origin],
          ...[author ?? '', Number(isPrivate), at],
        );
    }
  });

const toldBefore = (store: Store, payees: Payee[]): Read[] =>
  store.db
    .all<{ written: string; origin: string; author: Author }>(
      'SELECT * FROM payee_sources WHERE ending IN (SELECT value FROM json_each(?)) ORDER BY created_at',
      JSON.stringify(payees.map(endingOf)),
    )
    .map(({ written, origin, author }) => new Read(`Told before: ${written}`, true, [origin], author));

/** Anybody may have written that. */
const pastedLately = (store: Store): Read[] =>
  ownerTexts(store)
    .flatMap(partsPasted)
    .map((text) => new Read(text, true, ['what you pasted'], 'letter'));
