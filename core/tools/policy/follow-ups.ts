// What the owner says after an order or an offer.

import { holdsPasted } from '../../foundation/text/pasted.ts';
import { forbidsSending } from './held-back.ts';
import { isForOwner, isPronoun, orderedPeople, peopleIn } from './orders.ts';
import { clausesOf, QUESTION, says, withoutCourtesies, withoutQuotes } from './requests.ts';
import { BETWEEN_CLAUSES, YES } from './routine-words.ts';
import { isYes } from './yes.ts';

/** "Ok" and "thanks" may mean the draft, and not that it should go. */
const GO_AHEAD =
  /^(?:send(?: it| that| the (?:e-?mail|message|reply|answer))?|go(?: ahead| for it)?|vas-y|do (?:it|that))(?: now| off| then)?[.!]*$/i;
/** "Send it", "Yes, go ahead": what was wanted before may go now. */
export const isGoAhead = (text: string): boolean => GO_AHEAD.test(withoutCourtesies(text));

/** But "Tell them it's a birthday" may be for the restaurant. */
export const isMessage = (text: string): boolean =>
  peopleIn(withoutCourtesies(text))?.some((name) => !isPronoun(name)) === true;

export const isCourtesy = (text: string): boolean =>
  withoutCourtesies(text.replaceAll('_', '').replace(YES, '')) === '';

/** Whether a text may add to what was ordered: "Can you also ask for a high chair?", but neither "Read me that mail" nor "How far is the moon?" */
export function mayBeAboutIt(text: string): boolean {
  const wish = withoutCourtesies(text);
  return !QUESTION.test(text) && !isForOwner(wish) && peopleIn(wish) === null;
}

/** Whether all of it may be about what was ordered, which may end that, or put something else in its place: "Found one myself" */
export const isAllAboutIt = (text: string): boolean =>
  !holdsPasted(text) &&
  !isCourtesy(text) &&
  !isMessage(text) &&
  text.split(BETWEEN_CLAUSES).every(mayBeAboutIt);

const speaksOfIt = says("i|you|it|this|that(?:'s)?|he|she|they|him|her|them|du|es|das|instead");

/**
 * Whether an order that isn't carried out yet still holds after these words of the owner's: thanks and a yes, a question about
 * something else, and another order. Anything else may take it back: "Ignore that", "It was a joke"
 */
export function leavesOrder(text: string): boolean {
  const said = withoutCourtesies(text.replace(YES, ''));
  // "❌" may mean anything.
  if (!said || isGoAhead(text)) return /\p{L}/u.test(text) || isYes(text);
  if (orderedPeople(text)?.some((name) => !isPronoun(name))) return !/\binstead\b/i.test(text);
  const isOther = QUESTION.test(said) || /^(?:(?:remind|wake) me|set an?) /i.test(said);
  return isOther && !forbidsSending(said) && !speaksOfIt(said);
}

/** For whom a text wants a draft: "What should I answer Tom?" One for two people may be for the first alone. */
export const draftedFor = (text: string): string[] =>
  withoutQuotes(text)
    .split('\n', 1)
    .flatMap(clausesOf)
    .map((clause) => withoutCourtesies(clause).replace(/^(?:what|how) (?:should|shall|can) (?:i|you) /i, ''))
    .map((clause) => clause.replace(/^((?:draft|write) )me /i, '$1'))
    .map((clause) => peopleIn(clause.replace(/\?$/, ''), true) ?? [])
    .find(({ length }) => length === 1) ?? [];

/** "It" is what the vorl has just told: "Send that to Bob", "Schick es Bob". */
const PASS_IT_ON = [
  `(?:send|forward|e-?mail|mail|text|pass|give|share|show|save|put|add|note) (?:\\S+ )?(?:it|this|that|these|those|them|both)(?! \\S+ing)`,
  '(?:schick|sende|leite|gib|speicher|trag|setz)\\p{L}* (?:\\S+ )?(?:es|das|sie|beides)|envoie-(?:l[ea]s?|lui)',
  '(?:m[aá]nda|env[ií]a|invia)(?:se|glie)?l[oaei]s?',
].join('|');

/** Whether a text asks for what was just said to be passed on: "Send it to Ana" */
export const passesItOn = says(PASS_IT_ON);
