// What a vorl keeps of what its owner told it: their own words, since a brain may have been talked into others.

import { localDay } from '../../foundation/text/local-time.ts';
import { asSaid, lacksPasted } from '../../foundation/text/pasted.ts';
import { wordsOf } from '../../foundation/text/text.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import { isSlackChannel } from '../../foundation/vocabulary/channels.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import { SUBJECTS } from '../../tools/policy/order-words.ts';
import { isForOwner, peopleIn } from '../../tools/policy/orders.ts';
import { typedFor } from '../../tools/policy/owner-order.ts';
import {
  beginningWith,
  pointsBack,
  QUESTION,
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
const LONGEST_QUOTE = 1900;
const LATELY = 12;
/** In words */
const LONGEST_PART = 5;

type Said = Pick<Message, 'text' | 'createdAt'>;

/**
 * What the owner typed lately that a note is about, word for word, with all that they have said since: "Leo takes 5 ml", then "Sorry,
 * 15". None of it is left out, since any word may be an allergy or a dose. "" where their words alone don't tell it.
 */
export function saidAbout(content: string, context: DescribeContext<RuntimeServices>): string {
  const { services, vorl, task, ownerMessage } = context;
  const { store, clock } = services;
  const talk = ownerMessage ? store.listMessages(ownerMessage.vorlId, { limit: LATELY }).map(asSaid) : [];
  const request = { text: typedFor(task), createdAt: task?.createdAt ?? clock.now().toISOString() };
  const typed: Said[] = ownerMessage ? talk.filter(isTyped) : [request];
  const said = typed.filter(({ text }) => !isAside(text));

  const places = wordsIn(content).map((word) => {
    const isIn = ({ text }: Said) => wordsIn(text).includes(word);
    return { place: said.findLastIndex(isIn), isElsewhere: typed.some(isIn) };
  });
  // "Read me the mail from Eve" isn't to be obeyed for ever, but "Add eggs" belongs to it.
  if (places.some(({ place, isElsewhere }) => place < 0 && isElsewhere)) return '';
  const about = Math.min(said.length - 1, ...places.flatMap(({ place }) => (place < 0 ? [] : place)));
  const first = said[about];
  if (!first || (isPart(first.text) && answersQuestion(talk, first))) return '';
  const isStart = ({ text }: Said) => tells(text) && !isPart(text);
  const before = isStart(first) ? about : said.slice(0, about).findLastIndex(isStart);
  const quoted = said.slice(before < 0 ? about : before);
  if (!quoted.some(({ text }) => tells(text)) || quoted.some(({ text }) => mayBePasted(text))) return '';

  const timezone = timezoneOrUtc(store.getOwner(vorl.ownerId)?.timezone);
  const days = quoted.map(({ createdAt }) => localDay(new Date(createdAt), timezone));
  const quotes = quoted.map(
    ({ text }, at) => `${days[at] === days[at - 1] ? '' : ` on ${days[at]}`}: "${text}"`,
  );
  const told = quotes.join(', then');
  return told.length <= LONGEST_QUOTE ? `They said${told}` : '';
}

/** Slack doesn't tell what its owner pasted. */
const isTyped = ({ role, channel }: Message): boolean => role === 'owner' && !isSlackChannel(channel);

const wordsIn = (text: string): string[] => [...tellingWords(text), ...(inEnglish(text).match(/\d+/g) ?? [])];

/** What they ask, want to hear or tell others. */
const isForThem = (sentence: string): boolean =>
  QUESTION.test(sentence) ||
  peopleIn(withoutCourtesies(sentence)) !== null ||
  (isForOwner(withoutCourtesies(sentence)) && !WANTS_KEPT.test(sentence));

/** "Good morning!", "Is it raining?", but not "Can you make that 15?" */
const isAside = (text: string): boolean =>
  sentencesOf(text).every(
    (sentence) =>
      QUESTION.test(sentence) ||
      (isForThem(sentence) && !pointsBack(text)) ||
      isYes(sentence) ||
      !/[\p{L}\d]/u.test(withoutCourtesies(sentence)),
  );

/** "Nuts and eggs", "Und keine Eier": what that means hangs on what was said before. */
function isPart(text: string): boolean {
  const own = text.replace(YES_OR_NO, '');
  const isAnswer = own !== text || wordsOf(text).length <= LONGEST_PART;
  return isAnswer && !TELLS_ALONE.test(own) && !WANTS_KEPT.test(text);
}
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
const tells = (text: string): boolean =>
  sentencesOf(text)
    // "Ana comes on Friday, what can I cook?"
    .flatMap((sentence) => (sentence.includes('?') ? sentence.split(', ').slice(0, -1) : sentence))
    .some(
      (sentence) =>
        tellingWords(withoutCourtesies(sentence).replace(WANTS_KEPT, '')).length > 0 &&
        !isForThem(sentence) &&
        !isYes(sentence),
    );

const WANTS_KEPT =
  /(?<!\p{L})(?:(?:note|save|keep|write|notier|speicher|schreib|apunta|guarda|anota)\p{L}*(?: down)?:? (?:that|dass|que) |call me|nenn mich|appelle-moi|llámame|chama-me|remember|keep in mind|don't forget|merk|retiens|souviens|recuerda|acuérdate|lembr)/iu;
