/**
 * Runs a given pass on two timers: a periodic one, planned again after its pass, and a short one
 * set by `poke`. The count of empty rounds stretches the periodic wait. It changes only through
 * `start` and `passEnded`, so whoever runs the pass must report whether anything moved.
 */
const POKE_MS = 3000;
const LONGEST_REST_MS = 300_000;

type Timer = ReturnType<typeof setTimeout>;

/** When the next pass is: soon after a change here, and ever more rarely while nothing moves. */
export class AccountPace {
  readonly #runPass: () => Promise<void>;
  readonly #everyMs: number;
  #isRunning = false;
  #emptyRounds = 0;
  #periodic: Timer | undefined;
  #poked: Timer | undefined;

  constructor(runPass: () => Promise<void>, everyMs = 30_000) {
    this.#runPass = runPass;
    this.#everyMs = everyMs;
  }

  get lookEveryMs(): number {
    // From 30 seconds, two empty rounds give 120, and four give 480, which is cut to 300. A base
    // above 300 seconds is kept as it is.
    const rest = this.#everyMs * 2 ** Math.min(this.#emptyRounds, 12);
    return Math.min(rest, Math.max(this.#everyMs, LONGEST_REST_MS));
  }

  start(): void {
    this.#isRunning = true;
    this.#emptyRounds = 0;
    this.#planNext();
  }

  stop(): void {
    this.#isRunning = false;
    clearTimeout(this.#periodic);
    clearTimeout(this.#poked);
    this.#poked = undefined;
  }

  /** Changes within a few seconds share one pass. */
  poke(): void {
    if (!this.#isRunning) return;
    this.passEnded(true);
    this.#poked ??= later(POKE_MS, () => {
      this.#poked = undefined;
      void this.#runPass();
    });
  }

  passEnded(hasMoved: boolean): void {
    const hadSlowed = this.#emptyRounds > 0;
    this.#emptyRounds = hasMoved ? 0 : this.#emptyRounds + 1;
    // Only a wait that had grown is planned afresh; otherwise the timer already set runs at the
    // base pace.
    if (hasMoved && hadSlowed) this.#planNext();
  }

  #planNext(): void {
    clearTimeout(this.#periodic);
    if (!this.#isRunning) return;
    this.#periodic = later(this.lookEveryMs, () => this.#runPass().then(() => this.#planNext()));
  }
}

function later(ms: number, work: () => void): Timer {
  const timer = setTimeout(work, ms);
  // A phone's timers are plain numbers.
  (timer as { unref?: () => void }).unref?.();
  return timer;
}
