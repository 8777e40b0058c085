import { isRecent, MINUTE_MS } from '../../foundation/clock.ts';
import { isPlainId } from '../../foundation/paths.ts';
import type { Service } from '../../foundation/service.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';
import { workspaceOf } from '../../tools/knows-private.ts';
import type { Computer, Hold } from '../../web/computers/computer.ts';

/** The vorls that are gone and whose computers are still to be removed. */
const LEFT_BEHIND = 'computers.leftBehind';

/** The vorls' own computers, each made when it is first needed. */
export class Computers implements Service {
  readonly #store: Store;
  readonly #make: ((vorlId: string) => Computer) | undefined;
  readonly #made = new Map<string, Computer>();
  readonly #holds = new WeakMap<Task, Hold>();
  #clearedAt: Date | null = null;

  constructor({ store }: { store: Store }, make?: (vorlId: string) => Computer) {
    this.#store = store;
    this.#make = make;
  }

  /**
   * The workspace of a project: what others left, maybe for a page that they read, or out of letters, it doesn't see. Helpers share
   * it, and so do all runs of a routine or a trigger.
   */
  forProject(vorlId: string, task: Task | null): Computer {
    const computer = this.for(vorlId);
    return (task && computer.inFolder?.(this.folderOf(task), this.#holds.get(task))) ?? computer;
  }

  /**
   * Nobody else gets into the project's workspace from when `work` first looks there until it has ended: a helper could change what its
   * owner has just allowed. It's known by the very record of the project that it gets.
   */
  async holdFor<Result>(task: Task, work: (task: Task) => Promise<Result>): Promise<Result> {
    const { promise: ended, resolve: end } = Promise.withResolvers<void>();
    const own = { ...task };
    this.#holds.set(own, { ended });
    try {
      return await work(own);
    } finally {
      end();
    }
  }

  folderOf(task: Task): string {
    const name = workspaceOf(this.#store, task);
    // Other devices bring theirs unchecked.
    if (!isPlainId(name)) throw new Error(`"${name}" can't be a folder's name.`);
    return name;
  }

  for(vorlId: string): Computer {
    if (!this.#make) throw new Error("A vorl's computer isn't available on the phone.");
    const made = this.#made.get(vorlId) ?? this.#make(vorlId);
    this.#made.set(vorlId, made);
    return made;
  }

  /** Clears the workspace, also one that an earlier run of Kelvo left behind. */
  async clearOutVorl(vorlId: string): Promise<void> {
    if (!this.#make) return;
    this.#store.setKvJson(LEFT_BEHIND, [...new Set([...this.#leftBehind(), vorlId])]);
    await this.#remove(vorlId);
  }

  /** Tries again, now and then, where it couldn't be done: Docker may have been off. */
  clearOutLeftBehind(now: Date): void {
    if (isRecent(MINUTE_MS, this.#clearedAt, now)) return;
    this.#clearedAt = now;
    // It is tried again in a minute, and was logged the first time.
    for (const vorlId of this.#leftBehind()) this.#remove(vorlId).catch(() => undefined);
  }

  async #remove(vorlId: string): Promise<void> {
    const computer = this.for(vorlId);
    this.#made.delete(vorlId);
    await computer.reset();
    const left = this.#leftBehind().filter((id) => id !== vorlId);
    if (left.length > 0) this.#store.setKvJson(LEFT_BEHIND, left);
    else this.#store.deleteKv(LEFT_BEHIND);
  }

  #leftBehind(): string[] {
    return this.#store.getKvList<string>(LEFT_BEHIND);
  }
}
