// Holds what the owner asked for against what the vorl's tools did. Whatever else a brain says is its own: in a film a
// letter was sent, and a pilot is on it.

import { DAY_MS, timeAfter } from '../../foundation/clock.ts';
import { formatLocalTime, zoneClock } from '../../foundation/text/local-time.ts';
import type { Activity, Routine, Task } from '../../foundation/vocabulary/records.ts';
import { isAnswer, isGoAhead } from '../../tools/policy/follow-ups.ts';
import { forbidsSending, orderedPeople } from '../../tools/policy/orders.ts';
import { orderedNames } from '../../tools/policy/owner-order.ts';
import type { RuntimeContext } from '../context.ts';
import { asOneMessage } from '../prompts/owner-message.ts';
import { alarmsAskedFor, asksForSetAlarm } from './alarm-requests.ts';
import { asksForProject, asksForWork, asksWhetherSent } from './requests.ts';
import { ALARM_TOOLS, SENDING_TOOLS } from './telling-tools.ts';
import { hasBegunProject, hasBegunWork, type TurnSoFar } from './turn-so-far.ts';

const NOTHING_SENT_NOTE = 'Nothing was actually sent: no email or message went out from this project.';
const NOTHING_SET_NOTE = 'No alarm or reminder was actually set by this project.';

const LONGEST_ANNOUNCEMENT = 420;
const LONGEST_QUESTION = 300;

/** How a reply ends that only announces the work. */
const ANNOUNCES =
  /\b(?:(?:get|come|report) back to you|(?:I'll|I will|I'm going to|let me) (?:now |just |quickly |also |go and )?(?:let you know|keep|look|check|find|search|research|see what|work on|start|get|put together)|(?:I'm|I am) (?:\w+ )?(?:looking|checking|searching|researching)|on (?:it|that)|(?:one|an?|few) (?:sec|second|moment|minute)s?|(?:it|this) (?:\w+ ){0,2}take)\b/i;

const SAYS_DONE =
  /\b(?:done|sent|told|texted|e-?mailed|messaged|started|on its way|erledigt|geschickt|envoyé|enviado|hecho|feito)\b/i;

const ADMITS =
  /^\W*(?:no|nope|not yet|none|sorry|nein|non|não)\b(?! (?:problem|worries))|\bI (?:\w+n't|cannot|could not|have not|did not)\b|\b(?:not|isn't|aren't) (?:\w+ )?(?:connected|set|sent|able)\b|\bno (?:alarm|timer|reminder)|\bich (?:kann|konnte|habe) [^.!?]{0,80}\bnicht\b|\bje n(?:e|'ai)\b|\bno (?:puedo|he|hay)\b|\bnão (?:posso|consigo|há)\b/i;

export type Undone = 'message' | 'project' | 'alarm';

/** What the owner asked for, or asks about, that nobody has done while the reply lets them think so. */
export function leftUndone(context: RuntimeContext, turn: TurnSoFar, reply: string): Undone | null {
  const { asked, projects } = turn;
  const text = plain(reply);
  if (admits(text)) return null;
  if (!asksBack(text)) {
    if (ordersMessage(context, turn) && !hasBegunWork(turn) && !hasSentSince(context, turn)) return 'message';
    if (asksWhetherSent(asked) && !hasSentSince(context, turn, DAY_MS)) return 'message';
    if (asksForProject(asked) && !hasBegunProject(turn)) return 'project';
  }
  const isWorking = hasBegunWork(turn) || projects.length > 0;
  if (asksForWork(asked) && !isWorking && onlyAnnounces(text)) return 'project';
  return asksForSetAlarm(asked) && !hasAlarm(context, turn, text) ? 'alarm' : null;
}

/** "I can't send it", "No, there is none" */
export const admits = (reply: string) => ADMITS.test(plain(reply));

const plain = (text: string) => text.replaceAll('’', "'").trim();

/** Whether the owner's message completes what they asked for before: "When?" "At five" */
export function answersQuestion({ said, asked }: TurnSoFar): boolean {
  return said.at(-1)?.trim().endsWith('?') === true && isAnswer(asked) && !forbidsSending(asked);
}

function ordersMessage(context: RuntimeContext, turn: TurnSoFar): boolean {
  const { vorl, asked, messages } = turn;
  const people = orderedPeople(asked, { vorlName: vorl.name });
  // "Write a message that a pirate would send" wants the text.
  const isOrder = people !== null && (people.length > 0 || !/\bwrite\b/i.test(asked));
  if (!isOrder && !answersQuestion(turn) && !isGoAhead(asked)) return false;
  return orderedNames(context, { vorl, task: null, ownerMessage: asOneMessage(messages) }) !== null;
}

/** "How late will you be?", but not "Done, I told him! How was your day?" */
function asksBack(text: string): boolean {
  const [question = ''] = /[^.!?\n]*\?\W*$/.exec(text.slice(-LONGEST_QUESTION)) ?? [];
  return question !== '' && !SAYS_DONE.test(text.slice(0, -question.length));
}

function onlyAnnounces(text: string): boolean {
  if (text.length > LONGEST_ANNOUNCEMENT || /[?\n]/.test(text)) return false;
  return ANNOUNCES.test(/[^.!]*[.!\s]*$/.exec(text)?.[0] ?? '');
}

function hasSentSince({ store, clock }: RuntimeContext, { vorl, messages }: TurnSoFar, ago = 0): boolean {
  const asked = messages[0] ? new Date(messages[0].createdAt) : clock.now();
  const since = timeAfter(asked, -ago);
  return store
    .listActivity({ vorlId: vorl.id, limit: 200 })
    .some((entry) => entry.createdAt >= since && isSending(entry));
}

/** Whether one will ring, or has just done so, that the reply may speak of. */
function hasAlarm({ store, clock }: RuntimeContext, { vorl }: TurnSoFar, reply: string): boolean {
  const yesterday = timeAfter(clock.now(), -DAY_MS);
  const timeZone = store.getOwner(vorl.ownerId)?.timezone ?? 'UTC';
  return store
    .listRoutines(vorl.id)
    .filter(
      ({ status, lastRunAt, createdAt }) => status === 'active' || (lastRunAt ?? createdAt) >= yesterday,
    )
    .some((routine) => mayMean(reply, routine, timeZone));
}

/** A reply that names another time or day than the routine has speaks of something else. */
function mayMean(text: string, { title, nextRunAt, lastRunAt }: Routine, timeZone: string): boolean {
  const numbers = (words: string) => words.match(/\d+/g)?.map(Number) ?? [];
  const said = numbers(text.replace(/\d+[ -]?(?:sec|min|hour|day|h\b|m\b)/gi, ''));
  const time = new Date(nextRunAt ?? lastRunAt ?? Number.NaN);
  const known = numbers(`${title} ${formatLocalTime(time, timeZone)} ${zoneClock(time, timeZone)}`);
  return said.length === 0 || said.some((number) => number > 0 && known.includes(number));
}

/** A project's last words, with a note for each thing that it was asked to do and nobody did. */
export function withMissingWork({ store }: Pick<RuntimeContext, 'store'>, task: Task, text: string): string {
  const { vorlId, originRef, ownerRequest, goal } = task;
  const since = store.getMessage(originRef ?? '')?.createdAt ?? task.createdAt;
  const done = store.listActivity({ vorlId, limit: 1000 }).filter(({ createdAt }) => createdAt >= since);
  const asked = [ownerRequest ?? '', goal];
  const notes = [
    asked.some(asksToSend) && !done.some(isSending) && NOTHING_SENT_NOTE,
    asked.some((words) => alarmsAskedFor(words).length > 0) && !done.some(isSettingAlarm) && NOTHING_SET_NOTE,
  ];
  return [text.trimEnd(), ...notes].filter(Boolean).join('\n\n');
}

/** Also as the last of several things: "Compare e-bikes and email Bob the list". */
const asksToSend = (text: string) =>
  !forbidsSending(text) && text.split(/[,;] |\b(?:and|then) /).some((part) => orderedPeople(part) !== null);

const isDoneBy = ({ type, data }: Activity, tools: ReadonlySet<string>) =>
  type === 'tool' && !data.isError && tools.has(String(data.tool));
const isSettingAlarm = (entry: Activity) => isDoneBy(entry, ALARM_TOOLS);
const isSending = (entry: Activity) =>
  isDoneBy(entry, SENDING_TOOLS) ||
  (entry.type === 'tool' && !entry.data.isError && entry.data.effect === 'communicate');
