// What a vorl keeps of what its owner told it: their own words, since a brain may have been talked into others.

import { isRecent, MINUTE_MS } from '../../foundation/clock.ts';
import { localDay } from '../../foundation/text/local-time.ts';
import { asSaid, lacksPasted } from '../../foundation/text/pasted.ts';
import { wordsOf } from '../../foundation/text/text.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import { isSlackChannel } from '../../foundation/vocabulary/channels.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import { ordersDeed } from '../../tools/policy/deeds.ts';
import { REASONS, SUBJECTS } from '../../tools/policy/order-words.ts';
import { isForOwner, peopleIn } from '../../tools/policy/orders.ts';
import { typedFor } from '../../tools/policy/owner-order.ts';
import {
  beginningWith,
  END,
  pointsBack,
  QUESTION,
  saysAlso,
  sentencesOf,
  withoutCourtesies,
} from '../../tools/policy/requests.ts';
import { tellingWords } from '../../tools/policy/routine-orders.ts';
import { YES } from '../../tools/policy/routine-words.ts';
import { isYes } from '../../tools/policy/yes.ts';
import type { DescribeContext } from '../../tools/tool.ts';
import { timezoneOrUtc } from '../people/owners.ts';
import type { RuntimeServices } from './runtime-services.ts';

/** As much as a note holds. */
const LONGEST_NOTE = 2000;
const LATELY = 12;
const SOON_MS = 10 * MINUTE_MS;
/** In words */
const LONGEST_PART = 5;
const LONGEST_REMARK = 3;

type Said = Pick<Message, 'text' | 'createdAt'>;

/**
 * What the owner typed lately that a note is about, word for word and whole, with what they corrected in it: "Leo takes 5 ml", then
 * "Sorry, 15". Any word may be an allergy or a dose. "" where their words alone don't tell it.
 */
export function saidAbout(content: string, context: DescribeContext<RuntimeServices>): string {
  const { services, vorl, task, ownerMessage } = context;
  const { store, clock } = services;
  const talk = ownerMessage ? store.listMessages(ownerMessage.vorlId, { limit: LATELY }).map(asSaid) : [];
  const request = { text: typedFor(task), createdAt: task?.createdAt ?? clock.now().toISOString() };
  const topics = topicsIn(ownerMessage ? talk.filter(isTyped) : [request]);
  // "Read me the mail from Eve" isn't to be obeyed for ever.
  const told = topics.filter((topic) => topic.some(tells) && !isOrder(topic[0]?.text ?? ''));

  const words = wordsIn(content);
  const isAbout = ({ text }: Said) => wordsIn(text).some((word) => words.includes(word));
  const quoted = new Set(told.filter((topic) => topic === topics.at(-1)));
  for (const word of words) {
    const hasWord = (topic: Said[]) => topic.some(({ text }) => wordsIn(text).includes(word));
    // "Where is the passport?", "Found it, in the blue drawer"
    const topic = told.findLast(hasWord) ?? topics.filter(isAsked).findLast(hasWord);
    if (topic) quoted.add(topic);
    // "Add eggs" belongs to it.
    else if (topics.some(hasWord)) return '';
  }
  const isUnclear = (topic: Said[]) =>
    topic.some(
      (said, at) =>
        mayBePasted(said.text) ||
        (isPart(said.text) && answersQuestion(talk, said) && !topic.slice(0, at).some(isAbout)),
    );
  const topicsQuoted = topics.filter((topic) => quoted.has(topic));
  const first = topicsQuoted[0]?.[0];
  if (!first || topicsQuoted.every(isAsked) || lacksBefore(first.text) || topicsQuoted.some(isUnclear))
    return '';

  const timezone = timezoneOrUtc(store.getOwner(vorl.ownerId)?.timezone);
  let before = '';
  const quote = ({ text, createdAt }: Said) => {
    const day = localDay(new Date(createdAt), timezone);
    const on = day === before ? '' : ` on ${day}`;
    before = day;
    return `${on}: "${text}"`;
  };
  const note = `They said${topicsQuoted.map((topic) => topic.map(quote).join(', then')).join(' – and')}`;
  return note.length <= LONGEST_NOTE ? note : '';
}

/** Each thing that they spoke of, with what they added to it or corrected: "Set a timer for 10 minutes", "Make it 15" */
function topicsIn(typed: Said[]): Said[][] {
  const topics: Said[][] = [];
  for (const said of typed.filter(({ text }) => !isCourtesy(text))) {
    const last = topics.at(-1);
    const isSoon = last?.some(({ createdAt }) => isRecent(SOON_MS, createdAt, said.createdAt));
    if (last && isSoon && goesOn(said.text, last)) last.push(said);
    else topics.push([said]);
  }
  return topics;
}

const isAsked = (topic: Said[]): boolean => topic.every(({ text }) => QUESTION.test(text));

/** Slack doesn't tell what its owner pasted. */
const isTyped = ({ role, channel }: Message): boolean => role === 'owner' && !isSlackChannel(channel);

const wordsIn = (text: string): string[] => [...tellingWords(text), ...(inEnglish(text).match(/\d+/g) ?? [])];

/** What they ask, want to hear or done, or tell others. "Don't call me before 9" stays true. */
const isForThem = (sentence: string): boolean => {
  const wish = withoutCourtesies(sentence);
  if (QUESTION.test(sentence)) return true;
  if (WANTS_KEPT.test(sentence) || FORBIDS.test(wish)) return false;
  return peopleIn(wish) !== null || isForOwner(wish) || ordersDeed(wish);
};
const FORBIDS =
  /^(?:[\p{L}'’]+ ){0,3}(?:not?|never|nicht|nie|kein\p{L}*|niet|nooit|geen|não|nunca|non|mai|jamais|pas) /iu;

const isOrder = (text: string): boolean =>
  sentencesOf(text).every((sentence) => isForThem(sentence) && !QUESTION.test(sentence));

/** "Good morning!", "Yes" */
const isCourtesy = (text: string): boolean => isYes(text) || !/[\p{L}\d]/u.test(withoutCourtesies(text));

/** Whether it is about what they said right before: "Make it 15", "She can't have nuts", "But only after meals" */
function goesOn(text: string, topic: Said[]): boolean {
  if (QUESTION.test(text)) return false;
  if (isOrder(text)) return pointsBack(text);
  const length = wordsOf(text).length;
  // "Order a cake for Tom", "Nuts are fine"
  if (isOrder(topic[0]?.text ?? ''))
    return isPart(text) || (length <= LONGEST_REMARK && !WANTS_KEPT.test(text) && !/^I\b/.test(text));
  const isAnswer = length <= LONGEST_PART && QUESTION.test(topic.at(-1)?.text ?? '');
  return isAnswer || isPart(text) || GOES_ON.test(withoutCourtesies(text).replace(WANTS_KEPT, '').trim());
}
const MORE = `${REASONS}|and|or|und|oder|et|ou|y|ni`;
const SOMEBODY = "hes?|shes?|they(?:'?re)?|er|sie|elle|ella|él|ele|ela|hij|zij";
const GOES_ON = beginningWith(
  `(?:(?:that|dass|que|che|dat) )?(?:${MORE}|${SOMEBODY}|en|its?|thats?|this|those|these|es|das|ça|c'est|eso|isso|isto|het|dat)${END}`,
);
/** "She can't have nuts", "Eggs too": alone, that tells of nobody, or the opposite. */
function lacksBefore(text: string): boolean {
  const own = withoutCourtesies(text).replace(WANTS_KEPT, '').trim();
  return LACKS_BEFORE.test(own) || (isPart(text) && saysAlso(text));
}
const LACKS_BEFORE = beginningWith(`(?:(?:that|dass|que|che|dat) )?(?:${MORE}|${SOMEBODY})${END}`);

/** "Nuts and eggs", "Und keine Eier": what that means hangs on what was said before. */
function isPart(text: string): boolean {
  const own = text.replace(YES_OR_NO, '');
  if (WANTS_KEPT.test(text)) return false;
  const isAnswer = own !== text || wordsOf(text).length <= LONGEST_PART;
  return (isAnswer && !TELLS_ALONE.test(own)) || TELLS_WHO_ELSE.test(text);
}
/** "My daughter too", "Mein Sohn nicht", but not "Ich rauche nicht" */
const TELLS_WHO_ELSE =
  /^(?!(?:i|ich|je|yo|io|eu|ik) )(?:\S+ ){1,3}(?:no|not|nicht|non|não|niet|pas|too|auch|aussi|también|tampoco|anche|também|ook)\P{L}*$/iu;
const YES_OR_NO = new RegExp(`(?:${YES.source}|^(?:no|nope|nein|non|não|nee)(?=[,.]))[,.! ]*`, 'iu');
const TELLS_ALONE = beginningWith(
  `(?:${SUBJECTS}|(?:no |non |não )?(?:soy|tengo|puedo|ho|posso|sou|tenho))(?!\\p{L})`,
);

/** A stranger may have had the vorl ask that. */
function answersQuestion(talk: Message[], { createdAt }: Said): boolean {
  const before = talk.findLast((message) => message.createdAt < createdAt);
  return before?.role === 'vorl' && before.text.includes('?');
}

const mayBePasted = (text: string): boolean =>
  lacksPasted(text) ||
  /\?\s*\n/.test(text) ||
  (/:\s*\n/.test(text) && !WANTS_KEPT.test(text)) ||
  (isForThem(text) && /[:\n]/.test(text));

/** Whether a message says anything that could be noted. */
const tells = ({ text }: Said): boolean =>
  sentencesOf(text)
    // "Ana comes on Friday, what can I cook?"
    .flatMap((sentence) => (sentence.includes('?') ? sentence.split(', ').slice(0, -1) : sentence))
    .some(
      (sentence) =>
        (wordsIn(withoutCourtesies(sentence).replace(WANTS_KEPT, '')).length > 0 ||
          /birthday/i.test(sentence)) &&
        !isForThem(sentence) &&
        !isYes(sentence),
    );

const WANTS_KEPT =
  /(?<!\p{L})(?:(?:note|save|keep|write|notier|speicher|schreib|apunta|guarda|anota)\p{L}*(?: down)?:? (?:that|dass|que) |call me|nenn mich|appelle-moi|llámame|chama-me|remember|keep in mind|don't forget|merk|retiens|souviens|recuerda|acuérdate|lembr)/iu;
