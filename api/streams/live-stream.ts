/*
 * Turns news that a view pushes into events that the reader pulls. The subscriber leaves its news
 * in `waiting`, a single slot, and wakes `pull`, which empties the slot and sends it. With a high
 * water mark of 0, `pull` runs only for a read that finds nothing queued.
 */
import type { Context } from 'hono';
import { sleep } from '../../core/foundation/clock.ts';
import { LIVE_VIEWPORT } from '../../core/foundation/vocabulary/live-view.ts';
import type { LiveNews, LiveView } from '../../core/web/browser/sign-in/live-view.ts';
import { encodeEvent, QUIET_MS, STREAM_HEADERS } from './event-stream.ts';

const HEADERS = { ...STREAM_HEADERS, 'x-accel-buffering': 'no' };

/** Answers with the pictures of a sign-in window until it ends. Only the newest waits: a slow reader skips some. */
export function liveStream(c: Context, view: Pick<LiveView, 'subscribe'>): Response {
  if (c.req.method === 'HEAD') return c.body(null, 200, HEADERS);

  let waiting: LiveNews | null = null;
  let woken = new AbortController();
  let isStopped = false;
  const unsubscribe = view.subscribe((news) => {
    waiting = news;
    woken.abort();
  });
  const stop = () => {
    isStopped = true;
    unsubscribe();
    woken.abort();
  };

  const events = new ReadableStream<Uint8Array>(
    {
      start: (controller) => controller.enqueue(encodeEvent('ready', LIVE_VIEWPORT)),
      async pull(controller) {
        // Renewed before `waiting` is looked at, with no await between, so later news aborts the
        // very controller that this sleep listens to.
        woken = new AbortController();
        if (!waiting && !isStopped) await sleep(QUIET_MS, woken.signal);
        // After a cancel the stream is closed, and enqueueing would throw.
        if (isStopped) return;
        const news = waiting;
        waiting = null;
        if (!news) return controller.enqueue(encodeEvent('ping', {}));
        if (news.type === 'frame') return controller.enqueue(encodeEvent('frame', news.frame));
        controller.enqueue(encodeEvent('end', { reason: news.reason }));
        controller.close();
        stop();
      },
      cancel: stop,
    },
    { highWaterMark: 0 },
  );
  c.req.raw.signal.addEventListener('abort', stop);
  return c.body(events, 200, HEADERS);
}
