// Signs that look like others. In an English text, each could stand for a bit of another text.

import unhomoglyph from 'unhomoglyph';
import { withoutAccents } from './text.ts';

/** A word with letters of other alphabets than the Latin one */
const FOREIGN = /(?<!\p{L})(?=\p{L}*[^\P{L}\p{sc=Latin}])\p{L}+/gu;
/** Letters of no language that is written in Latin ones, such as "ɡ" and "ᴏ" */
const OTHER_LETTER = /[^\P{L}\p{ASCII}\u0080-\u024f\u1e00-\u1eff]|\p{Nl}/u;
/** As in "hν" and "μg" */
const IN_FORMULAS = /\p{sc=Greek}/u;
const LONGEST_IN_FORMULAS = 3;

/** A text in which no word mixes alphabets where nobody can see it. */
export const withoutLookAlikes = (text: string): string =>
  text.replace(FOREIGN, (word) => (isPartLatin(word) && !isFormula(word) ? inLatin(word) : word));

/** The same of a name, where “Αna” with a Greek letter is no formula, and “Leᴏ” in no language. */
export const plainName = (name: string): string =>
  name.replace(/[\p{L}\p{Nl}]+/gu, (word) => (isPartLatin(word) ? inLatin(word) : word));

/** Whether two names look the same, also where one is all in other letters, or has an “l” for an “I”. */
export function lookSame(one: string, other: string): boolean {
  const [look, otherLook] = [one, other].map((name) =>
    unhomoglyph(withoutAccents(name).replace(/\p{DI}/gu, '')).toLowerCase(),
  );
  return look === otherLook;
}

/** “Јоѕе” is all in Cyrillic letters, and so is “Анна”, which nobody takes for another name. */
export const looksLatin = (name: string): boolean =>
  /[^\P{L}\p{sc=Latin}]/u.test(name) && !OTHER_LETTER.test(unhomoglyph(name.toLowerCase()));

const isPartLatin = (word: string): boolean => /\p{sc=Latin}/u.test(word);

/**
 * A message in the plainest signs that show the same. A whole word of other letters stays only if it, or another in there, can't
 * be read as a Latin one.
 */
export function inPlainSigns(text: string): string {
  const plain = withoutLookAlikes(text.normalize('NFC'))
    .replace(/[“”„‟]/g, '"')
    .replace(/[‐-―−]/g, '-')
    .replace(/\p{Nd}/gu, (digit) => digit.normalize('NFKC'))
    .replace(/(?!\p{ASCII})[\p{P}\p{Sm}]/gu, (sign) => likeOne(sign, /^(?:[!"'(),.:;?-]|\.{3})$/));
  const others = plain.match(new RegExp(`\\p{L}*${OTHER_LETTER.source}\\p{L}*`, 'gu')) ?? [];
  const plainWord = (word: string) => (isFormula(word) ? word : inLatin(word));
  const isForeign = others.some((word) => OTHER_LETTER.test(plainWord(word)));
  return isForeign ? plain : plain.replace(/[\p{L}\p{Nl}]+/gu, plainWord);
}

const isFormula = (word: string): boolean => word.length <= LONGEST_IN_FORMULAS && IN_FORMULAS.test(word);

const inLatin = (word: string): string =>
  [...word].map((letter) => (OTHER_LETTER.test(letter) ? likeOne(letter, /^[a-z]$/i) : letter)).join('');

function likeOne(sign: string, plain: RegExp): string {
  const like = [sign, sign.normalize('NFKC')].map(unhomoglyph).find((each) => plain.test(each));
  // "l" and "I" are one to it.
  return like ? (like === 'l' && /\p{Lu}/u.test(sign) ? 'I' : like) : sign;
}
