import type { RuntimeContext } from '../../runtime/context.ts';

/** How long a project has been worked on, over all its runs. Waiting for somebody doesn't count. */
export class WorkingTime {
  readonly #context: Pick<RuntimeContext, 'store' | 'clock'>;
  readonly #key: string;
  #since: number;

  constructor(context: Pick<RuntimeContext, 'store' | 'clock'>, taskId: string) {
    this.#context = context;
    this.#key = `taskclock:${taskId}`;
    this.#since = context.clock.now().getTime();
  }

  /** Adds the time since the last look and answers all of it, in milliseconds. */
  count(): number {
    const { store, clock } = this.#context;
    const now = clock.now().getTime();
    const worked = Number(store.getKv(this.#key) ?? 0) + Math.max(0, now - this.#since);
    this.#since = now;
    store.setKv(this.#key, String(worked));
    return worked;
  }

  /** Leaves out the time since the last look. */
  skip(): void {
    this.#since = this.#context.clock.now().getTime();
  }
}
