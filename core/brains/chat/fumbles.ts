// A tiny brain answers "hello" with a call, or with JSON that no tool asked for. It does better when it is only talked to.

import type { ToolSpec, TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import type { TurnResult } from '../../models/model.ts';

/** After so many rounds of calls that all went wrong, the next would too. */
const MOST_FAILED_ROUNDS = 2;

/** Whether the reply holds nothing that could be said or done. */
export function isFumble(
  { text, toolCalls, stopReason }: TurnResult,
  tools: ToolSpec[],
  transcript: TranscriptEntry[],
): boolean {
  if (stopReason === 'refusal' || stopReason === 'max_tokens') return false;
  if (toolCalls.length === 0) return isOnlyJson(text) && !wantsJson(transcript);
  const offered = new Set(tools.map(({ name }) => name));
  return toolCalls.every(
    ({ name, parseError }) => !offered.has(name) || (parseError !== undefined && !parseError.startsWith('{')),
  );
}

export function asNothing(reply: TurnResult): TurnResult {
  const nothing = { text: '', toolCalls: [] };
  return { ...reply, ...nothing, stopReason: 'end', message: { role: 'assistant', ...nothing } };
}

/** The chat without the rounds at its end in which every call failed. */
export function beforeFailedCalls(transcript: TranscriptEntry[]): TranscriptEntry[] {
  const last = transcript.at(-1);
  const hasFailed = last?.role === 'tool_results' && last.results.every(({ isError }) => isError);
  return hasFailed ? beforeFailedCalls(transcript.slice(0, -2)) : transcript;
}

export function isLostInCalls(transcript: TranscriptEntry[]): boolean {
  return transcript.length - beforeFailedCalls(transcript).length >= 2 * MOST_FAILED_ROUNDS;
}

function wantsJson(transcript: TranscriptEntry[]): boolean {
  const asked = transcript.findLast(({ role }) => role === 'user');
  return asked?.role === 'user' && /\bjson\b/i.test(asked.text);
}

/** One object after the other, and not a word around them. */
function isOnlyJson(text: string): boolean {
  const objects = text.trim().split(/(?<=\})\s*(?=\{)/);
  return objects.every((object) => {
    try {
      return object.startsWith('{') && typeof JSON.parse(object) === 'object';
    } catch {
      return false;
    }
  });
}
