// Compares the prices in a reply with what the vorl has read.

/**
 * Blanks in it only part thousands: in "$80 15% off" the amount is 80. It begins where the digits do and has few parts,
 * or a long row of digits would be read anew from each of them.
 */
const AMOUNT = `(?<!\\d)\\d+(?:[.,'’]\\d+|[^\\S\\r\\n]\\d{3}(?!\\d)){0,8}`;

const NUMBER_PATTERN = new RegExp(AMOUNT, 'g');

const MONEY_BEFORE = '\\b(?:R|ZAR|USD|EUR|GBP|AUD|CAD|NZD|INR)|(?:\\b(?:US|A|C))?\\$|[€£¥₹]';
const MONEY_AFTER = 'rand|dollars?|euros?|pounds?|bucks|usd|zar|eur|gbp';

export const MONEY_PATTERN = new RegExp(
  `(?:${MONEY_BEFORE})\\s?${AMOUNT}|${AMOUNT}\\s?(?:${MONEY_AFTER})\\b`,
  'gi',
);

/** The digits that identify an amount: "1 299,00", "1,299.00" and "1299" are all 1299. */
export function moneyKey(number: string): string {
  return number
    .replace(/[\s'’]/g, '')
    .replace(/[.,]\d{1,2}$/, '')
    .replace(/[.,]/g, '');
}

/**
 * The amounts of a reply, as written there, when no source shows any of them: beside one that is known, the others can
 * be sums, shares or conversions. Without sources there is nothing to compare.
 */
export function unconfirmedPrices(reply: string, sources: string[], asked = ''): string[] {
  if (!sources.some((source) => source.trim())) return [];
  const known = new Set([asked, ...sources].flatMap(linesOf).flatMap(numbersIn).map(moneyKey));
  const amounts = linesOf(reply).flatMap((line) => line.match(MONEY_PATTERN) ?? []);
  const keyOf = (amount: string) => moneyKey(amount.match(NUMBER_PATTERN)?.[0] ?? '');
  const priced = [...new Set(amounts.map((amount) => amount.trim()))].filter(
    (amount) => Number(keyOf(amount)) > 0,
  );
  return priced.some((amount) => known.has(keyOf(amount))) ? [] : priced;
}

/** Sends a reply back whose prices nobody showed. */
export function pricesNote(amounts: string[]): string {
  const verb = amounts.length === 1 ? "that isn't" : "those aren't";
  return (
    `You gave ${amounts.join(', ')}, but ${verb} in what you read. Give only the prices the pages show, for what they ` +
    'asked, and say where you saw them. A listing\'s "from R520" is a starting price, not today\'s fare: say so. If ' +
    "the pages don't show it, say you couldn't confirm it and where they can look. Don't give times or other details " +
    "the pages didn't show either."
  );
}

/** Line by line: a price at the end of a line and a number at the start of the next are two numbers. */
function linesOf(text: string): string[] {
  return text.split(/[\r\n]+/);
}

/** "1 299" may be one number or two. */
function numbersIn(line: string): string[] {
  return (line.match(NUMBER_PATTERN) ?? []).flatMap((number) => [number, ...number.split(/\s+/)]);
}
