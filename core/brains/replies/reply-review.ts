// Holds a finished reply against what the vorl really did and read before it answered.

import { DAY_MS, timeAfter } from '../../foundation/clock.ts';
import type { Message, Task, ToolCallResult, Vorl } from '../../foundation/vocabulary/records.ts';
import type { TurnResult } from '../../models/model.ts';
import { openTasksOf } from '../chat/chat-note.ts';
import type { RuntimeContext } from '../context.ts';
import { pricesNote, unconfirmedPrices } from './price-check.ts';
import { needsCurrentInfo, notYetHappened, replyProblem } from './reply-checks.ts';
import {
  claimsSent,
  guardSentClaims,
  STARTED_WORK_TOOLS,
  unbackedPromise,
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
  canSearch: boolean;
  /** What tools answered in this turn. */
  results: ToolCallResult[];
}

/** After such a wait, the tone isn't worth another. */
const SLOW_REPLY_MS = 20_000;

const NOTHING_RUNS =
  "You told them you'd do something, or get back to them, but nothing is running for it: you haven't started a project, a routine or an alarm. If it takes more than a few seconds (browsing, researching, making or changing something in one of their accounts), call start_task now with a self-contained goal that says what done looks like. If you can't do it, say so plainly. Never say you're on it, that it'll be ready soon, or that you'll ping them, unless you've really started it.";

const SEARCH_FIRST =
  "That needs current information, so look it up before you answer: use search_web (then read_page on a result if you need more), and answer from what you find. Don't answer it from memory, and don't say you searched unless you did.";

/** What a turn that answers these messages knows before its first reply. */
export function startOfTurn(
  context: RuntimeContext,
  vorl: Vorl,
  { chat, messages, canSearch }: { chat: string; messages: Message[]; canSearch: boolean },
): TurnSoFar {
  const { store } = context;
  return {
    vorl,
    asked: messages.map(({ text }) => text).join(' '),
    heard: store.countOwnerMessages(chat, messages.length + 10) - messages.length,
    said: store.recentVorlTexts(chat, 8),
    projects: openTasksOf(context, vorl.id),
    canSearch,
    results: [],
  };
}

/** Why the brain should write the reply again, in words for the brain; null when it can go out. */
export function rewriteReason(reply: TurnResult, turn: TurnSoFar): string | null {
  const { text } = reply;
  const soundsWrong = whatSoundsWrong(reply, turn);
  if (soundsWrong) return soundsWrong;
  if (promisesNothing(text, turn)) return NOTHING_RUNS;
  if (answersFromMemory(text, turn)) return SEARCH_FIRST;
  const prices = unconfirmedPrices(text, sourcesOf(turn));
  return prices.length > 0 ? pricesNote(prices) : null;
}

export function whatSoundsWrong({ text, timing }: TurnResult, turn: TurnSoFar): string | null {
  if (timing && timing.totalMs > SLOW_REPLY_MS) return null;
  return replyProblem(text, {
    vorlName: turn.vorl.name,
    heard: turn.heard,
    said: turn.said,
    working: isWorking(turn),
    searching: { possible: turn.canSearch, done: hasSearched(turn) },
  });
}

/** Adds the denial to a text that claims a sending of which neither a project nor the vorl's last day shows anything. */
export function denyFalseSends(
  { store, clock }: RuntimeContext,
  turn: TurnSoFar,
  text: string,
  denial: string,
): string {
  if (isWorking(turn) || !claimsSent(text)) return text;
  const yesterday = timeAfter(clock.now(), -DAY_MS);
  const activity = store.listActivity({ vorlId: turn.vorl.id, limit: 200 });
  return guardSentClaims(text, activity, denial, yesterday);
}

/** Whether any project runs that the reply may speak of. */
function isWorking({ projects, results }: TurnSoFar): boolean {
  return projects.length > 0 || results.some(({ name, isError }) => name === 'start_task' && !isError);
}

/** Whether the reply promises work that nothing is doing. */
export function promisesNothing(text: string, { projects, results }: TurnSoFar): boolean {
  const started = results.some(({ name, isError }) => STARTED_WORK_TOOLS.has(name) && !isError);
  return unbackedPromise(text, { started, projects });
}

export function hasSearched({ results }: TurnSoFar): boolean {
  return results.some(({ name }) => WEB_SOURCE_TOOLS.has(name));
}

function sourcesOf({ results }: TurnSoFar): string[] {
  const found = results.filter(({ name, isError }) => WEB_SOURCE_TOOLS.has(name) && !isError);
  return found.map(({ content }) => content);
}

function answersFromMemory(text: string, turn: TurnSoFar): boolean {
  return turn.canSearch && !hasSearched(turn) && needsCurrentInfo(turn.asked) && !notYetHappened(text);
}
