import { sleep } from '../../core/foundation/clock.ts';
import type { EventBus, RuntimeEvent, TypingEvent } from '../../core/foundation/events.ts';
import type { EventView, PollView } from '../views.ts';

const EVENT_BUFFER_LIMITS = {
  /** Events kept. */
  max: 400,
  /** Characters of one event; a larger one only reaches the streams. */
  eventBytes: 200_000,
  /** How far back a first poll looks. */
  freshMs: 30_000,
  perAnswer: 200,
  /** Characters of a reply that is being typed. */
  typedChars: 20_000,
  holdMs: 25_000,
} as const;

interface Entry {
  id: number;
  at: number;
  type: string;
  data: string;
  /** The vorl whose reply, so far, this is. */
  typing?: string;
}

/** Remembers the latest events for pages that can't hold a stream open and ask again and again instead. */
export class EventBuffer {
  readonly #now: () => number;
  readonly #entries: Entry[] = [];
  #lastId = 0;
  /** What each vorl has typed of the reply that it is writing. */
  readonly #typed = new Map<string, string>();
  #news = new AbortController();

  constructor(bus: EventBus, now: () => number = Date.now) {
    this.#now = now;
    bus.subscribe((event) => this.#take(event));
  }

  /** What happened after the event `after`, or lately. */
  since(after: number | null): PollView {
    // A client that has seen more than there was knows another run of the server.
    if (after !== null && after > this.#lastId) return { last: this.#lastId, events: [], reset: true };

    const oldest = this.#entries[0]?.id ?? this.#lastId + 1;
    const freshFrom = this.#now() - EVENT_BUFFER_LIMITS.freshMs;
    const events = this.#entries
      .filter(({ id, at }) => (after === null ? at >= freshFrom : id > after))
      .slice(0, EVENT_BUFFER_LIMITS.perAnswer)
      .map(({ id, type, data }) => ({ id, type, data }));
    const isCut = events.length === EVENT_BUFFER_LIMITS.perAnswer;
    return {
      last: (isCut && events.at(-1)?.id) || this.#lastId,
      events,
      reset: after !== null && after + 1 < oldest,
    };
  }

  /** Resolves as soon as `since` has something to tell, or when the time is over. */
  async waitAfter(after: number, waitMs: number, signal: AbortSignal): Promise<void> {
    if (after !== this.#lastId) return;
    const holdMs = Math.min(waitMs, EVENT_BUFFER_LIMITS.holdMs);
    await sleep(holdMs, AbortSignal.any([signal, this.#news.signal]));
  }

  #take(event: RuntimeEvent): void {
    if (event.type === 'vorl.typing') {
      if (isText(event)) {
        if (isChatReply(event)) this.#addTyped(event);
        return;
      }
      if (event.reset && isChatReply(event)) this.#forgetTyped(event.vorlId);
    }
    const isSaid = event.type === 'message.created' && event.message.role === 'vorl' && !event.message.taskId;
    if (isSaid) this.#forgetTyped(event.vorlId);
    this.#add(event);
  }

  /** Hundreds of pieces become one entry, which moves to the end with each of them. */
  #addTyped(event: TypingEvent): void {
    const { vorlId } = event;
    const text = (this.#typed.get(vorlId) ?? '') + event.delta;
    if (text.length > EVENT_BUFFER_LIMITS.typedChars) return;
    this.#forgetTyped(vorlId);
    this.#typed.set(vorlId, text);
    this.#add({ ...event, delta: text, replace: true }, vorlId);
  }

  #forgetTyped(vorlId: string): void {
    this.#typed.delete(vorlId);
    const at = this.#entries.findLastIndex(({ typing }) => typing === vorlId);
    if (at >= 0) this.#entries.splice(at, 1);
  }

  #add(event: EventView, typing?: string): void {
    const data = JSON.stringify(event);
    if (data.length > EVENT_BUFFER_LIMITS.eventBytes) return;
    this.#lastId += 1;
    this.#entries.push({ id: this.#lastId, at: this.#now(), type: event.type, data, typing });
    if (this.#entries.length > EVENT_BUFFER_LIMITS.max) this.#entries.shift();
    this.#news.abort();
    this.#news = new AbortController();
  }
}

/** A piece of text, and no sign of what the vorl is doing. */
function isText({ delta, thinking, tool, reset }: TypingEvent): boolean {
  return delta !== '' && !thinking && tool === undefined && !reset;
}

/** The text of a vorl's own chat, not of a project or a group. */
function isChatReply({ taskId, authorId }: TypingEvent): boolean {
  return taskId === null && !authorId;
}
