// Limits how many calls run at once against the local brain, so that a conversation never waits for background work.

export type GatePriority = 'conversation' | 'background';

/**
 * Conversations may fill all slots, while background work stops at a lower limit. Whoever can't
 * start waits in the queue of its priority, first in, first out. A slot counts as taken from the
 * moment it is granted, not when the call begins.
 */
export class ModelGate {
  readonly slots: number;
  /** Slots that background work keeps clear of. */
  readonly reserved: number;
  readonly #running = { conversation: 0, background: 0 };
  readonly #waiting: Record<GatePriority, (() => void)[]> = { conversation: [], background: [] };
  readonly #voiceCalls = new Set<string>();

  constructor({ slots, reserved = 1 }: { slots: number; reserved?: number }) {
    this.slots = Math.max(1, Math.trunc(slots));
    // At least one slot is left to background work: 3 slots with 5 reserved keep 2 clear, and a
    // single slot keeps 0, so both kinds share it.
    this.reserved = Math.min(Math.max(1, Math.trunc(reserved)), this.slots - 1);
  }

  get state() {
    return {
      ...this.#running,
      waiting: this.#waiting.conversation.length + this.#waiting.background.length,
      call: this.#voiceCalls.size > 0,
    };
  }

  /** A call whose signal aborts doesn't wait any longer: it runs without a slot, to fail by that same signal. */
  async run<Result>(
    priority: GatePriority,
    call: () => Promise<Result>,
    signal?: AbortSignal,
  ): Promise<Result> {
    const hasSlot = await this.#enter(priority, signal);
    try {
      // Without this await the slot would be given back while the call still runs.
      return await call();
    } finally {
      if (hasSlot) {
        this.#running[priority]--;
        this.#serveWaiting();
      }
    }
  }

  callOn(callId: string): void {
    this.#voiceCalls.add(callId);
  }

  callOff(callId: string): void {
    if (this.#voiceCalls.delete(callId)) this.#serveWaiting();
  }

  #enter(priority: GatePriority, signal?: AbortSignal): boolean | Promise<boolean> {
    if (signal?.aborted) return false;
    // The second check keeps a newcomer from overtaking those who already wait.
    if (this.#mayStart(priority) && !this.#othersComeFirst(priority)) {
      this.#running[priority]++;
      return true;
    }
    return this.#waitForSlot(priority, signal);
  }

  #mayStart(priority: GatePriority): boolean {
    const running = this.#running.conversation + this.#running.background;
    return running < this.slots && this.#running[priority] < this.#limitOf(priority);
  }

  #limitOf(priority: GatePriority): number {
    if (priority === 'conversation') return this.slots;
    // With 4 slots and 1 reserved, background may run 3 calls, or 1 during a voice call. Those
    // already running go on; new ones wait.
    return this.#voiceCalls.size > 0 ? 1 : Math.max(1, this.slots - this.reserved);
  }

  #othersComeFirst(priority: GatePriority): boolean {
    const { conversation, background } = this.#waiting;
    return conversation.length > 0 || (priority === 'background' && background.length > 0);
  }

  #waitForSlot(priority: GatePriority, signal?: AbortSignal): Promise<boolean> {
    return new Promise((resolve) => {
      const waiting = this.#waiting[priority];
      const start = () => {
        // Once started, it has left the queue: a late giveUp would get -1 from indexOf, and splice
        // would drop the last one waiting.
        signal?.removeEventListener('abort', giveUp);
        resolve(true);
      };
      const giveUp = () => {
        waiting.splice(waiting.indexOf(start), 1);
        resolve(false);
      };
      signal?.addEventListener('abort', giveUp, { once: true });
      waiting.push(start);
    });
  }

  #serveWaiting(): void {
    for (const priority of ['conversation', 'background'] as const) {
      while (this.#waiting[priority].length > 0 && this.#mayStart(priority)) {
        // Counted before the caller wakes, so that the next round of this loop sees the slot as
        // taken.
        this.#running[priority]++;
        this.#waiting[priority].shift()?.();
      }
    }
  }
}
