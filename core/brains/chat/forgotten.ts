// Does what the owner plainly asked for and a small brain only nodded at: alarms ring, and "remember that …" is noted. It
// goes the way of the brain's own calls, with the same rules, and the brain finds it in its chat.

import { newId } from '../../foundation/identifiers.ts';
import { truncate } from '../../foundation/text/text.ts';
import type { JsonObject } from '../../foundation/vocabulary/records.ts';
import { runToolCalls } from '../../tools/run-calls.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import type { RuntimeContext } from '../context.ts';
import { asOneMessage } from '../prompts/owner-message.ts';
import { type AlarmRequest, alarmsAskedFor } from '../replies/alarm-requests.ts';
import { asksToRemember } from '../replies/requests.ts';
import { hasBegunProject, hasSetAlarm, type TurnSoFar } from '../replies/turn-so-far.ts';
import { answersQuestion } from '../replies/undone.ts';
import { type Session, toolResultsOf } from '../sessions/session.ts';

/** "What time?", "For how long?", "Um wie viel Uhr?" */
const ASKS_WHEN =
  /(?<!\p{L})(?:when|time|how long|wann|uhr|uhrzeit|wie lange|quand|heure|combien|cu[aá]ndo|hora|horas|cu[aá]nto|quando|quanto)(?!\p{L})[^.!?\n]{0,200}\?/iu;

/** "At 7 am or 7 pm?" */
const ASKS_WHICH = /\d[^.!?\n]{0,80} (?:or|oder|ou|o) [^.!?\n]{0,80}\?/i;

/** How far up the request stands that a message completes. */
const MESSAGES_READ = 8;

export interface ForgetfulTurn {
  session: Session;
  soFar: TurnSoFar;
  signal: AbortSignal;
}

/** Tells, in the owner's language, that an alarm which they asked for isn't set; else gives null. */
export async function setForgottenAlarms(
  context: RuntimeContext,
  turn: ForgetfulTurn,
  reply: string,
): Promise<string | null> {
  const { soFar } = turn;
  const requests = askedAlarms(context, soFar);
  const [first] = requests;
  if (!first || hasSetAlarm(soFar) || hasBegunProject(soFar) || wasSetBefore(context, soFar)) return null;

  const message = asOneMessage(soFar.messages);
  for (const { words } of requests) {
    const schedule = context.routines.spokenTime(soFar.vorl.id, words, message);
    if (schedule && ASKS_WHICH.test(reply)) return null;
    if (schedule) await call(context, turn, 'set_alarm', { label: words, schedule: { ...schedule } });
  }
  return hasSetAlarm(soFar) || ASKS_WHEN.test(reply) ? null : first.noneSet;
}

export async function noteForgotten(context: RuntimeContext, turn: ForgetfulTurn): Promise<void> {
  const { asked, results } = turn.soFar;
  if (!asksToRemember(asked) || results.some(({ name, isError }) => name === 'remember' && !isError)) return;
  const content = `They asked you to remember: "${truncate(asked.trim(), 900)}"`;
  await call(context, turn, 'remember', { kind: 'fact', content });
}

/** In this message, or in the one before it that it completes: "Remind me to call Ana", "When?", "At five". */
function askedAlarms({ store }: RuntimeContext, turn: TurnSoFar): AlarmRequest[] {
  const { vorl, messages, asked } = turn;
  const [first] = messages;
  const requests = alarmsAskedFor(asked);
  if (!first || requests.length > 0 || !answersQuestion(turn)) return requests;

  const read = store.listMessages(vorl.id, { before: `${first.createdAt}~`, limit: MESSAGES_READ });
  const before = read.slice(
    0,
    read.findIndex(({ id }) => id === first.id),
  );
  const earlier = before.findLast(({ role }) => role === 'owner')?.text ?? '';
  const time = asked.trim().replace(/^\d{1,2}$/, 'at $&');
  return alarmsAskedFor(earlier).map(({ words, noneSet }) => ({
    words: `${words.replace(/[.!?\s]+$/, '')} ${time}`,
    noneSet,
  }));
}

/** By this turn, before a stop cut it off. */
function wasSetBefore({ store }: RuntimeContext, { vorl, messages }: TurnSoFar): boolean {
  const message = asOneMessage(messages);
  return store
    .listRoutines(vorl.id)
    .some(
      ({ ownerRequest, createdAt }) =>
        message !== null && createdAt >= message.createdAt && ownerRequest === message.text,
    );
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
