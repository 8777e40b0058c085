// All that passes between the page and the engine in its worker. They share no memory.

import type { TextAnswer, TextRequest } from '../core/devices/http-text.ts';
import type { ChatMessage } from '../core/models/openai/openai-messages.ts';
import type { ChatParams } from '../core/models/openai/openai-parameters.ts';

export type Platform = 'ios' | 'android' | 'web';

/** Held by the one engine that runs. */
export const ENGINE_LOCK = 'kelvo-engine';
export const NOT_RUNNING = "The engine isn't running.";
export const OPEN_ELSEWHERE = 'Vorls is already open in another window. Close that one, then try again.';

export interface EngineStart {
  /** The preview in a browser: no brain, no copies, no cloud, no computer. */
  demo: boolean;
  platform: Platform;
  memoryGB: number;
  /** The saved copies hold what the database's file doesn't. */
  copiesAhead?: boolean;
}

export interface ApiRequest {
  id: number;
  method: string;
  path: string;
  type: string | null;
  body: string | null;
}

/** From the page to the engine. */
export type EngineMessage =
  | ({ t: 'start' } & EngineStart)
  | ({ t: 'api' } & ApiRequest)
  | { t: 'api.abort'; id: number }
  | { t: 'flush' }
  | { t: 'visible' }
  | { t: 'reply'; id: number; value?: unknown; error?: string }
  | { t: 'brain.delta'; id: number; delta: BrainDelta };

/** From the engine to the page. */
export type HostMessage =
  | { t: 'trace'; stage: string }
  | { t: 'notice'; text: string }
  | { t: 'ready' }
  | { t: 'failed'; error: string }
  | { t: 'api.head'; id: number; status: number; type: string | null }
  | { t: 'api.chunk'; id: number; text: string }
  | { t: 'api.end'; id: number }
  | ({ t: 'ask'; id: number } & PhoneAsk);

/** What the engine may ask of the phone, and what it gets. */
export interface PhoneAsks {
  'brain.run': { args: BrainRunRequest; answer: BrainRunResult };
  'brain.stop': { args: { run: number }; answer: null };
  'models.status': { args: null; answer: PhoneBrainStatus };
  /** Answered as soon as the download has started. */
  'models.pull': { args: BrainSource; answer: null };
  'models.cancel': { args: null; answer: null };
  'models.unload': { args: null; answer: null };
  'net.fetch': { args: { url: string; headers?: Record<string, string> }; answer: WebAnswer };
  /** Always a POST. */
  'net.lan': { args: { url: string } & Omit<TextRequest, 'method'>; answer: TextAnswer };
  /** `memory`: the database has no file, so this copy is all there is of it. */
  'db.save': { args: { bytes: Uint8Array; memory: boolean }; answer: null };
  /** The newest first. One that can't be read is empty. */
  'db.load': { args: null; answer: Uint8Array[] };
  /** Keys in base64. `legacy` is one that was found in the database. */
  'keys.vault': { args: { legacy: string | null }; answer: string };
}

export interface WebAnswer extends TextAnswer {
  /** "" where the site doesn't say. */
  contentType: string;
  /** Where it leads on; mostly "". */
  location: string;
}

export type PhoneAsk = {
  [What in keyof PhoneAsks]: { what: What; args: PhoneAsks[What]['args'] };
}[keyof PhoneAsks];

export interface BrainRunRequest {
  /** Counts from 1 with each engine. */
  run: number;
  model: string;
  messages: ChatMessage[];
  tools?: ChatParams['tools'];
  maxTokens: number;
  temperature?: number;
  think: boolean;
  stream: boolean;
}

export interface BrainToolCall {
  id: string;
  name: string;
  /** JSON text. */
  arguments: string;
}

export interface BrainRunResult {
  content: string;
  reasoning: string;
  toolCalls: BrainToolCall[];
  promptTokens: number;
  cachedTokens: number;
  outputTokens: number;
  stoppedByLimit: boolean;
}

export interface BrainDelta {
  reasoning?: string;
  content?: string;
}

export interface BrainSource {
  model: string;
  url: string;
  file: string;
}

export interface InstalledBrain {
  model: string;
  /** Its whole path. */
  file: string;
  bytes: number;
}

export interface BrainDownload {
  model: string;
  downloadedBytes: number;
  totalBytes: number;
  done: boolean;
  error: string | null;
}

export interface PhoneBrainStatus {
  installed: InstalledBrain[];
  /** The last one. */
  download: BrainDownload | null;
  gpu: boolean;
  /** The chat memory, in tokens, of the starting brain. */
  contextLength: number;
  /** Only where the phone tells. */
  memoryGB?: number;
  startingBrain: string;
  contextByModel: Record<string, number>;
  /** Installed, but more than the memory can hold. */
  tooBig: string[];
}
