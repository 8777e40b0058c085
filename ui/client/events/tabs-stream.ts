// One stream of events for all tabs: a browser opens only six connections to a server, and each stream keeps one.

import type { StreamListener } from './event-polling.ts';
import { type EventName, type EventStream, openEventStream } from './event-stream.ts';

/** How often the others look whether the tab with the stream still answers. Twice in vain, and one takes it over. */
const LOOK_MS = 2500;

const EVENT_TYPES: Record<EventName, true> = {
  ready: true,
  'message.created': true,
  'message.updated': true,
  'vorl.updated': true,
  'vorl.deleted': true,
  'vorl.typing': true,
  'group.updated': true,
  'group.deleted': true,
  'approval.created': true,
  'approval.updated': true,
  'task.updated': true,
  'routine.updated': true,
  'routine.deleted': true,
  'chat.read': true,
  'lists.changed': true,
  'activity.created': true,
  'owner.updated': true,
  'play.updated': true,
};

/** What tabs tell each other. */
type Word =
  | { kind: 'event'; type: string; data: string }
  | { kind: 'lost' }
  | { kind: 'who has it?' }
  | { kind: 'I have it'; isOpen: boolean };

/** A browser or address without locks, such as another computer's over plain HTTP, opens a stream for each tab. */
export const openTabsStream = (url: string): EventStream =>
  globalThis.navigator?.locks && globalThis.BroadcastChannel ? new TabsStream(url) : openEventStream(url);

export class TabsStream implements EventStream {
  onerror: EventStream['onerror'] = null;
  readonly #url: string;
  readonly #open: (url: string) => EventStream;
  readonly #listeners = new Map<string, StreamListener[]>();
  /** Null when this tab has to do without them. */
  #others: BroadcastChannel | null;
  readonly #closed = new AbortController();
  readonly #looking: ReturnType<typeof setInterval>;
  /** Only in the tab that has it. */
  #source: EventStream | null = null;
  /** Null until that is known. */
  #isOpen: boolean | null = null;
  #unanswered = 0;

  constructor(url: string, open = openEventStream) {
    this.#url = url;
    this.#open = open;
    this.#others = new BroadcastChannel(url);
    this.#others.onmessage = ({ data }: MessageEvent<Word>) => this.#hear(data);
    this.#looking = setInterval(() => this.#look(), LOOK_MS);
    void this.#queue();
  }

  addEventListener(type: string, listener: StreamListener): void {
    this.#listeners.set(type, [...(this.#listeners.get(type) ?? []), listener]);
  }

  close(): void {
    this.#closed.abort();
    this.#resign();
    this.#leaveOthers();
    this.#listeners.clear();
    this.onerror = null;
  }

  /** The browser passes the lock on when its tab closes or crashes. */
  async #queue(): Promise<void> {
    await this.#lead({ ifAvailable: true });
    this.#say({ kind: 'who has it?' });
    while (!this.#closed.signal.aborted) await this.#lead({ signal: this.#closed.signal }, true);
  }

  /** Has the stream until this is closed, or another tab takes it over. */
  async #lead(lock: LockOptions, isLate = false): Promise<void> {
    const lead = () => {
      // What was missed in between is read again.
      if (isLate) this.#tell({ kind: 'lost' });
      return this.#follow();
    };
    try {
      await navigator.locks.request(this.#url, lock, (granted) => granted && lead());
    } catch (error) {
      if ((error as Error).name === 'AbortError') return this.#resign();
      this.#leaveOthers();
      await lead();
    }
    this.#resign();
  }

  #resign(): void {
    this.#source?.close();
    this.#source = null;
  }

  #leaveOthers(): void {
    this.#others?.close();
    this.#others = null;
    clearInterval(this.#looking);
  }

  #follow(): Promise<void> {
    this.#source = this.#open(this.#url);
    this.#source.onerror = () => this.#tell({ kind: 'lost' });
    for (const type of Object.keys(EVENT_TYPES) as EventName[])
      this.#source.addEventListener(type, ({ data }) => this.#tell({ kind: 'event', type, data }));
    return new Promise((resolve) => {
      this.#closed.signal.addEventListener('abort', () => resolve());
    });
  }

  /** A tab that sleeps keeps its lock, but answers nobody. */
  #look(): void {
    if (this.#source) return;
    if (this.#unanswered === 2) void this.#lead({ steal: true }, true);
    this.#unanswered = (this.#unanswered + 1) % 3;
    this.#say({ kind: 'who has it?' });
  }

  #tell(word: Word): void {
    this.#hear(word);
    this.#say(word);
  }

  #say(word: Word): void {
    this.#others?.postMessage(word);
  }

  #hear(word: Word): void {
    if (word.kind === 'who has it?') {
      if (this.#source) this.#say({ kind: 'I have it', isOpen: this.#isOpen === true });
      return;
    }
    this.#unanswered = 0;
    if (word.kind === 'lost') this.#lose();
    else if (word.kind === 'event') this.#dispatch(word.type, word.data);
    else if (word.isOpen === this.#isOpen) return;
    else if (word.isOpen) this.#dispatch('ready', '{"vorlId":null}');
    else this.#lose();
  }

  #lose(): void {
    this.#isOpen = false;
    this.onerror?.(new Event('error'));
  }

  #dispatch(type: string, data: string): void {
    if (type === 'ready') this.#isOpen = true;
    for (const listener of this.#listeners.get(type) ?? []) listener(new MessageEvent(type, { data }));
  }
}
