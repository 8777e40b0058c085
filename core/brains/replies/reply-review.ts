// Holds a finished reply against what the vorl really did and read before it answered.

import { DAY_MS, timeAfter } from '../../foundation/clock.ts';
import { formatLocalTime, zoneClock } from '../../foundation/text/local-time.ts';
import type {
  Activity,
  Message,
  Routine,
  Task,
  ToolCallResult,
  Vorl,
} from '../../foundation/vocabulary/records.ts';
import type { TurnResult } from '../../models/model.ts';
import { openTasksOf } from '../chat/chat-note.ts';
import type { RuntimeContext } from '../context.ts';
import { pricesNote, unconfirmedPrices } from './price-check.ts';
import { unbackedPromise } from './promises.ts';
import { replyProblem } from './reply-checks.ts';
import {
  ALARM_TOOLS,
  claimsAlarm,
  claimsSent,
  guardSentClaims,
  STARTED_WORK_TOOLS,
  WEB_SOURCE_TOOLS,
} from './reply-claims.ts';

export interface TurnSoFar {
  vorl: Vorl;
  /** What the owner wrote this time. */
  asked: string;
  /** How many messages the owner had written before; ten stand for any more. */
  heard: number;
  /** What the vorl last said here, oldest first. */
  said: string[];
  /** The projects that were open when the turn began. */
  projects: Task[];
  /** What may speak up by itself: those projects, routines and alarms, and mail that is waited for. */
  underWay: Pick<Task, 'title' | 'goal'>[];
  canSearch: boolean;
  /** What tools answered in this turn. */
  results: ToolCallResult[];
}

/** After such a wait, the tone isn't worth another. */
const SLOW_REPLY_MS = 20_000;

const NOTHING_RUNS =
  "You told them you'd do something, or get back to them, but nothing is running for it: you haven't started a project, a routine or an alarm. If it takes more than a few seconds (browsing, researching, making or changing something in one of their accounts), call start_task now with a self-contained goal that says what done looks like. If you can't do it, say so plainly. Never say you're on it, that it'll be ready soon, or that you'll ping them, unless you've really started it.";

const NO_ALARM_SET =
  "You told them that an alarm, a timer or a reminder is set, or that you'll remind them, but nothing is set. Call set_alarm now, with the time they said. If you don't know the time, ask for it. Only say that it's set after the call has succeeded.";

/** What a turn that answers these messages knows before its first reply. */
export function startOfTurn(
  context: RuntimeContext,
  vorl: Vorl,
  { chat, messages, canSearch }: { chat: string; messages: Message[]; canSearch: boolean },
): TurnSoFar {
  const { store } = context;
  const projects = openTasksOf(context, vorl.id);
  const routines = store.listRoutines(vorl.id).filter(({ status }) => status === 'active');
  const mail = context.mailUpkeep.waitsNote(vorl.id, 'UTC');
  return {
    vorl,
    asked: messages.map(({ text }) => text).join(' '),
    heard: store.countOwnerMessages(chat, messages.length + 10) - messages.length,
    said: store.recentVorlTexts(chat, 8),
    projects,
    underWay: [
      ...projects,
      ...routines.map(({ title, instructions }) => ({ title, goal: instructions })),
      ...(mail ? [{ title: 'email', goal: mail }] : []),
    ],
    canSearch,
    results: [],
  };
}

/** Why the brain should write the reply again, in words for the brain; null when it can go out. */
export function rewriteReason(context: RuntimeContext, reply: TurnResult, turn: TurnSoFar): string | null {
  const { text } = reply;
  const soundsWrong = whatSoundsWrong(context, reply, turn);
  if (soundsWrong) return soundsWrong;
  if (emptyPromise(text, turn)) return NOTHING_RUNS;
  if (claimsMissingAlarm(context, text, turn)) return NO_ALARM_SET;
  const prices = unconfirmedPrices(text, sourcesOf(turn), turn.asked);
  return prices.length > 0 ? pricesNote(prices) : null;
}

export function whatSoundsWrong(
  context: RuntimeContext,
  { text, timing }: TurnResult,
  turn: TurnSoFar,
): string | null {
  if (timing && timing.totalMs > SLOW_REPLY_MS) return null;
  const found = () => doneLately(context, turn).some(({ data }) => WEB_SOURCE_TOOLS.has(String(data.tool)));
  return replyProblem(text, {
    heard: turn.heard,
    working: isWorking(turn),
    searching: { possible: turn.canSearch, done: hasSearched(turn) || (turn.canSearch && found()) },
  });
}

/** What the reply claims and never happened, told to the owner. */
export interface Denials {
  sent: string;
  alarm: string;
}

/** Adds a denial to a text that claims a sending or an alarm of which nothing shows anything. */
export function denyFalseClaims(
  context: RuntimeContext,
  turn: TurnSoFar,
  text: string,
  denials: Denials,
): string {
  const told = claimsMissingAlarm(context, text, turn) ? `${text.trimEnd()}\n\n${denials.alarm}` : text;
  if (isWorking(turn) || !claimsSent(text)) return told;
  return guardSentClaims(told, doneLately(context, turn), denials.sent);
}

/** Whether the reply speaks of an alarm that neither this turn nor an earlier one has set. */
function claimsMissingAlarm({ store, clock }: RuntimeContext, text: string, turn: TurnSoFar): boolean {
  const { vorl, results } = turn;
  if (!claimsAlarm(text) || results.some(({ name, isError }) => ALARM_TOOLS.has(name) && !isError))
    return false;
  const yesterday = timeAfter(clock.now(), -DAY_MS);
  const timeZone = store.getOwner(vorl.ownerId)?.timezone ?? 'UTC';
  return !store
    .listRoutines(vorl.id)
    .filter(
      ({ status, lastRunAt, createdAt }) => status === 'active' || (lastRunAt ?? createdAt) >= yesterday,
    )
    .some((routine) => mayMean(text, routine, timeZone));
}

/** A reply that names another time or day than the routine has speaks of something else. */
function mayMean(text: string, { title, nextRunAt, lastRunAt }: Routine, timeZone: string): boolean {
  const numbers = (words: string) => words.match(/\d+/g)?.map(Number) ?? [];
  const said = numbers(text.replace(/\d+[ -]?(?:sec|min|hour|day|h\b|m\b)/gi, ''));
  const time = new Date(nextRunAt ?? lastRunAt ?? Number.NaN);
  const known = numbers(`${title} ${formatLocalTime(time, timeZone)} ${zoneClock(time, timeZone)}`);
  return said.length === 0 || said.some((number) => number > 0 && known.includes(number));
}

/** What the vorl's tools did since yesterday. */
function doneLately({ store, clock }: RuntimeContext, { vorl }: TurnSoFar): Activity[] {
  const yesterday = timeAfter(clock.now(), -DAY_MS);
  return store
    .listActivity({ vorlId: vorl.id, limit: 200 })
    .filter(({ type, createdAt }) => type === 'tool' && createdAt >= yesterday);
}

/** Whether any project runs that the reply may speak of. */
function isWorking({ projects, results }: TurnSoFar): boolean {
  return projects.length > 0 || results.some(({ name, isError }) => name === 'start_task' && !isError);
}

/** Where the reply promises work that nothing is doing. */
export function emptyPromise(text: string, { underWay, results }: TurnSoFar) {
  const started = results.some(({ name, isError }) => STARTED_WORK_TOOLS.has(name) && !isError);
  return unbackedPromise(text, { started, projects: underWay });
}

export function hasSearched({ results }: TurnSoFar): boolean {
  return results.some(({ name }) => WEB_SOURCE_TOOLS.has(name));
}

function sourcesOf({ results }: TurnSoFar): string[] {
  const found = results.filter(({ name, isError }) => WEB_SOURCE_TOOLS.has(name) && !isError);
  return found.map(({ content }) => content);
}
