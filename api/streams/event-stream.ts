import type { Context } from 'hono';
import type { EventBus } from '../../core/foundation/events.ts';
import type { ReadyView } from '../views.ts';

export const QUIET_MS = 15_000;
/** Browsers let hidden pages sleep with their streams open. One that has fallen behind so far has to ask again. */
const MOST_UNREAD_EVENTS = 10_000;

export const STREAM_HEADERS = {
  'content-type': 'text/event-stream',
  'cache-control': 'no-cache',
  connection: 'keep-alive',
};

export function encodeEvent(name: string, data: object): Uint8Array {
  return new TextEncoder().encode(`event: ${name}\ndata: ${JSON.stringify(data)}\n\n`);
}

/** Answers with whatever happens from now on, or only with what happens to one vorl or group. */
export function eventStream(c: Context, bus: EventBus, only: string | null): Response {
  if (c.req.method === 'HEAD') return c.body(null, 200, STREAM_HEADERS);

  let quiet: ReturnType<typeof setTimeout> | undefined;
  let unsubscribe = () => {};
  const stop = () => {
    clearTimeout(quiet);
    unsubscribe();
  };

  const events = new ReadableStream<Uint8Array>({
    start(controller) {
      const send = (name: string, data: object) => {
        controller.enqueue(encodeEvent(name, data));
        clearTimeout(quiet);
        quiet = setTimeout(send, QUIET_MS, 'ping', {});
      };
      send('ready', { vorlId: only } satisfies ReadyView);
      unsubscribe = bus.subscribe((event) => {
        if (only && !('vorlId' in event && event.vorlId === only)) return;
        send(event.type, event);
        if (-(controller.desiredSize ?? 0) < MOST_UNREAD_EVENTS) return;
        stop();
        controller.error(new Error('Nobody reads this stream.'));
      });
    },
    cancel: stop,
  });
  c.req.raw.signal.addEventListener('abort', stop);
  return c.body(events, 200, STREAM_HEADERS);
}
