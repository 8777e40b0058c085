import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { ModelRouter } from '../../models/router.ts';

const KEY = 'settings.shortMode';

export interface ShortModeOptions {
  store: Store;
  log: Logger;
  router: ModelRouter;
}

/** The full prompts and tools of a chat take half of this. */
const SMALL_CONTEXT = 8192;

/** Whether the local brain gets short prompts, because it is slow or can't hold more. A cloud brain never does. */
export class ShortMode {
  readonly #needs: ShortModeOptions;
  #on: boolean;

  constructor(options: ShortModeOptions) {
    this.#needs = options;
    this.#on = options.store.getKv(KEY) === '1';
  }

  get short(): boolean {
    const { cloud, local } = this.#needs.router;
    const isSmall = (local.contextTokens?.() ?? Infinity) <= SMALL_CONTEXT;
    return cloud === null && (this.#on || isSmall);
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
