// Reads single entries of a zip file from anywhere, and never unpacks more than it is allowed to.

import { readStart } from '../../foundation/read-start.ts';

const DIRECTORY_END = 0x06054b50;
const DIRECTORY_ENTRY = 0x02014b50;
const FILE_HEADER = 0x04034b50;

export class ZipTooBig extends Error {}

interface Entry {
  isDeflated: boolean;
  packedBytes: number;
  headerAt: number;
}

export class ZipReader {
  readonly #bytes: Uint8Array<ArrayBuffer>;
  readonly #view: DataView;
  readonly #entries = new Map<string, Entry>();
  #room: number;
  /** Some programs look for the directory right before its end, and find another one if there is a gap. */
  #endsWithDirectory = false;

  /** `room` is how many bytes all that is read may unpack to. What is no zip file has no entries. */
  constructor(bytes: Uint8Array<ArrayBuffer>, room: number) {
    this.#bytes = bytes;
    this.#view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
    this.#room = room;
    this.#readDirectory();
  }

  get names(): string[] {
    return [...this.#entries.keys()];
  }

  /** Whether the directory has every file in it, once, under its own name. Some programs unpack the others, too. */
  tellsAll(): boolean {
    if (!this.#endsWithDirectory || this.#long(0) !== FILE_HEADER) return false;
    const names: string[] = [];
    for (let at = 0; at + 30 <= this.#bytes.length; at++)
      if (this.#bytes[at] === 0x50 && this.#long(at) === FILE_HEADER)
        names.push(this.#name(at + 30, this.#short(at + 26)));
    return names.length === this.#entries.size && names.every((name) => this.#entries.has(name));
  }

  async text(name: string): Promise<string | null> {
    const bytes = await this.bytes(name);
    return bytes && new TextDecoder().decode(bytes);
  }

  /** Null when there is no such entry. The sizes that the file states aren't believed. */
  async bytes(name: string): Promise<Uint8Array | null> {
    const entry = this.#entries.get(name);
    if (!entry) return null;
    const { headerAt, packedBytes, isDeflated } = entry;
    const start = headerAt + 30 + this.#short(headerAt + 26) + this.#short(headerAt + 28);
    const packed = new Blob([this.#bytes.subarray(start, start + packedBytes)]).stream();
    const body = isDeflated ? packed.pipeThrough(new DecompressionStream('deflate-raw')) : packed;
    const { bytes, isWhole } = await readStart({ body }, this.#room);
    if (!isWhole) throw new ZipTooBig();
    this.#room -= bytes.length;
    return bytes;
  }

  #readDirectory(): void {
    const { length } = this.#bytes;
    // Only a comment of at most 64 kB can follow the directory's end.
    const earliest = Math.max(0, length - 22 - 0xffff);
    let end = length - 22;
    while (end >= earliest && this.#long(end) !== DIRECTORY_END) end -= 1;
    if (end < earliest) return;

    let at = this.#long(end + 16);
    while (at + 46 <= length && this.#long(at) === DIRECTORY_ENTRY) {
      const nameBytes = this.#short(at + 28);
      this.#entries.set(this.#name(at + 46, nameBytes), {
        isDeflated: this.#short(at + 10) !== 0,
        packedBytes: this.#long(at + 20),
        headerAt: this.#long(at + 42),
      });
      at += 46 + nameBytes + this.#short(at + 30) + this.#short(at + 32);
    }
    this.#endsWithDirectory = at === end;
  }

  #name(at: number, length: number): string {
    return new TextDecoder().decode(this.#bytes.subarray(at, at + length));
  }

  #short(at: number): number {
    return this.#view.getUint16(at, true);
  }

  #long(at: number): number {
    return this.#view.getUint32(at, true);
  }
}
