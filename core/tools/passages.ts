// Finds passages of one text in others, however many and long they are.

import { wordsOf } from '../foundation/text/text.ts';

/** In words. What somebody looks for, such as a place or a product, is shorter. */
const PASSAGE = 8;
const RUN = PASSAGE / 2;

/** Written without blanks between its words */
const UNSPACED =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;
/** In letters. Eight that begin one after the other are a passage, too. */
const UNSPACED_WORD = 9;

/** The words by which passages are found. */
export function passageWords(text: string): string[] {
  const words = wordsOf(text);
  if (!UNSPACED.test(text)) return words;
  return words.flatMap((word) => {
    const count = UNSPACED.test(word) ? Math.max(1, word.length - UNSPACED_WORD + 1) : 1;
    return count === 1 ? word : Array.from({ length: count }, (_, at) => word.slice(at, at + UNSPACED_WORD));
  });
}

const wordsAt = (words: string[], at: number, count: number) => words.slice(at, at + count).join(' ');

/** Runs of words out of a text: so many that each of its passages holds one of them. */
export function runsIn(text: string): string[] {
  const words = text.split(' ');
  return words.flatMap((_, at) => (at % (PASSAGE - RUN + 1) === 0 ? wordsAt(words, at, RUN) : []));
}

/** Some texts, each with whatever it comes from, by the runs of words in them. */
export class Passages<Source> {
  readonly #places = new Map<string, { words: string[]; source: Source }[]>();

  add(text: string, source: Source): void {
    const words = passageWords(text);
    if (words.length < PASSAGE) return;
    for (let at = 0; at + RUN <= words.length; at++) {
      const around = words.slice(Math.max(0, at + RUN - PASSAGE), at + PASSAGE);
      const run = wordsAt(words, at, RUN);
      const known = this.#places.get(run) ?? [];
      // "No no no no …" stands in few places.
      if (known.at(-1)?.words.join() !== around.join()) known.push({ words: around, source });
      this.#places.set(run, known);
    }
  }

  /** Those that stand in another text, which is given in words and in its runs. */
  in(other: { words: string; runs: string[] }): { passage: string; source: Source }[] {
    // Most addresses and searches hold no passage, and to take a text apart takes a while.
    if (this.#places.size === 0) return [];
    return other.runs
      .flatMap((run) => this.#places.get(run) ?? [])
      .flatMap(({ words, source }) =>
        words.slice(PASSAGE - 1).map((_, at) => ({ passage: wordsAt(words, at, PASSAGE), source })),
      )
      .filter(({ passage }) => other.words.includes(passage));
  }
}
