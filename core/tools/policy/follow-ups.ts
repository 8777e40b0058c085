// What the owner says after an order or an offer, and whom they mean by "her".

import { forbidsSending } from './held-back.ts';
import { DOES, PEOPLE } from './order-words.ts';
import { isForOwner, isPronoun, isRole, namesAddress, orderedPeople, peopleIn } from './orders.ts';
import { mayBeSame } from './owner-words.ts';
import { clausesOf, QUESTION, says, withoutCourtesies, withoutQuotes } from './requests.ts';
import { SMALL_WORDS, YES } from './routine-words.ts';
import { askedIn, isYes } from './yes.ts';

/** "Ok" and "thanks" may mean the draft, and not that it should go. */
const GO_AHEAD =
  /^(?:send(?: it| that| the (?:e-?mail|message|reply|answer))?|go(?: ahead| for it)?|vas-y|do (?:it|that))(?: now| off| then)?[.!]*$/i;
/** But not "Tom asks: shall I tell Ana?" */
const OFFERS =
  /(?<!: ?|[\p{L}'])(?:(?:shall|should|can|may) I|(?:(?:do|would) you )?(?:want|like) me to|(soll) ich) ([^?]*)\?/iu;
/** In words. */
const LONGEST_ANSWER = 12;

/** "Send it", "Yes, go ahead": what was wanted before may go now. */
export const isGoAhead = (text: string): boolean => GO_AHEAD.test(withoutCourtesies(text));

/** "Make it friendlier and send it": they don't want to read the draft again. */
export const changesAndSends = (text: string): boolean =>
  /^(?:no,? )?make (?:it|that) (?:\w+ ){1,3}and send(?: it| that)?[.!]*$/i.test(withoutCourtesies(text));

/** Whether this only completes what was asked for before. */
export function isAnswer(text: string): boolean {
  return (
    text.trim().split(/\s+/, LONGEST_ANSWER + 1).length <= LONGEST_ANSWER &&
    !QUESTION.test(text) &&
    !text.includes('?') &&
    !isForOwner(withoutCourtesies(text))
  );
}

const speaksOfIt = says("i|you|it|this|that(?:'s)?|he|she|they|him|her|them|du|es|das|instead");

/**
 * Whether an order that isn't carried out yet still holds after these words of the owner's: thanks and a yes, a question about
 * something else, and another order. Anything else may take it back: "Ignore that", "It was a joke"
 */
export function leavesOrder(text: string): boolean {
  const said = withoutCourtesies(text.replace(YES, ''));
  if (!said || isGoAhead(text)) return true;
  if (orderedPeople(text)?.some((name) => !isPronoun(name))) return !/\binstead\b/i.test(text);
  const isOther = QUESTION.test(said) || /^(?:(?:remind|wake) me|set an?) /i.test(said);
  return isOther && !forbidsSending(said) && !speaksOfIt(said);
}

/**
 * What the vorl offered to send, if the owner says yes to it: "tell Ana that I come" of "Shall I tell Ana that you come?" No address
 * that the vorl brings up becomes theirs, and a yes to "or" doesn't say which.
 */
export function offerTaken(text: string, question: string): string {
  const [, soll, offered = ''] = ((isGoAhead(text) || isYes(text)) && OFFERS.exec(askedIn(question))) || [];
  const offer = `${soll ? 'kannst du ' : ''}${offered}`.replace(/\byour\b/g, 'my').replace(/\byou\b/g, 'I');
  return namesAddress(offer) || / (?:or|oder) /.test(offer) ? '' : offer;
}

/** Whether a yes lets a text go that stands in the chat: "Hi Ana, Friday is fine. Shall I send it?" */
export const letsSend = (text: string, question: string): boolean =>
  (isGoAhead(text) || isYes(text)) && SENDS_IT.test(`${askedIn(question)}\n${text}`);
/** "Ready to send?", but not "Have you seen what they sent?" */
const SENDS_IT =
  /(?:^|, |\b(?:I|(?:want|like) me to|(?:ready|ok|okay|fine|good) to) )send(?: (?:it|that|this|(?:the|this|your) (?:e-?mail|message|reply|answer|text|draft)))?(?: (?:to|now|off|like) .*)?[?.!]*$/im;

/** For whom a text wants a draft: "What should I answer Tom?" */
export const draftedFor = (text: string): string[] =>
  withoutQuotes(text)
    .split('\n', 1)
    .flatMap(clausesOf)
    .map((clause) => withoutCourtesies(clause).replace(/^(?:what|how) (?:should|shall|can) (?:i|you) /i, ''))
    .map((clause) => clause.replace(/^((?:draft|write) )me /i, '$1'))
    .map((clause) => peopleIn(clause.replace(/\?$/, ''), true) ?? [])
    .find(({ length }) => length > 0) ?? [];

/** Longer ones name nobody. Without an end, each letter of a pasted row would be read anew from all before it. */
const NAME = '\\p{Lu}[\\p{L}\\p{M}-]{1,40}(?: \\p{Lu}[\\p{L}\\p{M}-]{1,40}){0,3}';
const ROLE = `(?:\\S{1,40}'s )?(?:${PEOPLE})`;
/** Who does something: "Ana asks if you come", "Your lawyer wrote" */
const ACTS = new RegExp(
  `(?<![\\p{L}'])(?:${NAME}|${ROLE})(?= (?:${DOES}|and \\p{Lu}\\S*|(?!this)\\p{Ll}+(?:ed|s))[ :.,])`,
  'gu',
);
/** Whom else a sentence names: "… whether Tom comes", but not "… at the Taberna" */
const NAMED = new RegExp(
  `(?<=\\p{Ll},? )(?<!(?:the|at|in|on|to|of|for|near|do|da|de) )(?!\\S+(?:day|ber|ary)\\b)${NAME}`,
  'gu',
);
/** "What did ana write?", "any mail from ana", "mum's birthday" */
const IN_SMALL_LETTERS =
  /(?<=\b(?:did|does|has|from|about) (?:(?:my|the) )?)\p{Ll}{2,40}|(?<!\S)\p{L}{2,40}(?='s )/gu;
const NO_PERSON =
  /^(?:yes|no|i|you|we|they|my|an?y?|the|he|she|it|that|this|there|here|let|was|wer|who|what|where|when|how|whatsapp|gmail|outlook|slack|mail|me|us|(?:mon|tues|wednes|thurs|fri|satur|sun)day)$/i;

/**
 * Whom "her" means after these words of the owner's and the vorl's: the only person of whom they speak, or "". Where the vorl alone
 * speaks of them, it has to say no more than that: it may have read whose name to put into bold letters, and whose not.
 */
export function personSpokenOf(asked: string, answer: string): string {
  const drafted = draftedFor(asked);
  const named = drafted.length > 0 ? drafted : namesIn(asked, [ACTS, NAMED, IN_SMALL_LETTERS]);
  if (named.length === 0 && !IS_SENTENCE.test(answer.trim())) return '';
  // "What did Ana want?" "Ana asks if you bring Tom." "Tell her yes"
  const people = [...named, ...namesIn(answer, named.length > 0 ? [ACTS] : [ACTS, NAMED])];
  const [person = ''] = people;
  const isOne = [...people, ...subjectsIn(answer)].every((name) => mayBeSame(person, name));
  return isOne && !namesAddress(person) ? person : '';
}
const IS_SENTENCE = /^\p{Lu}[\p{L}\p{N} ,'’-]+[.?!]?$/u;

/** "Mum" in "No, but Mum’s at the door": how it goes on makes no difference. */
const subjectsIn = (text: string): string[] =>
  text.split(/[.!?:,;\n–—]/).flatMap((clause) => {
    const words = clause.match(/\p{L}{3,}/gu) ?? [];
    const first = words.find((word) => !SMALL_WORDS.has(word.toLowerCase()) && !NO_PERSON.test(word)) ?? '';
    return /^\p{Lu}/u.test(first) || isRole(first) ? first : [];
  });

const namesIn = (text: string, patterns: RegExp[]): string[] =>
  patterns
    .flatMap((names) => withoutQuotes(text).match(names) ?? [])
    .filter((name) => !NO_PERSON.test(name) && !isPronoun(name));
