// The page's way to the API, when that runs in the worker beside it.

import type { StreamListener } from '../../ui/client/events/event-polling.ts';
import type { EventStream } from '../../ui/client/events/event-stream.ts';
import { SseParser } from '../../ui/client/events/sse-parser.ts';
import type { Transport } from '../../ui/client/transport.ts';
import type { ApiRequest } from '../messages.ts';

/**
 * Called in the order head, chunks, end. Each can be left out: a beacon passes none, and an event
 * stream has no use for the head.
 */
export interface AnswerHandlers {
  /** An answer that fails on its way gets a second one, and that counts. */
  head?(status: number, type: string | null): void;
  chunk?(text: string): void;
  end?(): void;
}

/** Answers how to cancel the request. No handler is called before it has returned. */
export type SendRequest = (request: Omit<ApiRequest, 'id'>, handlers: AnswerHandlers) => () => void;

const RECONNECT_MS = 1000;
const WITHOUT_BODY = { type: null, body: null };

/** Only text crosses over, so there are no pictures. */
export function workerTransport(send: SendRequest): Transport {
  return {
    fetch: (path, init) => fetchThrough(send, path, init),
    events: (path) => new WorkerEventSource(send, path),
    beacon: (path) => void send({ method: 'POST', path, ...WITHOUT_BODY }, {}),
  };
}

function fetchThrough(send: SendRequest, path: string, init: RequestInit = {}): Promise<Response> {
  const { method = 'GET', headers, body, signal } = init;
  // `Headers` takes any form that `init` allows. The content type is the only header that crosses
  // over.
  const type = new Headers(headers).get('content-type');
  return new Promise((resolve, reject) => {
    const giveUp = () => reject(new DOMException('The request was cancelled.', 'AbortError'));
    if (signal?.aborted) return giveUp();

    // Stands if the answer ends without a head.
    let head: ResponseInit = { status: 500 };
    let text = '';
    const cancel = send(
      { method: method.toUpperCase(), path, type, body: body == null ? null : String(body) },
      {
        head(status, type) {
          head = { status, headers: type ? { 'content-type': type } : {} };
          // A second head starts the answer over, so the text of the failed one isn't mixed into
          // it.
          text = '';
        },
        chunk(piece) {
          text += piece;
        },
        end() {
          signal?.removeEventListener('abort', abort);
          // A `Response` with status 204 or 304 throws if it's given any body, even an empty text,
          // so these get null.
          resolve(new Response(head.status === 204 || head.status === 304 ? null : text, head));
        },
      },
    );
    // Rejects at once, without waiting for the worker. An `end` that still arrives changes
    // nothing, as the promise is settled.
    function abort(): void {
      cancel();
      giveUp();
    }
    signal?.addEventListener('abort', abort);
  });
}

/** Connects again by itself, until it is closed. */
class WorkerEventSource implements EventStream {
  onerror: EventStream['onerror'] = null;
  readonly #listeners = new Map<string, StreamListener[]>();
  #isClosed = false;
  #cancel = () => {};

  constructor(send: SendRequest, path: string) {
    this.#connect(send, path);
  }

  addEventListener(type: string, listener: StreamListener): void {
    // Makes a new list instead of adding to the old one, so a listener added while an event is
    // handed out doesn't get that event.
    this.#listeners.set(type, [...(this.#listeners.get(type) ?? []), listener]);
  }

  close(): void {
    // Set before the cancelling, so an `end` that follows neither reports an error nor connects
    // again. A reconnect already planned stops at the same flag.
    this.#isClosed = true;
    this.#listeners.clear();
    this.#cancel();
  }

  #connect(send: SendRequest, path: string): void {
    if (this.#isClosed) return;
    // New for each connection, so half an event from a broken one isn't joined to the next.
    const parser = new SseParser();
    this.#cancel = send(
      { method: 'GET', path, ...WITHOUT_BODY },
      {
        chunk: (text) => {
          for (const { event, data } of parser.push(text).filter(({ data }) => data))
            for (const listener of this.#listeners.get(event) ?? [])
              listener(new MessageEvent(event, { data }));
        },
        end: () => {
          if (this.#isClosed) return;
          this.onerror?.(new Event('error'));
          // A refusal ends here too, so while no engine runs this tries again every second.
          setTimeout(() => this.#connect(send, path), RECONNECT_MS);
        },
      },
    );
  }
}
