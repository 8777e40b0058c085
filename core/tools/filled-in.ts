// What a site learns from its forms. A brain could put any secret into them, in whatever words: a stranger is told a few words of
// the owner's, and more only after a yes.

import { getDomain } from 'tldts';
import type { Store } from '../foundation/storage/store.ts';
import { codesHeldBy, codesToldIn } from '../foundation/text/codes.ts';
import { domainOf, escapeRegExp, wordsOf } from '../foundation/text/text.ts';
import { isWanted, knowsOwner, mayTell, saidIn } from './chosen-sites.ts';
import { isGreat, isGreatHost } from './great-sites.ts';
import { isFrontPage, requestBehind } from './made-up-addresses.ts';
import { knownOf, LONGEST_UNSAID, lately, unsaidIn } from './owners-texts.ts';
import { LONGEST_ORDER } from './policy/orders.ts';
import { type OwnersTurn, requestOf, wordsBefore } from './policy/owner-order.ts';
import type { TypedInto } from './tool.ts';
import { type Read, readLately } from './what-was-read.ts';

/** Requests that are remembered at a time. */
const MOST_KEPT = 1000;
/** Letters that the owner never said, in all fields that their yes to the one before them covers. */
const MOST_UNSAID = 60;
/** In letters. Shorter words, such as "from" and "test", stand in any letter. */
const SHORTEST_TELLING = 6;

/**
 * Whether a field on a page would tell a stranger more than the owner's name or a few of their own words. A site that
 * everybody uses may learn what is looked up there, but has forms that strangers read, too.
 */
export function tellsStranger(
  store: Store,
  page: string,
  text: string,
  turn: OwnersTurn,
  typedInto?: TypedInto,
): boolean {
  const site = domainOf(page);
  const isGreatPage = isGreat(page) || (isGreatHost(site) && isFrontPage(page));
  const isLookedUp = typedInto === 'search' || typedInto === 'form';
  if (text === '' || (isLookedUp && isGreatPage)) return false;
  // There, others may read what stands in a form: an issue, a review, a shared list.
  if (knowsOwner(store, turn, site))
    return typedInto !== 'search' && !mayTell(store, turn, site, text) && !isLittle(store, turn, page, text);
  if (isConfided(store, turn, site, text)) return !mayTell(store, turn, site, text);
  if (!mayTell(store, turn, site))
    return !isWordForWord(store, text, turn) || !isNew(store, turn, page, text);
  const isKnown = mayTell(store, turn, site, text) || standsIn(text, knownOf(store, turn));
  const letters = isKnown ? 0 : new TextEncoder().encode(text).length;
  return letters > LONGEST_UNSAID || !isNew(store, turn, page, text, letters);
}

/** Whether it holds a code that the owner told lately, and they don't speak of this site: "Is Sunflower42 a good password?" */
function isConfided(store: Store, turn: OwnersTurn, site: string, text: string): boolean {
  const codes = lately(store, turn).flatMap(codesToldIn);
  return codesHeldBy(text, codes).length > 0 && !isWanted(store, turn, site);
}

/**
 * Whether a text stands so in the owner's name or in what they ask for. What is all that they say, or a longer number in an
 * answer, may be what a site had the vorl ask for.
 */
function isWordForWord(store: Store, text: string, { task, ownerMessage }: OwnersTurn): boolean {
  const first = ownerMessage ?? store.getMessage(task?.originRef ?? '');
  const isAnswer = first !== null && wordsBefore(store, first).includes('?');
  if (isAnswer && /(?:\d\D*){4}/.test(text)) return false;
  const asked = [ownerMessage?.text ?? '', requestOf(task)].filter(
    (words) => words.length <= LONGEST_ORDER && wordsOf(words).length > wordsOf(text).length,
  );
  const names = store.listOwners().map(({ displayName }) => displayName);
  return standsIn(text, [...asked.map(saidIn), ...names]);
}

function standsIn(text: string, texts: string[]): boolean {
  // "Rua Augusta" for "rua augusta", but capitals inside a word can be signs, too.
  const flags = /\p{L}\p{Lu}/u.test(text) ? 'u' : 'iu';
  const stands = new RegExp(`(?<![\\p{L}\\p{N}])${escapeRegExp(text)}(?![\\p{L}\\p{N}])`, flags);
  return texts.some((words) => stands.test(words));
}

/**
 * Whether a site has learnt no more than a few letters, in all its fields, that the owner didn't say, and none of them as a word out
 * of somebody's letter to them.
 */
function isLittle(store: Store, turn: OwnersTurn, page: string, text: string): boolean {
  const site = domainOf(page);
  const key = `${getDomain(page)} ${requestBehind(store, turn)}`;
  const before = told.get(key) ?? { words: [], unsaid: 0 };
  if (before.words.includes(text)) return true;
  const unsaid = unsaidIn(store, turn, text);
  const telling = unsaid.filter((word) => word.length >= SHORTEST_TELLING);
  const isTold = ({ author, hosts, words }: Read) =>
    author === 'letter' &&
    !hosts.includes(site) &&
    telling.some((word) => ` ${words} `.includes(` ${word} `));
  if (readLately(store, turn.task).some(isTold)) return false;
  const letters = unsaid.join('').length;
  const most = mayTell(store, turn, site) ? MOST_UNSAID : LONGEST_UNSAID;
  if (letters > LONGEST_UNSAID || before.unsaid + letters > most) return false;
  if (told.size >= MOST_KEPT) told.clear();
  told.set(key, { words: [...before.words, text], unsaid: before.unsaid + letters });
  return true;
}

/** What forms were told for each request, and how many letters of it their owner hadn't said. */
const told = new Map<string, { words: string[]; unsaid: number }>();

/** Whether a site is told each word for the first time: as an alphabet, a few words are enough for any text. */
function isNew(store: Store, turn: OwnersTurn, page: string, text: string, unsaid = 0): boolean {
  const key = `${getDomain(page)} ${requestBehind(store, turn)}`;
  const before = told.get(key) ?? { words: [], unsaid: 0 };
  const words = wordsOf(text);
  if (words.some((word) => before.words.includes(word)) || before.unsaid + unsaid > MOST_UNSAID) return false;
  if (told.size >= MOST_KEPT) told.clear();
  told.set(key, { words: [...before.words, ...words], unsaid: before.unsaid + unsaid });
  return true;
}
