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
  const runs = words.flatMap((_, at) => (at % (PASSAGE - RUN + 1) === 0 ? wordsAt(words, at, RUN) : []));
  return [...new Set(runs)];
}

/** Finds the passages of a text in others, which are given in words and in their runs. */
export function passagesOf(text: string): (other: { words: string; runs: string[] }) => string[] {
  const own = passageWords(text);
  // "No no no no …" has one.
  const passages = new Set(own.slice(PASSAGE - 1).map((_, at) => wordsAt(own, at, PASSAGE)));
  const places = [...passages].flatMap((passage) => {
    const inside = passage.split(' ');
    return inside.slice(RUN - 1).map((_, at) => ({ run: wordsAt(inside, at, RUN), passage }));
  });
  const byRun = Map.groupBy(places, ({ run }) => run);
  // Most addresses and searches hold no passage, and to take the other text apart takes a while.
  if (byRun.size === 0) return () => [];
  return ({ words, runs }) => {
    const alike = new Set(runs.flatMap((run) => byRun.get(run)?.map(({ passage }) => passage) ?? []));
    return [...alike].filter((passage) => words.includes(passage));
  };
}
