// What a vorl keeps of what its owner told it: their own words, since a brain may have been talked into others.

import { HOUR_MS, isRecent } from '../../foundation/clock.ts';
import { asSaid, lacksPasted } from '../../foundation/text/pasted.ts';
import { withoutAccents } from '../../foundation/text/text.ts';
import { theySaid } from '../../foundation/text/they-said.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import { isSlackChannel } from '../../foundation/vocabulary/channels.ts';
import { SUBJECTS } from '../../tools/policy/order-words.ts';
import { isForOwner } from '../../tools/policy/orders.ts';
import { typedFor } from '../../tools/policy/owner-order.ts';
import { clausesOf, QUESTION, says, sentencesOf, withoutCourtesies } from '../../tools/policy/requests.ts';
import { tellingWords } from '../../tools/policy/routine-orders.ts';
import { TELLS } from '../../tools/policy/routine-words.ts';
import type { DescribeContext } from '../../tools/tool.ts';
import { timezoneOrUtc } from '../people/owners.ts';
import type { RuntimeServices } from './runtime-services.ts';

/** With what the vorl said. */
const LATELY = 24;
/** As much as a note holds. */
const LONGEST_NOTE = 2000;

/**
 * The owner's latest messages, whole and in order, from the first one on that the note has words of: "Leo takes 5 ml", then "Sorry,
 * 15". Any word may be an allergy or a dose, so none between is left out. "" where their words alone don't tell it.
 */
export function saidAbout(content: string, context: DescribeContext<RuntimeServices>): string {
  const { services, vorl, task, ownerMessage } = context;
  const talk = ownerMessage
    ? services.store.listMessages(ownerMessage.vorlId, { limit: LATELY }).map(asSaid)
    : [{ role: 'owner', text: typedFor(task), channel: '', createdAt: task?.createdAt ?? '' }];
  const noted = wordsIn(content);
  const said = talk.flatMap((one, at) => {
    const words = wordsIn(one.text);
    const areNoted = new Set(words.map((word) => noted.includes(word)));
    const isAsked = talk[at - 1]?.role === 'vorl' && talk[at - 1]?.text.includes('?');
    // "Nuts and eggs" means what the vorl asked, and a stranger may have had it ask that.
    const isAnswer = isAsked && !hasSubject(one.text) && areNoted.size < 2;
    return one.role === 'owner' ? { ...one, words, isAnswer, isNoted: areNoted.has(true) } : [];
  });
  const places = noted.map((word) => said.findLastIndex(({ words }) => words.includes(word)));
  const isWhole = !places.includes(-1);
  let from = Math.min(said.length - 1, ...places.filter((at) => at >= 0));
  const [first, before] = [said[from], said[from - 1]];
  const isNear = first && isRecent(HOUR_MS, before?.createdAt, first.createdAt);
  const isUnclear = !isWhole && (!first?.isNoted || first.words.length < 2);
  if (isNear && !first.isAnswer && (isUnclear || GOES_ON.test(first.text))) from--;

  const run = said.slice(from);
  const saysIt = ({ text, words, isAnswer }: (typeof run)[0]) =>
    !isAnswer && words.length > (isWhole ? 0 : 1) && sentencesOf(text).flatMap(clausesOf).some(tells);
  if (!run.some(saysIt) || run.some(mayBePasted)) return '';
  const note = theySaid(run, timezoneOrUtc(services.store.getOwner(vorl.ownerId)?.timezone));
  return note.length <= LONGEST_NOTE ? note : '';
}

/** The numbers and the telling words, where "allergic" is as good as "allergies". */
const wordsIn = (text: string): string[] =>
  [...tellingWords(text), ...(inEnglish(text).match(/\d+|\w{3,}day\b/g) ?? [])].map((word) =>
    withoutAccents(word).replace(/(?<=^[a-z]{5}).*|s$/, ''),
  );

const hasSubject = says(SUBJECTS);
/** "Remember that she can't have nuts", "That's my size" */
const GOES_ON =
  /^(?:\S+ (?:dir,? )?(?:(?:that|dass|que|che|dat) )?)?(?:s?he|er|sie|ell?[ea]|il|él|l[ue]i|hij|zij|(?:that|it)['’]?s)(?!\p{L})/iu;

/** What they ask, want to hear or done isn't to be obeyed for ever: "Read me the mail from Eve", but not "Call me Sam" */
const asks = (wish: string): boolean =>
  QUESTION.test(wish) || (isForOwner(wish) && !TELLS.test(wish) && !KEEPS.test(wish));
const KEEPS = /^(?:save that|(?:call|nenn|appelle|noem|ruf).(?:me|mich|moi)) /i;

const tells = (clause: string): boolean =>
  wordsIn(clause).length > 0 && !clause.includes('?') && !asks(withoutCourtesies(clause));

/** Slack doesn't tell what its owner pasted, and below a question others' words may stand. */
const mayBePasted = ({ text, channel }: { text: string; channel: string }): boolean =>
  isSlackChannel(channel) || lacksPasted(text) || (/[:\n]/.test(text) && asks(withoutCourtesies(text)));
