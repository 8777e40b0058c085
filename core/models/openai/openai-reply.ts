// What a completed answer of the chat-completions API says, as the result of a turn.

import { newId } from '../../foundation/identifiers.ts';
import { isRecord } from '../../foundation/text/json.ts';
import { firstChars } from '../../foundation/text/text.ts';
import type { JsonObject, ModelToolCall } from '../../foundation/vocabulary/records.ts';
import { readWritten, type Surroundings } from '../markup/written-reply.ts';
import { ModelError, type ReplyTiming, type StopReason, type TokenUsage, type TurnResult } from '../model.ts';
import { type SplitReply, splitThinking } from '../thinking.ts';
import { tokenCount } from '../wire/plausible-reply.ts';
import type { ChatToolCall } from './openai-messages.ts';

/**
 * Only the `reasoning.text` of the result is shortened to this; the native message data keeps the
 * reasoning whole.
 */
const MAX_REASONING_CHARS = 20_000;

/** Most servers send text; some send a list of parts, thoughts among them. */
export type ReplyContent = string | null | ContentPart[];

/**
 * `thinking` may itself be a string or a list of parts, which is why `readContent` calls itself on
 * it.
 */
interface ContentPart {
  type?: string;
  text?: string;
  thinking?: ReplyContent;
}

/**
 * Splits content into thoughts and reply text. `[{ thinking: [{ text: 'a' }] }, { text: 'b' }]`
 * gives thought `a` and said `b`; a plain string is all `said`, and null or undefined gives two
 * empty strings. Think tags inside a string are left for the caller to split off.
 */
export function readContent(content: ReplyContent | undefined): SplitReply {
  if (!Array.isArray(content)) return { thought: '', said: content ?? '' };
  return {
    thought: content.map(({ thinking }) => readContent(thinking).said).join(''),
    said: content.map(({ text }) => text ?? '').join(''),
  };
}

/**
 * `prompt_tokens` is taken to include the cached ones, so `readUsage` subtracts them.
 */
export interface ChatUsage {
  prompt_tokens?: number;
  completion_tokens?: number;
  prompt_tokens_details?: { cached_tokens?: number | null } | null;
}

export interface ChatCompletion {
  model?: string;
  choices?: {
    message?: {
      role?: string;
      content?: ReplyContent;
      /** Where OpenAI's models say that they won't. */
      refusal?: string | null;
      reasoning?: string | null;
      tool_calls?: ChatToolCall[] | null;
    };
    finish_reason?: string | null;
  }[];
  usage?: ChatUsage | null;
  reasoning?: string;
  /** Measured while the answer arrived. */
  streamed?: { firstOutputMs: number | null; firstSaidMs: number | null; thoughtMs: number };
}

export interface ReplyOptions {
  provider: string;
  model: string;
  /** A reading of `performance.now()`. */
  startedAt: number;
  /** Null for a form, whose text is left as it is. */
  surroundings: Surroundings | null;
}

/**
 * Takes whole answers and those that `StreamedAnswer` has put together alike; only the latter
 * carry `streamed` and a top-level `reasoning`.
 */
export function readReply(
  completion: ChatCompletion,
  { provider, model, startedAt, surroundings }: ReplyOptions,
): TurnResult {
  const choice = completion?.choices?.[0];
  // A stream in which no chunk held a choice ends here too, since `finish` then returns an empty
  // list.
  if (!choice) throw new ModelError('The model returned no choices.', true);

  const answer = choice.message ?? {};
  // `||` rather than `??`, so that an empty content also gives way to the refusal.
  const content = readContent(answer.content || answer.refusal);
  // Thoughts are split off first, so `readWritten` looks for tool calls only in what was said, not
  // in what was merely thought.
  const { thought, said } = splitThinking(content.said);
  const { text, calls, thoughts } = surroundings
    ? readWritten(said, surroundings)
    : { text: said, calls: [], thoughts: [] };
  // Thoughts can come from a field of their own, from content parts, from tags in the text and
  // from written markup. They are joined in that order with a blank line between; empty ones drop
  // out, so no thoughts at all give an empty string and no `reasoning` in the result.
  const reasoning = [completion.reasoning ?? answer.reasoning, content.thought, thought, ...thoughts]
    .map((part) => part?.trim())
    .filter(Boolean)
    .join('\n\n');
  const wasCutOff = choice.finish_reason === 'length';
  // Calls from the API's own field come before those written into the text, which are given a new
  // id here.
  const toolCalls = [
    ...(answer.tool_calls ?? []).flatMap((call) => readToolCall(call, wasCutOff)),
    ...calls.map((call) => ({ id: newId('call'), ...call })),
  ];
  const usage = readUsage(completion.usage);
  const answeredBy = completion.model || model;

  return {
    stopReason: stopReasonOf(choice.finish_reason, toolCalls),
    text,
    progress: [],
    toolCalls,
    message: {
      role: 'assistant',
      text,
      toolCalls,
      native: { provider, model: answeredBy, data: { ...answer, ...(reasoning && { reasoning }) } },
    },
    usage,
    model: answeredBy,
    timing: timingOf(completion, usage, startedAt),
    ...(reasoning && {
      reasoning: {
        text: firstChars(reasoning, MAX_REASONING_CHARS),
        ms: completion.streamed?.thoughtMs ?? 0,
      },
    }),
  };
}

/** None for one that names no function. */
function readToolCall({ id, function: called }: ChatToolCall, wasCutOff: boolean): ModelToolCall[] {
  // The fields are read as unknown, because a server may send something other than strings.
  const { name, arguments: written }: { name?: unknown; arguments?: unknown } = called ?? {};
  if (typeof name !== 'string' || !name) return [];
  const call = { id: id || newId('call'), name };
  const json = typeof written === 'string' ? written : '';
  // Empty arguments mean a call without input, `{}`, unless the answer was cut off: then they may
  // just not have arrived, and the empty string is left to fail parsing.
  const input = parseArguments(json || (wasCutOff ? '' : '{}'));
  // `parseError` can be an empty string, so it must be compared with undefined and not tested for
  // truth.
  return [input ? { ...call, input } : { ...call, input: {}, parseError: firstChars(json, 500) }];
}

/** Some models write the JSON into a JSON string once more. */
function parseArguments(json: string): JsonObject | null {
  // Each round strips one layer of quotes, so the recursion ends. `null` counts as `{}`; a number
  // such as `5` or broken JSON gives null, which the caller turns into a `parseError`.
  try {
    const input = JSON.parse(json) ?? {};
    if (typeof input === 'string') return parseArguments(input);
    return isRecord(input) ? input : null;
  } catch {
    return null;
  }
}

/**
 * The order decides. A cut-off answer with a broken call is `max_tokens`, but one whose calls all
 * parsed is `tool_use`, as they can still be run. Calls also win over a finish reason of `stop`.
 */
function stopReasonOf(finishReason: string | null | undefined, toolCalls: ModelToolCall[]): StopReason {
  const wasCutOff = finishReason === 'length';
  if (wasCutOff && toolCalls.some(({ parseError }) => parseError !== undefined)) return 'max_tokens';
  if (toolCalls.length > 0) return 'tool_use';
  if (wasCutOff) return 'max_tokens';
  return finishReason === 'content_filter' ? 'refusal' : 'end';
}

/**
 * With 1000 prompt tokens of which 800 were cached, this gives 200 input and 800 cache-read
 * tokens, so that the two can be priced apart.
 */
function readUsage(usage: ChatUsage | null | undefined): TokenUsage {
  const prompt = tokenCount(usage?.prompt_tokens);
  const cached = cachedTokens(usage) ?? 0;
  return {
    inputTokens: prompt - cached,
    outputTokens: tokenCount(usage?.completion_tokens),
    cacheReadTokens: cached,
    cacheWriteTokens: 0,
  };
}

/**
 * Null means that the server didn't say, which the timing keeps apart from a zero. The cap at the
 * prompt's size keeps `inputTokens` from going below zero.
 */
function cachedTokens(usage: ChatUsage | null | undefined): number | null {
  const cached = usage?.prompt_tokens_details?.cached_tokens;
  return typeof cached === 'number' ? Math.min(tokenCount(cached), tokenCount(usage?.prompt_tokens)) : null;
}

/**
 * Without `streamed` only the total time is known. `readMs` is kept even at 0, whereas a
 * `thoughtMs` of 0 is left out.
 */
function timingOf({ usage, streamed }: ChatCompletion, tokens: TokenUsage, startedAt: number): ReplyTiming {
  return {
    firstTokenMs: streamed?.firstSaidMs ?? null,
    ...(streamed && streamed.firstOutputMs !== null && { readMs: streamed.firstOutputMs }),
    ...(streamed?.thoughtMs && { thoughtMs: streamed.thoughtMs }),
    totalMs: Math.round(performance.now() - startedAt),
    promptTokens: tokens.inputTokens + tokens.cacheReadTokens,
    cachedTokens: cachedTokens(usage),
    outputTokens: tokens.outputTokens,
  };
}
