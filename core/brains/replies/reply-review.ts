// Holds a finished reply against what the vorl really did and read before it answered.

import { DAY_MS, timeAfter } from '../../foundation/clock.ts';
import type { TurnResult } from '../../models/model.ts';
import type { RuntimeContext } from '../context.ts';
import { pricesNote, unconfirmedPrices } from './price-check.ts';
import { replyProblem } from './reply-checks.ts';
import { WEB_SOURCE_TOOLS } from './telling-tools.ts';
import { hasBegunProject, hasSearched, type TurnSoFar } from './turn-so-far.ts';
import { leftUndone, type Undone } from './undone.ts';

/** After such a wait, the tone isn't worth another. */
const SLOW_REPLY_MS = 20_000;

/** What the brain is told when the owner would wait for nothing. */
const DO_IT: Record<Undone, string> = {
  message:
    "They told you to write to somebody, or ask whether you did, and nothing has been sent. If it should go out, call the tool that sends it now, or start_task. If something is missing, ask for it; if you can't, say so plainly. Never say that it's sent unless it is.",
  project:
    "They want you to do something that nothing is running for: you haven't started a project. If it takes more than a few seconds (browsing, researching, making or changing something in one of their accounts), call start_task now with a self-contained goal that says what done looks like. If you can't do it, say so plainly. Never say you're on it, that it'll be ready soon, or that you'll ping them, unless you've really started it.",
  alarm:
    "They ask about an alarm, and none is set as you say. If they want one, call set_alarm now, with the time they said. If you don't know the time, ask for it. Only say that it's set after the call has succeeded.",
};

/** Why the brain should write the reply again, in words for the brain; null when it can go out. */
export function rewriteReason(context: RuntimeContext, reply: TurnResult, turn: TurnSoFar): string | null {
  const soundsWrong = whatSoundsWrong(context, reply, turn);
  if (soundsWrong) return soundsWrong;
  const undone = leftUndone(context, turn, reply.text);
  // A letter that they asked for would be lost.
  if (undone && !reply.text.trim().includes('\n')) return DO_IT[undone];
  const prices = unconfirmedPrices(reply.text, sourcesOf(turn), turn.asked);
  return prices.length > 0 ? pricesNote(prices) : null;
}

export function whatSoundsWrong(
  context: RuntimeContext,
  { text, timing }: TurnResult,
  turn: TurnSoFar,
): string | null {
  if (timing && timing.totalMs > SLOW_REPLY_MS) return null;
  return replyProblem(text, {
    heard: turn.heard,
    working: turn.projects.length > 0 || hasBegunProject(turn),
    searching: {
      possible: turn.canSearch,
      done: hasSearched(turn) || (turn.canSearch && hasSearchedLately(context, turn)),
    },
  });
}

function hasSearchedLately({ store, clock }: RuntimeContext, { vorl }: TurnSoFar): boolean {
  const yesterday = timeAfter(clock.now(), -DAY_MS);
  return store
    .listActivity({ vorlId: vorl.id, limit: 200 })
    .some(
      ({ type, createdAt, data }) =>
        type === 'tool' && createdAt >= yesterday && WEB_SOURCE_TOOLS.has(String(data.tool)),
    );
}

function sourcesOf({ results }: TurnSoFar): string[] {
  const found = results.filter(({ name, isError }) => WEB_SOURCE_TOOLS.has(name) && !isError);
  return found.map(({ content }) => content);
}
