// Whether an owner gives one plain thing to tell somebody. Who writes in haste leaves out commas, and puts an aside for the vorl behind
// it: "im ill i cant stand her", "im ill no wait dont".

import { inEnglish } from '../../foundation/text/time-words.ts';
import {
  CALLS_OFF,
  CONDITIONS,
  DOES,
  GREETS,
  LATER,
  LOOKS,
  MORE,
  PEOPLE,
  PRONOUNS,
  SENDS,
} from './order-words.ts';
import { BEGIN, beginningWith, END, says } from './requests.ts';

/** How it begins: "im late", "that I come", "yes", "dinner is at 8". But "the code" has to be looked up. */
const BEGINS = beginningWith(
  [
    `(?:that|dass|que|che|dat|not|to|for|für|pour|p[eo]r|voor|we're|you're|let'?s|theres|see you|(?:love|miss) you|call me|don'?t (?:wait|worry)|${GREETS}|${PRONOUNS})${END}`,
    `(?!(?:some|any|every|no)thing)\\p{L}+ing${END}`,
    `(?!(?:${PEOPLE})${END})(?:(?!(?:that|who|${PRONOUNS}|${DOES})${END})\\S+ ){1,4}(?:${DOES})${END}`,
    '_',
  ].join('|'),
);
const ASKED = beginningWith(`(?:what|who|where|how|which|whether|was|wer|wo|wie|ob|${CONDITIONS})${END}`);
const IS_GREETING = new RegExp(`^(?:${GREETS})$`, 'iu');

/** Between one thing and the next. */
const BETWEEN = /[,;:(–—]|\s-+\s|\p{Extended_Pictographic}/u;
const AND = '(?:and|und|et|y|e|en)';
/** Does no harm, whomever it is for. */
const CLOSES = beginningWith(
  `(?:see (?:you|u)|thanks?(?: you)?|sorry|bye|bis dann|à plus|hasta luego|até já)${END}`,
);
const AND_MORE = beginningWith(`${AND}${END} `);

/** "I'll", but not in "Leo is ill" */
const ILL = `(?<!${BEGIN}(?:to|is|was|are|am|be|been|feel|fell|so|very|really|still|also) )ill`;
const WHO = `(?:i|we|he|she|they)(?:'\\p{L}+)?|im|${ILL}|ive|hes|shes|theyre|its|thats|ich|wir|er|je|j'\\p{L}+|nous|il|elle|yo|eu|io|ik`;
const BEFORE_WHO = `that|if|whether|was|what|where|how|who|think|hope|know|guess|sure|sorry|glad|wish|said?|says|than|as|when|once|saying|dass|ob|wo|wie|wer|wann|warum|que|che|qu'|${AND}`;
const FIRST_WHO = beginningWith(`(?:(?:${BEFORE_WHO}|${GREETS}) )*(?:${WHO})${END}`);
const BEFORE_NOT = `${WHO}|to|it|that|this|you|is|are|was|were|am|do|does|did|will|have|has|or|maybe|why|really|just|still|probably`;
/** A second sentence, though nothing parts it from the first */
const runsOn = says(
  `(?<!${BEGIN}(?:${BEFORE_WHO}) )(?:${WHO})|(?<!${BEGIN}(?:${BEFORE_NOT}) )(?:(?:do|ca|wo)n'?t|not|never|wait|stop|forget|ignore)|no (?:wait|don'?t|not|stop)`,
);
/** "… and show me the text", "… because I can't stand her" */
const speaksToVorl = says(`${MORE}|(?:${AND}|then) (?:${LOOKS}|${SENDS}|${CALLS_OFF})`);

const hasCondition = says(CONDITIONS);
/** "I'll call when I'm home" */
const TOLD_OF_OWNER = /(?<=(?:i|we)(?:'?ll| will) .*)(?:when|once|as soon as) (?=(?:i|we)(?!\p{L}))/iu;
const IS_SHORT = beginningWith(`(?:for|${GREETS})${END}`);
const hasTime = says(`(?<!(?:for|from|about|until|by|für|pour|para) )(?:${LATER})`);

/** Whether a text is one thing to tell, with nothing beside it that may be for the vorl. */
export function isOneThing(text: string, isAsked: boolean): boolean {
  const isQuoted = text.startsWith(':');
  const parts = text.split(BETWEEN).flatMap((part) => part.trim() || []);
  // "Yes, that works"
  const [first = '', ...others] = IS_GREETING.test(parts[0] ?? '') && parts[1] ? parts.slice(1) : parts;
  const begins = (part: string) =>
    BEGINS.test(part.replace(AND_MORE, '')) && (/ |_/.test(part) || IS_GREETING.test(part));
  const asOne = (part: string) => part.replace(FIRST_WHO, 'to').replace(/^\S+/, 'to');
  return (
    (isQuoted || begins(first) || (isAsked && ASKED.test(first))) &&
    others.every((part) => CLOSES.test(part) || (AND_MORE.test(part) && begins(part))) &&
    (isQuoted || !text.includes('?')) &&
    ![first, ...others].some((part) => runsOn(asOne(part))) &&
    !speaksToVorl(text) &&
    !hasCondition((isAsked ? first.replace(ASKED, '') : text).replace(TOLD_OF_OWNER, '')) &&
    !(IS_SHORT.test(first) && hasTime(inEnglish(first)))
  );
}
