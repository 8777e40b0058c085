// Holds a finished reply against what the vorl really did and read before it answered.

import { DAY_MS, timeAfter } from '../../foundation/clock.ts';
import { truncate } from '../../foundation/text/text.ts';
import type { TurnResult } from '../../models/model.ts';
import { withoutQuotes } from '../../tools/policy/requests.ts';
import type { RuntimeContext } from '../context.ts';
import { pricesNote, unconfirmedPrices } from './price-check.ts';
import { asksForText } from './requests.ts';
import { WEB_SOURCE_TOOLS } from './telling-tools.ts';
import { callsSince, hasSearched, type TurnSoFar } from './turn-so-far.ts';
import { leftUndone } from './undone.ts';

/** After such a wait, the tone isn't worth another. */
const SLOW_REPLY_MS = 20_000;

/** With somebody who writes for the first time. */
const SHARED_HISTORY =
  /\b(?:welcome back|(?:good|nice|great) to see you again|our (?:previous|last|earlier) (?:chat|conversation|session|talk))\b/i;

const SEARCH_CLAIM =
  /\b(?:I(?:'ve| have)? (?:just )?(?:searched|googled|looked (?:it|that|this|them) up(?! in (?:my|your|our)\b)|checked (?:online|the (?:web|internet|net|news)))|(?:searched|looked) (?:online|the (?:web|internet|net))|according to (?:my|a|the) (?:web )?search|(?:my|the) search (?:shows|found|says|results?))\b/i;

/** Why the brain should write the reply again, in words for the brain; null when it can go out. */
export function rewriteReason(context: RuntimeContext, reply: TurnResult, turn: TurnSoFar): string | null {
  const untruth = whatIsUntrue(context, reply, turn);
  if (untruth) return untruth;
  const undone = leftUndone(context, turn, reply.text);
  // A letter that they asked for would be lost.
  if (undone && !reply.text.trim().includes('\n')) return undone.doIt;
  const prices = unconfirmedPrices(reply.text, sourcesOf(turn), turn.asked);
  return prices.length > 0 ? pricesNote(prices) : null;
}

/** What the vorl says of itself that never was. In a text that they asked for, anything may be. */
export function whatIsUntrue(context: RuntimeContext, reply: TurnResult, turn: TurnSoFar): string | null {
  const isSlow = reply.timing && reply.timing.totalMs > SLOW_REPLY_MS;
  if (isSlow || asksForText(turn.asked)) return null;
  const text = withoutQuotes(reply.text);
  if (turn.heard === 0 && SHARED_HISTORY.test(text))
    return "You've only just started talking. Don't refer to shared history, past chats or time together that you don't have.";
  if (turn.canSearch && SEARCH_CLAIM.test(text) && !hasSearched(turn) && !hasSearchedLately(context, turn))
    return "You said you searched or looked something up, but you didn't run a search. Use search_web now, then answer from what it finds. Never say you looked something up unless you really did.";
  return null;
}

/** Sends a reply back to the brain with what is wrong with it. */
export function rewriteNote(reply: string, problem: string): string {
  const start = truncate(reply.trim(), 400);
  return `Kelvo runtime note: you were about to reply "${start}". ${problem} Write your reply again.`;
}

function hasSearchedLately({ store, clock }: RuntimeContext, { vorl }: TurnSoFar): boolean {
  const calls = callsSince(store, vorl.id, timeAfter(clock.now(), -DAY_MS));
  return calls.some(({ data }) => WEB_SOURCE_TOOLS.has(String(data.tool)));
}

function sourcesOf({ results }: TurnSoFar): string[] {
  const found = results.filter(({ name, isError }) => WEB_SOURCE_TOOLS.has(name) && !isError);
  return found.map(({ content }) => content);
}
