import { expect, test } from 'vitest';
import { highestPriceIn, PRICE } from './prices.ts';

test.each([
  [
    '€ 50|50 €|900 euros|500 SEK|PLN 50|500 Kč|Fr. 45.–|Fr. 45.50|Rs. 500|5.000 Ft|499:-|R$ 12|50 cents|500円',
    true,
  ],
  ['TOP 10|TRY 3 months|6 ft|Fr. 5. Juni|12:30-13:30|2026-10-05|4 krill|555 1234|10 - 12', false],
])('%s are prices: %s', (texts, are) => {
  for (const text of texts.split('|')) expect(PRICE.test(text), text).toBe(are);
});

test.each([
  ['Article 84213: € 12, then € 1,900.50 a month', 1900],
  ['1.299 EUR instead of 1 500,– kr', 1500],
  ['2026', 0],
])('the highest price in “%s” is %d', (text, price) => {
  expect(highestPriceIn(text)).toBe(price);
});
