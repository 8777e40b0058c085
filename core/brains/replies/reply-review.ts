// Holds a finished reply against what the vorl really did and read before it answered.

import { DAY_MS, timeAfter } from '../../foundation/clock.ts';
import type { TurnResult } from '../../models/model.ts';
import type { RuntimeContext } from '../context.ts';
import { pricesNote, unconfirmedPrices } from './price-check.ts';
import { replyProblem } from './reply-checks.ts';
import { asksForWork } from './requests.ts';
import { WEB_SOURCE_TOOLS } from './telling-tools.ts';
import { callsSince, hasBegunProject, hasSearched, type TurnSoFar } from './turn-so-far.ts';
import { leftUndone } from './undone.ts';

/** After such a wait, the tone isn't worth another. */
const SLOW_REPLY_MS = 20_000;

/** Why the brain should write the reply again, in words for the brain; null when it can go out. */
export function rewriteReason(context: RuntimeContext, reply: TurnResult, turn: TurnSoFar): string | null {
  const soundsWrong = whatSoundsWrong(context, reply, turn);
  if (soundsWrong) return soundsWrong;
  const undone = leftUndone(context, turn, reply.text);
  // A letter that they asked for would be lost.
  if (undone && !reply.text.trim().includes('\n')) return undone.doIt;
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
    working: !asksForWork(turn.asked) || turn.projects.length > 0 || hasBegunProject(turn),
    searching: {
      possible: turn.canSearch,
      done: hasSearched(turn) || (turn.canSearch && hasSearchedLately(context, turn)),
    },
  });
}

function hasSearchedLately({ store, clock }: RuntimeContext, { vorl }: TurnSoFar): boolean {
  const calls = callsSince(store, vorl.id, timeAfter(clock.now(), -DAY_MS));
  return calls.some(({ data }) => WEB_SOURCE_TOOLS.has(String(data.tool)));
}

function sourcesOf({ results }: TurnSoFar): string[] {
  const found = results.filter(({ name, isError }) => WEB_SOURCE_TOOLS.has(name) && !isError);
  return found.map(({ content }) => content);
}
