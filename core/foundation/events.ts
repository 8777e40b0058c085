import type { Building } from './vocabulary/play.ts';
import type { Activity, Approval, Group, Message, Routine, Task, Vorl } from './vocabulary/records.ts';

/** Set when another device made the change. */
interface Synced {
  synced?: true;
}

/** Every change the interface must see. Sent to it exactly as emitted. */
export type RuntimeEvent =
  | ({ type: 'message.created'; vorlId: string; message: Message } & Synced)
  | ({ type: 'message.updated'; vorlId: string; message: Message } & Synced)
  | { type: 'vorl.updated'; vorlId: string; vorl: Vorl }
  | ({ type: 'vorl.deleted'; vorlId: string } & Synced)
  | TypingEvent
  | ({ type: 'group.updated'; vorlId: string; group: Group } & Synced)
  | ({ type: 'group.deleted'; vorlId: string } & Synced)
  /** The owner has read the chat, in another window or on another device. */
  | ({ type: 'chat.read'; vorlId: string } & Synced)
  | { type: 'approval.created'; vorlId: string; approval: Approval }
  | { type: 'approval.updated'; vorlId: string; approval: Approval }
  | { type: 'task.updated'; vorlId: string; task: Task }
  | { type: 'routine.updated'; vorlId: string; routine: Routine }
  | { type: 'routine.deleted'; vorlId: string; routineId: string }
  /** Whoever shows the vorl's rules, triggers or notes reads them again. */
  | ({ type: 'lists.changed'; vorlId: string } & Synced)
  | { type: 'activity.created'; vorlId: string; activity: Activity }
  | PlayEvent
  | ({
      type: 'owner.updated';
      ownerId: string;
      what: 'prefs' | 'family' | 'policy' | 'play' | 'shop';
    } & Synced);

export interface TypingEvent {
  type: 'vorl.typing';
  vorlId: string;
  taskId: string | null;
  /** Newly streamed reply text; "" when only a state changes. */
  delta: string;
  thinking?: true;
  /** A tool's name when it starts, null when it ends. */
  tool?: string | null;
  /** Drop the text streamed so far. */
  reset?: true;
  authorId?: string;
}

export type PlayEvent =
  | { type: 'play.updated'; what: 'sparkles'; sparkles: number; level: number }
  | { type: 'play.updated'; what: 'streak'; days: number; sparkles: number; level: number }
  | { type: 'play.updated'; what: 'level'; level: number; building: Building };

type Listener = (event: RuntimeEvent) => void;

export class EventBus {
  readonly #listeners = new Set<Listener>();
  readonly #onError: (error: unknown) => void;
  #afterCommit = (deliver: () => void) => deliver();

  constructor(onError: (error: unknown) => void = console.error) {
    this.#onError = onError;
  }

  /** From now on an event raised inside a transaction goes out when that is committed, and never if it isn't. */
  waitForCommitsOf(store: { afterCommit(work: () => void): void }): void {
    this.#afterCommit = (deliver) => store.afterCommit(deliver);
  }

  /** Listeners are called in order; one that fails leaves the others alone. */
  emit(event: RuntimeEvent): void {
    this.#afterCommit(() => this.#deliver(event));
  }

  #deliver(event: RuntimeEvent): void {
    for (const listener of [...this.#listeners]) {
      try {
        listener(event);
      } catch (error) {
        this.#onError(error);
      }
    }
  }

  /** Answers the function that ends the subscription. */
  subscribe(listener: Listener): () => void {
    const own: Listener = (event) => listener(event);
    this.#listeners.add(own);
    return () => this.#listeners.delete(own);
  }
}
