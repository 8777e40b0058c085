import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { ModelRouter } from '../../models/router.ts';

const KEY = 'settings.shortMode';

export interface ShortModeOptions {
  store: Store;
  log: Logger;
  router: ModelRouter;
}

/** Whether the local brain is so slow that it gets short prompts. A cloud brain never does. */
export class ShortMode {
  readonly #needs: ShortModeOptions;
  #on: boolean;

  constructor(options: ShortModeOptions) {
    this.#needs = options;
    this.#on = options.store.getKv(KEY) === '1';
  }

  get short(): boolean {
    return this.#on && this.#needs.router.cloud === null;
  }

  set(on: boolean): void {
    if (on === this.#on) return;
    this.#on = on;
    const { store, log } = this.#needs;
    store.setKv(KEY, on ? '1' : '0');
    log.info(
      on
        ? 'The brain runs on the processor: switching chat to short mode so replies start sooner.'
        : 'The brain runs on the graphics chip: chat is back to full instructions.',
    );
  }
}
