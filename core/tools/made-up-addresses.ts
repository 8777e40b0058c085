// What a site learns from being opened. An address that stands in what was read or said tells it nothing new. One that a
// brain made up could hold any secret, in whatever words: to a stranger it says only what the owner said.

import { getDomain } from 'tldts';
import type { Store } from '../foundation/storage/store.ts';
import { codesIn } from '../foundation/text/codes.ts';
import { openedText } from '../foundation/text/opened-text.ts';
import { domainOf, withoutAccents, wordSet, wordsOf } from '../foundation/text/text.ts';
import { knowsOwner } from './chosen-sites.ts';
import { isGreat, isGreatHost } from './great-sites.ts';
import { LONGEST_ORDER } from './policy/orders.ts';
import { type OwnersTurn, requestOf } from './policy/owner-order.ts';
import { telling } from './policy/owner-words.ts';
import { QUESTION } from './policy/requests.ts';
import { type Read, readLately } from './what-was-read.ts';

/** In an address, or in the words of a link: it resets, confirms or ends something. */
export const CONFIRMS = new RegExp(
  [
    'reset|recover|confirm|verif|activat|validat|approv|authori[sz]|unlock|one.?time|magic|passwor[dt]|sign.?in.?link',
    'cancel|delet|unsubscri|allow|trust|turn off|release|accept|declin|rsvp|respond|was me|war ich|était moi|fui (?:yo|eu)',
    'erlaub(?!t)|kündig|autoris|permitir|bestätig|freischalt|zurücksetz|réinitialis|restablec|contraseñ|conferm|reimpost|redefin|bevestig|herstel',
  ].join('|'),
  'i',
);

/** What the owner said last is what they want now. */
const LATELY = 5;
/** Where the same link is looked for in one text. */
const MOST_PLACES = 100;
/** Said words can be made into a secret script: an address or a field takes few, and a stranger gets few of them in a row. */
const MOST = { words: 8, signs: 4, fields: 8, kept: 1000 };

/** What addresses are made of, whoever made them. */
const OF_ADDRESSES = wordSet(
  `www en de fr es pt it nl gb uk us q s query search results suche recherche buscar html php index home page pages
  about contact kontakt contacto contacts faq faqs help support service info news blog shop store product
  products produkte category collections menu speisekarte carte prices preise tarifs tickets events program
  programme programm calendar booking reservations opening hours times oeffnungszeiten horaires horarios
  location visit report plan my your journey timetable login signin sign in account accounts auth anmelden
  connexion entrar status track tracking order orders number nr id ref returns`,
);

export interface Opening extends Partial<OwnersTurn> {
  /** It is opened at once, and not only shown to somebody who may. */
  isOpened?: boolean;
}

/** Whether opening such an address would tell its site what the owner didn't say, or do what they didn't ask for. */
export function tellsSite(store: Store, link: string, turn: Opening, reads: Read[], said: Read): boolean {
  if (placesOf(link, [said]).some(({ isWhole }) => isWhole)) return false;
  const places = placesOf(link, reads);
  if (places.some(({ read, words }) => read.isPrivate && CONFIRMS.test(words))) return true;

  const saidLately = lately(store, turn);
  const found = places.filter(isOthers);
  // A stranger can have a service mail the owner, and then write in a mail of their own: "Open that link"
  if (found.length > 0)
    return (
      turn.isOpened === true &&
      isRandom(link) &&
      found.every(({ read, words }) => read.author === 'letter' && !isSpokenOf(read, words, saidLately))
    );
  if (CONFIRMS.test(link) && codesIn(link).length > 0) return true;
  return !isTrusted(store, link, turn) && !isSaid(link, turn, saidLately, reads);
}

/**
 * Whether a field on a stranger's page would learn what the owner didn't say, but for who they are and a few dates and small
 * numbers: "Friday at 8 for four"
 */
export function tellsStranger(store: Store, page: string, text: string, turn: Opening): boolean {
  const site = domainOf(page);
  if (text.trim() === '' || isGreatHost(site) || knowsOwner(store, turn, site)) return false;
  const names = [
    ...store.listOwners().map(({ displayName }) => displayName),
    ...store.listVorls().flatMap(({ id }) => store.listSecrets(id).map(({ username }) => username ?? '')),
  ];
  const said = wordsSaid([...lately(store, turn), ...names]);
  const isFree = isSmallNumber(text, turn) || saysOnly(said, text, site, turn, readLately(store, turn.task));
  return !isFree || !isOneOfFew(turn, site, text, MOST.fields);
}

/** A date, a time or a short number. Days long past are somebody's birthday. */
function isSmallNumber(text: string, { task, ownerMessage }: Opening): boolean {
  const thisYear = (task ?? ownerMessage)?.createdAt.slice(0, 4) ?? '';
  const years = text.match(/(?<!\d)(?:19|20)\d\d(?!\d)/g) ?? [];
  return (
    /^[\d\s.,:/-]{1,10}$/.test(text) && codesIn(text).length === 0 && years.every((year) => year >= thisYear)
  );
}

/** Whether a link stands whole in one of these texts, and the vorl can't have written it there. */
export const isFound = (link: string, reads: Read[]): boolean => placesOf(link, reads).some(isOthers);

const isOthers = ({ isWhole, read }: Place): boolean => isWhole && read.author !== undefined;

interface Place {
  read: Read;
  /** Those before the link, and the link as it stands there. */
  words: string;
  /** Or more than that: who gets less of a link learns less. */
  isWhole: boolean;
}

const PARTS = /^https?:\/\/(?:www\.)?([^/?#]+)([^?#]*?)\/?([?#].*)?$/is;
const ENDS = /^(?:[/?&#]|[.,;:!]?$)/;

/** Where a link stands in these texts, also with another end: it does the same. */
function placesOf(link: string, reads: Read[]): Place[] {
  const [, host = '', path = '', end = ''] = PARTS.exec(link) ?? [];
  if (host === '') return [];
  const start = host.toLowerCase() + path;
  const site = domainOf(link);
  return reads.flatMap((read) => {
    if (!read.sites.has(site)) return [];
    const parts = read.text.split(start, MOST_PLACES);
    // What a page was asked for may stand on it: "Nothing found for www.shop.example/…"
    const begins = read.author === 'page' ? /\/\/(?:www\.)?$/i : /(?:^|[^\w.-]|www\.)$/i;
    return parts.slice(1).flatMap((rest, at) => {
      const before = parts[at]?.slice(-60) ?? '';
      const [tail = ''] = /^[^\s<>"'`)\]}]*/.exec(rest) ?? [];
      if (!begins.test(before) || !ENDS.test(tail)) return [];
      const more = tail.replace(/^\/(?=[?#])/, '');
      const isWhole = end === '' || (more.startsWith(end) && ENDS.test(more.slice(end.length)));
      return { read, words: before + start + tail, isWhole };
    });
  });
}

/** Whether it holds a token, in whichever letters. */
const isRandom = (link: string): boolean =>
  codesIn(link).some((code) => /\D/.test(code)) || (link.match(/[a-z][A-Z]/g) ?? []).length > 2;

/** Whether the owner's words name who wrote a letter, or what it or its link is about. */
function isSpokenOf({ text }: Read, words: string, said: string[]): boolean {
  const lineOf = (start: RegExp) => wordsOf(withoutAddresses(start.exec(text.slice(0, 600))?.[1] ?? ''));
  const sender = lineOf(/\bfrom:? ([^(\n]*)/i);
  const about = [...lineOf(/\bsubject:? (.*)/i), ...wordsOf(withoutAddresses(words))];
  return said
    .flatMap((each) => telling(withoutAddresses(each)))
    .some(
      (word) =>
        (word.length > 2 && sender.some((one) => isAlike(word, one))) ||
        (word.length > 4 && !ASKS.test(word) && about.some((one) => isAlike(word, one))),
    );
}

/** They stand beside many a link. */
const ASKS = /^(?:click|check|confirm|follow|visit|where|which|there|could|would|should|offne|klick|ouvre)/;

/** "booking" for "https://www.booking.com" */
const withoutAddresses = (text: string): string =>
  withoutAccents(text).replace(/https?:\/\/(?:www\.)?|\.\p{L}{2,}(?![\p{L}.])/giu, ' ');

/** "allotment" and "allotments" */
const isAlike = (word: string, other: string) =>
  word === other ||
  (word.length > 3 && other.startsWith(word)) ||
  (other.length > 3 && word.startsWith(other));

/** What the owner said last to this vorl, or asked the project for, without what they pasted. */
function lately(store: Store, { vorl, task, ownerMessage }: Opening): string[] {
  const vorls = vorl ? [vorl] : store.listVorls();
  return [
    ownerMessage?.text ?? '',
    requestOf(task),
    ...vorls.flatMap(({ id }) => store.recentOwnerTexts(id, LATELY)),
  ]
    .filter((text) => text.length <= LONGEST_ORDER)
    .map((text) => (QUESTION.test(text) ? text.replace(/\n.*/s, '') : text));
}

/** Also "flight" for "flights", and "778899" for "778 899". A single letter is no word: many of them spell one. */
function wordsSaid(said: string[]): Set<string> {
  const words = plainWords(said.join('\n'));
  const forms = words.flatMap((word, at) => [word, `${word}s`, word.replace(/s$/, ''), word + words[at + 1]]);
  return new Set(forms.filter((word) => !/^\p{L}$/u.test(word)));
}

/** "3" for "03" */
const plainWords = (text: string): string[] =>
  wordsOf(withoutAccents(text)).map((word) => word.replace(/^0+(?=\d)/, ''));

/** Whether a text has only such words, and few of them, but for some numbers that the site wrote to the owner itself. */
function saysOnly(free: Set<string>, text: string, site: string, turn: Opening, reads: Read[]): boolean {
  // Signs can be a script as well, and so can capitals.
  if (/[^\p{L}\p{M}\p{N}]{5,}|[^\p{L}\p{M}\p{N}\p{P}\p{Sc}\s+=~|]|\p{Ll}\p{Lu}/u.test(text)) return false;
  const letters = reads.filter(({ author, hosts }) => author === 'letter' && hosts.includes(site));
  const isTheirs = (part: string) =>
    /^(?=.*\d)[\w-]{4,}$/.test(part) &&
    letters.some((letter) => letter.text.includes(part)) &&
    isOneOfFew(turn, site, part);
  const words = text.split(/[/?&=#\s]+/).flatMap((part) => (isTheirs(part) ? [] : plainWords(part)));
  return wordsOf(text).length <= MOST.words && words.every((word) => free.has(word));
}

/** Whether all that stands in an address was said, or is what addresses are made of. */
function isSaid(link: string, turn: Opening, said: string[], reads: Read[]): boolean {
  const url = URL.parse(link);
  if (!url) return false;
  const { username, password, hostname, port, pathname, search, hash } = url;
  const below = hostname.slice(0, -(getDomain(hostname) ?? hostname).length);
  const text = decoded([username, password, below, port, pathname + search + hash].join(' ').trim());
  const free = new Set([...wordsSaid(said), ...OF_ADDRESSES]);
  const site = domainOf(link);
  return (
    saysOnly(free, text, site, turn, reads) && (wordsOf(text).length === 0 || isOneOfFew(turn, site, link))
  );
}

/** What each site was told that could be a sign for something else, for each thing that the owner asked for. */
const signs = new Map<string, Set<string>>();

function isOneOfFew({ task, ownerMessage }: Opening, site: string, sign: string, most = MOST.signs): boolean {
  // One owner can have any names below that of a site.
  const key = `${task?.id ?? ownerMessage?.id} ${getDomain(site) ?? site}`;
  const known = signs.get(key) ?? new Set();
  if (known.size >= most) return known.has(sign);
  if (signs.size >= MOST.kept) signs.clear();
  signs.set(key, known.add(sign));
  return true;
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** Whether the sites that an address leads to, also past the first, know the owner anyway, or everybody uses them. */
function isTrusted(store: Store, link: string, turn: Opening): boolean {
  const [first = '', ...others] = sitesOf(link);
  const isOk = (address: string) => isGreat(address) || knowsOwner(store, turn, domainOf(address));
  return (
    first !== '' && isOk(link) && others.every((site) => IS_PROGRAM.test(site) || isOk(`https://${site}/`))
  );
}

/** "/query.exe/" */
const IS_PROGRAM = /\.(?:exe|php|html?|aspx?|jsp|cgi|dll)$/;
const SITE_NAME = '(?:[\\p{L}\\d-]+[.。])+\\p{L}{2,}';
/** Where the name of a site may begin in an address, but not in ".../invoice.pdf" and "?mail=sam.rivers@mail.example". */
const BEFORE_SITE = new RegExp(
  `(?<=//)|(?<=[=\\\\]|:/?)(?=${SITE_NAME}(?![\\p{L}\\d@-]))|(?<=[^/]/)(?=${SITE_NAME}/)`,
  'u',
);

/** Where a link leads, also past a site that only sends on to another. */
export const sitesOf = (link: string): string[] =>
  openedText(link)
    .split(BEFORE_SITE)
    .slice(1)
    .map((address) => domainOf(`https://${address.replace(/\s.*/s, '')}`))
    .filter(Boolean);
