import type { RuntimeContext } from '../context.ts';

const KEY = 'settings.shortMode';

/** Whether the local brain is so slow that it gets short prompts. A cloud brain never does. */
export class ShortMode {
  readonly #context: Pick<RuntimeContext, 'store' | 'router' | 'log'>;
  #on: boolean;

  constructor(context: Pick<RuntimeContext, 'store' | 'router' | 'log'>) {
    this.#context = context;
    this.#on = context.store.getKv(KEY) === '1';
  }

  get short(): boolean {
    return this.#on && this.#context.router.cloud === null;
  }

  set(on: boolean): void {
    if (on === this.#on) return;
    this.#on = on;
    const { store, log } = this.#context;
    store.setKv(KEY, on ? '1' : '0');
    log.info(
      on
        ? 'The brain runs on the processor: switching chat to short mode so replies start sooner.'
        : 'The brain runs on the graphics chip: chat is back to full instructions.',
    );
  }
}
