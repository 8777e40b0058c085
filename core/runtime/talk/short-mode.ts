import type { ModelRouter } from '../../brains/models/router.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/store.ts';

const KEY = 'settings.shortMode';

/** Whether the local brain is so slow that it gets short prompts. A cloud brain never does. */
export class ShortMode {
  readonly #store: Store;
  readonly #router: ModelRouter;
  readonly #log: Logger;
  #on: boolean;

  constructor(options: { store: Store; router: ModelRouter; log: Logger }) {
    this.#store = options.store;
    this.#router = options.router;
    this.#log = options.log;
    this.#on = this.#store.getKv(KEY) === '1';
  }

  get short(): boolean {
    return this.#on && this.#router.cloud === null;
  }

  set(on: boolean): void {
    if (on === this.#on) return;
    this.#on = on;
    this.#store.setKv(KEY, on ? '1' : '0');
    this.#log.info(
      on
        ? 'The brain runs on the processor: switching chat to short mode so replies start sooner.'
        : 'The brain runs on the graphics chip: chat is back to full instructions.',
    );
  }
}
