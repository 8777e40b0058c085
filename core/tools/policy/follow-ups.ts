// What the owner says after an order, and what it refers to.

import { wordSet, wordsOf } from '../../foundation/text/text.ts';
import { DOES, FAMILY_NICKNAMES, PEOPLE } from './order-words.ts';
import { callsBack, forbidsSending, isForOwner, isPronoun, namesAddress, orderedPeople } from './orders.ts';
import { isCalled } from './owner-words.ts';
import { QUESTION, says, sentencesOf, withoutCourtesies, withoutQuotes } from './requests.ts';
import { YES } from './routine-words.ts';
import { askedIn, isYes } from './yes.ts';

/** "Ok" and "thanks" may mean the draft, and not that it should go. */
const GO_AHEAD =
  /^(?:(?:no,? )?make (?:it|that) [^,.]+ and )?(?:send(?: it| that| the (?:e-?mail|message|reply|answer))?|go(?: ahead| for it)?|vas-y|do (?:it|that))(?: now| off| then)?[.!]*$/i;
/** But not "Tom asks: shall I tell Ana?" */
const OFFERS =
  /(?<!: ?|[\p{L}'])(?:(?:shall|should|can|may) I|(?:(?:do|would) you )?(?:want|like) me to|(soll) ich) ([^?]*)\?/iu;
/** In words. */
const LONGEST_ANSWER = 12;

/** "To whom?", "What's her address?" */
export const asksForPerson = says(
  'whom?|which (?:chat|one|person)|address|e-?mail|number|wem|wen|adresse|nummer|à qui|quién|correo|chi|quem',
);

/** "Send it", "Yes, go ahead": what was wanted before may go now. */
export function isGoAhead(text: string): boolean {
  return GO_AHEAD.test(withoutCourtesies(text));
}

/** "Make it shorter and send it" */
export const wantsChange = says('make');

/** "Go ahead" lets go what was held back only where the vorl spoke of sending it. */
export const letsSend = (text: string, question: string): boolean =>
  isGoAhead(text) && /\b(?:send|sent|go out)/i.test(`${question} ${text}`);

/** Whether this only completes what was asked for before. */
export function isAnswer(text: string): boolean {
  return (
    text.trim().split(/\s+/, LONGEST_ANSWER + 1).length <= LONGEST_ANSWER &&
    !QUESTION.test(text) &&
    !text.includes('?') &&
    !isForOwner(withoutCourtesies(text))
  );
}

const asksWhich = says('which|or|welche\\p{L}*|oder');
const asksWhat = says(
  '(?:what|anything) .*(?:tell|say|write|answer|reply|add|mention)|was soll ich|que dois-je|qu[eé] le|cosa (?:gli|le)|o que',
);
/** "How late?", "And for how many people?" */
const asksDetail = says(
  'when|where|time|which|how|wann|wo|wie|quand|où|heure|cuándo|dónde|hora|quando|dove|onde',
);
const asksHowMany = (sentence: string) => /^(?:(?:and|ok|okay|sure|for)\W+)*how many \S+\?$/i.test(sentence);
const SMALL_WORDS = wordSet(
  `and ok okay sure at for until from by to when where what time which kind how late long many much soon far early do does will
  would you they he she it be there then the exactly should i of wann wo um wie viel uhr spät lange kommst du quand où quelle
  heure cuándo dónde a qué hora quando dove onde`,
);

/**
 * Whether what the owner answered belongs into the message that they ordered: "How late?", "20 minutes". What the vorl asks
 * besides stays between the two of them: "What's wrong?", "A hangover"
 */
export function belongsTo(order: string, { text, question }: { text: string; question: string }): boolean {
  const said = withoutCourtesies(text.replace(YES, ''));
  if (!said || isGoAhead(text)) return true;
  const known = wordsOf(order);
  const isOfOrder = (sentence: string) =>
    asksDetail(sentence) && wordsOf(sentence).every((word) => SMALL_WORDS.has(word) || known.includes(word));
  // "Warm or formal?"
  const isChoice = (sentence: string) =>
    asksWhich(sentence) && wordsOf(said).every((word) => wordsOf(sentence).includes(word));
  const isAboutThem = (sentence: string) => asksForPerson(sentence) && !/\byour?\b/i.test(sentence);
  return sentencesOf(withoutQuotes(question))
    .filter((sentence) => sentence.includes('?'))
    .every((sentence) =>
      [asksWhat, asksHowMany, isAboutThem, isOfOrder, isChoice].some((isSo) => isSo(sentence)),
    );
}

const speaksOfIt = says("i|you|it|this|that(?:'s)?|he|she|they|him|her|them|du|es|das");

/**
 * Whether an order that isn't carried out yet still holds after these words of the owner's: thanks and a yes, an answer to
 * what the vorl asked, and what plainly is another matter. Anything else may take it back: "Ignore that", "It was a joke"
 */
export function leavesOrder(text: string, question = ''): boolean {
  const said = withoutCourtesies(text.replace(YES, ''));
  if (!said || isGoAhead(text)) return true;
  if (orderedPeople(text)?.some((name) => !isPronoun(name)) && !/\binstead\b/i.test(text)) return true;
  // "What should I tell Finn?" "That I'm late"
  if (asksWhat(question) && isAnswer(text)) return !callsBack(said.replace(/^that (?!(?:is|was) )/i, ''));
  if (forbidsSending(said) || speaksOfIt(said)) return false;
  if (QUESTION.test(said) || /^(?:(?:remind|wake) me|set an?) /i.test(said)) return true;
  return question.includes('?') && isAnswer(text);
}

/** The name with what its owner says to "Which Bob?" or "Bob Miller or Bob Stone?" */
export function fullName(name: string, { text, question }: { text: string; question: string }): string {
  if (!name || !asksWhich(question) || !question.includes(name)) return name;
  return text.includes(name) ? text : `${name} ${text}`;
}

/**
 * What the owner's words stand for: "Yes" to "Shall I tell Ana that you come?" is "tell Ana that I come". No address that the
 * vorl brings up becomes theirs.
 */
export function meantBy(text: string, question: string): string {
  const isAgreed = (isGoAhead(text) || isYes(text)) && !wantsChange(text);
  const [, soll, offered = ''] = (isAgreed && OFFERS.exec(askedIn(question))) || [];
  const offer = `${soll ? 'kannst du ' : ''}${offered}`.replace(/\byour\b/g, 'my').replace(/\byou\b/g, 'I');
  // A yes to "or" doesn't say which.
  const isChoice = / (?:or|oder) /.test(offer);
  const isOrder = isGoAhead(offer) || (orderedPeople(offer)?.length && !namesAddress(offer) && !isChoice);
  return isOrder ? offer : text;
}

/** "Reply that noon is fine" */
export const isReply = (pronoun: string): boolean => /^(?:reply|answer|respond|say)$/i.test(pronoun);

/**
 * Whom "her" or "Reply that" means after these texts of the owner's, newest first, and the vorl's last words. Before the
 * last question, or for a reply the last wish, they spoke of something else.
 */
export function personSpokenOf(pronoun: string, texts: string[], lastWords: string): string {
  // "Ana can come, tell her"
  const inThisMessage = personMeant(texts.slice(0, 1));
  if (inThisMessage) return inThisMessage;
  const isNew = (text: string) => (isReply(pronoun) ? !isAnswer(text) : text.includes('?'));
  const last = texts.findIndex((text, at) => at > 0 && isNew(text));
  const person = personMeant(last < 0 ? texts : texts.slice(0, last + 1));
  const speakers = lastWords.match(SPEAKERS)?.filter((name) => !NO_PERSON.test(name)) ?? [];
  const isOther = speakers.some((name) => !isCalled(person, { name }) && !isCalled(name, { name: person }));
  if (person) return isOther ? '' : person;
  const named = speakers.length === 1 ? String(speakers[0]) : personMeant([lastWords]);
  return namesAddress(named) ? '' : named;
}

/** The only one who is named in the first of these texts that names anybody; "" when that isn't clear. */
function personMeant(texts: string[]): string {
  const people = texts
    .map(withoutQuotes)
    .map(peopleNamedIn)
    .find(({ size }) => size > 0);
  return people?.size === 1 ? ([...people][0] as string) : '';
}

/** Longer ones name nobody. Without an end, each letter of a pasted row would be read anew from all before it. */
const WORD = '[\\p{L}\\p{M}-]{1,40}';
const THEIR = "\\S{1,40}'s";
/** Names show by their capitals, and at the beginning of a sentence by what somebody does: "Bob just called." */
const NAMES = new RegExp(
  `(?<=[\\p{L}\\p{N}',] )(?<! (?:at|in) )\\p{Lu}${WORD}(?: \\p{Lu}${WORD}){0,5}|(?<!\\S)\\p{Lu}${WORD}(?='s | (?:${DOES}|\\p{Ll}+ed|and \\p{Lu}\\S*)[ :])`,
  'gu',
);
/** "Dr Weiss asks", "Your lawyer asks" */
const SPEAKERS = new RegExp(
  `(?<!\\p{L})(?:\\p{Lu}${WORD}(?: \\p{Lu}${WORD}){0,5}|(?:${THEIR} )?(?:${PEOPLE}))(?= (?:asks|asked|writes|wrote|says|said|wants|needs|invites)[ :.])`,
  'gu',
);
/** "Tom's wife", "on his wife", "My boss hates Tom", "What did my lawyer write?" */
const UNNAMED = new RegExp(
  `(?<!\\p{L})(?:(?:(?!(?:it|that|he|she|what|who|there|here)'s)${THEIR}|his|her|their) (?:${PEOPLE})|(?:${PEOPLE})(?= (?:${DOES}|\\p{Ll}+(?:ed|s))[ .,])|(?<=(?:did|does|has) (?:the|my|your|our) )(?:${PEOPLE}))(?!\\p{L})`,
  'giu',
);
/** "What did ana write?", "It's mum's birthday" */
const IN_SMALL_LETTERS = new RegExp(
  `(?<!\\p{L})(?:${FAMILY_NICKNAMES.flat().join('|')})(?!\\p{L})|(?<=\\b(?:did|does|has|from) )\\p{L}+|(?<!\\p{L})\\p{L}+(?='s \\p{L})|^(?:(?:the|my) )?\\p{L}+(?= (?:${DOES}) )`,
  'gu',
);
const NO_PERSON =
  /^(?:yes|no|i|you|we|they|my|an?y?|the|he|she|it|that|this|there|here|let|was|wer|wann|who|what|where|when|how|whatsapp|gmail|outlook|slack|\p{L}+day)$/iu;

function peopleNamedIn(text: string): Set<string> {
  // "Write something nice to ana"
  const ordered = orderedPeople(text, { confirmed: true, inSmallLetters: true }) ?? [];
  const unnamed = text.match(UNNAMED) ?? [];
  const others = text.replace(UNNAMED, '_');
  return (
    [[...unnamed, ...(others.match(NAMES) ?? [])], ordered, others.match(IN_SMALL_LETTERS) ?? []]
      .map((names) => new Set(names.filter((name) => !NO_PERSON.test(name) && !isPronoun(name))))
      .find(({ size }) => size > 0) ?? new Set()
  );
}
