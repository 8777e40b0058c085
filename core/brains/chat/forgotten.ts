// Does what the owner plainly asked for and a small brain only nodded at: alarms ring, and "remember that …" is noted. It
// goes the way of the brain's own calls, with the same rules.

import { capitalized, truncate } from '../../foundation/text/text.ts';
import { ALARM } from '../../foundation/vocabulary/alarm.ts';
import type { JsonObject, Message, Routine } from '../../foundation/vocabulary/records.ts';
import { clausesOf } from '../../tools/policy/requests.ts';
import { isOtherTime, ordersRoutine } from '../../tools/policy/routine-orders.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import type { RuntimeContext } from '../context.ts';
import { asOneMessage } from '../prompts/owner-message.ts';
import {
  alarmsAskedFor,
  asksForSetAlarm,
  asksToEnd,
  asksToEndAlarm,
  noneSet,
} from '../replies/alarm-requests.ts';
import { asksToRemember } from '../replies/requests.ts';
import { hasBegunProject, hasNoted, hasSetAlarm, type TurnSoFar } from '../replies/turn-so-far.ts';
import { admits, answersQuestion, asksBack, nods } from '../replies/undone.ts';

/** "At 7 am or 7 pm?" */
const ASKS_WHICH = /(?:\d|\bam|morning) [^.!?\n]{0,80}\b(?:or|oder|ou|o) [^.!?\n]{0,80}\?/i;

/** "And at 8 too", "Not on weekends" */
const MORE = /\b(?:and|also|too|as well|another|not|auch|noch|nicht|aussi|pas|también|também|não)\b/gi;

/** "Wake me at 7" isn't what rings at 8. */
const OLD_TIME = / (?:at|um|à|a las|às) \d[\d:.h]*(?: ?[ap]m| uhr)?\W*$/i;

/** How far up the request stands that a message completes. */
const MESSAGES_READ = 16;

/** Makes a call in place of the brain. */
export type MakeCall = (name: ToolName, input: JsonObject) => Promise<void>;

/** Tells, in the owner's language, that an alarm which they asked for or about isn't set; else gives null. */
export async function doForgotten(
  context: RuntimeContext,
  turn: TurnSoFar,
  reply: string,
  call: MakeCall,
): Promise<string | null> {
  const { vorl, asked, messages } = turn;
  if (asksToRemember(asked) && !hasNoted(turn)) {
    const content = `They asked you to remember: "${truncate(asked.trim(), 900)}"`;
    await call('remember', { kind: 'fact', content });
  }

  const ended = alarmCalledOff(context, turn);
  if (ended && !hasSetAlarm(turn)) {
    await call('update_routine', { routine_id: ended.id, status: 'deleted' });
    return null;
  }

  const { text, since, times, corrects, before } = wholeRequest(context, turn);
  const scheduleIn = (words: string) =>
    context.routines.spokenTime(vorl.id, words, asOneMessage(messages), before);
  const requests = alarmsAskedFor(text)
    .map((request) => ({
      ...request,
      time: [before.length > 0 ? asked : request.words, ...times].find(scheduleIn),
    }))
    .filter(({ time, isPlain }) => time || isPlain);
  const routines = context.store.listRoutines(vorl.id);
  if (requests.length === 0) {
    const isSet = routines.some(({ status }) => status === 'active');
    return asksForSetAlarm(asked) && !isSet && !admits(reply) && nods(reply) ? noneSet(asked) : null;
  }
  // By the brain, or before a stop cut this turn off.
  const made = routines.filter(({ createdAt }) => createdAt >= since);
  const isWrong = ({ instructions, createdAt }: Routine) =>
    corrects && instructions.startsWith(ALARM) && createdAt < (messages[0]?.createdAt ?? '');
  const wrong = made.filter(isWrong);
  const right = made.filter((routine) => !wrong.includes(routine));
  const isDone = requests.length <= Math.max(right.length, hasSetAlarm(turn) ? 1 : 0);
  for (const { words, time } of isDone ? [] : requests) {
    const schedule = time && scheduleIn(time);
    if (!schedule) continue;
    if (schedule.kind === 'once' && right.some(({ nextRunAt }) => nextRunAt === schedule.at)) continue;
    if (ASKS_WHICH.test(reply)) return null;
    // In words: a small brain copies what it finds in its chat, and another alarm would ring at this one's time.
    const wish = text === asked ? words : words.replace(asked, '').trim();
    await call('set_alarm', {
      label: purposeOf(before.length > 0 ? wish.replace(OLD_TIME, '') : wish),
      ...(before.length > 0 ? { schedule: { ...schedule } } : { time }),
    });
  }
  if (!isDone && !hasSetAlarm(turn)) {
    const isTold = text !== asked && turn.said.at(-1)?.endsWith(noneSet(text));
    return isTold || hasBegunProject(turn) || asksBack(reply) ? null : noneSet(text);
  }
  for (const { id } of wrong) await call('update_routine', { routine_id: id, status: 'deleted' });
  return null;
}

/** The one that the owner plainly calls off: "No alarm tomorrow", or "Cancel that" right after it was set. */
function alarmCalledOff(
  { store }: RuntimeContext,
  { vorl, asked, messages }: TurnSoFar,
): Routine | undefined {
  // "Stop, don't touch my alarm", "Cancel that, make it 8"
  const isPlain =
    !/\?|n't|\bnot\b/i.test(clausesOf(asked).join(' ')) && !(asked.includes(',') && isOtherTime(asked));
  const alarms = store
    .listRoutines(vorl.id)
    .filter(({ status, instructions }) => status === 'active' && instructions.startsWith(ALARM));
  if (!isPlain) return undefined;
  if (
    asksToEndAlarm(
      asked,
      alarms.map(({ instructions }) => instructions),
    )
  ) {
    const turn = { vorl, task: null, ownerMessage: asOneMessage(messages) };
    const meant = alarms.filter(({ id }) => ordersRoutine(store, turn, { routine_id: id }));
    return meant.length === 1 ? meant[0] : undefined;
  }
  const before = store.listMessages(vorl.id, { before: messages[0]?.createdAt, limit: MESSAGES_READ });
  const last = before.findLast(({ role }) => role === 'owner')?.createdAt ?? '';
  return asksToEnd(asked) ? alarms.findLast(({ createdAt }) => createdAt >= last) : undefined;
}

/** But not the hour in "at a quarter to five" */
const PURPOSE =
  /\bremind me\b.*?(?<!not) to (?!\d|(?:one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve)\b)(.+)$/is;

/** "Remind me in ten minutes to take the lasagne out": "Take the lasagne out" */
function purposeOf(words: string): string {
  const [, purpose] = PURPOSE.exec(words) ?? [];
  return purpose ? capitalized(purpose) : words;
}

/**
 * With the request before it, if a message only completes that, or corrects its time: "Remind me to call Ana", "When?", "At
 * five", "No, make it six". Gives also what else may be the time.
 */
function wholeRequest({ store }: RuntimeContext, turn: TurnSoFar) {
  const { vorl, messages, asked } = turn;
  const now = messages[0]?.createdAt ?? '';
  const isWhole = alarmsAskedFor(asked).length > 0;
  const corrects = isOtherTime(asked) || /\b(?:instead|stattdessen)\W*$/i.test(asked);
  const adds = !corrects && isOtherTime(asked.replace(MORE, ''));
  const isLater = corrects || adds || (!isWhole && answersQuestion(turn));
  const earlier = isLater ? store.listMessages(vorl.id, { before: now, limit: MESSAGES_READ }) : [];
  const said = earlier.filter(({ role }) => role === 'owner');
  const asksForIt = ({ text }: Message) => alarmsAskedFor(text).length > 0 || asksForSetAlarm(text);
  const [request, ...corrections] = said.slice(said.findLastIndex(asksForIt));
  const isOnlyCorrected = corrections.every(({ text }) => isOtherTime(text));
  if (!request || isWhole || !isOnlyCorrected)
    return { text: asked, since: request?.createdAt ?? now, times: [], corrects, before: [] };

  const wish = asksForSetAlarm(request.text) ? 'Alarm' : request.text.replace(/[.!?\s]+$/, '');
  const [number] = /(?<![\d:.])\d+(?=\W*$)/.exec(asked) ?? [];
  const times = [/time|tempo|minut/i.test(wish) ? `${number} minutes` : `at ${number}`, `at ${asked}`];
  const before = corrects || adds ? [request, ...corrections].map(({ text }) => text) : [];
  const since = adds ? now : request.createdAt;
  return { text: `${wish} ${asked}`, since, times, corrects, before };
}
