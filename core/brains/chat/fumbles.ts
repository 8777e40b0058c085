// A tiny brain answers "hello" with a call, or with JSON that no tool asked for. It does better when it is only talked to.

import type { ToolSpec, TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import type { TurnResult } from '../../models/model.ts';
import { MADE_NO_SENSE } from '../../tools/judge-calls.ts';
import type { ToolName } from '../../tools/tool-names.ts';

/** After so many rounds of calls that made no sense, the next won't either. */
const MOST_SENSELESS_ROUNDS = 2;

/** When these fail, there was nothing to hang up or to pass on, and nothing to tell the owner of. */
const NOTHING_TO_TELL: ReadonlySet<string> = new Set<ToolName>(['end_call', 'answer_question']);

/** Whether the reply holds nothing that could be said or done, nor an attempt that could be put right. */
export function isFumble(
  { text, toolCalls, stopReason }: TurnResult,
  tools: ToolSpec[],
  transcript: TranscriptEntry[],
): boolean {
  if (stopReason === 'refusal' || stopReason === 'max_tokens') return false;
  const asked = transcript.findLast(({ role }) => role === 'user');
  if (toolCalls.length === 0) return isMachineTalk(text, asked?.role === 'user' ? asked.text : '');
  // Words in place of arguments were meant as the answer.
  const isWords = (written?: string) => written !== undefined && /^[^{[]/.test(written);
  return toolCalls.every(({ parseError }) => tools.length === 0 || isWords(parseError));
}

export function asNothing(reply: TurnResult): TurnResult {
  const nothing = { text: '', toolCalls: [] };
  return { ...reply, ...nothing, stopReason: 'end', message: { role: 'assistant', ...nothing } };
}

/** The chat without the rounds at its end in which no call made sense. */
export function beforeSenselessCalls(transcript: TranscriptEntry[]): TranscriptEntry[] {
  const last = transcript.at(-1);
  const isSenseless =
    last?.role === 'tool_results' &&
    last.results.every(
      ({ name, content, isError }) => isError && (MADE_NO_SENSE.test(content) || NOTHING_TO_TELL.has(name)),
    );
  return isSenseless ? beforeSenselessCalls(transcript.slice(0, -2)) : transcript;
}

export function isLostInCalls(transcript: TranscriptEntry[], rounds = MOST_SENSELESS_ROUNDS): boolean {
  return transcript.length - beforeSenselessCalls(transcript).length >= 2 * rounds;
}

/** One JSON object after the other and not a word around them, for somebody who didn't ask for that. */
export function isMachineTalk(text: string, asked: string): boolean {
  if (/\bjson\b/i.test(asked)) return false;
  const objects = text.trim().split(/(?<=\})\s*(?=\{)/);
  return objects.every((object) => {
    try {
      return object.startsWith('{') && typeof JSON.parse(object) === 'object';
    } catch {
      return false;
    }
  });
}
