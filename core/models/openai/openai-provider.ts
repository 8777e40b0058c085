// The brain behind any server that speaks the chat-completions API: a local one, a hosted service, or the phone's own.

import { APIError, BadRequestError, NotFoundError } from 'openai/core/error';
import { patientFetch } from '#platform/patient-fetch';
import type { TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import { tokensOfRequest } from '../context-fit.ts';
import type { Surroundings } from '../markup/written-reply.ts';
import type { ModelProvider, ProviderHealth, TokenUsage, TurnRequest, TurnResult } from '../model.ts';
import { withTexts } from '../wire/plausible-reply.ts';
import { patientWithServers } from '../wire/server-pauses.ts';
import { serverWords } from '../wire/server-words.ts';
import { untilAborted } from '../wire/until-aborted.ts';
import { wellFormed } from '../wire/well-formed.ts';
import { inPlainWords } from './in-plain-words.ts';
import { NoThinkToken } from './no-think-token.ts';
import { modelErrorFrom, refusesStreams } from './openai-errors.ts';
import { type ChatMessage, toChatMessages } from './openai-messages.ts';
import { buildParams, type ChatParams, learnFromError, type ModelQuirks } from './openai-parameters.ts';
import { type ChatCompletion, readReply } from './openai-reply.ts';
import { type ChatChunk, streamCompletion } from './openai-stream.ts';
import { PreparedNames } from './prepared-names.ts';
import { ServerContext } from './server-context.ts';
import { learnFromTemplate } from './template-lessons.ts';

const REQUEST_TIMEOUT_MS = 600_000;
const HEALTH_TIMEOUT_MS = 5_000;
const MAX_AMENDED_TRIES = 2;
/** What an Ollama server gives a model that it runs without our context length. */
const OLLAMA_CONTEXT_TOKENS = 4096;

/** The part of an API client that the provider uses; the phone has one of its own. */
export interface ChatClient {
  chat: {
    completions: {
      /** Answers in chunks when the parameters ask for a stream. */
      create(
        params: ChatParams,
        options: { signal?: AbortSignal; timeout: number },
      ): Promise<ChatCompletion | AsyncIterable<ChatChunk>>;
    };
  };
  models: {
    list(options: { timeout: number; maxRetries: number }): Promise<{ data: { id: string }[] }>;
  };
}

export interface OpenAICompatibleOptions {
  model: string;
  baseURL: string;
  /** `ollama` makes the server a local one and words failures for it. */
  id?: string;
  apiKey?: string | null;
  paid?: boolean;
  /** US dollars per million tokens. */
  pricePerMTokIn?: number;
  pricePerMTokOut?: number;
  timeoutMs?: number;
  /** Gives the name to send in place of the model's. */
  prepareModel?: (model: string) => Promise<string>;
  contextLength?: number | null;
  /** The phone's own brain. */
  onDevice?: boolean;
  keepAlive?: string | number | null;
  /** Keeps the model that has just answered in the server's memory. */
  keepLoaded?: (name: string) => void;
  /** The chat template's parameter for the reasoning level. */
  reasoningParam?: string | null;
  /** The text of the token that opens the model's thinking. */
  noThinkPiece?: string | null;
  fetch?: typeof fetch;
  /** A service with its own rules for each model. */
  hosted?: boolean;
  vision?: boolean;
  /** The service chooses the model itself. */
  picksModel?: boolean;
  /** The service's name, shown in place of its address. */
  label?: string;
  client?: ChatClient;
}

export class OpenAICompatibleProvider implements ModelProvider {
  readonly id: string;
  readonly paid: boolean;
  readonly vision: boolean;
  readonly onThisDevice: boolean;
  readonly #options: OpenAICompatibleOptions;
  #apiClient: Promise<ChatClient> | undefined;
  readonly #timeoutMs: number;
  readonly #preparedNames: PreparedNames | null;
  readonly #noThinkToken: NoThinkToken | null;
  readonly #serverContext: ServerContext;
  #model: string;
  #contextLength: number | null;
  readonly #quirks = new Map<string, ModelQuirks>();

  constructor(options: OpenAICompatibleOptions) {
    const { baseURL, hosted = false, prepareModel, noThinkPiece } = options;
    const apiKey = options.apiKey || undefined;
    this.id = options.id ?? 'ollama';
    this.paid = options.paid ?? false;
    this.vision = options.vision ?? hosted;
    this.onThisDevice = options.onDevice || isThisDevice(baseURL);
    this.#options = options;
    this.#model = options.model;
    this.#contextLength = options.contextLength ?? null;
    this.#timeoutMs = options.timeoutMs ?? REQUEST_TIMEOUT_MS;
    this.#preparedNames = prepareModel ? new PreparedNames(prepareModel) : null;
    this.#serverContext = new ServerContext({ baseURL, apiKey, fetch });
    this.#noThinkToken =
      noThinkPiece && !hosted
        ? new NoThinkToken({ piece: noThinkPiece, baseURL, apiKey, fetch: options.fetch ?? fetch })
        : null;
  }

  get model(): string {
    return this.#model;
  }

  setModel(name: string): void {
    this.#model = name;
  }

  setContextLength(tokens: number | null): void {
    this.#contextLength = tokens;
  }

  /** As set up, or less where the server has told so; null while neither is known. */
  contextTokens(): number | null {
    const isUnprepared = this.#contextLength !== null && this.#preparedNames?.hasFailed(this.#model);
    const planned = isUnprepared ? OLLAMA_CONTEXT_TOKENS : this.#contextLength;
    const told = this.#serverContext.of(this.#model);
    return planned === null || told === null ? (planned ?? told) : Math.min(planned, told);
  }

  toMessages(system: string, transcript: TranscriptEntry[]): ChatMessage[] {
    return toChatMessages(system, transcript, { providerId: this.id, vision: this.vision });
  }

  async runTurn(request: TurnRequest): Promise<TurnResult> {
    const quirks = this.#quirksOf(this.#model);
    if (request.onText && !request.jsonSchema && !quirks.noStream) {
      try {
        return await this.#answer(request, true);
      } catch (error) {
        if (!refusesStreams(error)) throw error;
        quirks.noStream = true;
      }
    }
    const result = await this.#answer(request, false);
    if (result.text) request.onText?.(result.text);
    return result;
  }

  /** Hosted services need no warming, except before a voice call, where the first answer must come at once. */
  async warm(request: TurnRequest): Promise<void> {
    const { hosted } = this.#options;
    if (hosted && !request.forCall) return;
    await this.#answer({ ...request, maxOutputTokens: hosted ? 16 : 1 }, false);
  }

  estimateCost(usage: TokenUsage): number {
    if (!this.paid) return 0;
    const { pricePerMTokIn = 0, pricePerMTokOut = 0, hosted } = this.#options;
    const readTokens = usage.inputTokens + usage.cacheReadTokens * (hosted ? 0.5 : 1);
    return (readTokens * pricePerMTokIn + usage.outputTokens * pricePerMTokOut) / 1_000_000;
  }

  async listModels(timeoutMs = 10_000): Promise<string[]> {
    const client = await this.#client();
    const { data } = await client.models.list({ timeout: timeoutMs, maxRetries: 0 });
    return data.map(({ id }) => id);
  }

  async health(): Promise<ProviderHealth> {
    const { baseURL, apiKey, label, hosted, onDevice } = this.#options;
    const name = label ?? baseURL;
    const model = this.#model;
    // The phone's own brain is always within reach, and lists no models.
    if (onDevice) return { ok: true, detail: `${model} on this phone` };
    try {
      const listed = await this.listModels(HEALTH_TIMEOUT_MS);
      if (listed.includes(model) || listed.includes(`${model}:latest`)) {
        return { ok: true, detail: label ? `Connected to ${label}` : `${model} via ${baseURL}` };
      }
      const missing = hosted
        ? `"${model}" isn't available to this key.`
        : `"${model}" isn't available. With Ollama, run: ollama pull ${model}`;
      return { ok: false, detail: `Connected to ${name}, but model ${missing}` };
    } catch (error) {
      const hint = hosted ? '' : '. Is Ollama running? Open the Ollama app, or run: ollama serve';
      return { ok: false, detail: `Can't reach ${name} (${serverWords(error, apiKey)})${hint}` };
    }
  }

  async #answer(request: TurnRequest, streams: boolean): Promise<TurnResult> {
    const startedAt = performance.now();
    const model = this.#model;
    try {
      const params = await this.#paramsFor(model, request);
      const completion = await this.#complete(streams ? streamed(params) : params, request, startedAt);
      if (!this.#options.hosted && !this.#options.onDevice) void this.#serverContext.ask(model, params.model);
      // One that was changed meanwhile has been unloaded.
      if (model === this.#model) this.#options.keepLoaded?.(params.model);
      const surroundings = request.jsonSchema ? null : surroundingsOf(request);
      return readReply(completion, { provider: this.id, model, startedAt, surroundings });
    } catch (error) {
      if (error instanceof NotFoundError) this.#preparedNames?.forget(model);
      if (error instanceof APIError) this.#serverContext.learn(model, error, tokensOfRequest(request));
      const { baseURL, apiKey } = this.#options;
      throw modelErrorFrom(error, {
        baseURL,
        model,
        apiKey,
        isOllama: this.id === 'ollama',
        isOpenAI: this.id === 'openai' || URL.parse(baseURL)?.hostname === 'api.openai.com',
        signal: request.signal,
      });
    }
  }

  async #paramsFor(model: string, request: TurnRequest): Promise<ChatParams> {
    const { hosted = false, onDevice, picksModel = false, keepAlive, reasoningParam } = this.#options;
    const name = (await this.#preparedNames?.nameOf(model)) ?? model;
    const messages = this.toMessages(request.system, request.transcript);
    const quirks = this.#quirksOf(model);
    const params = buildParams(name, messages, request, {
      local: onDevice || this.id === 'ollama',
      hosted,
      picksModel,
      keepAlive,
      reasoningParam,
      noThinkToken: request.noThinking && this.#noThinkToken ? await this.#noThinkToken.find() : null,
      quirks,
    });
    return wellFormed(quirks.talk ? inPlainWords(params, quirks.talk === 'words') : params);
  }

  /** What a model doesn't accept is learned from the failure; the request is then sent again without it. */
  async #complete(
    params: ChatParams,
    request: TurnRequest,
    startedAt: number,
    triesLeft = MAX_AMENDED_TRIES,
  ): Promise<ChatCompletion> {
    try {
      return await this.#send(params, request, startedAt);
    } catch (error) {
      const amended = triesLeft > 0 && error instanceof APIError && this.#learn(error, params);
      if (!amended) throw error;
      return this.#complete(amended, request, startedAt, triesLeft - 1);
    }
  }

  #learn(error: APIError, params: ChatParams): ChatParams | null {
    const quirks = this.#quirksOf(this.#model);
    const aboutTemplate = !this.#options.hosted && learnFromTemplate(error.message, params, quirks);
    if (aboutTemplate) return aboutTemplate;
    return error instanceof BadRequestError ? learnFromError(error, params, quirks) : null;
  }

  /** The library takes longer to load than a start may, so it comes with the first request. */
  async #client(): Promise<ChatClient> {
    const { client, baseURL, apiKey } = this.#options;
    if (client) return client;
    this.#apiClient ??= apiClient(baseURL, apiKey || undefined, this.#timeoutMs);
    return this.#apiClient;
  }

  async #send(params: ChatParams, request: TurnRequest, startedAt: number): Promise<ChatCompletion> {
    const { signal } = request;
    const options = { signal, timeout: this.#timeoutMs };
    const client = await this.#client();
    const answer = await untilAborted(client.chat.completions.create(params, options), signal);
    const completion = isStream(answer)
      ? await untilAborted(streamCompletion(answer, startedAt, surroundingsOf(request), request), signal)
      : withTexts(answer);
    // A client may end an aborted answer as if it were complete.
    signal?.throwIfAborted();
    return completion;
  }

  #quirksOf(model: string): ModelQuirks {
    const known = this.#quirks.get(model);
    if (known) return known;
    const quirks: ModelQuirks = {};
    this.#quirks.set(model, quirks);
    return quirks;
  }
}

async function apiClient(baseURL: string, apiKey: string | undefined, timeout: number): Promise<ChatClient> {
  const { default: OpenAI } = await import('openai');
  const client = new OpenAI({
    baseURL,
    apiKey: apiKey ?? 'not-needed',
    timeout,
    fetch: patientWithServers(patientFetch),
    maxRetries: 2,
    // Left out, these are read from the environment and sent to whichever server this is.
    adminAPIKey: null,
    organization: null,
    project: null,
    // The hosted brain is called from the phone's worker as well.
    dangerouslyAllowBrowser: true,
    // It would log what a broken answer said.
    logLevel: 'off',
  });
  return client as unknown as ChatClient;
}

function surroundingsOf({ tools, transcript }: TurnRequest): Surroundings {
  const textsOf = (entry: TranscriptEntry) =>
    entry.role === 'tool_results' ? entry.results.map(({ content }) => content) : [entry.text];
  return {
    offered: new Set(tools.map(({ name }) => name)),
    // A lone name stands in many texts, and calls a tool that takes nothing.
    hasRead: (words) =>
      /[^\w-]/.test(words) && transcript.flatMap(textsOf).some((text) => text.includes(words)),
  };
}

function isThisDevice(baseURL: string): boolean {
  const host = URL.parse(baseURL)?.hostname ?? '';
  return /^(localhost|127\.\d+\.\d+\.\d+|\[::1\])$/.test(host);
}

function isStream(answer: ChatCompletion | AsyncIterable<ChatChunk>): answer is AsyncIterable<ChatChunk> {
  return Symbol.asyncIterator in Object(answer);
}

function streamed(params: ChatParams): ChatParams {
  return { ...params, stream: true, stream_options: { include_usage: true } };
}
