import { sleep } from '../../foundation/clock.ts';

/** Keeps a gap between the questions to a site that stops answering when it is asked too often. */
export class SitePace {
  readonly #gapMs: number;
  #freeAt = 0;

  constructor(gapMs: number) {
    this.#gapMs = gapMs;
  }

  /** Resolves when the next question may be asked; fails when the signal fires before. */
  async takeTurn(signal?: AbortSignal): Promise<void> {
    // Not the time of day: set back by an hour, it would hold every question for that hour.
    const now = performance.now();
    const turn = Math.max(now, this.#freeAt);
    this.#freeAt = turn + this.#gapMs;
    if (turn > now) await sleep(turn - now, signal);
    signal?.throwIfAborted();
  }
}
