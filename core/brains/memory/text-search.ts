// Turns texts into words to search and compare by.

import { wordSet, wordsOf } from '../../foundation/text/text.ts';

const STOP_WORDS = wordSet(
  `a an and are as at be but by for from has have i if in into is it its me my of on or our so that the their
  them then there these they this to was we were what when where which who will with you your`,
);

/** A search takes no more words than these. */
export const MOST_TERMS = 24;

/** The words and numbers that carry the meaning, in lower case and in order, repeats kept. */
export function keywordsOf(text: string): string[] {
  return wordsOf(text).filter((word) => (word.length > 1 || /\d/.test(word)) && !STOP_WORDS.has(word));
}

/** A full-text query for any of the text's keywords; "" when it has none. */
export function toFtsQuery(text: string): string {
  const words = [...new Set(keywordsOf(text))].slice(0, MOST_TERMS);
  return words.map((word) => `"${word}"`).join(' OR ');
}

export function wordSimilarity(a: string, b: string): number {
  return similarity(a, b, keywordsOf);
}

/** Whether the other text has all words of this one. */
export function isWithin(text: string, other: string): boolean {
  const words = new Set(keywordsOf(other));
  return keywordsOf(text).every((word) => words.has(word));
}

/** A word without its common endings, so that "drafts" and "draft" count as one. */
function stemOf(word: string): string {
  if (word.length > 4 && word.endsWith('ies')) return `${word.slice(0, -3)}y`;
  if (word.length > 5 && word.endsWith('ing')) return word.slice(0, -3);
  if (word.length > 4 && word.endsWith('ed')) return word.slice(0, -2);
  if (word.length > 3 && word.endsWith('s') && !word.endsWith('ss')) return word.slice(0, -1);
  return word;
}

export function stemsOf(text: string): string[] {
  return [...new Set(keywordsOf(text).map(stemOf))];
}

export function stemSimilarity(a: string, b: string): number {
  return similarity(a, b, stemsOf);
}

/** Like `toFtsQuery`, for the stems: the index holds whole words, so a stem matches as their beginning. */
export function stemFtsQuery(text: string): string {
  const stems = stemsOf(text).slice(0, MOST_TERMS);
  return stems.map((stem) => `"${stem}"${stem.length >= 4 ? '*' : ''}`).join(' OR ');
}

/** How much two lists share, from 0 to 1: the items in both by the items in either. */
export function overlap(a: string[], b: string[]): number {
  const either = new Set([...a, ...b]).size;
  if (either === 0) return 0;
  return (new Set(a).size + new Set(b).size - either) / either;
}

function similarity(a: string, b: string, wordsOf: (text: string) => string[]): number {
  const [wordsA, wordsB] = [wordsOf(a), wordsOf(b)];
  if (wordsA.length > 0 && wordsB.length > 0) return overlap(wordsA, wordsB);
  return a.trim().toLowerCase() === b.trim().toLowerCase() ? 1 : 0;
}
