// What a site learns from its forms. A brain could put any secret into them, in whatever words: a stranger is told a few words of
// the owner's, and more only after a yes.

import type { Store } from '../foundation/storage/store.ts';
import { codesHeldBy, codesToldIn } from '../foundation/text/codes.ts';
import { domainOf, escapeRegExp, wordsOf } from '../foundation/text/text.ts';
import { isMeant, knowsOwner, mayTell, saidIn } from './chosen-sites.ts';
import { isGreat, isGreatHost } from './great-sites.ts';
import { isFrontPage } from './made-up-addresses.ts';
import { knownOf, lately, unsaidIn } from './owners-texts.ts';
import { LONGEST_ORDER } from './policy/orders.ts';
import { type OwnersTurn, requestOf, wordsBefore } from './policy/owner-order.ts';
import { mayFill, mayLearn } from './told-strangers.ts';
import type { TypedInto } from './tool.ts';
import { readLately } from './what-was-read.ts';

/** In bits: which of the owner's words it is. */
const SAID = 4;

/**
 * Whether a field on a page would tell others more than the owner's name or a few of their own words. A site that everybody uses
 * may learn what is looked up there, but has forms that strangers read, too, and so has one where the owner has an account.
 */
export function tellsStranger(
  store: Store,
  page: string,
  text: string,
  turn: OwnersTurn,
  typedInto?: TypedInto,
): boolean {
  const site = domainOf(page);
  // Whoever is in the same network reads what isn't encrypted.
  const isGreatPage = /^https:/i.test(page) && (isGreat(page) || (isGreatHost(site) && isFrontPage(page)));
  const isLookedUp = typedInto === 'search' || typedInto === 'form';
  if (text === '' || (isLookedUp && isGreatPage) || mayTell(store, turn, site, text)) return false;
  if (knowsOwner(store, turn, site))
    return typedInto !== 'search' && !isLittle(store, turn, site, text, typedInto === 'text');
  if (isConfided(store, turn, site, text)) return true;
  const isOwners = mayTell(store, turn, site)
    ? standsIn(text, knownOf(store, turn))
    : isWordForWord(store, text, turn);
  return !isOwners || !mayLearn(store, turn, page, SAID);
}

/**
 * Whether an account's form gets nothing but the owner's own words, or where no text is written, a few letters more: a date, or
 * what the site itself calls something.
 */
function isLittle(store: Store, turn: OwnersTurn, site: string, text: string, isText: boolean): boolean {
  const unsaid = unsaidIn(store, turn, text);
  if (unsaid.length === 0 || isText) return unsaid.length === 0;
  const there = readLately(store, turn.task).filter(({ hosts }) => hosts.includes(site));
  const isKnown = (word: string) =>
    /^\d+$/.test(word) || there.some(({ words }) => ` ${words} `.includes(` ${word} `));
  return unsaid.every(isKnown) && mayFill(store, site, unsaid.join('').length);
}

/** Whether it holds a code that the owner told lately, and they don't speak of this site: "Is Sunflower42 a good password?" */
function isConfided(store: Store, turn: OwnersTurn, site: string, text: string): boolean {
  const codes = lately(store, turn).flatMap(codesToldIn);
  return codesHeldBy(text, codes).length > 0 && !isMeant(store, turn, site);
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
