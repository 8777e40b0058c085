// The page's way to the core: over HTTP, unless the phone sets its own way to the core inside it.

import type { EventView, ReadyView } from '../../api/views.ts';
import type { StreamListener } from './events/event-polling.ts';
import type { EventName, EventStream } from './events/event-stream.ts';
import { openTabsStream } from './events/tabs-stream.ts';

export interface Transport {
  fetch(url: string, init?: RequestInit): Promise<Response>;
  /** Tells of everything, or of one chat. */
  events(url: string, chat?: string): EventStream;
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

/** Serves all who follow the same address from one stream. */
export function sharedEventSource(open: (url: string) => EventStream): Transport['events'] {
  const sources = new Map<string, SharedSource>();

  return (url, chat) => {
    const source = sources.get(url) ?? new SharedSource(open(url), () => sources.delete(url));
    sources.set(url, source);
    return source.tap(chat);
  };
}

interface Tap extends EventStream {
  chat: string | undefined;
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

  tap(chat: string | undefined): EventStream {
    const listeners: Tap['listeners'] = new Map();
    const tap: Tap = {
      chat,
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
    const news: EventView | ReadyView = JSON.parse(event.data);
    const chat = 'vorlId' in news ? news.vorlId : null;
    for (const tap of [...this.#taps]) {
      const isMeant = tap.chat === undefined || type === 'ready' || tap.chat === chat;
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
      const greeting: ReadyView = { vorlId: tap.chat ?? null };
      listener(new MessageEvent('ready', { data: JSON.stringify(greeting) }));
    });
  }

  #end(): void {
    this.#stream.close();
    this.#ended();
  }
}
