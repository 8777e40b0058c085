import { INDENT, MARKUP } from './marks.ts';
import { readWritten, type Surroundings } from './written-reply.ts';

/** The end of a text with which such a mark may have begun. */
const BEGUN_MARKUP = new RegExp(
  `(?:<[^\\s<>]{0,30}(?: name=[^\\n<>]{0,60})?|\\[[/A-Z_]{0,11}|\\n${INDENT}(?:\`{0,2}|\\[${INDENT})|\\{\\s{0,9}(?:"\\w{0,8}"?\\s{0,9})?)$`,
);

/** Characters in front of the rest that are kept for reading it. */
const BEFORE = 20;

/** Passes on the words of a reply as they come, and holds back what may turn out to be more than words. */
export class PlainWords {
  readonly #surroundings: Surroundings;
  #before = '\n';
  #buffer = '';
  #isHolding = false;

  constructor(surroundings: Surroundings) {
    this.#surroundings = surroundings;
  }

  push(piece: string): string {
    this.#buffer += piece;
    if (this.#isHolding) return '';
    const whole = this.#before + this.#buffer;
    const start = whole.search(MARKUP);
    this.#isHolding = start >= 0;
    const end = start >= 0 ? start : whole.search(BEGUN_MARKUP);
    return this.#take(end < 0 ? this.#buffer.length : Math.max(0, end - this.#before.length));
  }

  end(): string {
    const before = this.#before;
    return readWritten(this.#take(this.#buffer.length), this.#surroundings, before).text;
  }

  #take(length: number): string {
    const taken = this.#buffer.slice(0, length);
    this.#buffer = this.#buffer.slice(length);
    // With the last letter, so that what follows isn't taken for the beginning.
    this.#before = /\S?\s*$/.exec((this.#before + taken).slice(-BEFORE))?.[0] ?? '';
    return taken;
  }
}
