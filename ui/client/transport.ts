// The page's way to the core: over HTTP, unless the phone sets its own way to the core inside it.

import type { StreamListener } from './events/event-polling.ts';
import type { EventName, EventStream } from './events/event-stream.ts';
import { openTabsStream } from './events/tabs-stream.ts';

export interface Transport {
  fetch(url: string, init?: RequestInit): Promise<Response>;
  events(url: string): EventStream;
  /** Sends a POST without a body, even while the page is being left. */
  beacon(url: string): void;
  /** Whether pictures and audio can be loaded from the core's addresses. */
  pictures?: boolean;
}

let current = sharingStreams({
  fetch: (url, init) => fetch(url, init),
  events: openTabsStream,
  beacon(url) {
    if (!navigator.sendBeacon?.(url)) void fetch(url, { method: 'POST', keepalive: true });
  },
  pictures: true,
});

export const transport = (): Transport => current;

export function setTransport(next: Transport): void {
  current = sharingStreams(next);
}

function sharingStreams({ fetch, events, beacon, pictures }: Transport): Transport {
  return { fetch, events: sharedEventSource(events), beacon, pictures };
}

/** Serves the streams of all chats from the one of everything. */
export function sharedEventSource(open: Transport['events']): Transport['events'] {
  const sources = new Map<string, SharedSource>();

  return (url) => {
    const { base, vorlId } = baseOf(url);
    const source = sources.get(base) ?? new SharedSource(open(base), () => sources.delete(base));
    sources.set(base, source);
    return source.tap(vorlId);
  };
}

function baseOf(url: string): { base: string; vorlId: string | null } {
  const [, id, query = ''] = /^\/api\/(?:vorls|groups)\/([^/?]+)\/events(\?.*)?$/.exec(url) ?? [];
  return id ? { base: `/api/events${query}`, vorlId: decodeURIComponent(id) } : { base: url, vorlId: null };
}

interface Tap extends EventStream {
  vorlId: string | null;
  listeners: Map<string, StreamListener[]>;
}

/** One stream and those who follow it, each all of it or one chat. */
class SharedSource {
  readonly #stream: EventStream;
  readonly #ended: () => void;
  readonly #taps = new Set<Tap>();
  readonly #types = new Set<EventName>();
  #isOpen = false;

  constructor(stream: EventStream, ended: () => void) {
    this.#stream = stream;
    this.#ended = ended;
    this.#follow('ready');
    stream.onerror = (error) => {
      this.#isOpen = false;
      for (const tap of [...this.#taps]) tap.onerror?.(error);
    };
  }

  tap(vorlId: string | null): EventStream {
    const listeners: Tap['listeners'] = new Map();
    const tap: Tap = {
      vorlId,
      listeners,
      onerror: null,
      addEventListener: (type, listener) => {
        listeners.set(type, [...(listeners.get(type) ?? []), listener]);
        this.#follow(type);
        if (type === 'ready' && this.#isOpen) this.#sayReady(tap, listener);
      },
      close: () => {
        listeners.clear();
        if (this.#taps.delete(tap) && this.#taps.size === 0) this.#end();
      },
    };
    this.#taps.add(tap);
    return tap;
  }

  #follow(type: EventName): void {
    if (this.#types.has(type)) return;
    this.#types.add(type);
    this.#stream.addEventListener(type, (event) => {
      if (type === 'ready') this.#isOpen = true;
      this.#handOn(type, event);
    });
  }

  #handOn(type: EventName, event: MessageEvent<string>): void {
    const { vorlId } = JSON.parse(event.data);
    for (const tap of [...this.#taps]) {
      const isMeant = tap.vorlId === null || type === 'ready' || tap.vorlId === vorlId;
      if (isMeant) for (const listener of tap.listeners.get(type) ?? []) this.#tell(listener, event);
    }
  }

  /** One screen's failure keeps no other from its news. */
  #tell(listener: StreamListener, event: MessageEvent<string>): void {
    try {
      listener(event);
    } catch (error) {
      console.error(error);
    }
  }

  /** Who comes late is told too, a moment later, as a stream of its own would. */
  #sayReady(tap: Tap, listener: StreamListener): void {
    setTimeout(() => {
      if (!tap.listeners.get('ready')?.includes(listener)) return;
      listener(new MessageEvent('ready', { data: JSON.stringify({ vorlId: tap.vorlId }) }));
    });
  }

  #end(): void {
    this.#stream.close();
    this.#ended();
  }
}
