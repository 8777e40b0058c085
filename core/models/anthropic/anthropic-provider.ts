// Claude as a brain: the main one, or the boost for projects and reviews.

import Anthropic, { APIConnectionError, APIError } from '@anthropic-ai/sdk';
import type { BetaMessage, BetaMessageParam } from '@anthropic-ai/sdk/resources/beta/messages';
import type { ModelToolCall, TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import {
  ModelError,
  type ModelProvider,
  type ProviderHealth,
  type StopReason,
  type TokenUsage,
  type TurnRequest,
  type TurnResult,
} from '../model.ts';
import { claudePriceOf, DEFAULT_CLAUDE_MODEL } from '../prices.ts';
import { tokenCount } from '../wire/plausible-reply.ts';
import { busyFor, longWaitOf, patientWithServers } from '../wire/server-pauses.ts';
import { serverWords, withoutStatus } from '../wire/server-words.ts';
import { untilAborted } from '../wire/until-aborted.ts';
import { wellFormed } from '../wire/well-formed.ts';
import { toClaudeMessages } from './anthropic-messages.ts';

/**
 * These go with fields that #paramsFor sends: the first with `fallbacks`, the second with the
 * thinking display 'updates'. Change them together.
 */
const CLAUDE_BETAS = ['server-side-fallback-2026-07-01', 'thinking-display-updates-2026-08-18'];

/**
 * Holds when a request sets no limit of its own.
 */
const DEFAULT_OUTPUT_TOKENS = 32_000;
const HEALTH_TIMEOUT_MS = 5_000;

export interface AnthropicProviderOptions {
  model?: string;
  apiKey?: string | null;
  /**
   * Used as it is and wins over apiKey; the patient fetch and the silenced log apply only to a
   * client built here.
   */
  client?: Anthropic;
}

export class AnthropicProvider implements ModelProvider {
  readonly id = 'anthropic';
  readonly paid = true;
  readonly model: string;
  readonly #client: Anthropic;
  readonly #hasKey: boolean;

  constructor({ model = DEFAULT_CLAUDE_MODEL, apiKey, client }: AnthropicProviderOptions = {}) {
    this.model = model;
    // An empty or null key counts as none. Only health() looks at this; runTurn() sends its
    // request regardless.
    this.#hasKey = Boolean(client || apiKey);
    // The client would log what a broken answer said.
    this.#client =
      client ??
      new Anthropic({ apiKey: apiKey || undefined, fetch: patientWithServers(fetch), logLevel: 'off' });
  }

  toMessages(transcript: TranscriptEntry[]): BetaMessageParam[] {
    return toClaudeMessages(transcript);
  }

  /**
   * Streams one turn and resolves with the finished answer. Whatever goes wrong inside the try
   * leaves as a ModelError, whose retryable flag tells the caller whether another attempt makes
   * sense.
   */
  async runTurn(request: TurnRequest): Promise<TurnResult> {
    const { signal, onText } = request;
    try {
      // Streams even when nobody listens; finalMessage() puts the pieces together.
      const stream = this.#client.beta.messages.stream(this.#paramsFor(request), { signal });
      if (onText) stream.on('text', (delta) => onText(delta));
      // The await has to stay inside the try, or a rejection would get past the catch without
      // being translated.
      return readMessage(await untilAborted(stream.finalMessage(), signal));
    } catch (error) {
      throw claudeErrorFrom(error, this.#client.apiKey);
    }
  }

  /**
   * Prices are per million tokens. The API counts cached input apart from inputTokens, so adding
   * up all four charges nothing twice.
   */
  estimateCost(usage: TokenUsage): number {
    const price = claudePriceOf(this.model);
    return (
      (usage.inputTokens * price.in +
        usage.outputTokens * price.out +
        usage.cacheReadTokens * price.cacheRead +
        usage.cacheWriteTokens * price.cacheWrite) /
      1_000_000
    );
  }

  async health(): Promise<ProviderHealth> {
    if (!this.#hasKey) return { ok: false, detail: 'No ANTHROPIC_API_KEY set.' };
    try {
      // The timeout holds for one attempt, so without retries the check waits five seconds at
      // most.
      await this.#client.models.retrieve(this.model, {}, { timeout: HEALTH_TIMEOUT_MS, maxRetries: 0 });
      return { ok: true, detail: `${this.model} via the Claude API` };
    } catch (error) {
      return { ok: false, detail: `Claude API unavailable: ${serverWords(error, this.#client.apiKey)}` };
    }
  }

  /**
   * A schema rules out tools, and an empty tool list is left out altogether. `effort` falls back
   * to 'medium' only when it is undefined.
   */
  #paramsFor({ system, transcript, tools, jsonSchema, maxOutputTokens, effort = 'medium' }: TurnRequest) {
    return wellFormed({
      model: this.model,
      max_tokens: maxOutputTokens ?? DEFAULT_OUTPUT_TOKENS,
      system: [{ type: 'text' as const, text: system, cache_control: { type: 'ephemeral' as const } }],
      messages: this.toMessages(transcript),
      ...(tools.length > 0 &&
        !jsonSchema && {
          tools: tools.map(({ name, description, inputSchema }) => ({
            name,
            description,
            input_schema: inputSchema as { type: 'object' },
            eager_input_streaming: true,
          })),
        }),
      thinking: { type: 'adaptive' as const, display: 'updates' as const },
      output_config: {
        effort,
        ...(jsonSchema && { format: { type: 'json_schema' as const, schema: jsonSchema } }),
      },
      cache_control: { type: 'ephemeral' as const },
      fallbacks: 'default' as const,
      betas: CLAUDE_BETAS,
    });
  }
}

/**
 * Sorts the answer's blocks into text, progress and tool calls, and also keeps them untouched as
 * `native`, which toMessages() sends back on later turns. `model` is the one that answered, which
 * may differ from the one requested.
 */
function readMessage(answer: BetaMessage): TurnResult {
  const { content, model, usage } = answer;
  // Blocks 'One. ' and 'Two' become 'One. \nTwo'. The streamed pieces have no such line break
  // between them, so the two texts need not be equal.
  const text = content
    .flatMap((block) => (block.type === 'text' ? [block.text] : []))
    .join('\n')
    .trim();
  const toolCalls = content.flatMap((block): ModelToolCall[] =>
    block.type === 'tool_use'
      ? [{ id: block.id, name: block.name, input: block.input as ModelToolCall['input'] }]
      : [],
  );
  const detail = refusalOf(answer);
  return {
    stopReason: stopReasonOf(answer.stop_reason, toolCalls),
    text,
    progress: content
      .flatMap((block) => (block.type === 'thinking' ? [block.thinking.trim()] : []))
      .filter(Boolean),
    toolCalls,
    message: { role: 'assistant', text, toolCalls, native: { provider: 'anthropic', model, data: content } },
    usage: {
      inputTokens: tokenCount(usage.input_tokens),
      outputTokens: tokenCount(usage.output_tokens),
      cacheReadTokens: tokenCount(usage.cache_read_input_tokens),
      cacheWriteTokens: tokenCount(usage.cache_creation_input_tokens),
    },
    model,
    ...(detail && { detail }),
  };
}

/**
 * Tool calls don't override a limit or a refusal: an answer cut off at max_tokens stays
 * 'max_tokens' even if it holds some.
 */
function stopReasonOf(reason: BetaMessage['stop_reason'], toolCalls: ModelToolCall[]): StopReason {
  switch (reason) {
    case 'tool_use':
    case 'max_tokens':
    case 'refusal':
      return reason;
    // Both mean that the answer isn't complete, so they are told as a reached limit.
    case 'pause_turn':
    case 'model_context_window_exceeded':
      return 'max_tokens';
    // Covers the ordinary end, null and reasons not known here; the tool calls then decide, so
    // that none goes unnoticed.
    default:
      return toolCalls.length > 0 ? 'tool_use' : 'end';
  }
}

function refusalOf({ stop_reason, stop_details }: BetaMessage): string | undefined {
  if (stop_reason !== 'refusal') return undefined;
  return (stop_details as { explanation?: string } | null | undefined)?.explanation;
}

/** An error that arrives within a stream has a type in place of a status. */
const STATUS_BY_TYPE: Record<string, number> = {
  rate_limit_error: 429,
  api_error: 500,
  timeout_error: 504,
  overloaded_error: 529,
};

/**
 * The order of the checks matters, as the first match decides both the wording and whether a retry
 * makes sense.
 */
function claudeErrorFrom(error: unknown, apiKey: string | null): ModelError {
  const failure = (message: string, retryable: boolean) => new ModelError(message, retryable, error);
  if (error instanceof ModelError) return error;
  // Has to come before the status is read: the SDK's connection errors are APIErrors without a
  // status and would end up as not retryable.
  if (error instanceof APIConnectionError) return failure("Can't reach the Claude API.", true);

  // An overloaded_error in mid-stream has no status and becomes 529, which the check for 500 and
  // above makes retryable. An unlisted type leaves it undefined.
  const status: number | undefined =
    error instanceof APIError ? (error.status ?? STATUS_BY_TYPE[error.type ?? '']) : undefined;
  const message = serverWords(error, apiKey);
  // An abort ends here, as does an error that didn't come from the API.
  if (status === undefined) return failure(message, false);
  // Comes before the status checks, so a long wait asked for in the headers wins over the plain
  // 429 and server error texts.
  const waitMs = error instanceof APIError ? longWaitOf(error.headers) : null;
  if (waitMs !== null) return busyFor(waitMs, 'Claude', error);
  if (status === 429) return failure('Claude is rate limited.', true);
  if (status >= 500) return failure(`Claude server error: ${message}`, true);
  if (status === 401) return failure('Claude API key is invalid.', false);
  if (status === 400) return failure(`Claude rejected the request: ${message}`, false);
  // The status already stands in the brackets, so it is taken out of the server's words.
  return failure(`Claude API error (${status}): ${withoutStatus(message)}`, false);
}
