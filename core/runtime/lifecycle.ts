import type { Clock } from '../foundation/clock.ts';
import { sleep } from '../foundation/clock.ts';
import type { Logger } from '../foundation/logger.ts';
import type { RuntimeConfig } from '../foundation/runtime-config.ts';
import { errorMessage } from '../foundation/text/text.ts';
import type { Services } from './services.ts';
import type { RuntimeState } from './state.ts';
import type { TickStep } from './tick.ts';

export interface LifecycleOptions {
  clock: Clock;
  config: RuntimeConfig;
  log: Logger;
  state: RuntimeState;
  services: Services;
  steps: TickStep[];
}

/** Starts and stops the runtime's work, and knows when all of it rests. */
export class Lifecycle {
  readonly #needs: LifecycleOptions;
  #timer: ReturnType<typeof setInterval> | null = null;

  constructor(options: LifecycleOptions) {
    this.#needs = options;
  }

  start(): void {
    if (this.#timer) return;
    const { state, config, services } = this.#needs;
    if (state.stopping.signal.aborted) state.stopping = new AbortController();
    services.recover();
    const timer = setInterval(() => this.tick(), config.tickMs);
    // A phone's timers are plain numbers.
    (timer as { unref?: () => void }).unref?.();
    this.#timer = timer;
    this.tick();
    services.start();
  }

  /** A step that fails keeps no other from its work. */
  tick(): void {
    const { clock, log } = this.#needs;
    const now = clock.now();
    for (const step of this.#needs.steps) {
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
    const { state, services } = this.#needs;
    state.stopping.abort();
    const running = [
      ...state.runningTasks.values(),
      ...state.approvedActions.values(),
      ...state.conversations.values(),
      ...state.sideJobs.values(),
    ];
    for (const { controller } of running) controller.abort();
    await Promise.allSettled([...running.map(({ done }) => done), ...state.backgroundJobs]);
    await services.stop();
  }

  /** Runs until nothing is left to do. */
  async idle(timeoutMs = 30_000): Promise<void> {
    const { state, services } = this.#needs;
    const deadline = Date.now() + timeoutMs;
    for (;;) {
      this.tick();
      const work = [
        ...[...state.runningTasks.values(), ...state.conversations.values()].map(({ done }) => done),
        ...state.backgroundJobs,
      ];
      if (!work.length && !services.hasWorkWaiting()) return;
      if (Date.now() > deadline) throw new Error('Runtime did not become idle in time.');
      await Promise.race([Promise.allSettled(work), sleep(20)]);
    }
  }
}
