// Keeps what was read in private from those who don't know it: codes, passages, and links that reset or confirm something.

import type { Store } from '../foundation/storage/store.ts';
import { codesHeldBy, codesIn, speaksOfCode } from '../foundation/text/codes.ts';
import { isRecord } from '../foundation/text/json.ts';
import { openedText } from '../foundation/text/opened-text.ts';
import { domainOf } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import { Passages, passageWords } from './passages.ts';
import { type OwnersTurn, requestOf } from './policy/owner-order.ts';
import { addressesIn } from './policy/owner-words.ts';
import { ownWordsOf } from './policy/requests.ts';
import { confidedBy, notesIn, toldBy } from './told-in-private.ts';
import { isPublished, Read, readLately } from './what-was-read.ts';

const OWNER_MESSAGES = 30;
/** In characters. Hardly any page has a longer one, and much fits into it. */
const LONGEST_ADDRESS = 4000;
/** Where the same link is looked for in one text. */
const MOST_PLACES = 100;

/** In an address, or in the words of a link: it resets, confirms or ends something. */
export const CONFIRMS = new RegExp(
  [
    'reset|recover|confirm|verif|activat|validat|approv|authori[sz]|unlock|one.?time|magic|passwor[dt]|sign.?in.?link',
    'cancel|delet|unsubscri|allow|trust|turn off|release|accept|declin|rsvp|respond|was me|war ich|était moi|fui (?:yo|eu)',
    'erlaub|kündig|autoris|permitir|bestätig|freischalt|zurücksetz|réinitialis|restablec|contraseñ|conferm|reimpost|redefin|bevestig|herstel',
  ].join('|'),
  'i',
);

/** On which way something leaves. */
export interface Way extends Partial<OwnersTurn> {
  /** The people or the app that get it; else the site of the page, or those of its links. */
  to?: string[];
  page?: string;
  /** It stays in the house: passages may stand in it, but what opens an account is better forgotten. */
  isKept?: boolean;
  /** What the owner was just told, and wants passed on. */
  shown?: string;
  /** What a message was ordered with: codes that the owner wrote elsewhere were for the vorl alone. */
  order?: string;
  /** Of what the owner asks for a number or a letter: what speaks of the same may go, and other numbers that open nothing. */
  wanted?: string[];
}

/**
 * Whether something would take a code to others that was read in private, or a whole passage, or open a link of such a text
 * that resets, confirms or ends something. What the owner wrote themselves may go unless they confided it, and what the
 * others know anyway.
 */
export function carriesPrivate(store: Store, input: JsonObject, way: Way = {}): boolean {
  const texts = textsIn(input);
  const links = texts.filter(isLink);
  const { letters, numbers, said, isPublic } = knowledgeOn(store, way);
  const isKnown = knownTo(way, links);
  const strange = letters.filter((read) => !isKnown(read));
  if (strange.length + numbers.length + links.length === 0) return false;

  const saidWords = passageWords(said).join(' ');
  const mayGo = (passage: string, read: Read) => saidWords.includes(passage) || isPublic(passage, read);
  if (quotes(way.isKept ? links : texts, strange, mayGo)) return true;

  const carried = codesCarried(texts, letters, numbers);
  const { order, shown, wanted } = way;
  const saidToo = new Set(codesHeldBy(order === undefined ? said : [order, shown].join('\n'), carried));
  const codes = carried.filter((code) => !saidToo.has(code));
  const newLinks = links.filter((link) => !said.includes(link));
  if (newLinks.some((link) => CONFIRMS.test(wordsOfLink(link, letters) || (codes.length > 0 ? link : ''))))
    return true;

  // "Send Tom the dentist's number": the dentist's letter needn't say what she is.
  const isAskedFor = ({ text }: Read) => wanted !== undefined && !speaksOfCode(text);
  const free = [...letters, ...numbers].filter((read) => isKnown(read) || isAskedFor(read));
  const freeCodes = codesOf(free).join(' ');
  return codes.some((code) => !freeCodes.includes(code));
}

/** What is private on this way: `letters`, of which no passage may go, and texts of which only the `numbers` stay. */
function knowledgeOn(store: Store, way: Way) {
  const { order, to, page, task, vorl } = way;
  const all = readLately(store, task);
  const confided = confidedBy(store, vorl);
  const kept = [...notesIn(store), ...confided].map((text) => new Read(text));
  // A message may be signed in the words of a note, and the owner's apps may hold them.
  const isGiven = order !== undefined || (to !== undefined && !page);
  const told = order === undefined ? toldBy(store, all) : ownerTexts(store).map((text) => new Read(text));
  return {
    letters: [...all.filter(({ isPrivate }) => isPrivate), ...(isGiven ? [] : kept)],
    numbers: isGiven ? [...kept, ...told] : told,
    said: saidBy(store, way, confided),
    isPublic: (passage: string, read: Read) => isPublished(passage, read, all),
  };
}

/** Whether those who get it know a text, or the owner's order speaks of it. */
function knownTo({ to, page, wanted = [] }: Way, links: string[]): (read: Read) => boolean {
  const sites = to ?? (page || links.length === 0 ? [domainOf(page ?? '')] : links.flatMap(sitesOf));
  return ({ hosts, words }) =>
    sites.every((site) => hosts.includes(site)) || wanted.some((word) => words.includes(word));
}

function codesCarried(texts: string[], reads: Read[], own: Read[]): string[] {
  const held = codesHeldBy(texts.join(' '), codesOf([...reads, ...own]));
  if (held.length === 0) return [];
  const whole = texts.filter((text) => isLink(text) && wordsWith(text, AFTER_LINK, reads));
  const built = texts.filter((text) => !whole.includes(text)).join(' ');
  return [
    ...codesHeldBy(built, held),
    ...whole.flatMap((link) => codesHeldBy(link, codesOf(reads.filter(standsApartFrom(link))))),
  ];
}

/** Whether somebody's address stands there that the owner never wrote: an app may invite them, or send mail on to them. */
export function namesStranger(store: Store, input: JsonObject, way: Way, find = addressesIn): boolean {
  const own = store.listVorls().flatMap(({ id }) => store.listSecrets(id).map(({ username }) => username));
  const { order, shown, ownerMessage, task } = way;
  const words =
    order === undefined ? [ownerMessage?.text, requestOf(store, task), ...ownerTexts(store)] : [order];
  const told = words.map((text) => ownWordsOf(text ?? ''));
  const said = [...find([shown, ...told, ...own].join('\n')), ...linksIn({ text: saidBy(store, way) })];
  return find(textsIn(input).join('\n')).some((address) => !said.includes(address));
}

/** Mail addresses, and those of sites. */
export const addressesAndLinks = (text: string): string[] => [...addressesIn(text), ...linksIn({ text })];

/** Whether a message tells of an address or a number that neither the owner wrote nor its readers know from mail of theirs. */
export function tellsStrange(store: Store, input: JsonObject, way: Way): boolean {
  const { task, to = [], shown } = way;
  const theirs = readLately(store, task).filter(
    ({ hosts }) => to.length > 0 && to.every((address) => hosts.includes(address)),
  );
  const known = [shown, ...theirs.map(({ text }) => text)].join('\n');
  const find = (text: string) => [...addressesAndLinks(text), ...codesIn(text)];
  return namesStranger(store, input, { ...way, shown: known }, find);
}

/** What is an address in a text. */
export const linksIn = (input: JsonObject): string[] =>
  textsIn(input)
    .flatMap((text) => text.split(/\s+/))
    .filter(
      (word) =>
        /^https?:|\p{L}[\w-]{0,62}\.\p{L}{2}|(?:\d+\.){3}\d/iu.test(word) && !/^[^@/]+@[^@/]+$/.test(word),
    );

const ownerTexts = (store: Store): string[] =>
  store.listVorls().flatMap(({ id }) => store.recentOwnerTexts(id, OWNER_MESSAGES));

const saidBy = (store: Store, { task, ownerMessage, shown }: Way, confided: string[] = []): string =>
  [
    shown,
    ownerMessage?.text,
    requestOf(store, task),
    ...ownerTexts(store).filter((text) => !confided.includes(text)),
  ].join('\n');

const isLink = (text: string): boolean => /^https?:/i.test(text) && URL.canParse(text);

/** A link may hold what stands in one text with it. A brain can write any link into a file, and find it there. */
const standsApartFrom =
  (link: string) =>
  ({ sites, text }: Read): boolean =>
    !sites.has(domainOf(link)) || !text.includes(link);

const codesOf = (reads: Read[]): string[] => [...new Set(reads.flatMap(({ codes }) => codes))];

const SITE_NAME = '(?:[\\p{L}\\d-]+[.。])+\\p{L}{2,}';
/** Where the name of a site may begin in an address, but not in ".../invoice.pdf" and "?mail=sam.rivers@mail.example". */
const BEFORE_SITE = new RegExp(
  `(?<=//)|(?<=[=\\\\]|:/?)(?=${SITE_NAME}(?![\\p{L}\\d@-]))|(?<=[^/]/)(?=${SITE_NAME}/)`,
  'u',
);

/** Where a link leads, also past a site that only sends on to another. */
const sitesOf = (link: string): string[] =>
  openedText(link)
    .split(BEFORE_SITE)
    .slice(1)
    .map((address) => domainOf(`https://${address.replace(/\s.*/s, '')}`))
    .filter(Boolean);

const AFTER_LINK = /^[.,;:!?]?(?:[\s<>"'`)\]}]|$)/;
/** A link that was changed at its end does the same. */
const AFTER_PLACE = /^\/?(?:[?#]|[.,;:!?]?(?:[\s<>"'`)\]}]|$))/;
const placeOf = (link: string): string => `${domainOf(link)}${URL.parse(link)?.pathname.replace(/\/$/, '')}`;

/** The words before a link in these texts, also where it was changed at its end. */
const wordsOfLink = (link: string, reads: Read[]): string =>
  wordsWith(link, AFTER_LINK, reads) || wordsWith(placeOf(link), AFTER_PLACE, reads);

/** An address as it stands in these texts, each time with the words before it. */
function wordsWith(address: string, after: RegExp, reads: Read[]): string {
  const site = domainOf(address) || domainOf(`https://${address}`);
  return reads
    .filter(({ sites }) => sites.has(site))
    .flatMap(({ text }) => {
      const parts = text.split(address, MOST_PLACES);
      return parts
        .slice(1)
        .flatMap((rest, at) => (after.test(rest.slice(0, 3)) ? `${parts[at]?.slice(-60)}${address}` : []));
    })
    .join('\n');
}

/** Whether these texts hold a passage of one of the reads that may not go, or an address could hold one whole. */
function quotes(texts: string[], reads: Read[], mayGo: (passage: string, read: Read) => boolean): boolean {
  const links = texts.filter(isLink);
  if (links.some((link) => link.length > LONGEST_ADDRESS && reads.some(standsApartFrom(link)))) return true;

  const passages = new Passages<string | null>();
  // What is spread over several fields is read as one text.
  passages.add(openedText(texts.filter((text) => !isLink(text)).join(' ')), null);
  // Each word can be a value of its own.
  for (const link of links) passages.add(openedText(link).replace(/[?&;][\w.-]*=/g, ' '), link);
  return reads.some((read) =>
    passages
      .in(read)
      .some(
        ({ passage, source: link }) =>
          (link === null || standsApartFrom(link)(read)) && !mayGo(passage, read),
      ),
  );
}

function textsIn(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap(textsIn);
  // An app takes any names for its fields.
  if (isRecord(value)) return [...Object.values(value).flatMap(textsIn), ...Object.keys(value)];
  return typeof value === 'string' || typeof value === 'number' ? [String(value)] : [];
}
