import type { Clock } from '../foundation/clock.ts';
import { sleep } from '../foundation/clock.ts';
import type { Store } from '../foundation/store.ts';
import type { RuntimeState } from './state.ts';

/** The owner has to be silent for this long before the vorls tidy up. */
const QUIET_AFTER_MS = 120_000;

export interface LifecycleOptions {
  store: Store;
  clock: Clock;
  state: RuntimeState;
  tickMs: number;
  tick: () => void;
  /** Takes up again what the last run of Kelvo left unfinished. */
  recover: () => void;
  /** True while a queued project could start. */
  projectWaits: () => boolean;
  noteWaits: () => boolean;
}

/** Starts and stops the runtime's work, and knows when all of it rests. */
export class Lifecycle {
  readonly #options: LifecycleOptions;
  #timer: ReturnType<typeof setInterval> | null = null;

  constructor(options: LifecycleOptions) {
    this.#options = options;
  }

  start(): void {
    if (this.#timer) return;
    const { state, tick, tickMs, recover } = this.#options;
    if (state.stopping.signal.aborted) state.stopping = new AbortController();
    recover();
    const timer = setInterval(tick, tickMs);
    // A phone's timers are plain numbers.
    (timer as { unref?: () => void }).unref?.();
    this.#timer = timer;
    tick();
  }

  /** Cuts off all work and waits until it has ended. What was cut off goes on after the next start. */
  async stop(): Promise<void> {
    if (this.#timer) clearInterval(this.#timer);
    this.#timer = null;
    const { state } = this.#options;
    state.stopping.abort();
    const running = [
      ...state.runningTasks.values(),
      ...state.approvedActions.values(),
      ...state.conversations.values(),
      ...state.sideJobs.values(),
    ];
    for (const { controller } of running) controller.abort();
    await Promise.allSettled([...running.map(({ done }) => done), ...state.backgroundJobs]);
  }

  /** Runs until nothing is left to do. */
  async idle(timeoutMs = 30_000): Promise<void> {
    const { state, tick } = this.#options;
    const deadline = Date.now() + timeoutMs;
    for (;;) {
      tick();
      const work = [
        ...[...state.runningTasks.values(), ...state.conversations.values()].map(({ done }) => done),
        ...state.backgroundJobs,
      ];
      if (!work.length && !this.#somethingWaits) return;
      if (Date.now() > deadline) throw new Error('Runtime did not become idle in time.');
      await Promise.race([Promise.allSettled(work), sleep(20)]);
    }
  }

  /** Nobody talks and the owner has been silent for a while. */
  isQuiet(now: Date): boolean {
    const { state, store } = this.#options;
    if (state.busy) return false;
    const last = store.lastOwnerMessageAt();
    return last === null || now.getTime() - Date.parse(last) >= QUIET_AFTER_MS;
  }

  get #somethingWaits(): boolean {
    const { state, projectWaits, noteWaits } = this.#options;
    return state.pendingOwner.size > 0 || noteWaits() || projectWaits();
  }
}
