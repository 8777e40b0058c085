// Which words of a text tell what it is about.

import { wordsOf } from '../../foundation/text/text.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import { clausesOf } from './requests.ts';
import { CHANGES, MOVES, SMALL_WORDS, TIMES } from './routine-words.ts';

const STEM = 6;
/** "Flights" for "flight" and "comparison" for "compare", but not "newsletter" for "news" */
export const fitting = (known: string[]) => (word: string) =>
  known.some(
    (one) => one.startsWith(word.slice(0, STEM)) || (word.startsWith(one) && word.length < one.length + 4),
  );

/** "Stop it" and "Stop the search" speak of nothing else than a search. */
export const speaksOnlyOf = (text: string, about: string): boolean =>
  subjectsIn(text).every(fitting(subjectsIn(about)));

/** What a text is about, without what is done to that. What stands between quotes may be anything. */
export const subjectsIn = (text: string): string[] =>
  tellingWords(text.replaceAll('_', ' quoted ').split(CHANGES).join(' '));

/** Those that tell what it is about, in English where they are of times. */
export const tellingWords = (text: string): string[] =>
  wordsOf(inEnglish(text)).filter((word) => word.length > 2 && !SMALL_WORDS.has(word) && !TIMES.test(word));

/** "I leave at 9", but not "I meant 9" */
const TELLS_OF_TIMES =
  /(?<!\p{L})(?:i(?! mean)|we|he|she|they|ich(?! mein)|wir|je|nous|yo|eu|io|ik|wij|need|back(?! by))(?!\p{L})/iu;

/** Only another time: "Hm, make it 6:30", "No, an hour later", "Lieber halb sieben", but not "And tomorrow?" */
export const isOtherTime = (text: string): boolean =>
  !clausesOf(text).join(' ').includes('?') &&
  !TELLS_OF_TIMES.test(text) &&
  tellingWords(
    text
      .split(MOVES)
      .join(' ')
      .replace(/\b(?:forget|cancel|make)\b/gi, ''),
  ).length === 0 &&
  wordsOf(inEnglish(text)).some((word) => TIMES.test(word));

/** Whether these numbers and days stand there in this order: "Leo takes 5 ml, and Mia 10" isn't "Leo takes 10 ml, and Mia 5". */
export function isInOrder(figures: string[], said: string[]): boolean {
  let from = 0;
  return figures.every((figure) => {
    from = said.indexOf(figure, from) + 1;
    return from > 0;
  });
}
