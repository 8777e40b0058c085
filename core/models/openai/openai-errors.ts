// What went wrong at a chat-completions server, in words for the owner.

import {
  APIConnectionError,
  APIConnectionTimeoutError,
  APIError,
  APIUserAbortError,
} from 'openai/core/error';
import { ModelError } from '../model.ts';
import { busyFor, longWaitOf } from '../wire/server-pauses.ts';
import { serverWords, withoutStatus } from '../wire/server-words.ts';

/** The hosted service's own codes; these pass by themselves. */
const PASSING_CODES = ['vorls_busy', 'vorls_unavailable', 'vorls_upstream'];

export interface AskedServer {
  baseURL: string;
  model: string;
  apiKey?: string | null;
  isOllama: boolean;
  /** Many servers speak its API; only its own failures may name it. */
  isOpenAI: boolean;
  signal?: AbortSignal;
}

export function modelErrorFrom(
  error: unknown,
  { baseURL, model, apiKey, isOllama, isOpenAI, signal }: AskedServer,
): ModelError {
  const failure = (message: string, retryable: boolean) => new ModelError(message, retryable, error);

  if (error instanceof ModelError) return error;
  if (signal?.aborted || error instanceof APIUserAbortError) return failure('Request aborted.', false);
  if (isLostConnection(error)) {
    const message = isOllama
      ? "Can't reach Ollama. Open the Ollama app (or run: ollama serve)."
      : `Can't reach the model server at ${baseURL}.`;
    // It was silent for ten minutes, and the client has asked it again already.
    return failure(message, !(error instanceof APIConnectionTimeoutError));
  }
  const message = serverWords(error, apiKey);
  if (!(error instanceof APIError)) return failure(message, true);

  if (typeof error.code === 'string' && error.code.startsWith('vorls_')) {
    const words = serverWords(bodyMessage(error), apiKey);
    return failure(words || "Vedid Iruze didn't answer.", PASSING_CODES.includes(error.code));
  }
  const status: number | undefined = error.status;
  if (status === undefined) return failure(message, true);
  if (status === 401 || status === 403) {
    const refused = isOpenAI
      ? "OpenAI doesn't accept the key (it may have been revoked, or it can't use this model). Add it again in Settings."
      : `The model server at ${baseURL} doesn't accept the key (it may be missing or revoked, or it can't use this model).`;
    return failure(refused, false);
  }
  if (status === 429 && /insufficient_quota|exceeded your current quota/i.test(error.message)) {
    const spent = isOpenAI
      ? 'OpenAI says the account has no credit left. Add some on the Billing page at platform.openai.com.'
      : `The model server at ${baseURL} says the account has no credit left.`;
    return failure(spent, false);
  }
  const waitMs = longWaitOf(error.headers);
  if (waitMs !== null) return busyFor(waitMs, 'The model server', error);
  if (status === 429 || status >= 500) return failure(`Model server busy: ${message}`, true);
  if (status === 404) {
    const missing = isOllama
      ? "The brain isn't downloaded yet. Download it in Settings → Brain."
      : `Model "${model}" not found at ${baseURL}.`;
    return failure(missing, false);
  }
  return failure(`Model error (${status}): ${withoutStatus(message)}`, false);
}

/** Whether the server turned a request down because it asked for a stream. */
export function refusesStreams(failure: unknown): boolean {
  const error = failure instanceof ModelError && failure.cause;
  return error instanceof APIError && [400, 422].includes(error.status) && /\bstream/i.test(error.message);
}

/** A connection that breaks while an answer streams in fails as the platform's own error, in its own words. */
function isLostConnection(error: unknown): boolean {
  if (error instanceof APIConnectionError) return true;
  return error instanceof TypeError && /^(terminated|network error|load failed)/i.test(error.message);
}

function bodyMessage({ error }: APIError): string {
  const message = (error as { message?: unknown } | undefined)?.message;
  return typeof message === 'string' ? message : '';
}
