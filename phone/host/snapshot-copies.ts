// The two newest copies of the database, in the app's own folder: a web view's storage can be cleared, or fail.

import { fromBase64, toBase64 } from '../../core/foundation/crypto.ts';
import { withTimeLimit } from '../../core/foundation/time-limits.ts';
import type { AppFiles } from '../bridge/bridge.ts';
import type { Marks } from './marks.ts';

const FOLDER = 'copies';
const COPIES = ['vorls-a.db', 'vorls-b.db'];
const KEPT = '.kept';
const AHEAD = 'kelvo.copiesAhead';

const pathOf = (name: string) => `${FOLDER}/${name}`;

export class SnapshotCopies {
  readonly #files: AppFiles;
  readonly #marks: Marks;
  /** Copies that the engine asked for and didn't get. They may hold the only vorls, so none is written over. */
  #unread = new Set<string>();
  #lastSave: Promise<void> = Promise.resolve();

  constructor(files: AppFiles, marks: Marks) {
    this.#files = files;
    this.#marks = marks;
  }

  /** Whether the copies hold what the database's file doesn't. */
  get areAhead(): boolean {
    return this.#marks.get(AHEAD) !== null;
  }

  /** Replaces the older copy. `memory`: the database has no file. */
  save(image: Uint8Array, memory: boolean): Promise<void> {
    const write = () => this.#write(image, memory);
    this.#lastSave = this.#lastSave.then(write, write);
    return withTimeLimit(this.#lastSave, 30_000, 'saving a copy of your vorls');
  }

  /** The newest first; one that can't be read is empty, so that the gap shows. Fails when there are some, and none can. */
  async load(): Promise<Uint8Array[]> {
    this.#unread = new Set(COPIES);
    try {
      const copies = await withTimeLimit(this.#readAll(), 20_000, 'reading the saved copies of your vorls');
      this.#unread = new Set(copies.filter(({ image }) => !image).map(({ name }) => name));
      if (copies.length > 0 && copies.every(({ image }) => !image))
        throw new Error('None of the copies can be read.');
      return copies.map(({ image }) => image ?? new Uint8Array());
    } catch (error) {
      // The next start tries again, though there is a file by then.
      this.#marks.set(AHEAD, '1');
      throw error;
    }
  }

  async #readAll() {
    const names = await this.#newestFirst();
    const wanted = [
      ...names.filter((name) => COPIES.includes(name)),
      ...names.filter((name) => name.endsWith(KEPT)),
    ];
    const read = (name: string) =>
      this.#files
        .readText(pathOf(name))
        .then(fromBase64)
        .catch(() => null);
    return Promise.all(wanted.map(async (name) => ({ name, image: await read(name) })));
  }

  async #write(image: Uint8Array, memory: boolean): Promise<void> {
    await this.#keepUnread();
    // The file leads from here on, even if this copy fails: on a full phone, each start would put an old one over it.
    if (!memory) this.#marks.set(AHEAD, null);
    const names = await this.#newestFirst();
    const target =
      COPIES.find((name) => !names.includes(name)) ?? names.findLast((name) => COPIES.includes(name));
    // A write that is cut off spoils no copy.
    await this.#files.writeText(pathOf('next.part'), toBase64(image));
    await this.#files.rename(pathOf('next.part'), pathOf(`${target}`));
    if (memory) this.#marks.set(AHEAD, '1');
  }

  async #keepUnread(): Promise<void> {
    if (this.#unread.size === 0) return;
    const names = await this.#newestFirst();
    for (const name of COPIES.filter((copy) => this.#unread.has(copy) && names.includes(copy))) {
      let kept = name + KEPT;
      while (names.includes(kept)) kept += KEPT;
      await this.#files.rename(pathOf(name), pathOf(kept));
    }
    this.#unread.clear();
  }

  async #newestFirst(): Promise<string[]> {
    const files = await this.#files.list(FOLDER);
    return files.toSorted((a, b) => b.modifiedAt - a.modifiedAt).map(({ name }) => name);
  }
}
