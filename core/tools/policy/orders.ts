// Whom the owner orders a message to be sent to. Such an order is plain: a verb, who gets it, and what to tell.
// Whatever else is said may be for the vorl alone, or make it wait. So then the owner sees the text first: a needless card costs a tap,
// and no message can be taken back.

import { isForThem, speaksOfOthers } from './for-them.ts';
import { wantsDraft } from './held-back.ts';
import {
  A_MESSAGE,
  ARTICLES,
  BESIDE,
  CAN_YOU,
  DOES,
  GIVES,
  GIVES_ELSEWHERE,
  GREETS,
  HUGS,
  KANNST_DU,
  LOOKS,
  MAIL,
  MY,
  PEOPLE,
  PLEASE,
  PRONOUNS,
  READS,
  SENDS,
  SMALL,
  TELLS,
  TELLS_ELSEWHERE,
  TO,
} from './order-words.ts';
import {
  asRequest,
  beginningWith,
  END,
  says,
  sentencesOf,
  withoutCourtesies,
  withoutName,
  withoutQuotes,
} from './requests.ts';

/** Longer ones are hard to tell from what an owner pasted. */
export const LONGEST_ORDER = 400;

/** "Tell her" names someone whom the owner spoke of just before. */
export const isPronoun = (name: string) => /^(?:him|her|them|ihm|ihr|ihnen)$/i.test(name);

const NO_NAME = `(?:an?|it|this|that|me|us|you|something|yes|no|if|when|mir|uns|wenn|sobald|dass|que|che|${ARTICLES}|${TO}|${BESIDE})${END}`;
/** Of "Tom's wife" and "tom s wife", no word is a name. */
const WORD = "(?!\\S*'s(?!\\S)|\\S+ s )[^\\s,;:!?()]+";
/** "Tell Ana Friday is fine", "Tell Mum Leo has a fever" */
const SURNAME = `(?: (?!(?:\\S+day|${PRONOUNS})${END}|\\S+ (?:${DOES})${END})(?=\\p{Lu})${WORD}){0,4}`;
const NAME = [
  '\\+?\\d[\\d ()-]{5,20}\\d',
  `(?:him|her|them|ih[mr]|ihnen)${END}`,
  `(?!${NO_NAME})(?=\\p{L}|\\S+@)(?:${WORD} ){1,2}(?:group|chat|club|team|grup[po]+e?)${END}`,
  `(?!${NO_NAME})(?=\\p{L}|\\S+@)${WORD}${SURNAME}`,
].join('|');
const AND = ',? (?:and|&|und|et|y|e|en) ';
/** Between the people whom an order, or the name of a group, lists. */
const AND_BETWEEN = new RegExp(`${AND}|, `);
const NEXT = `${AND}(?!(?:${SENDS}|${LOOKS})${END})(?:(?:${MY}) )?`;
const NAMES = `(?:(?:${MY}) )?(?<names>(?:(?:${NAME})(?:${NEXT}|(?=$|[\\s,;:!?(]))){1,2})`;

const ordering = (...orders: string[]) =>
  orders.map((order) => new RegExp(`^${order}(?: and say(?= ))?(?<text>$|[\\s,;:!?(].*)`, 'u'));
const TELLING = ordering(
  `(?:${TELLS})(?: back)?(?: to| in(?= the))? ${NAMES}`,
  `(?:${TELLS_ELSEWHERE})(?: (?:${SMALL}))*(?: (?:${TO}))? ${NAMES}`,
  `(?:${KANNST_DU}) ${NAMES}(?: bitte)? (?:sagen|schreiben|fragen|antworten|zeggen|schrijven|vragen)`,
  `let ${NAMES} kn\\p{L}+`,
);
/** What it is has to be looked up, or written. */
const GIVING = ordering(
  `(?:${SENDS}) .*? (?:to|an|para|naar) ${NAMES}`,
  `(?:${GIVES}) ${NAMES}(?= (?:${ARTICLES}|an?|some|it|that|this)${END})`,
);
/** "Answer Petra's mail", "Reply to the mail from Petra" */
const ANSWERED = new RegExp(
  `^((?:answer|(?:reply|respond) to) )(?:(?:the )?${MAIL} from |(\\S+)'s ${MAIL}${END})`,
);

/** "Send a message to Petra saying", "Schick Petra eine Nachricht, dass" */
const SENDS_MESSAGE = new RegExp(
  `^(?:send|write|drop|shoot|schreib|sag|${GIVES_ELSEWHERE}) ((?:(?!an? |to )\\S+ ){0,3}?)${A_MESSAGE}(?:,? |(?=:))`,
  'iu',
);

/** "Send Petra a hug", and "Say hi to Petra" */
const GREETED = new RegExp(`^(?:${GIVES}|${GIVES_ELSEWHERE}) (?=(?:\\S+ ){1,3}?(?:${HUGS}))`, 'iu');
const GREETS_FIRST = new RegExp(
  `^(?:(?:say|sag|wish|souhaite|dese\\p{L}+|desé\\p{L}+)(?= (?:${GREETS})${END})|(?:${GIVES}|${GIVES_ELSEWHERE})(?= (?:${HUGS}))) ((?:\\S+ ){1,4}?)(?:${TO}) `,
  'iu',
);

interface Found {
  /** "Answer Ana's mail" */
  before: string;
  names: string[];
  /** What stands behind them. */
  text: string;
}

function findOrder(clause: string, orders: RegExp[]): Found | null {
  const said = clause.slice(0, LONGEST_ORDER).replace(/[.!\s]+$/, '');
  const [, greeting = ''] = GREETS_FIRST.exec(said) ?? [];
  const order = said
    .replace(/^\S+/, (verb) => verb.toLowerCase())
    .replace(GREETS_FIRST, 'dis ')
    .replace(GREETED, 'dis ')
    .replace(SENDS_MESSAGE, 'dis $1')
    .replace(ANSWERED, '$1$2');
  if (!sends.test(order)) return null;
  for (const one of orders) {
    const { names = '', text = '' } = one.exec(order)?.groups ?? {};
    const people = names.split(AND_BETWEEN).map((name) => name.replace(BEFORE_NAME, ''));
    const told = text.trim();
    const before = said.slice(0, said.length - told.length);
    if (names) return { before, names: people, text: (greeting + told).trim() };
  }
  return null;
}
const sends = beginningWith(`(?:${SENDS}|${KANNST_DU})${END}`);
const BEFORE_NAME = new RegExp(`^(?:${MY}) `, 'u');

const ASKS = beginningWith('(?:ask|frag|demande|preg|perg|chied|vraag)');
/** "Would you tell my boss?" may want to know what the vorl thinks. */
const asksAdvice = says('would you(?! mind)|würdest du');

/**
 * Whom a text orders a message to be sent to, and null where it orders none, or says more. Whether anybody is called so, nobody has
 * looked.
 */
export function orderedPeople(text: string, vorlName = ''): string[] | null {
  const own = withoutQuotes(text);
  if (own.length > LONGEST_ORDER || wantsDraft(own) || asksAdvice(own)) return null;
  const [order = '', more] = sentencesOf(own).flatMap(
    (sentence) => withoutCourtesies(asRequest(withoutName(sentence, vorlName))) || [],
  );
  const people = more === undefined ? peopleTold(order) : [];
  const found = people.length > 0 ? people : toldFirst(own);
  return found.length > 0 ? found : null;
}

function peopleTold(order: string): string[] {
  const { names = [], text = '' } = findOrder(order, TELLING) ?? {};
  const told = text.replace(ASKING, '');
  const isAsked = told !== text || ASKS.test(order);
  const isWhole = told
    ? isForThem(told, isAsked) || (SAYS_ALL.test(order) && isForThem(`_ ${told}`, false))
    : NEEDS_NO_MORE.test(order);
  return isWhole && !GOES_ON.test(told) && !DENIES.test(told) ? names : [];
}
/** "Sag Ana ja nicht, dass …", "Remind Ana about dinner, nah", but not "Sag Ana, ich komme nicht" */
const DENIES = new RegExp(
  `^(?:(?!(?:${PRONOUNS}|${DOES})${END})[^\\s,;:]+ )*(?:nichts?|nix|kein\\p{L}*|nie(?:mals)?|nie[tk]s?|geen|pas|rien|jamais)(?!\\p{L})|(?<!\\p{L})(?:na+h|nope|nvm)$`,
  'iu',
);
/** "Email Ana to ask if she has time" */
const ASKING = /^(?:to ask|asking) /i;
const NEEDS_NO_MORE = beginningWith(`(?:thank|congratulate|apologi[sz]e)${END}`);
/** "Remind Ana about dinner", "Wish Tom a speedy recovery" */
const SAYS_ALL = beginningWith(
  `(?:remind|thank|congratulate|apologi[sz]e|erinnere?|gratuliere?|grüße?|wünsche?)${END}|wish (?:\\S+ ){1,3}?an?${END}`,
);

/** "I'm stuck in traffic, let Ana know" is "Let Ana know I'm stuck in traffic". */
function toldFirst(text: string): string[] {
  const { told = '', asked = '' } = TOLD_FIRST.exec(withoutCourtesies(text))?.groups ?? {};
  const order = withoutCourtesies(asRequest(asked)).replace(/[.!]$/, '');
  const isOpen = INFORMS.test(order) && findOrder(order, TELLING)?.text === '' && !speaksOfOthers(told);
  return isOpen
    ? peopleTold(`${order} ${told.replace(/^\p{Lu}(?=\p{Ll})/u, (first) => first.toLowerCase())}`)
    : [];
}
/** "I got a mail from Tom, answer him" tells him something else, and to a number or an address they may have been led. */
const INFORMS = /^(?:tell|let|te?xt|message|msg|whats ?app|inform|notify|warn|update)(?!\p{L})[^\d@]*$/iu;
const TOLD_FIRST = new RegExp(
  `^(?<told>(?:i|we|im|ive|ill|(?:i|we)'\\p{L}+|\\p{L}+ing)${END}[^,.;:!?\\n]+)(?:[,.!]+ | (?=(?:${CAN_YOU}|${PLEASE})${END}))(?<asked>[^,.;:!?\\n]+[?.!]?)$`,
  'iu',
);

/** "… and tell Tom", "… and put it into my diary", "… and Ana that I'm ill", "… without mentioning the beach" */
const GOES_ON = new RegExp(
  `(?:n['’]?t|not|never|without) (?:mention|tell|say)|^(?!to ).* (?:and|&|und|et|y|e) (?:(?:${TELLS}|${TELLS_ELSEWHERE}|${LOOKS})${END}|(?:(?:${ARTICLES}) )?\\S+ (?:that|dass|que|che|dat)${END})`,
  'iu',
);

/**
 * Whom a clause may tell the vorl to write to, and null where it orders no message. "Text ana" and "Text ideas" look the same: only
 * those who look whether somebody is called so take names in small letters.
 */
export function peopleIn(clause: string, inSmallLetters = false): string[] | null {
  const found = isForOwner(clause) ? null : findOrder(clause, [...TELLING, ...GIVING]);
  if (!found || IS_NO_MESSAGE.test(found.text)) return null;
  return inSmallLetters || found.names.some(isSure) || isForThem(found.text, true) ? found.names : null;
}
/** "Write Eve a poem", "Message Eve sent me", "Write the JSON of a page" */
const IS_NO_MESSAGE = beginningWith(
  `(?:${DOES}|of|or|nicht|an? (?:\\S+ )?(?:poem|story|song|call|joke))${END}`,
);
const isSure = (name: string) => isPronoun(name) || isRole(name) || /^[\p{Lu}+\d]|@/u.test(name);
export const isRole = says(PEOPLE);

/** How a text orders a message, without what is to be told: "Answer Ana's mail", "Wish Ana … on WhatsApp" */
export const withoutText = (text: string): string =>
  sentencesOf(withoutQuotes(text))
    .map((sentence) => withoutCourtesies(asRequest(sentence)))
    .map((order) => {
      const found = findOrder(order, [...TELLING, ...GIVING]);
      return found ? found.before + (WAY.exec(found.text)?.[0] ?? '') : order;
    })
    .join('\n');
const WAY = /(?<!\S)(?:on|by|via|per|über|par|por|op) \S+$/iu;

/** "Read …", "Give me …", "Kannst du Anas Mail vorlesen" */
const FOR_OWNER = beginningWith(
  `(?:${LOOKS}|\\S+(?:-moi| (?:(?:du|Sie|je) )?(?:me|us|mir|mich|uns))|.* (?:${READS})(?=\\W*$))${END}`,
);
/** Whether a clause asks for something that is no message to anybody. */
export const isForOwner = (clause: string): boolean => FOR_OWNER.test(clause);
