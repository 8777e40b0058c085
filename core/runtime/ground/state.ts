import type { Clock } from '../../foundation/clock.ts';
import type { Logger } from '../../foundation/logger.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';

/** One piece of work that runs now: how to stop it, and when it has ended. */
export interface Running {
  readonly controller: AbortController;
  readonly done: Promise<void>;
}

export interface RunningTask extends Running {
  readonly vorlId: string;
}

export interface ApprovedAction extends RunningTask {
  readonly taskId: string;
}

export interface SideJob extends Running {
  readonly kind: 'warm' | 'compact';
}

/**
 * What runs and what waits at this moment. All of it is lost when the process ends; what must
 * outlive it stands in the store, and `recover` builds the rest again.
 */
export class RuntimeState {
  /** A vorl's id, or a group's for a round there. */
  readonly conversations = new Map<string, Running>();
  /** Owner messages that wait for the next conversation of a vorl or group. */
  readonly pendingOwner = new Map<string, Message[]>();
  readonly runningTasks = new Map<string, RunningTask>();
  /** What projects do because their owner approved it, by the approval's id. */
  readonly approvedActions = new Map<string, ApprovedAction>();
  /** At most one for a chat: a vorl's id, or `<groupId>:<vorlId>`. */
  readonly sideJobs = new Map<string, SideJob>();
  /** What stops a member's turn in a group, by `<groupId>:<vorlId>`. */
  readonly groupTurns = new Map<string, AbortController>();
  readonly backgroundJobs = new Set<Promise<unknown>>();
  /** Vorls whose running conversation is a check-in. */
  readonly checkingIn = new Set<string>();
  /** Vorls that are being removed: nothing new may start for them. */
  readonly removing = new Map<string, Promise<void>>();

  inboxPass: Running | null = null;
  ownerWroteAt: Date | null = null;

  /** Aborted by `stop` and by a full disk; `start`, or room on the disk, brings a fresh one. */
  stopping = new AbortController();

  readonly #clock: Clock;
  readonly #log: Logger;
  #interruption = new AbortController();
  readonly #waiters = new Set<() => void>();

  constructor(clock: Clock, log: Logger) {
    this.#clock = clock;
    this.#log = log;
  }

  /** A conversation runs, or an owner message waits for one. */
  get busy(): boolean {
    return this.conversations.size > 0 || this.pendingOwner.size > 0;
  }

  /** All work that can be cut off. */
  running(): Running[] {
    return [this.runningTasks, this.approvedActions, this.conversations, this.sideJobs].flatMap((work) => [
      ...work.values(),
    ]);
  }

  /** Keeps a promise in view until it settles, so that `stop` can wait for it. */
  inBackground<T>(job: Promise<T>): Promise<T> {
    this.backgroundJobs.add(job);
    const forget = () => this.backgroundJobs.delete(job);
    job.then(forget, forget);
    return job;
  }

  /**
   * Makes the entry before the work begins, so that the work finds itself running. `next` takes up what came in
   * meanwhile.
   */
  converse(
    id: string,
    whenItFails: string,
    work: (signal: AbortSignal) => Promise<unknown>,
    next: () => void,
  ): void {
    const controller = new AbortController();
    const done = Promise.resolve()
      .then(() => work(controller.signal))
      .catch((error) => this.#log.error(whenItFails, { chat: id, error: errorMessage(error) }))
      .then(() => void this.conversations.delete(id));
    this.conversations.set(id, { controller, done });
    done.then(() => {
      next();
      this.settled();
    });
  }

  /** A brain that reads a chat ahead of time keeps others waiting. */
  stopWarming(): void {
    for (const { kind, controller } of this.sideJobs.values()) if (kind === 'warm') controller.abort();
  }

  /** Ends what a vorl does in a group, or in all of them: its turn, and the writing-up of what it remembers. */
  stopInGroups(vorlId: string, groupId = ''): void {
    const turns = [...this.groupTurns];
    const sideJobs = [...this.sideJobs].map(([key, { controller }]) => [key, controller] as const);
    for (const [key, controller] of [...turns, ...sideJobs]) {
      if (key.startsWith(groupId) && key.endsWith(`:${vorlId}`)) controller.abort();
    }
  }

  /** Aborted by the next owner message, whichever chat it is written in. */
  interruptions(): AbortSignal {
    return this.#interruption.signal;
  }

  /** Has the message wait for the next conversation of its chat, and everything else make way. */
  ownerWrote(message: Message): void {
    const waiting = this.pendingOwner.get(message.vorlId) ?? [];
    this.pendingOwner.set(message.vorlId, [...waiting, message]);
    this.ownerWroteAt = this.#clock.now();
    this.#interruption.abort();
    this.#interruption = new AbortController();
  }

  /** Resolves when no conversation runs and no owner message waits. */
  untilNotBusy(signal?: AbortSignal): Promise<void> {
    if (signal?.aborted) return Promise.reject(abortReason(signal));
    if (!this.busy) return Promise.resolve();

    return new Promise((resolve, reject) => {
      const release = () => {
        signal?.removeEventListener('abort', giveUp);
        this.#waiters.delete(release);
        resolve();
      };
      const giveUp = () => {
        this.#waiters.delete(release);
        reject(abortReason(signal));
      };
      this.#waiters.add(release);
      signal?.addEventListener('abort', giveUp, { once: true });
    });
  }

  /** Told at the end of everything that kept the chats busy. */
  settled(): void {
    if (this.busy) return;
    for (const release of [...this.#waiters]) release();
  }
}

function abortReason(signal?: AbortSignal): unknown {
  return signal?.reason ?? new Error('Aborted.');
}
