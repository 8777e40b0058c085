// Manages a local Ollama server through its own API: what is installed, longer memories, downloads.

import { errorMessage } from '../../foundation/text/text.ts';
import { clamp } from '../../foundation/vocabulary/clamp.ts';
import type { ProcessorShare } from './local-models.ts';
import { DOWNLOAD_STOPPED, followPull, type PullProgress } from './ollama-download.ts';

/** What Ollama says when it can't reach its library, with addresses and all. */
const NO_INTERNET =
  /dial tcp|no such host|timeout|deadline exceeded|network is unreachable|\bEOF\b|connection (reset|refused)/i;
const NOT_ONLINE = "Ollama couldn't reach the internet. Check the connection, then try again.";

export interface OllamaStatus {
  running: boolean;
  version: string | null;
  installed: string[];
  /** What its address has in place of Ollama, as far as that can be told. */
  instead?: 'nobody' | 'another server' | 'silence';
}

export class OllamaManager {
  readonly #apiBase: string;
  readonly #fetch: typeof fetch;
  #download: { progress: PullProgress; abort: AbortController } | null = null;

  /** `baseURL` may be the provider's, which ends in /v1. */
  constructor(baseURL: string, fetchWith: typeof fetch = fetch) {
    this.#apiBase = baseURL.replace(/\/+$/, '').replace(/\/v1$/, '');
    this.#fetch = fetchWith;
  }

  async status(): Promise<OllamaStatus> {
    try {
      const [about, tags] = await Promise.all([this.#get('version'), this.#get('tags')]);
      const { version = null } = await jsonOf<{ version?: string }>(about);
      const { models } = await jsonOf<{ models?: { name?: string }[] }>(tags);
      return {
        running: tags.ok,
        version,
        installed: (models ?? []).map(({ name }) => name ?? '').filter(Boolean),
        ...(version === null && { instead: 'another server' }),
      };
    } catch (error) {
      const instead = isRefused(error) ? 'nobody' : 'silence';
      return { running: false, version: null, installed: [], instead };
    }
  }

  /**
   * Makes the model remember more than the server's default, under another name, which it returns. Another server than
   * Ollama settles that itself.
   */
  async withContext(model: string, contextTokens: number): Promise<string> {
    const { running, installed, instead } = await this.status();
    if (instead === 'another server') return model;
    if (!running) throw new Error("Ollama isn't running.");
    if (!hasModel(installed, model)) throw new Error(`"${model}" isn't downloaded.`);

    const alias = aliasOf(model);
    const body = { model: alias, from: model, parameters: { num_ctx: contextTokens }, stream: false };
    const answer = await this.#post('create', body, AbortSignal.timeout(60_000));
    if (!answer.ok) throw new Error(`Ollama answered ${answer.status}: ${await answer.text()}`);
    return alias;
  }

  /**
   * Says how long a loaded model stays in memory after each answer. Its chat-completions API can't be told, and forgets
   * a model after five minutes; what is said here holds for that API too, until the model is loaded anew.
   */
  async keepLoaded(name: string, time: string | number): Promise<void> {
    const body = { model: name, keep_alive: time };
    await Promise.allSettled([this.#post('generate', body, AbortSignal.timeout(5_000))]);
  }

  async unload(model: string): Promise<void> {
    await Promise.allSettled(
      [model, aliasOf(model)].map((name) =>
        this.#post('generate', { model: name, keep_alive: 0 }, AbortSignal.timeout(5_000)),
      ),
    );
  }

  /** How much of a loaded model sits on the graphics chip; null when it isn't loaded. */
  async processor(model: string): Promise<ProcessorShare | null> {
    const wanted = [model, aliasOf(model)].flatMap((name) => [name, `${name}:latest`]).map(lowerCase);
    try {
      const { models = [] } = await jsonOf<{ models?: LoadedModel[] }>(await this.#get('ps'));
      const loaded = models.find((one) =>
        [one.name, one.model].map(lowerCase).some((name) => wanted.includes(name)),
      );
      return loaded?.size ? shareOf(loaded) : null;
    } catch {
      return null;
    }
  }

  /** Starts a download, unless one is under way, whose progress is then returned. */
  pull(model: string, onDone: (model: string) => void): PullProgress {
    if (!this.#download || this.#download.progress.done) {
      const progress = {
        model,
        status: 'Starting…',
        completedBytes: 0,
        totalBytes: 0,
        done: false,
        error: null,
      };
      this.#download = { progress, abort: new AbortController() };
      void this.#runPull(progress, this.#download.abort.signal, onDone);
    }
    return { ...this.#download.progress };
  }

  /** Of the current download, or the last one. */
  progress(): PullProgress | null {
    return this.#download && { ...this.#download.progress };
  }

  cancel(): void {
    if (!this.#download || this.#download.progress.done) return;
    Object.assign(this.#download.progress, { done: true, status: 'cancelled' });
    this.#download.abort.abort();
  }

  async #runPull(
    progress: PullProgress,
    signal: AbortSignal,
    onDone: (model: string) => void,
  ): Promise<void> {
    const { model } = progress;
    const fail = (error: string) => Object.assign(progress, { done: true, error });
    try {
      const answer = await this.#post('pull', { model, name: model, stream: true }, signal);
      if (!answer.ok || !answer.body) throw new Error(`Ollama answered ${answer.status}.`);
      if (await followPull(answer.body, progress, signal)) onDone(model);
      else fail(DOWNLOAD_STOPPED);
    } catch (error) {
      if (signal.aborted) return;
      const reason = errorMessage(error);
      // All that the platform says of a connection that broke.
      if (reason === 'terminated') return void fail(DOWNLOAD_STOPPED);
      if (NO_INTERNET.test(reason)) return void fail(NOT_ONLINE);
      const isUnknown = /file does not exist|not found/i.test(reason);
      fail(isUnknown ? "Couldn't find that brain to download." : `The download failed: ${reason}`);
    }
  }

  #get(route: string): Promise<Response> {
    const fetchWith = this.#fetch;
    return fetchWith(`${this.#apiBase}/api/${route}`, { signal: AbortSignal.timeout(3_000) });
  }

  #post(route: string, body: object, signal: AbortSignal): Promise<Response> {
    const fetchWith = this.#fetch;
    return fetchWith(`${this.#apiBase}/api/${route}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
      signal,
    });
  }
}

/** Whether a model is among the installed ones, however its name is spelled. */
export function hasModel(installed: string[], name: string): boolean {
  const wanted = name.toLowerCase();
  const names = installed.map((model) => model.toLowerCase());
  return names.includes(wanted) || (!wanted.includes(':') && names.includes(`${wanted}:latest`));
}

interface LoadedModel {
  name?: string;
  model?: string;
  size?: number;
  size_vram?: number;
  context_length?: number;
}

function isRefused(error: unknown): boolean {
  const { code } = ((error as Error).cause ?? {}) as { code?: string };
  return code === 'ECONNREFUSED';
}

/** The name of the model's copy with a longer context. */
function aliasOf(model: string): string {
  return `kelvo/${model.slice(model.lastIndexOf('/') + 1)}`;
}

function shareOf({ size = 0, size_vram = 0, context_length }: LoadedModel): ProcessorShare {
  const share = clamp(size_vram / size, 0, 1);
  return {
    where: share >= 0.95 ? 'gpu' : share > 0 ? 'mixed' : 'cpu',
    gpuShare: Math.round(share * 100) / 100,
    contextLength: context_length || null,
  };
}

async function jsonOf<Value extends object>(answer: Response): Promise<Partial<Value>> {
  return answer.json().catch(() => ({}));
}

function lowerCase(name = ''): string {
  return name.toLowerCase();
}
