// Whom the owner orders a message to be sent to. An order is a sentence that begins with it, in a short message of the
// owner's own, where all the rest is a courtesy or plainly tells something. In doubt the owner is asked: a needless card
// costs a tap, and a needless message can't be taken back.

import { escapeRegExp } from '../../foundation/text/text.ts';
import {
  ARTICLES,
  ASK,
  CALLS_OFF,
  CONDITIONS,
  COURTESIES,
  ELSEWHERE,
  ENGLISH,
  HOLDS,
  HOLDS_ELSEWHERE,
  MAIL_OF,
  MAY_ASK,
  NO_NAMES,
  PLEASE,
  SUBJECTS,
  TO_NOBODY,
} from './order-words.ts';

/** Letters that a word here may have. A list of all that there are takes a tenth of a second to make, each time. */
const END = "(?![\\w\\u00c0-\\u1fff'@-])";
const ADDRESS = '[\\w.%+-]+@[\\w-]+(?:\\.[\\w-]+)+';
const NUMBER = '\\+?\\d[\\d ()-]{5,}\\d';

const NO_NAME = `(?!(?:${NO_NAMES}|${SUBJECTS}|${CONDITIONS}|${COURTESIES})${END})`;
const FIRST = `(?:him|her|them|${NO_NAME}(?:${ADDRESS}|${NUMBER}|\\p{L}[\\p{L}\\p{M}\\p{N}-]*))${END}`;
/** In small letters only what stands before a sentence: "tell bob miller I'm late". */
const SURNAME = `${NO_NAME}(?:\\p{Lu}[\\p{L}\\p{M}-]*${END}|\\p{Ll}+(?= (?:${SUBJECTS})${END}))`;
const PERSON = `(?:(?:${ARTICLES}) )?${FIRST}(?: ${SURNAME})*`;
const AND = ',? (?:and|&|und|et|y|e|en) |, ';
const AND_BETWEEN = new RegExp(AND);
const WHOM = `(?<whom>${PERSON}(?:(?:${AND})(?=\\p{Lu}|${NUMBER}|${ADDRESS}|(?:${ARTICLES}) )${PERSON})*)`;

const beginsWith = (words: string, flags = 'iu') => new RegExp(`^(?:${words})`, flags);
const toPeople = (orders: string[]) =>
  beginsWith(
    `(?:${orders.join('|').replace('WHAT', '(?:(?!(?:to|dass|que|che|dat) )[^\\s,]+ ){0,9}?')}) ${WHOM}`,
    'u',
  );
const IN_ENGLISH = [beginsWith(MAIL_OF, 'u'), toPeople(ENGLISH), beginsWith(`(?:${TO_NOBODY})${END}`, 'u')];
const ELSEWHERE_TO = toPeople(ELSEWHERE);

const anyOf = (words: string) => new RegExp(`(?<![\\w\\u00c0-\\u1fff'])(?:${words})${END}`, 'iu');

const CLAUSES = /[,;] (?=[\p{Ll}']+(?:[\s.!?]|$))| [–—-]+ | (?=(?:but|aber|mais|pero|ma|mas|maar) )/u;
const PLEASES = new RegExp(`,? ?(?<![\\w\\u00c0-\\u1fff])(?:${PLEASE})${END}`, 'giu');
const COURTESY = `(?:[^\\w\\u00c0-\\u1fff]*(?:${COURTESIES})${END})*[^\\w\\u00c0-\\u1fff]*`;
const BEFORE_ORDER = beginsWith(COURTESY);
const ASKS_POLITELY = beginsWith(`${COURTESY}(?:${MAY_ASK})`);
const TELLS = beginsWith(`(?:${SUBJECTS})${END}`);

const WAITS = anyOf(CONDITIONS);
/** "Ask Tom if he's free" waits for nothing. */
const ASKS_IF = beginsWith(`(?:${ASK})\\S* (?:\\S+ ){1,3}?(?:${CONDITIONS}) `);
const IS_HELD = anyOf(HOLDS);
const IS_HELD_ELSEWHERE = anyOf(HOLDS_ELSEWHERE);
const FORBIDS = anyOf(`${HOLDS}|${CALLS_OFF}|${HOLDS_ELSEWHERE}`);
const SAYS_YOU = anyOf('your?|dein\\p{L}*|ton|ta|tes|tus?|tu[ao]|teu|jouw');
const SAYS_I = anyOf("i|i'\\p{L}+|we|we'\\p{L}+|my|our|ich|wir|je|yo|io|eu|ik");
const HAS_ADDRESS = new RegExp(`${ADDRESS}|${NUMBER}`);

/** Longer ones are hard to tell from what an owner pasted. */
const LONGEST_ORDER = 400;

/**
 * The people to whom a text orders a message to be sent, as it names them. Empty when the order names nobody, and null
 * without an order. `confirmed` when the owner has said since that what they wanted to see may go.
 */
export function orderedPeople(text: string, { vorlName = '', confirmed = false } = {}): string[] | null {
  const said = withoutQuotes(text);
  const itsName = new RegExp(`(?<!\\S)${escapeRegExp(vorlName)}(?=[\\s,.!?]|$)`, 'gi');
  // To call it by its name is a greeting.
  const own = vorlName ? said.replace(itsName, 'hey') : said;
  if (own.length > LONGEST_ORDER || (!confirmed && IS_HELD.test(own))) return null;

  const orders: string[][] = [];
  const hasAddress = HAS_ADDRESS.test(own);
  for (const sentence of sentencesOf(own)) {
    // "Text Mum: are you home?"
    const beforeColon = sentence.replace(/:(?: .*)?$/, '');
    const clauses = beforeColon.split(CLAUSES);
    if (beforeColon.includes('?') && !clauses.some((clause) => ASKS_POLITELY.test(clause))) return null;

    const meant = clauses.map(withoutCourtesies).filter(Boolean);
    if (meant.length === 0) continue;
    const found = meant.map(peopleIn);
    const isPlain = meant.every((clause, at) =>
      found[at] ? found[0] : TELLS.test(clause) || IS_HELD.test(clause),
    );
    // Something told beside an address, on a line of its own or before a colon may belong to a text that is shown.
    const isShown = !found[0] && (hasAddress || own.includes('\n') || beforeColon !== sentence);
    if (!isPlain || isShown || meant.some((clause) => isDoubtful(clause, hasAddress))) return null;
    orders.push(...found.filter((people) => people !== null));
  }
  return orders.length > 0 ? orders.flat() : null;
}

/** Whether a clause waits for something, or speaks to its reader, who is the owner if a stranger wrote it. */
function isDoubtful(clause: string, hasAddress: boolean): boolean {
  const isToReader = SAYS_YOU.test(clause) && (hasAddress || !SAYS_I.test(clause));
  return isToReader || WAITS.test(clause.replace(ASKS_IF, ''));
}

/** Whether a text may hold messages back: "Don't answer Eve", "Show me first", "No, stop!" */
export function forbidsSending(text: string): boolean {
  return FORBIDS.test(text.replaceAll('’', "'"));
}

/** "Thanks, please send it": "send it" */
export function withoutCourtesies(text: string): string {
  return text.replace(PLEASES, '').replace(BEFORE_ORDER, '').trim();
}

export function withoutQuotes(text: string): string {
  return text
    .replaceAll('’', "'")
    .replace(/["“”„«»`][^"“”„«»`]*(?:["“”„«»`]|$)/g, '_')
    .trim();
}

export const sentencesOf = (text: string) =>
  text.replace(/\b(Mrs?|Ms|Dr|Prof)\./g, '$1').split(/(?<=[.!?…])\s+|\n/);

/** Whom a clause orders to be written to, if it begins with an order. */
function peopleIn(clause: string): string[] | null {
  // Only names keep their capitals.
  const said = clause.charAt(0).toLowerCase() + clause.slice(1);
  const english = IN_ENGLISH.map((order) => order.exec(said)).find((found) => found);
  const found = english ?? ELSEWHERE_TO.exec(said);
  if (!found) return null;
  const [beforeTold = ''] = said.slice(found[0].length).split(/ (?:dass|ob|que|che|dat) /, 1);
  if (!english && IS_HELD_ELSEWHERE.test(beforeTold)) return null;
  return found.groups?.whom?.split(AND_BETWEEN) ?? [];
}
