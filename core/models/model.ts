// What every brain offers, whichever model answers.

import type {
  AssistantEntry,
  JsonObject,
  ModelToolCall,
  ToolSpec,
  TranscriptEntry,
} from '../foundation/vocabulary/records.ts';

export type ModelJob =
  'conversation' | 'task' | 'proactive' | 'summarize' | 'review' | 'learn' | 'reflect' | 'triage';

export interface TurnMeta {
  job: ModelJob;
  vorlId: string | null;
  taskId: string | null;
  groupId?: string;
}

export interface TurnRequest {
  system: string;
  tools: ToolSpec[];
  transcript: TranscriptEntry[];
  maxOutputTokens?: number;
  effort?: 'low' | 'medium';
  /** A quick chat reply. */
  quick?: boolean;
  noThinking?: boolean;
  /** The reply must be one JSON value of this schema; tools are then not offered. */
  jsonSchema?: JsonObject;
  /** The reply is a verdict: a local brain gives the same one each time, and no more than a few words about it. */
  isVerdict?: boolean;
  signal?: AbortSignal;
  onText?: (delta: string) => void;
  onReasoning?: (delta: string) => void;
  /** Read by `warm` only: a voice call is starting. */
  forCall?: boolean;
  /** Set by the router. */
  meta?: TurnMeta;
}

export interface TokenUsage {
  inputTokens: number;
  outputTokens: number;
  cacheReadTokens: number;
  cacheWriteTokens: number;
}

export interface ReplyTiming {
  firstTokenMs: number | null;
  readMs?: number;
  thoughtMs?: number;
  totalMs: number;
  promptTokens: number;
  cachedTokens: number | null;
  outputTokens: number;
}

export type StopReason = 'end' | 'tool_use' | 'max_tokens' | 'refusal';

export interface TurnResult {
  stopReason: StopReason;
  text: string;
  progress: string[];
  toolCalls: ModelToolCall[];
  message: AssistantEntry;
  usage: TokenUsage;
  model: string;
  timing?: ReplyTiming;
  reasoning?: { text: string; ms: number };
  /** The model's own explanation of a refusal. */
  detail?: string;
}

export interface ProviderHealth {
  ok: boolean;
  detail: string;
}

export interface ModelProvider {
  readonly id: string;
  readonly model: string;
  readonly paid: boolean;
  readonly vision?: boolean;
  /** True when what is said to this brain stays on the device. */
  readonly onThisDevice?: boolean;
  runTurn(request: TurnRequest): Promise<TurnResult>;
  warm?(request: TurnRequest): Promise<void>;
  estimateCost(usage: TokenUsage): number;
  health(): Promise<ProviderHealth>;
  contextTokens?(): number | null;
  setModel?(name: string): void;
  listModels?(timeoutMs?: number): Promise<string[]>;
}

/** A failed model call; the message may be shown to the owner as it is. */
export class ModelError extends Error {
  readonly retryable: boolean;
  /** How long the server asks to be left alone. */
  readonly waitMs: number | undefined;

  constructor(message: string, retryable: boolean, cause?: unknown, waitMs?: number) {
    super(message, cause === undefined ? undefined : { cause });
    this.name = 'ModelError';
    this.retryable = retryable;
    this.waitMs = waitMs;
  }
}

export function emptyUsage(): TokenUsage {
  return { inputTokens: 0, outputTokens: 0, cacheReadTokens: 0, cacheWriteTokens: 0 };
}

export const REASONING_LEVELS = ['none', 'minimal', 'low', 'medium', 'high'] as const;
export type ReasoningLevel = (typeof REASONING_LEVELS)[number];

/** How fast a chat reply came; `thinking` tells whether deeper thinking was asked for. */
export type ReplySpeed = ReplyTiming & { thinking: boolean };
