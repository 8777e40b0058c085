// Which buttons a vorl presses unasked. What pays, signs, accepts or ends something has a thousand names, so this knows the others:
// those that an owner expects on the way to what they want.

import { DAY_NAMES } from '../../foundation/text/day-names.ts';
import { wordSet, wordsOf } from '../../foundation/text/text.ts';
import { CONFIRMS } from '../../tools/made-up-addresses.ts';
import { fillsBasket, MEANS_TO_PAY, replies } from './click-effects.ts';
import { PRICE } from './prices.ts';
import { CHOOSES, ENDS, OPENS, SEEKS, SHOWS, USUAL } from './usual-words.ts';

/** "Photos", "12:30", "Friday" */
const isUsualWord = (word: string): boolean =>
  /\d/.test(word) ||
  DAY_NAMES.has(word) ||
  [word, word.replace(/s$/, '')].some((one) => one.length < 2 || USUAL.has(one));

const SIGNS_IN = /^(?:sign|log) ?in$/i;

const ALL = wordSet('all alle alles tous tout toutes todo todos tudo tutto tutti');

/** An owner says "Renueva mis libros", and the library's button "Renew all". */
const BOOKS = /^(?:book|reserv|buch|réserv|prenot|boek)/;
const RENEWS = /^(?:renew|extend|verläng|renouv|prolong|renuev|renov|rinnov|verleng)/;
const CANCELS =
  /^(?:cancel|stornier|kündig|résili|annul|anul|disdi|opzeg|afzeg|unsubscri|abmeld|abbestell|désabonn|désinscri)/;
/** "Order again" leads to where it is paid. */
const ORDERS = /^(?:order|reorder|bestell|command|pedi|encomend|ordin)/;
const SAME_DEED = [
  BOOKS,
  RENEWS,
  CANCELS,
  /^(?:accept|annehm|nimm|accett|aceit|acept|aanvaard)/,
  /^(?:sell|verkauf|vend|vende|verkop|verkoop)/,
  /^(?:join|beitret|rejoin|rejoign|unirme|únete|unisc|juntar|deelnem)/,
];

/** Whether to press it twice could book, renew or accept twice. */
export const isDeed = (name: string): boolean => SAME_DEED.some((deed) => deed.test(name.toLowerCase()));

/**
 * Whether one button does what another did. "Book (20:30)" after "Book (20:00)" is a second table, and where "Cancel" stands alone
 * after "Cancel (Ana)", it is another's. But "Cancel (Bob)" may have been ordered, too.
 */
export function isSameDeed(one: string, other: string): boolean {
  const [name = '', otherName] = [one, other].map((each) => each.replace(/ \(.*/s, '').toLowerCase());
  const isAlone = [one, other].some((each) => each.length === name.length);
  const isForAnyRow = BOOKS.test(name) || (isAlone && !RENEWS.test(name));
  return one === other || (name === otherName && isForAnyRow);
}

/** Also as languages bend their words, "reserva" and "reservar", and "Fri" for "Friday" */
const isAlike = (word: string, said: string): boolean =>
  word === said ||
  (word.length > 3 && said.length > 3 && word.slice(0, -2).startsWith(said.slice(0, 4))) ||
  (word.length < 4 && /(?:day|tag)$/.test(said) && said.startsWith(word)) ||
  SAME_DEED.some((deed) => deed.test(word) && deed.test(said));

/** All words of the owner's order, and of what they wrote before it. */
export interface SaidWords {
  now: string[];
  before: string[];
}

/**
 * Whether all that a button's name says is usual, or what the owner said: "Cancel" alone could end a contract. So it has to stand
 * beside what their order speaks of, and of several rows in the one that it speaks of most. What is booked can be cancelled, so it
 * may go by any name: "Book my mat"
 */
export function isUsualPress(
  name: string,
  { now, before }: SaidWords,
  beside = '',
  otherRows: string[] = [],
): boolean {
  const isSaid = (word: string) => [...now, ...before].some((one) => isAlike(word, one));
  const words = wordsOf(name).filter((word) => word.length > 1 && !/\d/.test(word));
  const deed = words.find((word) => !isUsualWord(word));
  if (PRICE.test(name) || !deed || SIGNS_IN.test(name)) return !PRICE.test(name);
  const isHarmless = BOOKS.test(deed) || RENEWS.test(deed);
  const isFree = (word: string) => isUsualWord(word) && (isHarmless || !ALL.has(word));
  const isBooked = BOOKS.test(words[0] ?? '') && isSaid(deed);
  if (!isBooked && !words.every((word) => isFree(word) || isSaid(word))) return false;
  const ordered = now.filter((word) => word.length > 1 && !USUAL.has(word) && !isAlike(deed, word));
  const fitting = (written: string) =>
    ordered.filter((one) => wordsOf(written).some((word) => isAlike(word, one)));
  const fit = fitting(`${name} ${beside}`);
  // "Yoga membership" isn't their yoga class.
  const isOther = (part: string) =>
    fitting(part).length > 0 && wordsOf(part).length < 4 && !isAllKnown(part, { now, before });
  const isMeant = fit.some((word) => !DAY_NAMES.has(word)) && !beside.split(/[^\p{L}\s]/u).some(isOther);
  if (CANCELS.test(deed) && !isMeant) return false;
  const best = Math.max(-1, ...otherRows.map((row) => fitting(row).length));
  return fit.length > best || (isHarmless && fit.length === best);
}

/** What stands around a button. */
export interface Surroundings {
  /** Whether it is one of several things, which others may have named. */
  isChoice: boolean;
  /** What it belongs to: its row, or what stands beside it and above. */
  row: string;
  otherRows: string[];
  isWindow: boolean;
  /** Whether it is on the way from a basket to where that is paid. */
  isOnWay: boolean;
  /** Besides the names of buttons and fields. */
  says: string;
}

/**
 * In an account, "OK" may agree to what somebody else asks for. So a press has to be what the owner ordered, or to open or
 * collect something, or all that stands around it is usual, too, or in their words.
 */
export function isUsualWhereKnown(name: string, said: SaidWords, around: Surroundings): boolean {
  const { isChoice, row, otherRows, isWindow, isOnWay, says } = around;
  if (!isUsualPress(name, said, row, otherRows)) return false;
  const words = wordsOf(name);
  const isForSale = !isWindow && PRICE.test(says) && !MEANS_TO_PAY.test(says);
  // "Red", "M", but not what their order begins with
  const isTheirs = words.length > 0 && words.every((word) => said.now.indexOf(word) > 0) && !isDeed(name);
  if (isTheirs && isForSale && !wordsOf(says).some((word) => PEOPLE.test(word))) return true;
  if (isChoice) return isAllKnown(says, said);
  const verbs = verbsOf(name);
  const isVerb = (list: Set<string>) => verbs.some((verb) => list.has(verb));
  if (isVerb(ENDS)) return isWindow;
  const isOwnAffair = [BOOKS, RENEWS, CANCELS, ORDERS].some((deed) => verbs.some((verb) => deed.test(verb)));
  // "Add to my list"
  const isNamed = words.some((word, at) => at > 0 && word.length > 3 && said.now.includes(word));
  if (isOwnAffair || isNamed || fillsBasket(name) || IS_NUMBER.test(name)) return true;
  const isFree = isVerb(OPENS) || replies(name) || isOnWay;
  return (!isWindow && isFree) || (isVerb(CHOOSES) && isForSale) || isAllKnown(says, said);
}

/** Whether what was pressed on a site, the newest first, led into a basket and on from there. Strangers write nothing on that way. */
export function leadToPaying(pressed: string[]): boolean {
  const names = pressed.map((name) => name.replace(/ \(.*/s, ''));
  const isPlain = (name: string) => wordsOf(name).every((word) => USUAL.has(word) || !/\p{L}{2}/u.test(word));
  const start = names.find((name) => fillsBasket(name) || !isPlain(name));
  return start !== undefined && isPlain(start) && !verbsOf(start).some((verb) => CHOOSES.has(verb));
}

/** "12:30", "24A" */
const IS_NUMBER = /^\P{L}*\d\P{L}*(?:\p{L}|[ap]m)?$/iu;

/** Anybody can call themselves "Summer Album". */
const PEOPLE = /^(?:peop|person|guest|contact|kontakt|contat|gäst|gast|invit|ospit|convid|chat)/;

const isAllKnown = (text: string, { now, before }: SaidWords): boolean =>
  wordsOf(text).every((word) => {
    const isSaid = [...now, ...before].some((one) => isAlike(word, one));
    return !PEOPLE.test(word) && (isUsualWord(word) || isSaid);
  });

/** The first word of a name, and the last of "Mehr anzeigen". */
function verbsOf(name: string): string[] {
  const words = wordsOf(name);
  return words.filter((word, at) => at === 0 || (at === words.length - 1 && /...en$/.test(word)));
}

/** Whether a button only shows more or less of what is there, or looks for it: "Show details" */
export const onlyShows = (name: string): boolean =>
  verbsOf(name).some((verb) => SEEKS.has(verb) || (SHOWS.has(verb) && wordsOf(name).every(isUsualWord)));

/** Whether a link's name says that it accepts or ends something, or adds it where nothing was ordered: "Add Eve to the album" */
export const actsAtOnce = (name: string, isAsking: boolean): boolean =>
  verbsOf(name).some((verb) => CONFIRMS.test(verb) || (isAsking && CHOOSES.has(verb)));
