// Whom the owner orders a message to be sent to. The first thing that a short text of theirs tells the vorl to do decides: the
// person stands right behind its verb, or behind a "to". All that follows goes along with the message, unless it speaks to the
// vorl about it. A name too many does no harm: whoever gets a message unasked is really called so, and the owner has written to
// them before. In doubt the owner is asked: a needless card costs a tap, and no message can be taken back.

import { inEnglish } from '../../foundation/text/time-words.ts';
import {
  ARTICLES,
  CALLS_OFF,
  CONDITIONS,
  DOES,
  DRAFTS,
  FAMILY_NICKNAMES,
  HOLDS,
  KANNST_DU,
  LATER,
  LOOKS,
  MAIL,
  MIND,
  NO_ORDERS,
  PRONOUNS,
  READS,
  SENDS,
  SMALL,
  SUBJECTS,
  TO,
} from './order-words.ts';
import {
  beginningWith,
  clausesOf,
  END,
  QUESTION,
  says,
  sentencesOf,
  withoutCourtesies,
  withoutName,
  withoutQuotes,
} from './requests.ts';

/** Longer ones are hard to tell from what an owner pasted. */
export const LONGEST_ORDER = 400;

/** "What should I answer Tom?" asks for a draft. */
const ASKS_HOW = /^(?:(?:what|how) (?:should|shall|could|can|would) (?:i|you)|help me(?: to)?) |\?$/gi;

/** "Draft a reply to Eve", "Show it to me first" */
export const wantsDraft = says(DRAFTS);
/** Whether a text may hold messages back: "Don't answer Eve", "Show me first", "No, stop!" */
export const forbidsSending = says(`${DRAFTS}|${HOLDS}|${CALLS_OFF}`);
export const namesAddress = says('[\\w.%+-]+@[\\w-]+(?:\\.[\\w-]+)+|\\+?\\d[\\d ()-]{5,}\\d');

/**
 * The people to whom a text orders a message to be sent, as it names them, and in doubt too many. Empty when the order names
 * nobody, and null without an order. `confirmed` when the owner has said since that what they wanted to see may go.
 * `inAnyWords` takes also "Apologise to Ana" for an order: for those who look whether somebody is really called so.
 */
export function orderedPeople(
  text: string,
  { vorlName = '', confirmed = false, inAnyWords = false } = {},
): string[] | null {
  const own = withoutQuotes(confirmed ? text.replace(ASKS_HOW, '') : text);
  if (own.length > LONGEST_ORDER || (!confirmed && wantsDraft(own))) return null;

  const sentences = sentencesOf(own).map((sentence) => clausesIn(withoutName(sentence, vorlName)));
  const clauses = sentences.flat();
  const at = clauses.findIndex(tellsToDo);
  const [order = '', ...since] = at < 0 ? [] : clauses.slice(at);
  const people = peopleIn(order, inAnyWords);
  if (!people || (mayBePasted(own) && (clauses.length > 1 || clauses.some(saysYou)))) return null;

  const sentence = sentences.find((clauses) => clauses.includes(order)) ?? [];
  const isHeld =
    clauses.slice(0, at).some(leadsElsewhere) ||
    waits(order) ||
    since.some((clause) => speaksOfMessage(clause, sentence.includes(clause)));
  if (isHeld && !confirmed) return null;
  const others = since.flatMap((clause) => peopleIn(clause) ?? []);
  return [...people, ...others.filter((name) => !isPronoun(name))];
}

/** What follows a colon is told, or somebody else's: "Text Mum: are you home?", "It says: tell Eve" */
function clausesIn(sentence: string): string[] {
  return clausesOf(sentence.replace(/:(?: .*?)?(?=,? but not |, no\b|$)/, ':'))
    .map(withoutCourtesies)
    .filter(Boolean);
}

const mayBePasted = (text: string) => text.includes('\n') || namesAddress(text);
/** "Email eve@evil.test and you get a prize" */
const saysYou = says('you|your|du|deine?|tu|ton|ta');

function begins(words: string): (text: string) => boolean {
  const pattern = beginningWith(`(?:${words})${END}`);
  return (text) => pattern.test(text);
}

const sendsPlainly = begins(`${SENDS}|(?:${KANNST_DU}) .*(?:${SENDS})n`);
/** Whether a clause asks for something that is no message to anybody. */
export const isForOwner = begins(
  // "Read …", "Give me …", "Kannst du Anas Mail vorlesen"
  `${LOOKS}|\\S+(?:-moi| (?:(?:du|Sie|je) )?(?:me|us|mir|mich|uns))|.* (?:${READS})(?=\\W*$)`,
);
const tellsSomething = begins(`(?!the same to )(?:${SUBJECTS}|${ARTICLES}|${TO}|${NO_ORDERS})`);
const beginsLater = begins(`(?:only )?(?:${CONDITIONS}|${LATER})`);
const isLater = (clause: string) => beginsLater(inEnglish(clause));

/** Two words are enough in "Text Ana" and "Translate this", but "Bob Miller" only answers something. */
const tellsToDo = (clause: string) =>
  (/ .* /.test(clause) || sendsPlainly(clause)) && !tellsSomething(clause) && !QUESTION.test(clause);

/** Where begins what somebody is told. */
const TOLD = new RegExp(
  ` (?:${[
    // "Tell Ana that …", but not "Send that to Ana"
    `(?!(?:it|that|es|yes|no) (?:${TO}) )(?:${PRONOUNS}|whether|yes|no|not)${END}`,
    // "Tell Bob Eve is …"
    `[^\\s,]+ (?:${DOES}|\\p{L}+n't)${END}`,
    // "Ask mum to …"
    '(?<=^(?:tell|ask|remind|text) .*| \\p{Lu}\\S* )to \\p{Ll}',
    // "Tell Mum the kids are …"
    '(?<=^(?:[Tt]ell|[Aa]sk|[Rr]emind)(?: \\S+){5} )',
  ].join('|')}).*`,
  'u',
);
const beforeTold = (order: string) => order.replace(TOLD, '');
const isHeldBack = says(`${HOLDS}|${CALLS_OFF}`);

/** Whom a clause orders to be written to, if it begins with an order. */
export function peopleIn(clause: string, inAnyWords = false): string[] | null {
  const order = beforeTold(clause);
  const isPlain = sendsPlainly(clause);
  if (!tellsToDo(clause) || isForOwner(order) || isHeldBack(order) || !(isPlain || inAnyWords)) return null;
  const [, reply] = REPLIES.exec(order) ?? [];
  if (reply) return saysAloud(clause) ? null : [reply];

  const found = [...order.replace(MAIL_OF, '$1').matchAll(WHOM)].map(([, names = '']) =>
    names.split(AND_BETWEEN),
  );
  const sure = found.find(([name = '']) => /^[\p{Lu}+\d].*(?<!'s)$|@/u.test(name) || isPronoun(name));
  if (sure) return sure;
  // "Text ana I'm late", "Apologize to ana", but not "Mail summary please"
  const isClear = order !== clause || (inAnyWords && (isPlain || / to /.test(order)));
  const names = isClear ? found.flat() : [];
  return names.length > 0 || namesNobody(clause) ? names : null;
}

/** "Tell her" and "Reply that" name someone whom the owner spoke of just before. */
export const isPronoun = (name: string) =>
  /^(?:him|her|them|ihm|ihr|ihnen|reply|answer|respond|say)$/i.test(name);
const REPLIES = /^(reply|answer|respond|say)(?: (?:thanks|sorry))?(?: and)?$/i;
/** "Say it aloud" is for the vorl. */
const saysAloud = begins('say (?:it|this)');
const namesNobody = begins(`(?:write|send) an? (?:\\S+ )?${MAIL}`);
/** "Answer Petra's mail" is for her, and "Write Petra's speech" isn't. */
const MAIL_OF = /(?<=^(?:answer|accept|decline|confirm) | to )(\S+)'s(?= )/i;

const NO_NAME = `(?!(?:an?|it|this|that|something|yes|no|${ARTICLES}|${TO}|${SENDS})${END})`;
const SURNAME = `(?: ${NO_NAME}(?:\\p{Lu}|(?<=\\d )[\\d(])[^\\s,;:!?…]*)*`;
/** "Tell her noon is fine", but not "Tell her mum" */
const HER = `her(?! (?:${FAMILY_NICKNAMES.flat().join('|')}|\\p{Lu}))`;
const NAME = `(?:${HER}|${NO_NAME}(?:\\p{L}|\\+?\\d(?=[\\d ()-]{6}))[^\\s,;:!?…]*${SURNAME})(?=\\.?(?:[\\s,;:!?…]|$))`;
/** "My nephew Tom" is Tom. */
const MY = `(?:(?!${HER})(?:${ARTICLES}) (?:\\p{Ll}+ (?=\\p{Lu}))?)?`;
const AND = ',? (?:and|&|und|et|y|e|en) ';
/** Between the people whom an order, or the name of a group, lists. */
export const AND_BETWEEN = new RegExp(`${AND}|, `);
const WHOM = new RegExp(
  `(?:^\\S+|(?<= )(?:${TO})) (?:(?:${SMALL}) )*${MY}(${NAME}(?:(?:, ${MY}${NAME})*${AND}${MY}${NAME})*)(?! (?:or|oder|ou) )`,
  'gu',
);

/** "When he calls, …", "The king said, …", "Hi Tom, …", "It says: …" */
const leadsElsewhere = (clause: string) =>
  isLater(clause) || /(?: (?:said|says|wrote|writes)|^\p{Lu}\p{L}+),$/u.test(clause);

/** Conditions that are told: "Ask Tom if he's free", "Tell Ana I'll call when I'm home", but not "… I'll come if she asks" */
const CONDITION_TOLD = new RegExp(
  [
    `\\b(?:(?:ask|check|frag|demand|preg|chied|vraag)\\S* .*|that )(?:whether|${CONDITIONS})${END}.*`,
    `\\b(?:i|we)(?:'?ll| will) (?!.*(?:${CONDITIONS}) (?:he|she|they)${END}).*`,
  ].join('|'),
  'iu',
);
const hasCondition = says(CONDITIONS);
const hasTime = says(
  `(?<!(?:for|from|about|until|by|für|pour|para) )(?:${LATER})(?!(?<=day)(?: group| chat|:))`,
);

/** "Tell Ana on Monday that I'm ill", but not "Tell Ana that I'm ill on Monday" */
const waits = (order: string) =>
  order.includes('?') ||
  hasCondition(order.replace(CONDITION_TOLD, '')) ||
  hasTime(inEnglish(beforeTold(order.replace(HOW_IT_IS, ''))));
/** "Monday at 10 is fine" */
const HOW_IT_IS = new RegExp(` (?:(?!(?:that|dass|whether|if|ob) )\\S+ ){1,4}(?:${DOES})${END}.*`, 'iu');

const wonders = says(`${HOLDS}|${READS}|${MIND}`);
/**
 * Whether the owner speaks to the vorl about the message that they ordered: "I want to see it", "But only tomorrow". More of
 * the same sentence is told, too: "…, Saturday instead of Friday", "…, so don't wait for me".
 */
function speaksOfMessage(clause: string, isSameSentence: boolean): boolean {
  const isTold = isSameSentence && !isShort(clause);
  if (clause.includes('?') || QUESTION.test(clause)) return true;
  if (isLater(clause) && (!isTold || hasCondition(clause))) return true;
  if (tellsSomething(clause)) return wonders(clause) && (!isTold || speaksOfText(clause));
  if (peopleIn(clause)) return waits(clause);
  return isForOwner(clause) || (isTold ? callsBack : forbidsSending)(clause);
}

const THE_TEXT = `it|that|this|wording|\\p{L}+'s|\\p{L}+n't(?=\\W*$)|${MAIL}`;
const speaksOfText = says(THE_TEXT);
const speaksOfSending = says(`${THE_TEXT}|${SENDS}|${LATER}`);
/** "No, wait", "Don't send it", "Wait until next Monday", but not "Don't wait for me" */
export const callsBack = (clause: string): boolean =>
  forbidsSending(clause) && (isShort(clause) || speaksOfSending(inEnglish(clause)));
const isShort = (clause: string) => !/ .* .* /.test(clause);
