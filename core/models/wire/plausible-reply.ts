// A model server may answer anything. What can't be counted or stored stops here.

import { isRecord } from '../../foundation/text/json.ts';
import type { ModelToolCall } from '../../foundation/vocabulary/records.ts';
import type { TurnResult } from '../model.ts';

const MOST_TOKENS = 1_000_000_000;
const DEEPEST_INPUT = 64;

/** A count of tokens as a server reports it; what is no such count is none. */
export function tokenCount(reported: unknown): number {
  const count = typeof reported === 'string' ? Number(reported) : reported;
  return typeof count === 'number' && count > 0 && count <= MOST_TOKENS ? Math.round(count) : 0;
}

/** Where an answer of the chat-completions API holds text. What names something is left out when it is none. */
const TEXTS = new Set(['content', 'text', 'refusal', 'reasoning', 'reasoning_content', 'arguments']);
const NAMES = new Set(['id', 'name', 'model', 'finish_reason']);
const DEEPEST_TEXT = 8;

/** A copy of a server's answer in which every text is one, and the tool calls are a list of them. */
export function withTexts<Answer>(answer: Answer, levels = DEEPEST_TEXT): Answer {
  if (typeof answer !== 'object' || answer === null || levels === 0) return answer;
  if (Array.isArray(answer)) return answer.map((part) => withTexts(part, levels - 1)) as Answer;
  const fields = Object.entries(answer).map(([key, field]) => {
    const isParts = key === 'tool_calls' || (key === 'content' && Array.isArray(field));
    if (isParts) return [key, withTexts([field].flat().filter(isRecord), levels - 1)];
    if (NAMES.has(key)) return [key, typeof field === 'string' ? field : undefined];
    return [key, TEXTS.has(key) ? asText(key, field) : withTexts(field, levels - 1)];
  });
  return Object.fromEntries(fields);
}

function asText(key: string, field: unknown): unknown {
  if (typeof field === 'string' || field == null) return field;
  const isWrapped = key !== 'arguments' && isRecord(field) && typeof field.text === 'string';
  return isWrapped ? field.text : JSON.stringify(field);
}

/** A call whose input is nested so deeply that walking it could overflow the stack counts as unreadable. */
export function withoutDeepInputs(result: TurnResult): TurnResult {
  const isTooDeep = ({ input }: ModelToolCall) => nestsDeeperThan(DEEPEST_INPUT, input);
  if (!result.toolCalls.some(isTooDeep)) return result;
  const toolCalls = result.toolCalls.map((call) =>
    isTooDeep(call) ? { ...call, input: {}, parseError: 'Nested too deeply.' } : call,
  );
  // The provider's own form of the reply holds the input too.
  const { native, ...message } = result.message;
  return { ...result, toolCalls, message: { ...message, toolCalls } };
}

function nestsDeeperThan(levels: number, value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return levels === 0 || Object.values(value).some((inner) => nestsDeeperThan(levels - 1, inner));
}
