// What a site learns from its forms. A brain could put any secret into them, in whatever words: a stranger is told a few words of
// the owner's, and more only after a yes.

import type { Store } from '../foundation/storage/store.ts';
import { codesHeldBy, codesToldIn } from '../foundation/text/codes.ts';
import { areShort, partsPasted, unmarked } from '../foundation/text/pasted.ts';
import { domainOf, escapeRegExp, wordsOf } from '../foundation/text/text.ts';
import { inEnglish } from '../foundation/text/time-words.ts';
import { isMeant, knowsOwner, mayTell, saidIn } from './chosen-sites.ts';
import { hasBidders, isGreat, isGreatHost } from './great-sites.ts';
import { knowsPrivate } from './knows-private.ts';
import { isFrontPage } from './made-up-addresses.ts';
import { withoutMoments } from './moments-said.ts';
import { lately } from './owners-texts.ts';
import { LONGEST_ORDER } from './policy/orders.ts';
import { type OwnersTurn, passedOn, requestOf, wordsBefore, writtenFor } from './policy/owner-order.ts';
import { isSaid } from './spoken-of.ts';
import { mayLookAround } from './told-strangers.ts';
import type { TypedInto } from './tool.ts';
import { isWebmail } from './what-was-read.ts';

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
  const isQuiet = /^https:/i.test(page) && !hasBidders(site);
  const isFromAnywhere = typedInto === 'search' || isFrontPage(page);
  const isGreatPage = isQuiet && (isGreat(page) || (isGreatHost(site) && isFromAnywhere));
  const isLookedUp = typedInto !== undefined && typedInto !== 'text';
  if (text === '' || (isLookedUp && isGreatPage) || mayTell(store, turn, site, text)) return false;
  // Sellers are told for which words their things were found. A mailbox shows nobody what is looked for.
  if (knowsOwner(store, turn, site))
    return !isWebmail(site) && knowsPrivate(store, turn) && !isInTheirWords(store, turn, text);
  if (isConfided(store, turn, site, text)) return true;
  // "2 October" for "on Friday" comes from nowhere else.
  if (isLookedUp && !knowsPrivate(store, turn)) return false;
  return !standsIn(text, tellable(store, text, turn)) || !mayLookAround(store, page, turn);
}

/** Whether nothing is told but the owner's own words for this work, their name, days and times. */
function isInTheirWords(store: Store, turn: OwnersTurn, text: string): boolean {
  const besides = [
    passedOn(store, turn),
    ...store.listOwners().map(({ displayName }) => displayName),
    ...store.listSecrets(turn.vorl.id).map(({ username }) => username ?? ''),
  ];
  return wordsOf(text).length > 0 && isSaid(store, turn, { told: text }, besides.join('\n'), 'tell');
}

/**
 * Whether it holds a code that the owner told lately, and they don't speak of this site: "Is Sunflower42 a good password?" A project that
 * never read it gives nothing away, and would by leaving it out.
 */
function isConfided(store: Store, turn: OwnersTurn, site: string, text: string): boolean {
  const told = knowsPrivate(store, turn) ? lately(store, turn) : [requestOf(turn.task)];
  const codes = told.flatMap(codesToldIn);
  return codesHeldBy(text, codes).length > 0 && !isMeant(store, turn, site);
}

/**
 * The texts of which a stranger may be told a piece: the owner's name, and what they ask for. What is all that they say, or a longer
 * number in an answer, may be what a site had the vorl ask for.
 */
function tellable(store: Store, text: string, turn: OwnersTurn): string[] {
  const { task, ownerMessage } = turn;
  const first = ownerMessage ?? store.getMessage(task?.originRef ?? '');
  const isAnswer = first !== null && wordsBefore(store, first).includes('?');
  if (isAnswer && /(?:\d\D*){4}/.test(text)) return [];
  // On another line stands what else they wrote meanwhile.
  const written = writtenFor(turn);
  const isOneLine =
    written.length <= LONGEST_ORDER && !written.includes('\n') && areShort(partsPasted(written));
  const asked = isOneLine && wordsOf(written).length > wordsOf(text).length ? [unmarked(written)] : [];
  // "2026-10-02" for "on Friday", "2" for "a table for two"
  const now = String((first ?? task)?.createdAt);
  const timeZone = store.ownerOfVorl(turn.vorl.id)?.timezone;
  const isNamed = asked.some((words) => withoutMoments(text, words, { now, timeZone, use: 'tell' }) === '');
  const inFigures = isNamed ? [text] : asked.map(inEnglish);
  return [...asked.map(saidIn), ...inFigures, ...store.listOwners().map(({ displayName }) => displayName)];
}

function standsIn(text: string, texts: string[]): boolean {
  const stands = new RegExp(`(?<![\\p{L}\\p{N}])${escapeRegExp(text)}(?![\\p{L}\\p{N}])`, 'iu');
  return texts.some((words) => stands.test(words));
}
