// Which buttons a vorl presses unasked. What pays, signs, accepts or ends something has a thousand names, so this knows the others:
// those that an owner expects on the way to what they want.

import { wordSet, wordsOf } from '../../foundation/text/text.ts';
import { PRICE } from './prices.ts';
import { LOOKS, USUAL } from './usual-words.ts';

/** What these do outside of a window that they close can be anything: a notice goes, or an account. */
const ENDS =
  wordSet(`close dismiss stop clear reset reject schließen ablehnen fermer refuser cerrar rechazar chiudi rifiuta fechar recusar
  sluiten weigeren`);

/** Whether it ends what it stands in, and says no more. */
export const endsSomething = (name: string): boolean => ENDS.has(wordsOf(name)[0] ?? '');

/** "Fri", "October": the first of each month of this year are all days of the week. */
const DAYS = new Set(
  ['en', 'de', 'fr', 'es', 'pt', 'it', 'nl'].flatMap((language) =>
    (['short', 'long'] as const).flatMap((form) => {
      const names = new Intl.DateTimeFormat(language, { weekday: form, month: form, timeZone: 'UTC' });
      return Array.from({ length: 12 }, (_, month) => wordsOf(names.format(Date.UTC(2024, month, 1)))).flat();
    }),
  ),
);

/** "Adults", "photos", "12:30" */
const leadsOn = (word: string): boolean =>
  /\d/.test(word) ||
  DAYS.has(word) ||
  [word, word.replace(/s$/, '')].some((one) => one.length < 2 || USUAL.has(one) || LOOKS.has(one));

const SIGNS_IN = /^(?:sign|log) ?in$/i;

const ALL = wordSet('all alle alles tous tout toutes todo todos tudo tutto tutti');

/** An owner says "Renueva mis libros", and the library's button "Renew all". */
const BOOKS = /^(?:book|reserv|buch|réserv|prenot|boek)/;
const RENEWS = /^(?:renew|extend|verläng|renouv|prolong|renuev|renov|rinnov|verleng)/;
const SAME_DEED = [
  BOOKS,
  RENEWS,
  /^(?:cancel|stornier|kündig|résili|annul|anul|disdi|opzeg|afzeg)/,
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
 * Whether all that a button's name says is usual, or what the owner said: "Cancel" alone could end a contract. Then it
 * has to stand in the row that their order speaks of most. What is booked can be cancelled, so it may go by any name: "Book my mat"
 */
export function isUsualPress(
  name: string,
  { now, before }: SaidWords,
  row = '',
  otherRows: string[] = [],
  isSignedIn = true,
): boolean {
  const isSaid = (word: string) => [...now, ...before].some((one) => isAlike(word, one));
  const isFreeElsewhere = (word: string) => leadsOn(word) || (BOOKS.test(word) && isSaid(word));
  if (!isSignedIn && (SIGNS_IN.test(name) || wordsOf(name).every(isFreeElsewhere))) return true;
  const words = wordsOf(name).filter((word) => word.length > 1 && !/\d/.test(word));
  const deed = words.find((word) => !USUAL.has(word));
  if (PRICE.test(name) || !deed) return !PRICE.test(name);
  const isHarmless = BOOKS.test(deed) || RENEWS.test(deed);
  const isFree = (word: string) => USUAL.has(word) && (isHarmless || !ALL.has(word));
  const isBooked = BOOKS.test(words[0] ?? '') && isSaid(deed);
  if (!isBooked && !words.every((word) => isFree(word) || isSaid(word))) return false;
  const ordered = now.filter((word) => word.length > 1 && !USUAL.has(word));
  const fitOf = (written: string) => {
    const there = wordsOf(written);
    return ordered.filter((one) => there.some((word) => isAlike(word, one))).length;
  };
  const best = Math.max(...otherRows.map(fitOf));
  return isHarmless ? fitOf(row) >= best : fitOf(row) > best;
}
