// Does what the owner plainly asked for and a small brain only nodded at: alarms ring, and "remember that …" is noted. It
// goes the way of the brain's own calls, with the same rules.

import { truncate } from '../../foundation/text/text.ts';
import { ALARM } from '../../foundation/vocabulary/alarm.ts';
import type { JsonObject } from '../../foundation/vocabulary/records.ts';
import { isOtherTime } from '../../tools/policy/routine-orders.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import type { RuntimeContext } from '../context.ts';
import { asOneMessage } from '../prompts/owner-message.ts';
import { alarmsAskedFor, asksForSetAlarm } from '../replies/alarm-requests.ts';
import { asksToRemember } from '../replies/requests.ts';
import { hasBegunProject, hasSetAlarm, type TurnSoFar } from '../replies/turn-so-far.ts';
import { admits, answersQuestion, asksBack, nods } from '../replies/undone.ts';

/** "At 7 am or 7 pm?" */
const ASKS_WHICH = /(?:\d|\bam|morning) [^.!?\n]{0,80}\b(?:or|oder|ou|o) [^.!?\n]{0,80}\?/i;

/** How far up the request stands that a message completes. */
const MESSAGES_READ = 8;

/** Makes a call in place of the brain. */
export type MakeCall = (name: ToolName, input: JsonObject) => Promise<void>;

/** Tells, in the owner's language, that an alarm which they asked for or about isn't set; else gives null. */
export async function doForgotten(
  context: RuntimeContext,
  turn: TurnSoFar,
  reply: string,
  call: MakeCall,
): Promise<string | null> {
  const { vorl, asked, messages, results } = turn;
  if (asksToRemember(asked) && !results.some(({ name, isError }) => name === 'remember' && !isError)) {
    const content = `They asked you to remember: "${truncate(asked.trim(), 900)}"`;
    await call('remember', { kind: 'fact', content });
  }

  const { text, since, times, corrects } = wholeRequest(context, turn);
  const isTime = (words: string) =>
    context.routines.spokenTime(vorl.id, words, asOneMessage(messages)) !== null;
  const requests = alarmsAskedFor(text)
    .map((request) => ({ ...request, time: [request.words, ...times].find(isTime) }))
    .filter(({ time, isPlain }) => time || isPlain);
  const routines = context.store.listRoutines(vorl.id);
  const [first] = requests;
  if (!first) {
    const isSet = routines.some(({ status }) => status === 'active');
    return isSet || admits(reply) ? null : asksForSetAlarm(asked);
  }
  // By the brain, or before a stop cut this turn off.
  const made = routines.filter(({ createdAt }) => createdAt >= since);
  const wrong = corrects ? made.filter(({ instructions }) => instructions.startsWith(ALARM)) : [];
  const right = made.filter((routine) => !wrong.includes(routine));
  if (requests.length <= Math.max(right.length, hasSetAlarm(turn) ? 1 : 0)) return null;
  for (const { words, time } of requests) {
    if (!time) continue;
    const schedule = context.routines.spokenTime(vorl.id, time, asOneMessage(messages));
    if (schedule?.kind === 'once' && right.some(({ nextRunAt }) => nextRunAt === schedule.at)) continue;
    if (ASKS_WHICH.test(reply)) return null;
    // In words: a small brain copies what it finds in its chat, and another alarm would ring at this one's time.
    await call('set_alarm', { label: words, time });
  }
  if (hasSetAlarm(turn)) {
    for (const { id } of wrong) await call('update_routine', { routine_id: id, status: 'deleted' });
  }
  const isOpen = hasSetAlarm(turn) || hasBegunProject(turn) || asksBack(reply) || !nods(reply);
  return isOpen ? null : first.noneSet;
}

interface WholeRequest {
  text: string;
  since: string;
  /** What else may be the time. */
  times: string[];
  /** Whether it takes the place of what was set for it before. */
  corrects: boolean;
}

/** With the request before it, if a message only completes or corrects that: "Remind me to call Ana", "When?", "At five". */
function wholeRequest({ store }: RuntimeContext, turn: TurnSoFar): WholeRequest {
  const { vorl, messages, asked, said } = turn;
  const own = { text: asked, since: messages[0]?.createdAt ?? '', times: [], corrects: false };
  const corrects = isOtherTime(asked) || /\b(?:instead|stattdessen)\b/i.test(asked);
  if (!corrects && !answersQuestion(turn)) return own;
  const before = store.listMessages(vorl.id, { before: own.since, limit: MESSAGES_READ });
  const request = before.findLast(({ role }) => role === 'owner');
  if (!request) return own;
  const since = request.createdAt;
  if (alarmsAskedFor(asked).length > 0) return corrects ? { ...own, since, corrects } : own;

  const noneSet = asksForSetAlarm(request.text);
  const wish = noneSet && said.at(-1)?.endsWith(noneSet) ? 'Alarm' : request.text.replace(/[.!?\s]+$/, '');
  const text = wish + (/^[ap]\.?m\b/i.test(asked) ? ' ' : ', ') + asked;
  // "Make it 8", and for a timer "10"
  const [number = ''] = /\d+(?=\W*$)/.exec(asked) ?? [];
  return {
    text,
    since,
    times: [asked, /time|tempo|minut/i.test(wish) ? `${number} minutes` : `at ${number}`],
    corrects,
  };
}
