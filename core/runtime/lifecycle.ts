import { sleep } from '../foundation/clock.ts';
import { errorMessage } from '../foundation/text/text.ts';
import type { ServiceContext } from './context.ts';
import type { Calls } from './talk/calls.ts';
import type { Conversations } from './talk/conversations.ts';
import type { Projects } from './work/projects.ts';

/** The owner has to be silent for this long before the vorls tidy up. */
const QUIET_AFTER_MS = 120_000;

export interface LifecycleOptions {
  projects: Projects;
  conversations: Conversations;
  calls: Calls;
  /** What happens every second, in this order. A step reads a few rows and starts its work, but never waits for it. */
  everySecond: ((now: Date) => void)[];
}

/** Starts and stops the runtime's work, and knows when all of it rests. */
export class Lifecycle {
  readonly #context: ServiceContext;
  readonly #options: LifecycleOptions;
  #timer: ReturnType<typeof setInterval> | null = null;

  constructor(context: ServiceContext, options: LifecycleOptions) {
    this.#context = context;
    this.#options = options;
  }

  start(): void {
    if (this.#timer) return;
    const { state, config } = this.#context;
    if (state.stopping.signal.aborted) state.stopping = new AbortController();
    this.recover();
    const timer = setInterval(() => this.tick(), config.tickMs);
    // A phone's timers are plain numbers.
    (timer as { unref?: () => void }).unref?.();
    this.#timer = timer;
    this.tick();
  }

  /** Takes up again what the last run of Kelvo left unfinished. */
  recover(): void {
    const { projects, conversations, calls } = this.#options;
    const { store, services } = this.#context;
    projects.recover();
    for (const { id } of store.listVorls()) conversations.recover(id);
    calls.recover();
    services.groups.recover();
  }

  /** A step that fails keeps no other from its work. */
  tick(): void {
    const { clock, log } = this.#context;
    const now = clock.now();
    for (const step of this.#options.everySecond) {
      try {
        step(now);
      } catch (error) {
        log.error('tick failed', { error: errorMessage(error) });
      }
    }
  }

  /** Cuts off all work and waits until it has ended. What was cut off goes on after the next start. */
  async stop(): Promise<void> {
    if (this.#timer) clearInterval(this.#timer);
    this.#timer = null;
    const { state } = this.#context;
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
    const { state } = this.#context;
    const deadline = Date.now() + timeoutMs;
    for (;;) {
      this.tick();
      const work = [
        ...[...state.runningTasks.values(), ...state.conversations.values()].map(({ done }) => done),
        ...state.backgroundJobs,
      ];
      if (!work.length && !this.#somethingWaits) return;
      if (Date.now() > deadline) throw new Error('Runtime did not become idle in time.');
      await Promise.race([Promise.allSettled(work), sleep(20)]);
    }
  }

  get #somethingWaits(): boolean {
    const { projects, conversations } = this.#options;
    return (
      this.#context.state.pendingOwner.size > 0 || conversations.notesWaiting || projects.pick().length > 0
    );
  }
}

/** Nobody talks, and the owner has been silent for a while. */
export function isQuiet({ state, store }: ServiceContext, now: Date): boolean {
  if (state.busy) return false;
  const last = store.lastOwnerMessageAt();
  return last === null || now.getTime() - Date.parse(last) >= QUIET_AFTER_MS;
}
