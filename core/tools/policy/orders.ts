// Whom the owner orders a message to be sent to. An order begins a clause, in a short message of the owner's own. What stands
// before it plainly tells something, and so does what comes after, or it goes on with the message. In doubt the owner is asked:
// a needless card costs a tap, and a needless message can't be taken back. Which verb orders it hardly matters: whoever is read
// out of a text that orders something else gets nothing unless the name is theirs and the owner has written to them before.

import { inEnglish } from '../../foundation/text/time-words.ts';
import {
  AN,
  ARTICLES,
  ASK,
  CALLS_OFF,
  CONDITIONS,
  COURTESIES,
  DOES,
  EINE,
  HOLDS,
  HOLDS_ELSEWHERE,
  IS,
  LATER,
  LOOKS,
  MAIL,
  MANNERS,
  MIND,
  NO_NAMES,
  NO_ORDERS,
  NUMBERED,
  ONLY_WORDS,
  PASS_IT_ON,
  PRONOUNS,
  SENDS,
  SENDS_ELSEWHERE,
  SUBJECTS,
  THING,
  WHEN,
  WITHDRAWS,
  YOUR,
} from './order-words.ts';
import {
  ASKS_THEM,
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
import { YES } from './routine-words.ts';

const ADDRESS = '[\\w.%+-]+@[\\w-]+(?:\\.[\\w-]+)+';
const NUMBER = '\\+?\\d[\\d ()-]{5,}\\d';

const NO_NAME = `(?!(?:${NO_NAMES}|${DOES}|${SUBJECTS}|${CONDITIONS}|${COURTESIES})${END})`;
const FIRST = `(?:her|(?!${MAIL}${END})${NO_NAME}(?:${ADDRESS}(?! (?:${DOES})${END})|${NUMBER}|\\p{L}[\\p{L}\\p{M}\\p{N}-]*))${END}`;
/** In small letters only what stands before a sentence: "tell bob miller I'm late". */
const SURNAME = `${NO_NAME}(?:\\p{Lu}[\\p{L}\\p{M}-]*${END}|\\p{Ll}+(?= (?:${SUBJECTS})${END}))`;
const PERSON = `(?:(?:${ARTICLES}) )?(?:[Dd]r |[Mm]rs? )?${FIRST}(?: ${SURNAME})*`;
const AND = ',? (?:and|&|und|et|y|e|en) ';
/** Between the people whom an order, or the name of a group, lists. */
export const AND_BETWEEN = new RegExp(`${AND}|, `);
/** "Tell mum and dad I'm late", but not "Tell Bob and print it" */
const ANOTHER = `(?=\\p{Lu}|${NUMBER}|${ADDRESS}|(?:${ARTICLES}) |(?!say|tell|ask)\\p{Ll}+ (?:[Ii]|we)(?!\\p{L}))`;
/** "Tell Mum, Gran is ill" is for Mum alone: names go on after a comma only if an "and" follows. */
const MORE = `(?:, ${ANOTHER}${PERSON})*${AND}${ANOTHER}${PERSON}|, (?=${ADDRESS}|${NUMBER})${PERSON}`;
const WHOM = `${PERSON}(?:${MORE})*`;

const VERB =
  '\\p{Ll}[\\p{L}-]*(?: (?:back|on|over|off|out|up|along|in touch|again|sure|mal|noch|doch|schnell|dich|quickly|for me))*';
/** Words about a thing, up to where begins what somebody is told. */
const WHAT = `(?:(?!(?:to|with|${PRONOUNS}|${CONDITIONS})${END})[^\\s,]+ ){0,9}?`;
/** "Send the list to", "Hand the keys to", but not "Hold the mail to" */
const passes = (sends: string, thing: string, to: string) =>
  `(?:(?:${sends}) |${VERB} (?!${thing} ${WHAT}${MAIL}${END}))${thing} ${WHAT}${to}`;
const MAIL_FROM = `(?: the (?:\\S+ )?${MAIL} from)?`;
/** What stands before the person whom a message is for. */
const BEFORE_WHOM = [
  // "Tell my brother to come" names nobody after "to".
  `(?!(?:tell|ask|remind|invite|let|thank|wish|warn) )${passes(SENDS, THING, '(?:to|with)')}`,
  passes(SENDS_ELSEWHERE, EINE, AN),
  '(?:say|write|send|forward|fwd|give|pass|share|confirm) (?:(?:\\p{Ll}+|\\p{L}+day) ){1,2}?(?:to|with)',
  `${VERB} (?:to|with|mit|bei|(?:every\\S+ )?in(?=.* (?:chat|group))|${AN}(?= \\p{Lu}))${MAIL_FROM}`,
  `(?:${SENDS}|(?:${SENDS_ELSEWHERE})(?: (?:mal|${AN}))?)(?: back)?${MAIL_FROM}`,
  `(?:${SENDS_ELSEWHERE}) (?!mich |moi )(?:\\p{Ll}+ ){1,2}?${AN}`,
  `${MAIL} for`,
  VERB,
].map((words) => beginningWith(`${words} `, 'u'));
const NAMES = beginningWith(WHOM, 'u');
/** "Chase Tom about the rent", but neither "Bob Miller called" nor "Play Mozart" */
const GOES_TO_NAMED = beginningWith(
  ` (?:about|re|again|for|to|if|pour|por|per|für|wegen|${SUBJECTS})${END}|(?: [^,]+)? (?:mit|aus|ab|zu|ein)(?:,|\\W*$)|, (?:dass|ob) `,
);
const ANSWERS_SOMEBODY = beginningWith(
  `(?:answer|accept|decline|refuse|confirm|turn down|${VERB} to) (?<whom>\\p{L}+)'s|(?<whom>reply|answer|respond|say)(?= (?:(?:yes|no|thanks|sorry)(?:$| .*that )|that |(?:i|we) )|$)|(?:write|send) an? (?:\\S+ )?${MAIL}`,
  'u',
);
const ORDERS_NONE = beginningWith(
  `(?:${NO_ORDERS}|${HOLDS_ELSEWHERE}|${DOES}|${SUBJECTS}|${CONDITIONS}|${WHEN})${END}`,
  'u',
);
const SENDS_PLAINLY = beginningWith(`(?:${SENDS}|${SENDS_ELSEWHERE}|same)${END}`, 'u');
/** "Text ana I'm late", but not "Mail summary please" */
const isSurelyNamed = ({ whom, rest }: MessageOrder) =>
  /^$|[\p{Lu}\d@]/u.test(whom) || isPronoun(whom) || TOLD_NEXT.test(rest);
const TOLD_NEXT = beginningWith(` (?:yes|no|not|if|to|about|${SUBJECTS})${END}`);
const IS_NO_MESSAGE = beginningWith(` (?:${ONLY_WORDS})${END}`);

/** "I'm ill", "Stuck in traffic", "Can't come", and "Can she wait?" for the one who is written to */
const TELLS = beginningWith(
  `(?:${SUBJECTS}|running|stuck|sick|late|home|not \\p{L}+ing|can'?t \\p{L}{3,}|${ASKS_THEM})${END}`,
);
const EXCLAIMS = /^(?:(?:lol|ha(?:ha)*|h+m+|oh|ugh|god|no|nope|nah)\W*)+$/i;
/** "The lift is broken, tell Ana" and "Ok with me, tell Ana", but not "The king said, tell Ana" */
const leadsToOrder = (clause: string, said: string) =>
  (TELLS.test(clause) || YES.test(said) || EXCLAIMS.test(said)) &&
  !/(?:said|says|wrote|writes),$/i.test(clause);
const wantsLook = beginningWith(`(?:i|we|ich|je)(?:'\\p{L}+)? (?:.* )?(?:${LOOKS})${END}`);
/** "Answer Ana, Friday is fine" */
const ANSWERS = /^\p{L}+day /iu;
const TELLS_SOMETHING = new RegExp(` (?:${PRONOUNS}|my|yes|no|is|are|was)${END}`, 'iu');
/** "Tell Ana I bought milk, eggs and bread", but neither "Text Ana, buy milk" nor "Tell Ana I quit, ignore that" */
const completesOrder = (clause: string, order: string) =>
  !/ (?:it|this|that)[.!]*$/i.test(clause) &&
  !wantsLook.test(clause) &&
  (TELLS.test(clause) ||
    WAITS_NOT.test(clause) ||
    ANSWERS.test(clause) ||
    (TELLS_SOMETHING.test(order) && !forbidsSending(clause)));

/** "I'd like to read it", "I'm not sure" */
const wonders = beginningWith(
  `(?:i|we)(?:'ll|'d|\\S* .*(?:${MIND}|it|this))${END}|(?:ich|wir|je|nous|yo|eu|io|ik)${END}|j'`,
);
const speaksOfMessage = says(`you|should|must|yet|wait|${MAIL}|${HOLDS_ELSEWHERE}`);
/** "The train broke down", but neither "I want to see it" nor "That was a joke" */
const tellsMore = (clause: string) =>
  TELLS.test(clause) &&
  !/^(?:it|that|this)(?!'?s (?:in|on|at) )/i.test(clause) &&
  !wonders.test(clause) &&
  !speaksOfMessage(clause);
/** "But nicely" */
const SAYS_HOW = beginningWith(`(?:(?:make it|keep it|be|very|really|a bit) )?(?:${MANNERS})\\p{L}*[.!]*$`);

/** Where begins what somebody is told. */
const TOLD = new RegExp(` (?:if|to|about|${ARTICLES}|${SUBJECTS})${END}`, 'iu');
const SOME_DAY = new RegExp(` (?:${LATER})(?!\\p{L})`, 'iu');
const AT_LAST = new RegExp(` (?:${LATER})[.!]*$`, 'iu');
/** "Tell Ana after lunch that …", but not "Tell Ana on WhatsApp that …" */
const SOME_TIME = new RegExp(
  `^ (?:${WHEN}) (?!whats ?app|(?:the|our) .*(?:chat|group)).* (?:that|if|to|${SUBJECTS})${END}`,
  'iu',
);
const speaksOfDay = says(`for|für|pour|para|from|about|to|yes|no|you|${CONDITIONS}|${PRONOUNS}|${DOES}`);

interface MessageOrder {
  whom: string;
  /** What stands after that. */
  rest: string;
}

/** "Tell Ana on Monday that I'm ill", "Send Ana the list tomorrow", but not "Tell Ana that I'm ill on Monday" */
function isForLater({ whom, rest }: MessageOrder): boolean {
  const told = rest.search(TOLD);
  return (
    (told >= 0 && SOME_DAY.test(inEnglish(whom + rest.slice(0, told)))) ||
    (told !== 0 && SOME_TIME.test(inEnglish(rest))) ||
    / and (?:then )?send (?:it|that) /i.test(rest) ||
    (!speaksOfDay(rest) && AT_LAST.test(inEnglish(rest)))
  );
}

/** What waits for nothing: "Ask Tom if he's free", "Tell Tom when I land", "Tell Tom I'll call when I'm home" */
const ASKS_IF = `(?:${ASK}|wants to know)[^\\s,]* (?:[^\\s,]+ ){0,3}?(?:${CONDITIONS})`;
const TELLS_WHEN = `(?:tell (?:[^\\s,]+ ){1,2}?when|(?:i|we)(?:'?ll| will) .*(?:${CONDITIONS})) (?:i(?:m|'\\p{L}+)?|we|my|our)`;
const WAITS_NOT = new RegExp(`\\b(?:${ASKS_IF}|${TELLS_WHEN})${END}`, 'iu');
const hasDoubt = says(`${CONDITIONS}|${YOUR}`);
const isDoubtful = (clause: string) =>
  clause.includes('?') ||
  QUESTION.test(clause.replace(/^or /i, '')) ||
  hasDoubt(clause.replace(WAITS_NOT, ''));
/** "Tell Ana I'm late. And that I bring wine" */
const GOES_ON = beginningWith('(?:(?:and|und|et|y|e) )?(?:that|dass|que|che|say|add) ');
const BUT = beginningWith('(?:but|aber|mais|pero|ma|mas|maar) ');
const saysYou = says('you|du|tu');
const isHeldElsewhere = says(HOLDS_ELSEWHERE);
export const namesAddress = says(`${ADDRESS}|${NUMBER}`);

/** "Draft a reply to Eve", "Show it to me first" */
export const wantsDraft = says(HOLDS);
/** Whether a text may hold messages back: "Don't answer Eve", "Show me first", "No, stop!" */
export const forbidsSending = says(`${HOLDS}|${CALLS_OFF}|${WITHDRAWS}|${HOLDS_ELSEWHERE}`);
/** Whether a text may ask for a number or a code to be passed on: "Send Bob the plumber's number" */
export const asksForNumbers = says(`(?:${NUMBERED})(?!(?: \\S+)? ${IS}(?!\\p{L}))`);
/** Whether a text asks for what was just said to be passed on: "Send it to Ana" */
export const passesItOn = says(PASS_IT_ON);

/** "What should I answer Tom?" asks for a draft. */
const ASKS_HOW = /^(?:(?:what|how) (?:should|shall|could|can|would) (?:i|you)|help me(?: to)?) |\?$/gi;

/** "I want to answer Ana. Friday is fine", but not "I want to answer Ana in person" */
const WISHES = /^i(?: want|'d like) to (?=\S+(?: \S+){1,2}[.:] \S)/i;

/** Longer ones are hard to tell from what an owner pasted. */
export const LONGEST_ORDER = 400;

/**
 * The people to whom a text orders a message to be sent, as it names them. Empty when the order names nobody, and null
 * without an order. `confirmed` when the owner has said since that what they wanted to see may go. `inAnyWords` takes also
 * "Apologise to Ana" for an order, and in doubt too much: for those who look whether somebody is really called so.
 */
export function orderedPeople(
  text: string,
  { vorlName = '', confirmed = false, inAnyWords = false } = {},
): string[] | null {
  const own = withoutQuotes(confirmed ? text.replace(ASKS_HOW, '') : text).replace(WISHES, '');
  if (own.length > LONGEST_ORDER || (!confirmed && wantsDraft(own))) return null;

  const maybePasted = own.includes('\n') || namesAddress(own);
  const orders: string[][] = [];
  let isTold = false;
  for (const sentence of sentencesOf(own)) {
    // "Text Mum: are you home?"
    const [beforeColon = '', afterColon] = withoutName(sentence, vorlName).split(/:(?: |$)/, 2);
    const parts = clausesOf(beforeColon).filter(withoutCourtesies);
    const clauses = parts.map(withoutCourtesies);
    // "My phone broke. Text +44 7700 900123" may be a text that they show.
    if (maybePasted && clauses[0] && !orderIn(clauses[0])) return null;

    let order = '';
    const wasTold = isTold;
    for (const [at, clause] of clauses.entries()) {
      if (isDoubtful(clause) || (maybePasted && saysYou(clause))) return null;
      const isFirst = orders.length === 0;
      const found = orderIn(clause, inAnyWords && isFirst && !maybePasted);
      if (found && isForLater(found)) return null;
      const people = found && peopleOf(found);
      // "Thank Tom, and tell him he can keep it"
      if (!isFirst && people?.every(isPronoun)) continue;
      const part = parts[at] ?? '';
      // Only "Answer Ana." leaves what she is told to the next sentence.
      const isAside = order ? BUT.test(part) : wasTold;
      const isPlain = isFirst
        ? leadsToOrder(clause, part)
        : SAYS_HOW.test(clause) ||
          (isAside ? confirmed || GOES_ON.test(part) || tellsMore(clause) : completesOrder(clause, order));
      if (people ? order : !isPlain) return null;
      isTold = !found || /\p{L}/u.test(found.rest + (afterColon ?? ''));
      if (people) {
        orders.push(people);
        order = clause;
      }
    }
  }
  return orders.length > 0 ? orders.flat() : null;
}

/** Whom a clause orders to be written to, if it begins with an order. */
export function peopleIn(clause: string, inAnyWords = false): string[] | null {
  const order = orderIn(clause, inAnyWords);
  return order && peopleOf(order);
}

const peopleOf = ({ whom }: MessageOrder): string[] => (whom ? whom.split(AND_BETWEEN) : []);

function orderIn(clause: string, inAnyWords = false): MessageOrder | null {
  // Only names keep their capitals.
  const said = (clause.charAt(0).toLowerCase() + clause.slice(1)).replace(/^the (?=same to )/, '');
  if (ORDERS_NONE.test(said)) return null;
  const order = namedIn(said);
  if (!order) return null;
  if (!inAnyWords && !(SENDS_PLAINLY.test(said) && isSurelyNamed(order))) return null;
  const [beforeTold = ''] = order.rest.split(TOLD, 1);
  return IS_NO_MESSAGE.test(order.rest) || isHeldElsewhere(beforeTold) ? null : order;
}

function namedIn(said: string): MessageOrder | null {
  for (const before of BEFORE_WHOM) {
    const [start] = before.exec(said) ?? [];
    const [whom] = (start && NAMES.exec(said.slice(start.length))) || [];
    if (!start || !whom) continue;
    const rest = said.slice(start.length + whom.length);
    if (before !== BEFORE_WHOM.at(-1) || GOES_TO_NAMED.test(rest)) return { whom, rest };
  }
  const answer = ANSWERS_SOMEBODY.exec(said);
  return answer && { whom: answer.groups?.whom ?? '', rest: said.slice(answer[0].length) };
}

/** "Tell her" and "Reply that" name someone whom the owner spoke of just before. */
export const isPronoun = (name: string) =>
  /^(?:him|her|them|ihm|ihr|ihnen|reply|answer|respond|say)$/i.test(name);
