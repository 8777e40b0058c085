// What a brain is shown of a text that is too long for it.

import { wordsOf } from './text.ts';

/** Whole lines where they are short enough, else whole words. */
const PIECES = /.{1,400}(?:\n|$)|.{1,400}\s|.{1,400}/gsu;
const GAP = '[…]\n';

/** "Monatlich" is about a "Monat". */
const stemsOf = (text: string) => new Set(wordsOf(text).map((word) => word.slice(0, 5)));

/** At most `room` characters: the beginning, and the pieces around the rarest words of the question, in their order. */
export function excerptOf(text: string, question: string, room: number): string {
  if (text.length <= room) return text;
  const pieces = text.match(PIECES) ?? [];
  const worth = worthOf(pieces, question);
  let left = room;
  return [...pieces.keys()]
    .sort((a, b) => (worth[b] ?? 0) - (worth[a] ?? 0) || a - b)
    .filter((at) => {
      left -= (pieces[at] ?? '').length + GAP.length;
      return left >= 0;
    })
    .sort((a, b) => a - b)
    .map((at, index, shown) => (at === (shown[index - 1] ?? -1) + 1 ? '' : GAP) + pieces[at])
    .join('');
}

const IS_PART = '\n[This is only a part of the page.]';

/** The same of a page. Nobody should take what is left out for something that doesn't stand there. */
export const partOfPage = (text: string, room: number, question = ''): string =>
  text.length <= room ? text : excerptOf(text, question, room - IS_PART.length) + IS_PART;

function worthOf(pieces: string[], question: string): number[] {
  const stems = pieces.map(stemsOf);
  const worth = pieces.map((_, at) => (at === 0 ? Infinity : 0));
  for (const stem of stemsOf(question)) {
    const found = [...stems.keys()].filter((at) => stems[at]?.has(stem));
    // A sentence may begin or end in the piece beside it.
    const near = found.flatMap((at) => [at - 1, at, at, at + 1]);
    for (const at of near) if (at in worth) worth[at] = (worth[at] ?? 0) + 1 / found.length;
  }
  return worth;
}
