// Signs that look like others. In an English text, each could stand for a bit of another text.

import unhomoglyph from 'unhomoglyph';

/** A word with letters of other alphabets than the Latin one */
const FOREIGN = /(?<!\p{L})(?=\p{L}*[^\P{L}\p{sc=Latin}])\p{L}+/gu;
/** Letters of no language that is written in Latin ones, such as "ɡ" and "ᴏ" */
const OTHER_LETTER = /[^\P{L}\p{ASCII}\u0080-\u024f\u1e00-\u1eff]|\p{Nl}/u;
/** As in "hν" and "μg" */
const IN_FORMULAS = /\p{sc=Greek}/u;
const LONGEST_IN_FORMULAS = 3;

/** A text in which no word mixes alphabets where nobody can see it. In a name, "Αna" with a Greek letter is no formula. */
export const withoutLookAlikes = (text: string, isName = false): string =>
  text.replace(FOREIGN, (word) =>
    /\p{sc=Latin}/u.test(word) && (isName || !isFormula(word)) ? inLatin(word) : word,
  );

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
  const like = unhomoglyph(sign.normalize('NFKC'));
  // "l" and "I" are one to it.
  return plain.test(like) ? (like === 'l' && /\p{Lu}/u.test(sign) ? 'I' : like) : sign;
}
