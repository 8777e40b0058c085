// Whether what an owner says behind a name is for that person. A brain that reads nothing else puts it into words: so a reason may
// stand there, but nothing that speaks of them to the vorl, or makes the message wait.

import { inEnglish } from '../../foundation/text/time-words.ts';
import { callsBack } from './held-back.ts';
import { CONDITIONS, DOES, GREETS, LATER, PEOPLE, PRONOUNS, READS, REASONS } from './order-words.ts';
import { beginningWith, END, says } from './requests.ts';

/** How it begins: "im late", "that I come", "yes", "dinner is at 8". But "the code" has to be looked up. */
const BEGINS = beginningWith(
  [
    `(?:(?:a dizer |diciendo |dicendo |pour (?:lui )?dire )?(?:that|dass|(?:de )?que|che|dat)|not (?:to|\\p{L}+ing)|to|for|für|pour|p[eo]r|voor|we're|you're|let'?s|theres|see you|what time|(?:love|miss) you|call me|don'?t (?:wait|worry)|(?:(?:with|mit|con|avec) )?(?:${GREETS})|${PRONOUNS})${END}`,
    `(?!(?:some|any|every|no)thing)\\p{L}+ing${END}`,
    `(?!(?:${PEOPLE})${END})(?:(?!(?:that|who|${PRONOUNS}|${DOES})${END})\\S+ ){1,4}(?:${DOES})${END}`,
    '_',
  ].join('|'),
);
const ASKED = beginningWith(
  `(?:(?:what|who|where|how|was|wer|wo|wie|wann)(?:'?s)?|which|whether|ob|of|${CONDITIONS})${END}`,
);
/** "Write Ana into my will", "Schreib Ana für Freitag auf" */
const PUTS = new RegExp(`^(?:out of|into|onto|under)${END}| auf$`, 'iu');
const IS_GREETING = new RegExp(`^(?:${GREETS})$`, 'iu');

/** "Im ill i cant stand her": who writes in haste leaves out commas. */
const BEFORE_I =
  'i|we|you|that|if|whether|what|where|how|who|think|hope|know|guess|sure|sorry|glad|wish|said?|says|saying|than|as|when|once|and|dass|ob|wo|wie|que|che|et|und|y|e|en';
const NEXT = new RegExp(
  `,|\\s(?=(?:(?:${REASONS})(?! of)|so (?:that|i|we))${END})|(?<!(?:^|\\s)(?:${BEFORE_I}|${GREETS}))\\s(?=(?:i|im|ive|i'\\p{L}+|no|dont)${END})`,
  'iu',
);
const BETWEEN = new RegExp(`^(?:and|und|et|y|e|en|${REASONS})${END} `, 'iu');
const IS_COURTESY = /^(?:thx|cheers|no (?:stress|rush|hurry|worries|problem))$/i;
/** Something in between, for the vorl. */
const BREAKS_OFF = /[;:(–—]|\s-+\s|\p{Extended_Pictographic}.*\p{L}/u;
/** "I can't stand her" is told of the one who would read it. */
export const speaksOfOthers = says('he|she|they|him|her|them|er|ihn|ihm|elle|lui|ella|ele|ela');
/** "I'd like to read the text" */
const wantsToRead = says(`(?:want|like|need|let me) (?:to )?(?:${READS}) (?:it|that|the text)`);

const hasCondition = says(CONDITIONS);
const IS_SHORT = beginningWith(`(?:for|_|${GREETS})${END}`);
/** But "good luck for the exam tomorrow" goes at once. */
const hasTime = says(`(?<!(?:for|from|about|of|until|by|für|pour|para) (?:\\S+ ){0,3})(?:${LATER})`);

export function isForThem(text: string, isAsked: boolean): boolean {
  const isQuoted = text.startsWith(':');
  const said = text.replace(/^[:,]\s*/, '');
  const [first = '', ...others] = said.split(NEXT).flatMap((part) => part.trim() || []);
  const begins = (part: string) =>
    !PUTS.test(part) && BEGINS.test(part) && (/ |_/.test(part) || IS_GREETING.test(part));
  return (
    (isQuoted || begins(first) || (isAsked && ASKED.test(first))) &&
    others
      .map((part) => part.replace(BETWEEN, ''))
      .filter((part) => !IS_COURTESY.test(part))
      .every((part) => begins(part) && !callsBack(part) && !speaksOfOthers(part)) &&
    !BREAKS_OFF.test(said) &&
    !wantsToRead(said) &&
    (isQuoted || !text.includes('?')) &&
    !hasCondition(isAsked ? first.replace(ASKED, '') : text) &&
    !(IS_SHORT.test(first) && hasTime(inEnglish(first)))
  );
}
