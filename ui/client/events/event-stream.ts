import type { EventView } from '../../../api/views.ts';
import { pauseAfter, pollEvents, type StreamListener } from './event-polling.ts';

/** A stream greets with `ready`, again after every gap. */
export type EventName = EventView['type'] | 'ready';

export interface EventStream {
  addEventListener(type: EventName, listener: StreamListener): void;
  onerror: ((error: Event) => void) | null;
  close(): void;
}

/** Tells each change of these types. */
export function onChanges<Type extends EventView['type']>(
  stream: EventStream,
  types: Type[],
  tell: (event: Extract<EventView, { type: Type }>) => void,
): void {
  for (const type of types) stream.addEventListener(type, ({ data }) => tell(JSON.parse(data)));
}

/** The core greets at once; when nothing comes, something on the way holds its words back. */
const GREETING_MS = 6000;

/** Follows the core's events as it sends them or, where they don't come through, by asking for them. */
export const openEventStream = (url: string): EventStream => new CoreStream(url);

const streams = new Set<CoreStream>();

/** For printing: Safari does nothing while a stream is open. What is missed is read again. */
export function withoutStreams(act: () => void): void {
  const paused = [...streams];
  for (const stream of paused) stream.pause();
  try {
    act();
  } finally {
    for (const stream of paused) stream.resume();
  }
}

class CoreStream implements EventStream {
  onerror: EventStream['onerror'] = null;
  readonly #url: string;
  readonly #listeners = new Map<string, StreamListener[]>([['ready', []]]);
  #source: EventSource;
  #failures = 0;
  #reopening: ReturnType<typeof setTimeout> | undefined;
  #silence: ReturnType<typeof setTimeout> | undefined;
  #stopPolling: (() => void) | undefined;

  constructor(url: string) {
    this.#url = url;
    this.#source = this.#open();
    streams.add(this);
    this.#silence = setTimeout(() => this.#poll(), GREETING_MS);
  }

  addEventListener(type: string, listener: StreamListener): void {
    const known = this.#listeners.get(type);
    this.#listeners.set(type, [...(known ?? []), listener]);
    if (!known) this.#source.addEventListener(type, this.#receive);
  }

  pause(): void {
    this.#source.close();
  }

  resume(): void {
    if (this.#stopPolling) return;
    this.onerror?.(new Event('error'));
    this.#source = this.#open();
  }

  close(): void {
    streams.delete(this);
    this.#closeSource();
    this.#stopPolling?.();
    this.#listeners.clear();
    this.onerror = null;
  }

  #open(): EventSource {
    const source = new EventSource(this.#url);
    for (const type of this.#listeners.keys()) source.addEventListener(type, this.#receive);
    source.onerror = (error) => {
      this.onerror?.(error);
      if (source.readyState === EventSource.CLOSED) this.#openLater();
    };
    return source;
  }

  /** A browser gives up for good when anything but the core answers, such as a proxy while the server restarts. */
  #openLater(): void {
    this.#failures += 1;
    this.#reopening = setTimeout(() => {
      this.#source = this.#open();
    }, pauseAfter(this.#failures));
  }

  #poll(): void {
    this.#closeSource();
    this.#stopPolling = pollEvents(this.#url, {
      received: this.#receive,
      failed: () => this.onerror?.(new Event('error')),
    });
  }

  #closeSource(): void {
    this.#source.close();
    clearTimeout(this.#reopening);
    clearTimeout(this.#silence);
  }

  readonly #receive = (event: MessageEvent<string>): void => {
    clearTimeout(this.#silence);
    this.#failures = 0;
    for (const listener of this.#listeners.get(event.type) ?? []) listener(event);
  };
}
