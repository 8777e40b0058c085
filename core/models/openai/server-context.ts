// How many tokens a server lets its models hold. Some servers tell it beside a model's name, some in a place of their own,
// and some only when they refuse what is too long.

import type { APIError } from 'openai/core/error';
import { isRecord } from '../../foundation/text/json.ts';
import type { JsonObject } from '../../foundation/vocabulary/records.ts';

export interface ServerContextOptions {
  baseURL: string;
  apiKey: string | undefined;
  fetch: typeof fetch;
}

/** No brain worth asking holds less. */
const SMALLEST = 1024;

const TOO_LONG =
  /context (?:length|size|window)|maximum (?:context|input|number of tokens)|(?:prompt|input|request).{0,40}too long|max_new_tokens|exceeds?.{0,40}\bcontext\b/i;

export class ServerContext {
  readonly #options: ServerContextOptions;
  readonly #known = new Map<string, number>();
  readonly #asked = new Set<string>();

  constructor(options: ServerContextOptions) {
    this.#options = options;
  }

  /** Null until the server has told. */
  of(model: string): number | null {
    return this.#known.get(model) ?? null;
  }

  /** Asks the server once. `name` is the model's at that server, which runs it by now. */
  async ask(model: string, name: string): Promise<void> {
    if (this.#asked.has(model)) return;
    this.#asked.add(model);
    const answers = await Promise.all(
      ['/models', '/../props', '/../api/ps'].map((route) => this.#get(route)),
    );
    const [tokens] = answers.flatMap((answer) => lengthsIn(answer, name));
    if (tokens) this.#known.set(model, tokens);
  }

  /** Reads from the refusal of so many tokens how much the model holds, or at least that it is less. */
  learn(model: string, { message, error }: Pick<APIError, 'message' | 'error'>, refused: number): void {
    if (!TOO_LONG.test(message)) return;
    const [inFields] = isRecord(error) ? lengthOf(error) : [];
    const inWords = /(?:context (?:length|size|window)|<=)\D{0,30}(\d{3,})/i.exec(message)?.[1];
    const told = inFields ?? Number(inWords);
    // Else the tokens of this text are shorter than estimated.
    this.#known.set(model, told < refused ? told : Math.max(SMALLEST, Math.floor(refused * 0.7)));
  }

  async #get(route: string): Promise<unknown> {
    const { baseURL, apiKey, fetch: fetchWith } = this.#options;
    try {
      const answer = await fetchWith(new URL(`${baseURL.replace(/\/+$/, '')}${route}`), {
        headers: apiKey ? { authorization: `Bearer ${apiKey}` } : {},
        signal: AbortSignal.timeout(3000),
      });
      return answer.ok ? await answer.json() : null;
    } catch {
      return null;
    }
  }
}

function lengthsIn(answer: unknown, name: string): number[] {
  if (!isRecord(answer)) return [];
  const settings = answer.default_generation_settings;
  const listed = [answer.data, answer.models].flat().filter(isRecord);
  const model = listed.find(
    ({ id, model }) => [id, model].includes(name) || [id, model].includes(`${name}:latest`),
  );
  return [model, settings].filter(isRecord).flatMap(lengthOf);
}

function lengthOf(facts: JsonObject): number[] {
  const { max_model_len, context_length, loaded_context_length, n_ctx } = facts;
  const lengths = [max_model_len, loaded_context_length, context_length, n_ctx];
  return lengths.filter((length): length is number => typeof length === 'number' && length > 0);
}
