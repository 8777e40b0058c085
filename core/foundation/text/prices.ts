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
