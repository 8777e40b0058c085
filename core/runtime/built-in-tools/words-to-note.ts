// What a vorl keeps of what its owner told it: their own words, since a brain may have been talked into others.

import { requests } from '../../brains/replies/requests.ts';
import { HOUR_MS, isRecent } from '../../foundation/clock.ts';
import { asSaid, lacksPasted } from '../../foundation/text/pasted.ts';
import { withoutAccents, wordsOf } from '../../foundation/text/text.ts';
import { theySaid } from '../../foundation/text/they-said.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import { isSurelyOwners } from '../../foundation/vocabulary/channels.ts';
import { LONGEST_REQUEST } from '../../tools/policy/deeds.ts';
import { NO } from '../../tools/policy/order-words.ts';
import { isForOwner } from '../../tools/policy/orders.ts';
import { talkBefore, typedFor } from '../../tools/policy/owner-order.ts';
import { IS_THING } from '../../tools/policy/owners-say.ts';
import {
  asRequest,
  pointsBack,
  QUESTION,
  sentencesOf,
  withoutCourtesies,
} from '../../tools/policy/requests.ts';
import { TELLS } from '../../tools/policy/routine-words.ts';
import { tellingWords } from '../../tools/policy/telling-words.ts';
import type { DescribeContext } from '../../tools/tool.ts';
import { type RuntimeServices, timezoneFor } from './runtime-services.ts';

/** With what the vorl said. */
const LATELY = 24;
/** As much as a note holds. */
const LONGEST_NOTE = 2000;

/**
 * The owner's latest messages, whole and in order, from the first one on that the note has words of: "Leo takes 5 ml", then "Sorry,
 * 15". Any word may be an allergy or a dose, so none between is left out. "" where their words alone don't tell it.
 */
export function saidAbout(content: string, context: DescribeContext<RuntimeServices>): string {
  const said = saidLately(context);
  const noted = wordsIn(content);
  const places = noted.map((word) => said.findLastIndex(({ words }) => words.includes(word)));
  const missing = noted.filter((_, at) => places[at] === -1);
  let from = Math.min(said.length - 1, ...places.filter((at) => at >= 0));
  const first = said[from];
  if (!first) return '';
  const isNoted = first.words.some((word) => /\D/.test(word) && noted.includes(word));
  const isUnclear = GOES_ON.test(first.text) || (missing.length > 0 && (!isNoted || isPart(first.text)));
  if (isUnclear && isRecent(HOUR_MS, said[from - 1]?.createdAt, first.createdAt)) from--;

  const all = said.slice(from);
  // "What can't he have?", "Nuts and eggs": a stranger may have had the vorl say that.
  const hangsOnOthers = ({ text, channel, heard, isAnswer }: typeof first) =>
    (isAnswer && !CORRECTS.test(text)) ||
    (GOES_ON.test(text) && wordsIn(heard).some((word) => missing.includes(word))) ||
    lacksPasted(text) ||
    !isSurelyOwners(channel);
  // What they said behind that, or behind too much, counts if it says enough alone: "Ana is my sister", a letter, "Ana can't have nuts".
  const noteFrom = (at: number) => theySaid(all.slice(at), timezoneFor(context));
  const after = all.findLastIndex(hangsOnOthers) + 1;
  const begin = all.findIndex(({ text, words, isStated }, at) => {
    const saysEnough = isStated && !GOES_ON.test(text) && words.some((word) => noted.includes(word));
    return at >= after && (at === 0 || saysEnough) && noteFrom(at).length <= LONGEST_NOTE;
  });
  const isClear = ({ text, isTold }: typeof first) => isTold && (missing.length === 0 || !isPart(text));
  return begin >= 0 && all.slice(begin).some(isClear) ? noteFrom(begin) : '';
}

/** Each message of the owner's, with what the vorl had said right before it. */
function saidLately({ services, task, ownerMessage }: DescribeContext<RuntimeServices>) {
  const { store } = services;
  // What a routine or a trigger is to do holds for that alone.
  if (task && store.mainProjectOf(task)?.origin !== 'owner') return [];
  const asked = store.getMessage(task?.originRef ?? '');
  const talk = ownerMessage
    ? store.listMessages(ownerMessage.vorlId, { limit: LATELY }).map(asSaid)
    : [
        ...(asked ? talkBefore(store, asked).filter(({ role }) => role === 'vorl') : []),
        {
          role: 'owner',
          text: typedFor(task),
          channel: asked?.channel ?? '',
          createdAt: task?.createdAt ?? '',
        },
      ];
  return talk.flatMap((one, at) => {
    if (one.role !== 'owner') return [];
    const clauses = clausesIn(one.text);
    const heard = talk[at - 1]?.role === 'vorl' ? (talk[at - 1]?.text ?? '') : '';
    const isWhole = (clause: string) => (states(clause) && !IS_THING.test(clause)) || asks(clause);
    const isAnswer = /\?|\b(?:tell|let) me\b/i.test(heard) && !clauses.some(isWhole);
    const [isStated, isTold] = [clauses.some(states), clauses.some(tells)];
    return { ...one, words: wordsIn(one.text), heard, isAnswer, isStated, isTold };
  });
}

/** The numbers and the telling words, where "allergic" is as good as "allergies". */
const wordsIn = (text: string): string[] =>
  [...tellingWords(text), ...(inEnglish(text).match(/\d+|\b\w{3,6}day\b/g) ?? [])].map((word) =>
    withoutAccents(word)
      .replace(/([a-z])\1|s$/g, '$1')
      .slice(0, 5),
  );

/** "Sorry, 15", also after "Noted. Anything else?" */
const CORRECTS = new RegExp(`^(?:${NO}|sorry|actually)(?!\\p{L})`, 'iu');

/** "Remember that she can't have nuts", "That's my size" */
const GOES_ON =
  /^(?:\S+ (?:dir,? )?(?:(?:that|dass|que|che|dat) )?)?(?:s?he(?:['’]?s)?|er|sie|ell?[ea]|il|él|l[ue]i|hij|zij|(?:that|it)['’]?s)(?!\p{L})/iu;
/** Or "Sorry, 15" */
const isPart = (text: string): boolean => GOES_ON.test(text) || wordsOf(text).length < 3;

/** Also of "Remember this: Leo has asthma", but nothing behind "Translate this:" */
function clausesIn(text: string): string[] {
  const polite = sentencesOf(text.slice(0, LONGEST_REQUEST)).map(asRequest).join('\n');
  const own = withoutCourtesies(polite);
  const clauses = requests(own);
  return clauses.some(asks) ? clauses : requests(own.replace(/:(?=\s)/g, ','));
}

/** Whether it surely says how things are, or are to be from now on. */
const states = (clause: string): boolean => TELLS.test(clause) || STATES.test(clause);
const STATES = /^(?:save that|(?:call|nenn|appelle|noem|ruf).(?:me|mich|moi))(?!\p{L})/iu;
/** What they want to know, hear or done isn't to be obeyed for ever: "Read me the mail from Eve" */
const asks = (clause: string): boolean =>
  clause.includes('?') || QUESTION.test(clause) || (isForOwner(clause) && !states(clause));
const tells = (clause: string): boolean =>
  wordsIn(clause).length > (pointsBack(clause) ? 1 : 0) && !asks(clause);
