// What an owner asks for begins a sentence, or a clause of one, after greetings, thanks and courtesies. What they quote is no
// request.

import { withoutPasted } from '../../foundation/text/pasted.ts';
import { escapeRegExp } from '../../foundation/text/text.ts';
import { CAN_YOU, COURTESIES, KANNST_DU, PLEASE } from './order-words.ts';

/** What an owner said for a piece of work. */
export interface Said {
  /** The request and the answers since, each with the vorl's own sentence that it says yes to. */
  now: { text: string; offer: string }[];
  /** What they had written in the chat before, the last at the end. */
  before: string[];
}

/** Where a word begins and ends. With \p{L} in their place, the first message would wait for half a second. */
export const BEGIN = "(?<![\\w\\u00c0-\\u1fff'])";
export const END = "(?![\\w\\u00c0-\\u1fff'@-])";

export const beginningWith = (words: string, flags = 'iu') => new RegExp(`^(?:${words})`, flags);

/** Whether a text has one of these words. */
export function says(words: string): (text: string) => boolean {
  const pattern = new RegExp(`${BEGIN}(?:${words})${END}`, 'iu');
  return (text) => pattern.test(text.replaceAll('’', "'"));
}

/** "Put it on my list" */
export const pointsBack = (text: string): boolean => saysIt(text) || ENDS_IN_IT.test(text);
const saysIt = says('it|that|this|them|those|these|es|das|daran|ihn|ça|\\p{L}+-l[ea]s?|isso|isto|het|dat');
/** "Mándalo a Ana", "inviala", but neither "Call Angela" nor "2 kilos" */
const ENDS_IN_IT = new RegExp(
  `(?:(?<=(?:^|[.!?:\\n])\\P{L}{0,3})|(?=\\p{Ll}))${BEGIN}(?!kilos?${END})\\p{L}+[aei]l[oa]s?${END}`,
  'u',
);

/** "Eggs too", but not "Too early" */
export const saysAlso = says(
  'too(?! (?!please|pls)\\p{L})|also|either|neither|auch|aussi|non plus|también|tampoco|anche|neanche|também|nem|ook|evenmin',
);

/** How a sentence begins that asks for an answer. */
export const QUESTION =
  /^(?:(?:what|how|who|when|where)s?|whose|why|which|is|are|was|were|did|does|do (?:you|i|we|they)|(?:can|could|should|shall|may|must) i|has|any|wie|wer|wann|wo|quel|quand|qué|cuá|cosa|quando|wat)\b/i;

const CLAUSES =
  /(?<=[,;]) (?!(?:dass|ob|wann|wo|wie|was|wer|warum) )(?=(?:[\p{Ll}']+|I(?:'\p{L}+)?)(?:[\s.!?]|$))| [–—-]+ | (?=(?:but|aber|mais(?! tarde| cedo)|pero|ma|mas|maar) )/u;
const PLEASES = new RegExp(`,? ?${BEGIN}(?:${PLEASE})${END}`, 'giu');
const COURTESY = `(?:[^\\w\\u00c0-\\u1fff]*(?:${COURTESIES})${END})*[^\\w\\u00c0-\\u1fff]*`;
const BEFORE_REQUEST = beginningWith(COURTESY);
/** "Can she wait?" is for the one who is written to. */
const ASKS_THEM = '(?:can|could|will|would|does) (?:he|she|they)';
const ASKS_POLITELY = beginningWith(`${COURTESY}(?:${CAN_YOU}|${KANNST_DU}|ask|${ASKS_THEM})${END}`);

/** "Thanks, please send it": "send it" */
export function withoutCourtesies(text: string): string {
  return text.replace(PLEASES, '').replace(BEFORE_REQUEST, '').trim();
}

/** "Hey Pip wake me at 7" asks for the same as "Hey wake me at 7". */
export function withoutName(text: string, name: string): string {
  const called = `^(${COURTESY})${escapeRegExp(name)}${END}[\\s,.!:]*`;
  return name ? text.replace(new RegExp(called, 'iu'), '$1') : text;
}

export function withoutQuotes(text: string): string {
  return (
    withoutPasted(text)
      .replaceAll('’', "'")
      .replace(/^(?:>|\[Attached: ).*/gm, '_')
      .replace(/["“”„«»`][^"“”„«»`]*(?:["“”„«»`]|$)/g, '_')
      // "I'm at the boys' school" quotes nothing.
      .replace(/(?<![^\s(])'(?=\S).*?(?:'(?![\p{L}\p{N}])|($))/gmu, (quote, noEnd) =>
        noEnd === undefined ? '_' : quote,
      )
      .trim()
  );
}

/** Surely the owner's own: what is pasted below may be anybody's. */
export const firstLineOf = (text: string): string => withoutQuotes(text).split('\n', 1).join();

/** What a text says itself: neither what it quotes, nor what it asks about or has pasted below a question. */
export function ownWordsOf(text: string): string {
  if (QUESTION.test(text) && text.includes('\n')) return '';
  return sentencesOf(withoutQuotes(text))
    .filter((sentence) => !QUESTION.test(sentence))
    .join('\n');
}

export const sentencesOf = (text: string) =>
  text
    // "Am 3. Mai, im 2. Stock"
    .replace(/\b(Mrs?|Ms|Dr|Prof|(?:am|im|vom|zum|der|den|dem) \d\d?)\./gi, '$1')
    .split(/(?<=[.!?…]|:-?[()D])\s+|\n/);

/** "Could you tell Ana?" asks nothing, and loses its "?". So does "Would you mind telling Ana?" */
export const asRequest = (sentence: string): string => {
  const request = withoutMind(sentence);
  return ASKS_POLITELY.test(request) ? request.replace(/\?$/, '') : request;
};
const withoutMind = (sentence: string) => sentence.replace(/\bmind (\w+)ing\b/i, '$1');

/** The clauses of a sentence. */
export function clausesOf(sentence: string): string[] {
  const clauses = withoutMind(sentence).split(CLAUSES);
  return clauses.some((clause) => ASKS_POLITELY.test(clause))
    ? clauses.map((clause) => clause.replace('?', ''))
    : clauses;
}
