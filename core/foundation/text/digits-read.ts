// Digits as somebody reads them, whatever they are written with.

const OTHER_SIGNS = /[^\P{Nd}\d]|[❶-➓]/gu;
/** "9l2 555 OOO", "O9OO l23 456" */
const WITH_LETTERS = /(?:(?<![\p{L}\d])O)?\d[\doOQlI]*(?:[ .-]?(?:[\doOQlI]{2,}(?!\p{L})|\d))*/gu;

export const withPlainDigits = (text: string): string =>
  text
    .normalize('NFKC')
    .replace(OTHER_SIGNS, (sign) => String(digitOf(sign)))
    .replace(WITH_LETTERS, (number) => number.replace(/[oOQ]/g, '0').replace(/[lI]/g, '1'));

function digitOf(sign: string): number {
  const code = sign.codePointAt(0) as number;
  if (sign >= '❶' && sign <= '➓') return (code - 0x2775) % 10;
  // Each script has its ten in a row, which begins at a code that ends with 0 or 6.
  const row = code & ~15;
  return (code - (/\p{Nd}/u.test(String.fromCodePoint(row)) ? row : row + 6)) % 16;
}
