// Knows a price by what stands beside its number, in whichever currency.

const CODES = Intl.supportedValuesOf('currency');
/** "TOP 10", "TRY 3 months free" */
const WORDS = ['ALL', 'TOP', 'TRY'];
const BEFORE = CODES.filter((code) => !WORDS.includes(code)).join('|');
const NAMES =
  'euros?|cents?|dollars?|pounds?|francs?|franken|kr|kronor|kroner|zł|kč|lei|лв|tl|rs|forint|rupees|reais|pesos';

export const PRICE = new RegExp(
  [
    '\\p{Sc} ?\\d',
    `\\d ?(?:[\\p{Sc}円元]|(?:(?i:${NAMES})|Ft|${CODES.join('|')})(?!\\p{L}))`,
    `(?<!\\p{L})(?:(?i:kr|rs)\\.?|${BEFORE}) ?\\d`,
    // "Fr. 45.50", but not "Fr. 5. Juni"
    '(?<!\\p{L})S?Fr\\. ?\\d+\\.\\d\\d(?![.\\d])',
    // "499:-", "45.–"
    '\\d[.,:][-–—](?![\\p{L}\\d])',
  ].join('|'),
  'u',
);

/** Without its cents; 0 where there is none. "Article 84213: € 12" costs 12. */
export function highestPriceIn(text: string): number {
  const prices = [...text.matchAll(/\d(?:[.,’' ]?\d)*/g)].flatMap(({ 0: number, index }) => {
    const before = text.slice(Math.max(0, index - 4), index).replace(/.*\d/s, '');
    const after = text
      .slice(index + number.length)
      .slice(0, 8)
      .replace(/\d.*/s, '');
    return PRICE.test(before + number + after) ? number : [];
  });
  return Math.max(0, ...prices.map((price) => Number(price.replace(/[.,]\d\d?$/, '').replace(/\D/g, ''))));
}
