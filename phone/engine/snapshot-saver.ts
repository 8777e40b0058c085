import { consoleLogger as log } from '../../core/foundation/logger.ts';
import { errorMessage } from '../../core/foundation/text/text.ts';

/** Saves a copy a while after a change. Later changes join that copy, and don't put it off. */
export class SnapshotSaver {
  readonly #save: () => Promise<unknown>;
  readonly #delayMs: number;
  #hasChanges = false;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #queue: Promise<unknown> = Promise.resolve();

  constructor(save: () => Promise<unknown>, delayMs: number) {
    this.#save = save;
    this.#delayMs = delayMs;
  }

  changed(): void {
    this.#hasChanges = true;
    this.#timer ??= setTimeout(() => this.flush(), this.#delayMs);
  }

  /** Saves now, if anything changed. Ends with the last save; one that fails is tried again after a while. */
  async flush(): Promise<void> {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    if (this.#hasChanges) {
      this.#hasChanges = false;
      this.#queue = this.#queue.then(this.#save).catch((error) => {
        log.warn("couldn't save a copy of the database", { error: errorMessage(error) });
        this.changed();
      });
    }
    await this.#queue;
  }
}
