/*
 * Keeps fetched pictures in memory within a byte budget and an age limit. Both get and set go
 * through #take and #put, which keep the byte total in step with the map. A Map lists its keys in
 * the order they were added, so taking an entry out and putting it back marks it as the one used
 * last.
 */
import { HOUR_MS } from '../core/foundation/clock.ts';
import type { FetchedPicture } from '../core/web/fetching/picture-fetch.ts';

type Entry = FetchedPicture & { at: number };

export interface PictureCacheOptions {
  maxBytes?: number;
  /** Counted from when a picture was fetched. */
  ttlMs?: number;
  now?: () => number;
}

/** Pictures by their address, in memory; the ones used longest ago make room for new ones. */
export class PictureCache {
  readonly #maxBytes: number;
  readonly #ttlMs: number;
  readonly #now: () => number;
  /** The one used last stands last. */
  readonly #entries = new Map<string, Entry>();
  #bytes = 0;

  constructor({ maxBytes = 32_000_000, ttlMs = HOUR_MS, now = Date.now }: PictureCacheOptions = {}) {
    this.#maxBytes = maxBytes;
    this.#ttlMs = ttlMs;
    this.#now = now;
  }

  get bytes(): number {
    return this.#bytes;
  }

  get size(): number {
    return this.#entries.size;
  }

  get(address: string): FetchedPicture | null {
    const entry = this.#take(address);
    // By now the entry is out of the map, so returning here drops an outdated one for good. A hit
    // goes back with its old `at`: being used doesn't lengthen its life.
    if (!entry || this.#now() - entry.at > this.#ttlMs) return null;
    this.#put(address, entry);
    return entry;
  }

  set(address: string, picture: FetchedPicture): void {
    // A picture larger than the whole budget would push out all others and then itself.
    if (picture.bytes.length > this.#maxBytes) return;
    // Without this, the bytes of an older picture at the same address would stay in the total.
    this.#take(address);
    this.#put(address, { ...picture, at: this.#now() });
    // The keys come oldest use first, and a Map allows deleting while it is walked. The new
    // picture stands last and fits by itself, so the loop ends before reaching it.
    for (const oldest of this.#entries.keys()) {
      if (this.#bytes <= this.#maxBytes) return;
      this.#take(oldest);
    }
  }

  #take(address: string): Entry | undefined {
    const entry = this.#entries.get(address);
    if (entry) this.#bytes -= entry.bytes.length;
    this.#entries.delete(address);
    return entry;
  }

  #put(address: string, entry: Entry): void {
    this.#entries.set(address, entry);
    this.#bytes += entry.bytes.length;
  }
}
