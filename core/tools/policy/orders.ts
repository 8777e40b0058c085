// Whom the owner orders a message to be sent to: an order is a sentence that begins with it, in a short message of the
// owner's own. In doubt the owner is asked, since a needless card costs a tap, and a needless message can't be taken back.

import {
  CONDITIONS,
  COURTESIES,
  LANGUAGES,
  MAY_ASK,
  NO_CONDITIONS,
  NO_ELSEWHERE,
  SUBJECTS,
} from './order-words.ts';

const END = "(?![\\p{L}\\p{M}\\p{N}'@-])";
const ADDRESS = '[\\w.%+-]+@[\\w-]+(?:\\.[\\w-]+)+';
const NUMBER = '\\+?\\d[\\d ()-]{5,}\\d';
const NO_NAME =
  'I|not|for|from|to|with|about|down|up|out|off|if|whether|that|what|who|how|everyone|everybody|anyone|nobody|someone|please|bitte';

/** What may follow a name. Written in small letters, "miller" is a name only in front of it: "tell bob miller I'm late". */
const TOLD =
  "that|to|I|I'\\w+|i|i'\\w+|we|we'\\w+|he|she|it|they|the|my|our|about|know|if|whether|dass|ob|que|che|dat";
/** "Tell Mum Leo has a fever" is to Mum alone. */
const DOES =
  "is|isn't|was|has|hasn't|had|will|won't|can|can't|needs|wants|works|says|ist|hat|est|es|está|è|is";
const SURNAME = [
  `(?!I(?:'|${END})|\\p{L}+day${END}|Bescheid${END})\\p{Lu}[\\p{L}\\p{M}\\p{N}-]*${END}(?! (?:${DOES})${END})`,
  `(?!(?:${TOLD}|${NO_NAME}|${CONDITIONS}|and|where|why|which)${END})\\p{Ll}[\\p{L}\\p{M}-]*${END}(?= (?:${TOLD})${END})`,
].join('|');

const AND = 'and|&|und|et|y|e|en';

const ARTICLE = new RegExp(`^(?:${LANGUAGES.map(({ the }) => the).join('|')}) `, 'u');
const AND_OR_COMMA = new RegExp(`,? (?:${AND}) |, `);

const ORDERS = LANGUAGES.map(({ the, a, orders }) => {
  const first = `(?!(?:${a}|${NO_NAME})${END})(?:${ADDRESS}|${NUMBER}|\\p{L}[\\p{L}\\p{M}\\p{N}-]*)${END}`;
  const person = `(?:(?:${the}) )?${first}(?: (?:${SURNAME}))*`;
  const next = `(?:, (?=${ADDRESS})|,? (?:${AND}) (?=\\p{Lu}|[+\\d]|${ADDRESS}|(?:${the}) ))`;
  const whom = `(?<whom>${person}(?:${next}${person})*)`;
  const patternOf = (order: string) =>
    order
      .replace('WHAT', '(?:(?!to )[^\\s,;]+ ){1,9}?')
      .replaceAll('THE', `(?:${the})`)
      .replaceAll(/\bA\b/g, `(?:${a})`)
      .replace('WHOM', whom);
  return orders.map((order) => new RegExp(`^(?:${patternOf(order)})${order.endsWith(' ') ? '' : END}`, 'u'));
});

const anyOf = (words: string) => new RegExp(`(?<![\\p{L}\\p{N}'])(?:${words})${END}`, 'iu');
const beginsWith = (words: string) => new RegExp(`^(?:${words})${END}`, 'iu');

const COURTESY = new RegExp(`^[\\s,.!¡¿–—-]*(?:${COURTESIES})${END}[\\s,.!?–—-]*`, 'iu');
const ASKS_POLITELY = anyOf(MAY_ASK);
const TELLS = beginsWith(SUBJECTS);
/** After these may come a text that the owner only shows. */
const SHOWS = /\b(?:this|these|following|below|mail|letter|message|story|film)\b/i;
const TO_THE_READER = /\byour?\b/i;

const WAITS = anyOf(CONDITIONS);
const NOT_WAITING = new RegExp(NO_CONDITIONS, 'giu');
/** These also begin a question: "Ask Tom if …", "Demande à Paul si …" */
const IF_OR_WHETHER = beginsWith('if|when|si|se|als|ob|wann|quand|cuando|quando');
/** A list of errands may begin with a message. */
const ERRAND =
  /(?:,|,? and) (?:buy|call|phone|pay|wash|clean|water|book|fix|cook|pick up|collect|return|order|renew|get|feed)\b(?! (?:me|him|her|us|them|back)\b)/i;

/** The owner wants to see the message before it goes, or to send it later. */
const ON_HOLD =
  /\b(?:draft|prepare|show me|let me (?:see|check|read|look|approve)|check with me|ask me|before (?:you|it|sending)|to (?:see|read|check) it|(?:don't|do not|never|not) (?:\w+ ){0,3}?(?:send|write|tell|mail|text|reply|answer|yet|now))\b/i;
const CALLED_OFF = anyOf(
  `no|not|never|\\p{L}+n't|cannot|stop|wait|cancel|forget|leave|halt|nein|${NO_ELSEWHERE}`,
);
const CALLED_OFF_ELSEWHERE = anyOf(NO_ELSEWHERE);
const TOLD_ELSEWHERE =
  /\s(?:dass|ob|que|che|dat)\s[^.!?\n]*?(?=[.!?\n]|$|,? (?:aber|mais|pero|ma|però|mas|maar) )/giu;

/** Longer ones are hard to tell from what an owner pasted. */
const LONGEST_ORDER = 400;

/**
 * The people to whom a text orders a message to be sent, as it names them. Empty when the order names nobody, and null
 * without an order. `confirmed` when the owner has said since that what they wanted to see may go.
 */
export function orderedPeople(text: string, { vorlName = '', confirmed = false } = {}): string[] | null {
  const plain = text.replaceAll('’', "'").trim();
  const [own, dictated] = ownWords(plain);
  if (own.length > LONGEST_ORDER || (!confirmed && ON_HOLD.test(plain))) return null;
  // "Text Mum: are you home?" asks her, and a later question may be about the text.
  if (sentencesOf(dictated).slice(1).some(isQuestion)) return null;

  const orders: string[][] = [];
  const told: string[] = [];
  for (const sentence of sentencesOf(own)) {
    const said = withoutCourtesies(sentence, vorlName);
    const people = isQuestion(sentence) && !ASKS_POLITELY.test(sentence) ? null : peopleIn(said, plain);
    if (people) orders.push(people);
    else if (said && (!TELLS.test(said) || isQuestion(said))) return null;
    else if (said) told.push(said);
  }
  const people = orders.flat();
  // Texts from outside name addresses and numbers.
  const isShown = told.some((said) => SHOWS.test(said)) || (told.length > 0 && people.some(isAddress));
  return orders.length === 0 || isShown ? null : people;
}

/** Whether a text may hold messages back: "Don't answer Eve", "Show me first", "No, stop!" */
export function forbidsSending(text: string): boolean {
  const plain = text.replaceAll('’', "'");
  return ON_HOLD.test(plain) || CALLED_OFF.test(plain);
}

/** What the owner says to their vorl, without what they quote, and what they dictate or show after a colon. */
export function ownWords(text: string): [own: string, dictated: string] {
  const unquoted = text.replace(/["“”„«»`][^"“”„«»`]*(?:["“”„«»`]|$)/g, '_');
  const colon = unquoted.search(/:(?:\s|$)/);
  return colon < 0 ? [unquoted, ''] : [unquoted.slice(0, colon), unquoted.slice(colon + 1)];
}

export const sentencesOf = (text: string) =>
  text.replace(/\b(Mrs?|Ms|Dr|Prof)\./g, '$1').split(/(?<=[.!?…])\s+|\n/);
const isQuestion = (sentence: string) => sentence.trimEnd().endsWith('?');
const isAddress = (name: string) => /[@\d]/.test(name);

function withoutCourtesies(sentence: string, vorlName: string): string {
  const rest = sentence.replace(COURTESY, '');
  const said =
    vorlName && rest.startsWith(vorlName) ? rest.slice(vorlName.length).replace(/^[\s,.!]+/, '') : rest;
  if (said !== sentence) return withoutCourtesies(said, vorlName);
  return /[\p{L}\p{N}]/u.test(said) ? said : '';
}

/** Whom a sentence orders to be written to, if it begins with an order that holds as it stands. */
function peopleIn(sentence: string, message: string): string[] | null {
  // Only names keep their capitals.
  const said = sentence.charAt(0).toLowerCase() + sentence.slice(1);
  for (const [language, orders] of ORDERS.entries()) {
    const found = orders.map((order) => order.exec(said)).find((match) => match !== null);
    if (!found) continue;
    const { whom: named = '' } = found.groups ?? {};
    const whom = found[0].startsWith(named) ? sentence.slice(0, named.length) : named;
    const rest = said.slice(found[0].length).replace(NOT_WAITING, '').trimStart();
    const isAsked = ASKS_POLITELY.test(found[0]);
    const waits = IF_OR_WHETHER.test(rest) ? !isAsked : WAITS.test(rest);
    const isPasted = isAddress(whom) && TO_THE_READER.test(said);
    const isOff = language > 0 && CALLED_OFF_ELSEWHERE.test(message.replace(TOLD_ELSEWHERE, ''));
    if (waits || isPasted || isOff || ERRAND.test(said)) return null;
    const names = whom ? whom.split(AND_OR_COMMA) : [];
    // "The March invoice" tells a subject from a person.
    return language > 0 ? names.map((name) => name.replace(ARTICLE, '')) : names;
  }
  return null;
}
