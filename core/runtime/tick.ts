import type { Clock } from '../foundation/clock.ts';
import type { Logger } from '../foundation/logger.ts';
import { errorMessage } from '../foundation/text.ts';

/** One step of the tick: it reads a few rows and starts its work, but never waits for it. */
export type TickStep = (now: Date) => void;

/** Goes through the same steps in the same order, every second. */
export class Tick {
  readonly #clock: Clock;
  readonly #log: Logger;
  readonly #steps: TickStep[];

  constructor(options: { clock: Clock; log: Logger; steps: TickStep[] }) {
    this.#clock = options.clock;
    this.#log = options.log;
    this.#steps = options.steps;
  }

  run(): void {
    const now = this.#clock.now();
    try {
      for (const step of this.#steps) step(now);
    } catch (error) {
      this.#log.error('tick failed', { error: errorMessage(error) });
    }
  }
}
