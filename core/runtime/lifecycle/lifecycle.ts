import type { Clock } from '../../foundation/clock.ts';
import { sleep } from '../../foundation/clock.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { RuntimeConfig } from '../../foundation/runtime-config.ts';
import { DISK_FULL, isDiskFull } from '../../foundation/storage/disk-full.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Writing } from '../../foundation/writing.ts';
import type { Services } from '../ground/services.ts';
import type { RuntimeState } from '../ground/state.ts';
import type { TickStep } from './tick.ts';

export interface LifecycleOptions {
  store: Store;
  writing: Writing;
  clock: Clock;
  config: RuntimeConfig;
  log: Logger;
  state: RuntimeState;
  services: Services;
  steps: TickStep[];
}

/**
 * Starts and stops the runtime's work, and knows when all of it rests. A full disk counts as a stop, and room on it
 * as a start: what was cut off goes on from what is stored, once.
 */
export class Lifecycle {
  readonly #needs: LifecycleOptions;
  #timer: ReturnType<typeof setInterval> | null = null;

  constructor(options: LifecycleOptions) {
    this.#needs = options;
    // Not in the middle of the transaction that failed, but before its work can go on.
    options.store.db.onFull = () => queueMicrotask(() => this.#waitForRoom());
  }

  start(): void {
    if (this.#timer) return;
    const { config, services } = this.#needs;
    this.#recover();
    const timer = setInterval(() => this.tick(), config.tickMs);
    // A phone's timers are plain numbers.
    (timer as { unref?: () => void }).unref?.();
    this.#timer = timer;
    this.tick();
    services.start();
  }

  /** A step that fails keeps no other from its work. */
  tick(): void {
    const { store, clock, log, steps } = this.#needs;
    const now = clock.now();
    for (const step of store.db.isFull ? [() => this.#goOnIfRoom()] : steps) {
      try {
        step(now);
      } catch (error) {
        if (store.db.isFull && isDiskFull(error)) return;
        log.error('tick failed', { error: errorMessage(error) });
      }
    }
  }

  /** Cuts off all work and waits until it has ended. What was cut off goes on after the next start. */
  async stop(): Promise<void> {
    if (this.#timer) clearInterval(this.#timer);
    this.#timer = null;
    const { state, services } = this.#needs;
    const running = state.running();
    this.#cutOff();
    await Promise.allSettled([...running.map(({ done }) => done), ...state.backgroundJobs]);
    await services.stop();
  }

  /** Runs until nothing is left to do. */
  async idle(timeoutMs = 30_000): Promise<void> {
    const { store, state, services } = this.#needs;
    const deadline = Date.now() + timeoutMs;
    for (;;) {
      this.tick();
      const work = [
        ...[...state.runningTasks.values(), ...state.conversations.values()].map(({ done }) => done),
        ...state.backgroundJobs,
      ];
      if (!work.length && !services.hasWorkWaiting() && !store.db.isFull) return;
      if (Date.now() > deadline) throw new Error('Runtime did not become idle in time.');
      await Promise.race([Promise.allSettled(work), sleep(20)]);
    }
  }

  #cutOff(): void {
    const { state } = this.#needs;
    state.stopping.abort();
    for (const { controller } of state.running()) controller.abort();
  }

  #recover(): void {
    const { store, state, services } = this.#needs;
    if (state.stopping.signal.aborted) state.stopping = new AbortController();
    try {
      services.recover();
    } catch (error) {
      // Then all of it is done again when there is room.
      if (!store.db.isFull) throw error;
    }
  }

  #waitForRoom(): void {
    const { state, writing, log } = this.#needs;
    log.error(DISK_FULL);
    const working = [...state.runningTasks.values()].map(({ vorlId }) => vorlId);
    const chats = new Set([...state.conversations.keys(), ...working]);
    this.#cutOff();
    for (const chat of chats) writing.showPassingNotice(chat, DISK_FULL);
  }

  #goOnIfRoom(): void {
    const { store, state, log } = this.#needs;
    // What was cut off has to end first, while it can't write.
    if (state.running().length > 0 || !store.db.findRoom()) return;
    log.info('There is room on the disk again.');
    this.#recover();
  }
}
