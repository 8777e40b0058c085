/*
 * Puts a reply's timing into words, as a full sentence for a chat and as a shorter line for a
 * project step. Both share the helpers that word the tokens read and group digits.
 */
import { secondsText } from '../foundation/text/local-time.ts';
import type { ReplyTiming } from './model.ts';

/** How a chat reply came, in a sentence that begins with the vorl's name. */
export function replyTimingWords(timing: ReplyTiming): string {
  const { firstTokenMs, thoughtMs, outputTokens, totalMs } = timing;
  // Null and 0 both leave this out, and it shows only when firstTokenMs is known.
  const thought = thoughtMs ? `, ${secondsText(thoughtMs)} of it thinking` : '';
  const started =
    firstTokenMs === null ? '' : `started replying in ${secondsText(firstTokenMs)}${thought} · `;
  return `${started}${readText(timing, ' tokens')} · wrote ${count(outputTokens)} in ${secondsText(totalMs)}`;
}

/** How long one step of a project took. */
export function timingLine(timing: ReplyTiming): string {
  const { thoughtMs, outputTokens, totalMs } = timing;
  const thought = thoughtMs ? ` (${secondsText(thoughtMs)} thinking)` : '';
  return `${secondsText(totalMs)}${thought} · ${readText(timing)} · wrote ${count(outputTokens)}`;
}

function readText({ promptTokens, cachedTokens }: ReplyTiming, unit = ''): string {
  // Only null drops the split: 1200 prompt tokens with 1000 cached give "read 200 new, reused
  // 1,000".
  if (cachedTokens === null) return `read ${count(promptTokens)}${unit}`;
  return `read ${count(promptTokens - cachedTokens)} new${unit}, reused ${count(cachedTokens)}`;
}

const count = (tokens: number) => tokens.toLocaleString('en-US');
