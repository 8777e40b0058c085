// How long to wait for a server that can't answer just now.

import { DAY_MS, MINUTE_MS, sleep } from '../../foundation/clock.ts';
import { durationText } from '../../foundation/text/local-time.ts';
import { ModelError } from '../model.ts';

const LONGEST_LOADING_MS = 10 * MINUTE_MS;
const BETWEEN_LOOKS_MS = 1000;
/** The owner waits for a reply that long without a word. */
const LONGEST_SILENT_WAIT_MS = 15_000;

/**
 * A fetch for API clients. It waits while the server loads its model, for that is no failure; and it keeps the client
 * from silently waiting for as long as a busy server asks.
 */
export function patientWithServers(fetchWith: typeof fetch): typeof fetch {
  return async (url, init) => {
    const start = performance.now();
    let answer = await fetchWith(url, init);
    // Only an answer is worth the wait; whoever asks how the server does is told at once.
    const mayWait = () => init?.method === 'POST' && performance.now() - start < LONGEST_LOADING_MS;
    while (mayWait() && (await isLoading(answer))) {
      await sleep(BETWEEN_LOOKS_MS, init?.signal ?? undefined);
      answer = await fetchWith(url, init);
    }
    return longWaitOf(answer.headers) === null ? answer : notToBeRepeated(answer);
  };
}

/** What a busy server asks for in milliseconds, when that is too long to wait without a word. */
export function longWaitOf(headers: Headers | undefined): number | null {
  const after = headers?.get('retry-after') ?? '';
  const seconds = Number(after);
  const asked = Number.isNaN(seconds) ? Date.parse(after) - Date.now() : seconds * 1000;
  const waitMs = Number(headers?.get('retry-after-ms')) || asked;
  return waitMs > LONGEST_SILENT_WAIT_MS ? waitMs : null;
}

/** Not to be tried again at once, but the owner hears when it can go on. */
export function busyFor(waitMs: number, server: string, cause: unknown): ModelError {
  const time = waitMs > DAY_MS ? 'more than a day' : durationText(waitMs);
  return new ModelError(`${server} is busy, and asks to wait ${time}.`, false, cause, waitMs);
}

async function isLoading(answer: Response): Promise<boolean> {
  return answer.status === 503 && /\bloading\b/i.test(await answer.clone().text());
}

function notToBeRepeated({ body, status, statusText, headers }: Response): Response {
  const marked = new Headers(headers);
  marked.set('x-should-retry', 'false');
  return new Response(body, { status, statusText, headers: marked });
}
