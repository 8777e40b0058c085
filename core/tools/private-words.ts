// Keeps what was read in private from those who don't know it: codes, passages, and links that reset or confirm something.

import type { Store } from '../foundation/storage/store.ts';
import { codesHeldBy, codesIn } from '../foundation/text/codes.ts';
import { isRecord } from '../foundation/text/json.ts';
import { openedText } from '../foundation/text/opened-text.ts';
import { bankAccountsIn } from '../foundation/text/sensitive-data.ts';
import { domainOf } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import { isFound, type Opening, sitesOf, tellsSite } from './made-up-addresses.ts';
import { passagesOf, passageWords } from './passages.ts';
import { requestOf } from './policy/owner-order.ts';
import { addressesIn } from './policy/owner-words.ts';
import { ownWordsOf } from './policy/requests.ts';
import { confidedBy, notesIn, toldBy, withNumbers } from './told-in-private.ts';
import { isPublished, Read, readLately } from './what-was-read.ts';

const OWNER_MESSAGES = 30;
/** Different ones in one text. To look where each leads takes a moment, in which nothing else runs. */
const MOST_LINKS = 1000;

/** On which way something leaves. */
export interface Way extends Opening {
  /** The people or the app that get it; else the site of the page, or those of its links. */
  to?: string[];
  page?: string;
  /** It stays in the house: passages may stand in it, but what opens an account is better forgotten. */
  isKept?: boolean;
  /** What the owner was just told, and wants passed on. */
  shown?: string;
  /** What people are written to for, or an app changed: no address that the owner wrote elsewhere counts. */
  order?: string;
  /** Of what the owner asks for a number or a letter: what speaks of the same may go, and other numbers that open nothing. */
  wanted?: string[];
}

/**
 * Whether something would take a code to others that was read in private, or a whole passage, or tell a site in its address
 * what the owner didn't say. What the owner wrote themselves may go unless they confided it, and what the others know anyway.
 */
export function carriesPrivate(store: Store, input: JsonObject, way: Way = {}): boolean {
  const known = knowledgeOn(store, way);
  const { all, said } = known;
  const links = new Set(textsIn(input).flatMap((text) => (isLink(text) ? [text] : linksIn(text))));
  const owners = new Read(said);
  const tells = (link: string) =>
    tellsSite(store, link.replace(/^(?!https?:)/i, 'https://'), way, all, owners);
  return links.size > MOST_LINKS || [...links].some(tells) || holdsPrivate(store, input, way, known);
}

/** Whether a code or a passage out of a private text stands in it. */
export function holdsPrivate(
  store: Store,
  input: JsonObject,
  way: Way,
  { all, letters, told, numbers, said, isPublic } = knowledgeOn(store, way),
): boolean {
  // Who opens an address may be told what stands in it; who gets a letter with it, may not.
  const isKnownLink = (text: string) => way.order === undefined && isLink(text) && isFound(text, all);
  const texts = textsIn(input).filter((text) => !isKnownLink(text));
  const isKnown = knownTo(way, texts.filter(isLink));
  const strange = [...letters, ...told].filter((read) => !isKnown(read));

  const saidWords = passageWords(said).join(' ');
  const mayGo = (passage: string, read: Read) => saidWords.includes(passage) || isPublic(passage, read);
  // What is spread over several fields or addresses is read as one text.
  const passagesIn = passagesOf(openedText(texts.join(' ')));
  const quotes = (read: Read) => passagesIn(read).some((passage) => !mayGo(passage, read));
  if (!way.isKept && strange.some(quotes)) return true;

  const carried = codesHeldBy(texts.join(' '), codesOf([...letters, ...numbers]));
  const saidToo = new Set(codesHeldBy(said, carried));
  const freeCodes = codesOf([...letters, ...numbers].filter(isKnown)).join(' ');
  return carried.some((code) => !saidToo.has(code) && !freeCodes.includes(code));
}

/** What is private on this way: `letters` and what was `told`, of which no passage may go, and texts of which only the `numbers` stay. */
function knowledgeOn(store: Store, way: Way) {
  const { order, to, page, task, vorl, ownerMessage, isOpened } = way;
  const all = readLately(store, task);
  const confided = confidedBy(store, vorl);
  const kept = [...notesIn(store), ...confided].map((text) => new Read(text));
  // A message may be signed in the words of a note, and the owner's apps may hold them.
  const isGiven = order !== undefined || (to !== undefined && !page);
  const told = toldBy(store);
  // A vorl says what it will look for, and then does.
  const since = (ownerMessage ?? task)?.createdAt ?? '';
  return {
    all,
    letters: [...all.filter(({ isPrivate }) => isPrivate), ...(isGiven ? [] : kept)],
    // What goes to people and apps often says again what was told in the chat.
    told: isOpened ? told.flatMap(({ at, read }) => (at < since ? read : [])) : [],
    numbers: [
      ...(isGiven ? kept : []),
      ...withNumbers(
        told.map(({ read }) => read),
        all,
      ),
    ],
    said: [
      way.shown,
      ownerMessage?.text,
      requestOf(task),
      ...ownerTexts(store).filter((text) => !confided.includes(text)),
    ].join('\n'),
    isPublic: (passage: string, read: Read) => isPublished(passage, read, all),
  };
}

/** Whether those who get it know a text, or the owner's order speaks of it. */
function knownTo({ to, page, wanted = [] }: Way, links: string[]): (read: Read) => boolean {
  const sites = to ?? (page || links.length === 0 ? [domainOf(page ?? '')] : links.flatMap(sitesOf));
  return ({ hosts, words }) =>
    sites.every((site) => hosts.includes(site)) ||
    wanted.some((word) => ` ${words} `.includes(word.length > 3 ? word : ` ${word} `));
}

/** Whether somebody's address stands there that the owner never wrote: an app may invite them, or send mail on to them. */
export function namesStranger(store: Store, input: JsonObject, way: Way, find = addressesIn): boolean {
  const own = store.listVorls().flatMap(({ id }) => store.listSecrets(id).map(({ username }) => username));
  const { order, shown, ownerMessage, task } = way;
  const words = order === undefined ? [ownerMessage?.text, requestOf(task), ...ownerTexts(store)] : [order];
  const told = words.map((text) => ownWordsOf(text ?? '').replace(/https?:\S+/g, '\n$&\n'));
  const said = find([shown, ...told, ...own].join('\n'));
  return find(textsIn(input).join('\n')).some((address) => !said.includes(address));
}

/** Whom an app could let in, call, pay or tell all that happens: a field with nothing but a link may be where it sends that. */
export const addressesInApps = (text: string): string[] => [
  ...addressesIn(text),
  ...bankAccountsIn(text),
  ...(text.match(PHONE) ?? []).map((number) => number.replace(/\D/g, '')),
  ...(text.match(/^(?:https?|wss?):\/\/\S+$/gim) ?? []),
];

const PHONE =
  /(?<![\w.:+/-])(?:(?:\+|0(?!\d?[./-]\d))[1-9](?:[ ()/.-]{0,2}\d){7,13}|\d{3}(?: \d{2,4}){2,3})(?![\w:]|[.-]\d)/g;

/** Whether an address, a link or a number stands there that the owner never wrote. */
export const tellsStrange = (store: Store, input: JsonObject, way: Way): boolean =>
  namesStranger(store, input, way, (text) => [...addressesIn(text), ...linksIn(text), ...codesIn(text)]);

/** What a program may take for a web address in a text. */
const linksIn = (text: string): string[] =>
  (text.match(LINK) ?? []).map((link) => link.replace(/(?<=[\p{L}\p{N}/=&#%-])[^\p{L}\p{N}/=&#%-]+$/u, ''));

/** The name of a site is found as a whole or not at all: a long text would take hours otherwise. */
const LINK =
  /https?:[^\s<>"'`]+|(?<![\p{L}\d_@.-]|[\p{L}\d-]。)(?=((?:[\p{L}\d-]+[.。])+\p{L}{2,}|(?:\d+\.){3}\d+))\1(?![\p{L}\d_+.-]*@)[^\s<>"'`]*/giu;

const ownerTexts = (store: Store): string[] =>
  store.listVorls().flatMap(({ id }) => store.recentOwnerTexts(id, OWNER_MESSAGES));

const isLink = (text: string): boolean => /^https?:/i.test(text) && URL.canParse(text);

const codesOf = (reads: Read[]): string[] => [...new Set(reads.flatMap(({ codes }) => codes))];

function textsIn(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap(textsIn);
  // An app takes any names for its fields.
  if (isRecord(value)) return [...Object.values(value).flatMap(textsIn), ...Object.keys(value)];
  return typeof value === 'string' || typeof value === 'number' ? [String(value)] : [];
}
