import type { PollView } from '../../../api/views.ts';

/** Events carry their data as JSON text. */
export type StreamListener = (event: MessageEvent<string>) => void;

/** How long the core may hold its answer while nothing happens. */
const HOLD_MS = 20_000;
/** An answer that took this long was held, so asking again at once costs nothing. */
const HELD_MS = 1000;
const QUICK_PAUSE_MS = 120;
const PAUSE_MS = 1500;
const HIDDEN_PAUSE_MS = 8000;
const LONGEST_PAUSE_MS = 15_000;

/** The pause before the next try, longer after each failure. */
export const pauseAfter = (failures: number): number => Math.min(LONGEST_PAUSE_MS, PAUSE_MS * 2 ** failures);

interface Receiver {
  received: StreamListener;
  failed(): void;
}

/** Asks the core for its events again and again, and at once when the owner comes back to the page. Answers its end. */
export function pollEvents(url: string, { received, failed }: Receiver): () => void {
  const ended = new AbortController();
  let cursor: number | null = null;
  let failures = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let asking: AbortController | null = null;

  async function poll(): Promise<void> {
    asking = new AbortController();
    const { signal } = asking;
    const began = performance.now();
    const answer = await ask(url, cursor, signal).catch(() => null);
    asking = null;
    if (ended.signal.aborted) return;

    timer = setTimeout(poll, signal.aborted ? 0 : answer ? take(answer, performance.now() - began) : fail());
  }

  /** Hands the news on and answers the pause before the next poll. */
  function take({ last, events, reset }: PollView, tookMs: number): number {
    const isFirst = cursor === null;
    cursor = last;
    failures = 0;
    if (isFirst || reset) received(new MessageEvent('ready', { data: '{"vorlId":null}' }));
    for (const { type, data } of events) received(new MessageEvent(type, { data }));
    if (isFirst || events.length > 0 || tookMs >= HELD_MS) return QUICK_PAUSE_MS;
    return document.hidden ? HIDDEN_PAUSE_MS : PAUSE_MS;
  }

  function fail(): number {
    failed();
    failures += 1;
    return pauseAfter(failures);
  }

  function lookAgain(): void {
    if (document.hidden) return;
    clearTimeout(timer);
    if (asking) asking.abort();
    else void poll();
  }

  document.addEventListener('visibilitychange', lookAgain, { signal: ended.signal });
  void poll();
  return () => {
    ended.abort();
    asking?.abort();
    clearTimeout(timer);
  };
}

async function ask(url: string, cursor: number | null, signal: AbortSignal): Promise<PollView> {
  const address = new URL(url, location.href);
  address.pathname += '/poll';
  if (cursor !== null) {
    address.searchParams.set('after', `${cursor}`);
    address.searchParams.set('wait', `${HOLD_MS}`);
  }
  const response = await fetch(address, { cache: 'no-store', signal });
  if (!response.ok) throw new Error(response.statusText);
  return response.json();
}
