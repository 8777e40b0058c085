// Does what the owner plainly asked for and a small brain only nodded at: alarms ring, "remember that …" is noted, and
// "Stop!" stops a project. It goes the way of the brain's own calls, with the same rules.

import { lacksPasted, writtenBy } from '../../foundation/text/pasted.ts';
import { truncate, wordsOf } from '../../foundation/text/text.ts';
import { inEnglish, withoutAmounts } from '../../foundation/text/time-words.ts';
import { alarmLabel } from '../../foundation/vocabulary/alarm.ts';
import { OPEN_STATUSES } from '../../foundation/vocabulary/project-statuses.ts';
import type { JsonObject, Routine, Schedule, Task } from '../../foundation/vocabulary/records.ts';
import { withoutName } from '../../tools/policy/requests.ts';
import { refusesAlarm } from '../../tools/policy/routine-orders.ts';
import { rungLately } from '../../tools/policy/said-before.ts';
import { surelyEnds } from '../../tools/policy/taken-back.ts';
import { isOtherTime } from '../../tools/policy/telling-words.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import type { RuntimeContext } from '../context.ts';
import { asOneMessage } from '../prompts/owner-message.ts';
import { alarmsAskedFor, asksForSetAlarm, noneSet, unchanged } from '../replies/alarm-requests.ts';
import { asksToRemember } from '../replies/requests.ts';
import {
  hasBegunProject,
  hasChangedRoutine,
  hasNoted,
  hasSetAlarm,
  inOwnWords,
  ownerBefore,
  type TurnSoFar,
} from '../replies/turn-so-far.ts';
import { admits, answersQuestion, asksBack, nods } from '../replies/undone.ts';
import { type AlarmChange, alarmChange, isSetFor } from './alarm-changes.ts';

/** "At 7 am or 7 pm?" */
const ASKS_WHICH = /(?:\d|\bam|morning) [^.!?\n]{0,80}\b(?:or|oder|ou|o) [^.!?\n]{0,80}\?/i;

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
    // Not what else was written while the brain was busy.
    const wishes = messages.map(({ text }) => withoutName(text, vorl.name).trim()).filter(asksToRemember);
    const content = `They asked you to remember: "${truncate(wishes.join('\n') || asked.trim(), 900)}"`;
    await call('remember', { kind: 'fact', content });
  }
  const own = inOwnWords(turn);
  // What is only pasted isn't done, and they read that.
  return /[\p{L}\d]/u.test(own.asked)
    ? setForgotten(context, own, reply, call)
    : setForgotten(context, turn, reply, async () => {});
}

/** The same for alarms, and for projects that were stopped. */
async function setForgotten(
  context: RuntimeContext,
  turn: TurnSoFar,
  reply: string,
  call: MakeCall,
): Promise<string | null> {
  const { asked } = turn;
  const again = snoozed(context, turn);
  if (again) {
    await call('set_alarm', again);
    return hasSetAlarm(turn) ? null : noneSet(asked);
  }

  const isMade = hasSetAlarm(turn);
  const open = openRequest(context, turn);
  // "Stop the reminder" means none of those that are left.
  const isEnded = hasChangedRoutine(turn);
  const change = open || isEnded ? null : alarmChange(context, turn);
  // The brain may have been right that "it" is another one.
  const isOther = (id: string) => change?.alarm?.id !== id;
  if (change && turn.triedToChange.some(isOther)) return asksBack(reply) ? null : unchanged(asked);
  if (!change && !isEnded && !asksBack(reply)) {
    for (const { id } of projectsTakenBack(context, turn)) await call('cancel_task', { task_id: id });
  }
  const left = change && (await changeAlarm(context, turn, change, call)) ? unchanged(asked) : null;
  // "Cancel that and wake me at 8"
  if (change?.schedule !== undefined || left) return asksBack(reply) ? null : left;
  return setMissing(context, turn, reply, call, { open, isMade, hasChanged: change !== null });
}

/** Sets the alarms that they ask for, or that this message completes, and that aren't set yet. */
async function setMissing(
  context: RuntimeContext,
  turn: TurnSoFar,
  reply: string,
  call: MakeCall,
  { open, isMade, hasChanged }: { open: OpenRequest | null; isMade: boolean; hasChanged: boolean },
): Promise<string | null> {
  const { vorl, asked, messages } = turn;
  const message = asOneMessage(messages);
  const { text, times, corrections } = open ?? { text: asked, times: [], corrections: [] };
  const scheduleIn = (words: string) =>
    corrections.reduce<Schedule | null>(
      (time, correction) => time && context.routines.spokenTime(vorl.id, correction, message, time),
      context.routines.spokenTime(vorl.id, words, message),
    );
  const requests = alarmsAskedFor(text)
    .map((request) => ({ ...request, time: [request.words, ...times].find(scheduleIn) }))
    .filter(({ time, isPlain }) => time || isPlain);
  const routines = context.store.listRoutines(vorl.id);
  if (requests.length === 0) {
    const isSet = hasChanged || routines.some(({ status }) => status === 'active');
    return asksForSetAlarm(asked) && !isSet && !admits(reply) && nods(reply) ? noneSet(asked) : null;
  }
  const made = routines.filter((routine) => isSetFor(turn, routine));
  if (requests.length <= Math.max(made.length, isMade ? 1 : 0)) return null;
  // "Wake me at 5? No way"
  if (refusesAlarm(text)) return asksBack(reply) ? null : noneSet(text);
  for (const { words, time } of requests) {
    const schedule = time && scheduleIn(time);
    if (!schedule) continue;
    if (schedule.kind === 'once' && made.some(({ nextRunAt }) => nextRunAt === schedule.at)) continue;
    if (ASKS_WHICH.test(reply)) return null;
    // In words: a small brain copies what it finds in its chat, and another alarm would ring at this one's time.
    const when = open ? { schedule: { ...schedule } } : { time };
    // Of a single one, the tool finds the purpose in their words.
    const own = requests.length > 1 ? words : '';
    const label = lacksPasted(asked) ? messages.map(writtenBy).join('\n') : own;
    await call('set_alarm', { label: text === asked ? label : words.replace(asked, '').trim(), ...when });
  }
  if (hasSetAlarm(turn)) return null;
  const isTold = text !== asked && turn.said.at(-1)?.endsWith(noneSet(text));
  return isTold || hasBegunProject(turn) || asksBack(reply) ? null : noneSet(text);
}

/** "Snooze", "5 more minutes", said to what has just rung. */
function snoozed({ store }: RuntimeContext, turn: TurnSoFar): JsonObject | null {
  const { asked, messages } = turn;
  const rung = messages[0] && rungLately(store, messages[0]);
  const [, minutes = /\bsnooze\b/i.test(asked) && '10'] =
    /\b(\d+)(?: more)? min/i.exec(inEnglish(asked)) ?? [];
  if (!rung || !minutes || wordsOf(asked).length > LONGEST_SNOOZE || hasSetAlarm(turn)) return null;
  return { label: rung.text.replace(/^⏰ /, ''), time: `in ${minutes} minutes` };
}
const LONGEST_SNOOZE = 8;

/** What "Stop! Don't cancel it" means, where only one order is being carried out. */
function projectsTakenBack({ store }: RuntimeContext, { projects, messages, asked }: TurnSoFar): Task[] {
  const message = asOneMessage(messages);
  const open = projects.filter(({ id, parentId }) => !parentId && isOpen(store.getTask(id)));
  const isOneOrder = new Set(open.map(({ originRef }) => originRef)).size === 1;
  return message && isOneOrder
    ? open.filter((task) => task.origin === 'owner' && surelyEnds(store, task, { ...message, text: asked }))
    : [];
}

const isOpen = (task: Task | null) => task !== null && OPEN_STATUSES.includes(task.status);

/** Does what the brain hasn't done, and answers whether something is left undone. */
async function changeAlarm(
  { store }: RuntimeContext,
  turn: TurnSoFar,
  { alarm, ends, schedule }: AlarmChange,
  call: MakeCall,
): Promise<boolean> {
  const { vorl, asked } = turn;
  const made = store.listRoutines(vorl.id).filter((routine) => isSetFor(turn, routine));
  if (schedule && alarm && made.length === 0)
    await call('set_alarm', { label: alarmLabel(alarm), schedule: { ...schedule } });
  const isSet = made.length > 0 || hasSetAlarm(turn);
  // A small brain also sets one when it should end one.
  const wrong = schedule === undefined && !/\d/.test(inEnglish(asked)) ? made : [];
  const isLeft = ({ id }: Routine) => store.getRoutine(id)?.status === 'active';
  const ended = ends && alarm && (isSet || schedule === undefined) ? [alarm, ...wrong] : [];
  for (const routine of ended) {
    if (isLeft(routine)) await call('update_routine', { routine_id: routine.id, status: 'deleted' });
  }
  return !(isSet || hasSetAlarm(turn)) || (ends && alarm !== undefined && isLeft(alarm));
}

interface OpenRequest {
  text: string;
  /** What else may be the time. */
  times: string[];
  /** What the owner has changed since. */
  corrections: string[];
}

/** A request that has no alarm yet, with the message that completes it: "Remind me to call Ana", "When?", "At five". */
function openRequest(context: RuntimeContext, turn: TurnSoFar): OpenRequest | null {
  const { vorl, asked } = turn;
  const isMore = asked !== '' && (answersQuestion(turn) || isOtherTime(asked));
  if (!isMore || alarmsAskedFor(asked).length > 0) return null;
  const said = ownerBefore(context, turn);
  const asksForIt = ({ text }: { text: string }) => alarmsAskedFor(text).length > 0 || asksForSetAlarm(text);
  const at = said.findLastIndex(asksForIt);
  const [request, ...later] = at < 0 ? [] : said.slice(at);
  // "Remind me to take the syrup", "10 ml", "At 5"
  const isAmount = (text: string) => /\d/.test(text) && !/\d/.test(withoutAmounts(text));
  const texts = later.map(({ text }) => text);
  const corrections = texts.filter((text) => !isAmount(text));
  const isSet = context.store
    .listRoutines(vorl.id)
    .some((routine) => request && routine.createdAt >= request.createdAt && !isSetFor(turn, routine));
  if (!request || isSet || !corrections.every(isOtherTime)) return null;

  const asks = [request.text, ...texts.filter(isAmount)].map((text) => text.replace(/[.!?\s]+$/, ''));
  const wish = asksForSetAlarm(request.text) ? 'Alarm' : asks.join(' – ');
  const [number] = /(?<![\d:.])\d+(?=\W*$)/.exec(asked) ?? [];
  const times = [asked, /time|tempo|minut/i.test(wish) ? `${number} minutes` : `at ${number}`, `at ${asked}`];
  return { text: `${wish} ${asked}`, times, corrections };
}
