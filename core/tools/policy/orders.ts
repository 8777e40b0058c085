// Whom the owner orders a message to be sent to. The first thing that a short text of theirs tells the vorl to do decides: the
// person stands right behind its verb, or behind its first "to", and whoever is named further on is only spoken of. All that
// follows goes along with the message, unless it speaks to the vorl about it. In doubt the owner is asked: a needless card costs
// a tap, and no message can be taken back.

import { inEnglish } from '../../foundation/text/time-words.ts';
import {
  ARTICLES,
  BESIDE,
  CALLS_OFF,
  CONDITIONS,
  DOES,
  DRAFTS,
  GREETS,
  HOLDS,
  KANNST_DU,
  LATER,
  LOOKS,
  MAIL,
  MIND,
  NO_ORDERS,
  PEOPLE,
  PRONOUNS,
  READS,
  SENDS,
  SENDS_ELSEWHERE,
  SMALL,
  SUBJECTS,
  TO,
  TURNS_TO,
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
export const namesAddress = says('[\\w.%+-]{1,64}@[\\w-]+(?:\\.[\\w-]+)+|\\+?\\d[\\d ()-]{5,60}\\d');

/**
 * The people to whom a text orders a message to be sent, as it names them, and in doubt too many. Empty when the order names
 * nobody, and null without an order. `confirmed` when the owner has said since that what they wanted to see may go.
 * `inSmallLetters` takes also "Text ana" for an order: for those who look whether somebody is really called so.
 */
export function orderedPeople(
  text: string,
  { vorlName = '', confirmed = false, inSmallLetters = false } = {},
): string[] | null {
  const own = withoutQuotes(confirmed ? text.replace(ASKS_HOW, '') : text);
  if (own.length > LONGEST_ORDER || (!confirmed && wantsDraft(own))) return null;

  const sentences = sentencesOf(own).map((sentence) => clausesIn(withoutName(sentence, vorlName)));
  const clauses = sentences.flat();
  const at = clauses.findIndex(tellsToDo);
  const [order = '', ...since] = at < 0 ? [] : clauses.slice(at);
  const people = peopleIn(order, inSmallLetters);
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

const sendsPlainly = begins(`${SENDS}|${TURNS_TO}|(?:${KANNST_DU}) .*(?:${SENDS})n`);
const isForeign = begins(SENDS_ELSEWHERE);
/** Whether a clause asks for something that is no message to anybody. */
export const isForOwner = begins(
  // "Read …", "Give me …", "Kannst du Anas Mail vorlesen"
  `${LOOKS}|\\S+(?:-moi| (?:(?:du|Sie|je) )?(?:me|us|mir|mich|uns))|.* (?:${READS})(?=\\W*$)`,
);
const tellsSomething = begins(`(?!the same to )(?:${SUBJECTS}|${ARTICLES}|${TO}|${BESIDE}|${NO_ORDERS})`);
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
    `(?<=^(?:tell|ask|remind|text) .*| \\p{Lu}\\S* )to (?!(?:${ARTICLES}) )\\p{Ll}`,
    // "Email my boss to thank …", "Write my boss about …", but not "Send the article about …" or "Write a mail about …"
    `to (?:${SENDS})${END}|(?<=^(?:[Ww]rite|[Tt]ell|[Aa]sk|[Rr]emind|[Tt]hank|[Tt]ext|[Ee]-?mail|[Mm]essage) (?!an? |some).* )(?:about|because|for) `,
    // "Tell Mum the kids are …"
    '(?<=^(?:[Tt]ell|[Aa]sk|[Rr]emind)(?: \\S+){5} )',
  ].join('|')}).*`,
  'u',
);
const beforeTold = (order: string) => order.replace(TOLD, '');
const isHeldBack = says(`${HOLDS}|${CALLS_OFF}`);

/** Whom a clause orders to be written to, if it begins with an order. */
export function peopleIn(clause: string, inSmallLetters = false): string[] | null {
  const order = beforeTold(clause);
  if (!tellsToDo(clause) || isForOwner(order) || isHeldBack(order) || !sendsPlainly(clause)) return null;
  const [, reply] = REPLIES.exec(order) ?? [];
  if (reply) return saysAloud(clause) ? null : [reply];
  if (MAY_TELL.test(order) && !TELLS.test(order)) return null;

  const answered = order.replace(MAIL_FROM, '$1').replace(MAIL_OF, '$1$2').replace(THING_FOR, '');
  const namedAt = (place: RegExp) => place.exec(answered)?.[1]?.split(AND_BETWEEN) ?? [];
  const behindVerb = namedAt(BEHIND_VERB);
  const behindTo = namedAt(isForeign(order) ? BEHIND_TO_ELSEWHERE : BEHIND_TO);
  const getsThing = GETS_THING.exec(answered)?.[1];
  const sure = [behindVerb, ...(getsThing ? [] : [behindTo])].find(([name = '']) => isSure(name));
  if (sure) return sure;
  // "Text ana I'm late", but not "Mail summary please"
  const isClear = order !== clause || inSmallLetters;
  const names = isClear ? (getsThing ? [getsThing] : [...behindVerb, ...behindTo]) : [];
  return names.length > 0 || namesNobody(clause) ? names : null;
}

/** "Tell her" and "Reply that" name someone whom the owner spoke of just before. */
export const isPronoun = (name: string) =>
  /^(?:him|her|them|ihm|ihr|ihnen|reply|answer|respond|say)$/i.test(name);
const REPLIES = /^(reply|answer|respond|say)(?: (?:thanks|sorry))?(?: and)?$/i;
/** "Say it aloud" is for the vorl. */
const saysAloud = begins('say (?:it|this)');
const namesNobody = begins(`(?:write|send) an? (?:\\S+ )?${MAIL}`);
/** "Answer Petra's mail" and "Say yes to the invitation from Petra" are for her, and "Write to Petra's sister" isn't. */
const ANSWERS = '^((?:answer|accept|decline|confirm|(?:reply|respond|(?:say|answer) \\S+) to) )';
const ANSWERED = `(?:\\S+ )?(?:${MAIL}|question|invit\\S+|offer|request|dinner|lunch|party|plan|idea)${END}`;
const MAIL_OF = new RegExp(`${ANSWERS}(\\S+)'s ${ANSWERED}`, 'i');
const MAIL_FROM = new RegExp(`${ANSWERS}(?:(?:${ARTICLES}) )?${ANSWERED} from `, 'i');

const NO_NAME = `(?!(?:an?|it|this|that|something|yes|no|${ARTICLES}|${TO}|${BESIDE}|${SENDS})${END})`;
const SURNAME = `(?: ${NO_NAME}(?!\\S+'s )(?:\\p{Lu}|(?<=\\d )[\\d(])[^\\s,;:!?…]*)*`;
/** Of others: "Tom's wife" and "his mum" are neither Tom nor the owner's mum. */
const THEIR = "(?:[^\\s,;:!?…]+'s|his|her|their|your)";
const IS_THEIRS = new RegExp(`^${THEIR}(?: |$)`, 'i');
/** "Tell her noon is fine", but not "Tell her mum" */
const HER = `her(?! (?:${PEOPLE}|\\p{Lu}))`;
const NAME = `(?:${HER}|(?:${THEIR} )?${NO_NAME}(?:\\p{L}|\\+?\\d(?=[\\d ()-]{6}))[^\\s,;:!?…]*${SURNAME})(?=\\.?(?:[\\s,;:!?…]|$))`;
/** "My nephew Tom" is Tom, but not in "Text my sister Tom steals". */
const THAT_IS = `\\p{Ll}+ (?=(?:\\p{Lu}[^\\s',;:!?…]* ?)+(?:$|[,;:!?…]|(?:an?|some|this|${ARTICLES}|${TO}|${BESIDE}) ))`;
const MY = `(?:(?!${HER})(?:(?:${ARTICLES}) ${THAT_IS}|(?!${THEIR} )(?:${ARTICLES}) ))?`;
const AND = ',? (?:and|&|und|et|y|e|en) ';
/** Between the people whom an order, or the name of a group, lists. */
export const AND_BETWEEN = new RegExp(`${AND}|, `);
const NAMES = `${MY}(${NAME}(?:(?:, ${MY}${NAME})*${AND}${MY}${NAME})*)(?! (?:or|oder|ou|of|von) |(?<= \\p{Ll}+) d[aeio] )`;
/** "Wish Ana luck", "Say hi to Ana" and "Let Ana know", but not "Wish Ana knew", "Say Ana leaves me" or "Let Ana win" */
const MAY_TELL = /^(?:wish|say|let) /i;
const TELLS = new RegExp(
  `^(?:[Ww]ish ${NAMES} (?:${GREETS})|[Ss]ay (?:(?:${GREETS}) (?:.* )?)?to|[Ll]et .* (?:kn\\p{L}+|(?:have|see) (?:it|this|${ARTICLES})))${END}`,
  'u',
);
const BEHIND_VERB = new RegExp(`^\\S+ (?:(?:${SMALL}) )*${NAMES}`, 'u');
const behindFirst = (to: string) =>
  new RegExp(`^(?:(?! (?:${to}) ).)* (?:${to}) (?:(?:${SMALL}) )*${NAMES}`, 'u');
const BEHIND_TO = behindFirst('to|(?<=^[Ss]hare .*)with');
const BEHIND_TO_ELSEWHERE = behindFirst(TO);
/** "Send the letter to Tom to my lawyer" is for the lawyer. */
const THING_FOR = new RegExp(` to \\p{Lu}\\S*(?= (?:to|with) (?:${ARTICLES}|\\p{Lu}))`, 'u');
const NOUN = `(?!(?:an?|all|both|just|only|even|half|again|wh\\S+|how|${BESIDE}|${TO}|${ARTICLES})${END})\\p{L}+`;
/** "Send my sister the letter to Tom" */
const GETS_THING = new RegExp(
  `^\\S+ (?:(?:${SMALL}) )*(?:(?:${ARTICLES}) )?(${NOUN}(?: ${NOUN}){0,2}) (?:${ARTICLES}|an|some|this|these) `,
  'iu',
);
const isSure = (name: string) => isPronoun(name) || (/^[\p{Lu}+\d]|@/u.test(name) && !IS_THEIRS.test(name));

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
