// A brain without a model: it says what its script holds. The demo and the phone's preview chat with it.

import { newId } from '../foundation/identifiers.ts';
import type { AssistantEntry, JsonObject } from '../foundation/vocabulary/records.ts';
import {
  emptyUsage,
  type ModelProvider,
  type ProviderHealth,
  type StopReason,
  type TokenUsage,
  type TurnRequest,
  type TurnResult,
} from './model.ts';

/**
 * Each part may be left out. An empty object is still a reply, one with no text, and doesn't fall
 * through to "Done.".
 */
export interface ScriptedReply {
  text?: string;
  toolCalls?: { id?: string; name: string; input: JsonObject }[];
  stopReason?: StopReason;
  usage?: Partial<TokenUsage>;
  reasoning?: string;
  progress?: string[];
}

/** Answers a turn, or leaves it to the queue by answering nothing. */
export type ScriptHandler = (request: TurnRequest, index: number) => ScriptedReply | null | undefined;

export interface ScriptedProviderOptions {
  id?: string;
  model?: string;
  paid?: boolean;
  vision?: boolean;
  replies?: ScriptedReply[];
  handler?: ScriptHandler;
  costPerCall?: number;
}

/**
 * Builds each turn from the handler, the queue or a fixed text, and reports it in the same form as
 * a real provider, with callbacks, usage and timing.
 */
export class ScriptedProvider implements ModelProvider {
  readonly id: string;
  readonly model: string;
  readonly paid: boolean;
  readonly vision: boolean;
  readonly onThisDevice = true;
  /** Every request so far, with its transcript as it was then. */
  readonly requests: TurnRequest[] = [];
  readonly #replies: ScriptedReply[];
  readonly #handler: ScriptHandler | undefined;
  readonly #costPerCall: number;

  constructor(options: ScriptedProviderOptions = {}) {
    this.id = options.id ?? 'scripted';
    this.model = options.model ?? 'scripted-1';
    this.paid = options.paid ?? false;
    this.vision = options.vision ?? false;
    // Copied, because replies are taken off this list and the caller's array should keep its own.
    this.#replies = [...(options.replies ?? [])];
    this.#handler = options.handler;
    this.#costPerCall = options.costPerCall ?? 0;
  }

  push(...replies: ScriptedReply[]): void {
    this.#replies.push(...replies);
  }

  get pending(): number {
    return this.#replies.length;
  }

  async runTurn(request: TurnRequest): Promise<TurnResult> {
    const index = this.requests.length;
    // Noted before the handler runs, so a request that it refuses by throwing is counted too.
    // Callers go on adding to their transcript, so that part is cloned; the rest is shared, since
    // callbacks and signals can't be cloned.
    this.requests.push({ ...request, transcript: structuredClone(request.transcript) });
    // The queue is touched only when the handler gives null or undefined, so its replies wait for
    // a turn that the handler leaves alone.
    const reply = this.#handler?.(request, index) ?? this.#replies.shift() ?? { text: 'Done.' };

    const text = reply.text ?? '';
    // The reasoning comes before the text, and each arrives in one piece.
    if (reply.reasoning) request.onReasoning?.(reply.reasoning);
    if (text) request.onText?.(text);
    return this.#resultOf(reply, text, request.onText !== undefined);
  }

  /**
   * A flat sum per call, whatever the usage. An unpaid provider costs 0 even if a cost was given.
   */
  estimateCost(): number {
    return this.paid ? this.#costPerCall : 0;
  }

  async health(): Promise<ProviderHealth> {
    return { ok: true, detail: 'Scripted provider (no model calls).' };
  }

  #resultOf(reply: ScriptedReply, text: string, streamed: boolean): TurnResult {
    // Calls without an id get a new one here. The list is then shared by the result, its message
    // and the native data, so all three name the same ids.
    const toolCalls = (reply.toolCalls ?? []).map(({ id, name, input }) => ({
      id: id ?? newId('call'),
      name,
      input,
    }));
    const message: AssistantEntry = {
      role: 'assistant',
      text,
      toolCalls,
      native: { provider: this.id, model: this.model, data: { text, toolCalls } },
    };
    // The reply overrides single numbers only: with 5 input tokens given, the output stays at 20.
    // The timing takes its token counts from this sum, so it matches the usage.
    const usage = { ...emptyUsage(), inputTokens: 100, outputTokens: 20, ...reply.usage };
    return {
      stopReason: reply.stopReason ?? (toolCalls.length > 0 ? 'tool_use' : 'end'),
      text,
      progress: reply.progress ?? [],
      toolCalls,
      message,
      usage,
      model: this.model,
      timing: {
        firstTokenMs: streamed ? 1 : null,
        totalMs: 2,
        promptTokens: usage.inputTokens,
        cachedTokens: null,
        outputTokens: usage.outputTokens,
      },
      ...(reply.reasoning && { reasoning: { text: reply.reasoning, ms: 1200 } }),
    };
  }
}
