// Does what the owner plainly asked for and a small brain only nodded at: alarms ring, and "remember that …" is noted. It
// goes the way of the brain's own calls, with the same rules, and the brain finds it in its chat.

import { newId } from '../../foundation/identifiers.ts';
import { truncate, wordsOf } from '../../foundation/text/text.ts';
import { ALARM } from '../../foundation/vocabulary/alarm.ts';
import type { JsonObject, Message } from '../../foundation/vocabulary/records.ts';
import { runToolCalls } from '../../tools/run-calls.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import type { RuntimeContext } from '../context.ts';
import { asOneMessage } from '../prompts/owner-message.ts';
import { alarmsAskedFor, asksForSetAlarm } from '../replies/alarm-requests.ts';
import { asksToRemember } from '../replies/requests.ts';
import { hasBegunProject, hasSetAlarm, type TurnSoFar } from '../replies/turn-so-far.ts';
import { admits, answersQuestion } from '../replies/undone.ts';
import { type Session, toolResultsOf } from '../sessions/session.ts';

/** "What time?", "For how long?", "Um wie viel Uhr?" */
const ASKS_WHEN =
  /(?<!\p{L})(?:when|time|how long|wann|uhr|uhrzeit|wie lange|quand|heure|combien|cu[aá]ndo|hora|horas|cu[aá]nto|quando|quanto)(?!\p{L})[^.!?\n]{0,200}\?/iu;

const CORRECTS =
  /^\W*(?:(?:no|sorry|oh|wait|nein)\W+)*(?:actually|better|rather|make (?:it|that)|i meant?|(?:doch )?lieber|mejor|plutôt|melhor)\W+|(?<!\W)\W+(?:instead|stattdessen)\W*$/i;

/** "Tomorrow at half past seven", in words. */
const LONGEST_TIME = 5;

const HOW_LONG = /how (?:long|many min)|wie lange|combien de|cu[aá]nto tiempo|quanto tempo/i;

/** "At 7 am or 7 pm?" */
const ASKS_WHICH = /(?:\d|\bam|morning) [^.!?\n]{0,80}\b(?:or|oder|ou|o) [^.!?\n]{0,80}\?/i;

/** How far up the request stands that a message completes. */
const MESSAGES_READ = 8;

export interface ForgetfulTurn {
  session: Session;
  soFar: TurnSoFar;
  signal: AbortSignal;
}

/** Tells, in the owner's language, that an alarm which they asked for or about isn't set; else gives null. */
export async function doForgotten(
  context: RuntimeContext,
  turn: ForgetfulTurn,
  reply: string,
): Promise<string | null> {
  const { soFar } = turn;
  const { vorl, asked, messages, results } = soFar;
  if (asksToRemember(asked) && !results.some(({ name, isError }) => name === 'remember' && !isError)) {
    const content = `They asked you to remember: "${truncate(asked.trim(), 900)}"`;
    await call(context, turn, 'remember', { kind: 'fact', content });
  }

  if (await correctAlarm(context, turn)) return null;
  const { text, since } = wholeRequest(context, soFar);
  const requests = alarmsAskedFor(text);
  const routines = context.store.listRoutines(vorl.id);
  const [first] = requests;
  if (!first) {
    const isSet = routines.some(({ status }) => status === 'active');
    return isSet || admits(reply) ? null : asksForSetAlarm(asked);
  }
  // By the brain, or before a stop cut this turn off.
  const made = routines.filter(({ createdAt }) => createdAt >= since);
  if (requests.length <= Math.max(made.length, hasSetAlarm(soFar) ? 1 : 0)) return null;
  for (const { words } of requests) {
    const schedule = context.routines.spokenTime(vorl.id, words, asOneMessage(messages));
    if (schedule?.kind === 'once' && made.some(({ nextRunAt }) => nextRunAt === schedule.at)) continue;
    if (schedule && ASKS_WHICH.test(reply)) return null;
    // In words: a small brain copies what it finds in its chat, and another alarm would ring at this one's time.
    if (schedule) await call(context, turn, 'set_alarm', { label: words, time: words });
  }
  const isOpen = hasSetAlarm(soFar) || hasBegunProject(soFar) || ASKS_WHEN.test(reply);
  return isOpen ? null : first.noneSet;
}

/** "Wake me at 7", and then "No, make it 8": rings at the new time only. */
async function correctAlarm(context: RuntimeContext, turn: ForgetfulTurn): Promise<boolean> {
  const { vorl, messages, asked } = turn.soFar;
  if (!CORRECTS.test(asked) || hasSetAlarm(turn.soFar)) return false;
  const before = lastRequest(context, turn.soFar)?.text;
  const wrong = context.store
    .listRoutines(vorl.id)
    .filter(({ instructions, ownerRequest }) => ownerRequest === before && instructions.startsWith(ALARM));
  const time = asked.replace(CORRECTS, '').replace(/^\d{1,2}(?=\W*$)/, 'at $&');
  // "Actually at 8 I have to be at the station"
  const isOnlyTime = wordsOf(time).length <= LONGEST_TIME;
  if (wrong.length === 0 || !isOnlyTime) return false;
  if (!context.routines.spokenTime(vorl.id, time, asOneMessage(messages))) return false;
  await call(context, turn, 'set_alarm', { label: `${before}, ${asked}`, time });
  for (const { id } of wrong) {
    await call(context, turn, 'update_routine', { routine_id: id, status: 'deleted' });
  }
  return true;
}

function lastRequest({ store }: RuntimeContext, { vorl, messages }: TurnSoFar): Message | undefined {
  const before = store.listMessages(vorl.id, { before: messages[0]?.createdAt, limit: MESSAGES_READ });
  return before.findLast(({ role }) => role === 'owner');
}

/** With the request that a message completes: "Remind me to call Ana", "When?", "At five". "Is my alarm set?" may become one. */
function wholeRequest(context: RuntimeContext, turn: TurnSoFar): { text: string; since: string } {
  const { messages, asked } = turn;
  const since = messages[0]?.createdAt ?? '';
  if (!answersQuestion(turn) || alarmsAskedFor(asked).length > 0) return { text: asked, since };
  const request = lastRequest(context, turn);
  const noneSet = asksForSetAlarm(request?.text ?? '');
  const isOffer = noneSet !== null && turn.said.at(-1)?.endsWith(noneSet);
  const isSpan = HOW_LONG.test(turn.said.at(-1) ?? '');
  const time = asked.trim().replace(/^\d{1,3}$/, isSpan ? '$& minutes' : 'at $&');
  const between = /^[ap]\.?m\b/i.test(time) ? ' ' : ', ';
  const wish = isOffer ? 'Alarm' : request?.text.replace(/[.!?\s]+$/, '');
  const text = wish + between + time;
  return { text, since: request?.createdAt ?? since };
}

async function call(
  context: RuntimeContext,
  { session, soFar, signal }: ForgetfulTurn,
  name: ToolName,
  input: JsonObject,
): Promise<void> {
  const ownerMessage = asOneMessage(soFar.messages);
  const toolCall = { id: newId('call'), name, input };
  const turn = { vorl: soFar.vorl, task: null, mode: 'active', session: 'conversation' } as const;
  const handled = await runToolCalls(context, { ...turn, ownerMessage, vorlReason: '', signal }, [toolCall]);
  const results = toolResultsOf(handled.map(({ call }) => call));
  if (results.some(({ isError }) => isError)) return;
  session.append({ role: 'assistant', text: '', toolCalls: [toolCall] }, { role: 'tool_results', results });
  soFar.results.push(...results);
}
