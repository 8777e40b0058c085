/*
 * Checks which amounts `unconfirmedPrices` reports for a reply and its sources, then the two parts
 * it builds on: `moneyKey`, which makes differently written amounts comparable, and
 * `MONEY_PATTERN`, which finds them.
 */
import { expect, test } from 'vitest';
import { MONEY_PATTERN, moneyKey, unconfirmedPrices } from './price-check.ts';

// R1560 is in no source, but R520 is, and one known amount clears the whole reply. Blank sources
// clear it too.
test.each([
  ['a price that a page shows', 'R520,00 a night', ['Rooms from R 520'], []],
  ['one that it doesn’t', 'About R 480, maybe R 480.', ['Rooms from 520'], ['R 480']],
  ['thousands, however they are grouped', '€1,299.00 or 1 300 euros', ['1 299,00 € · 1300'], []],
  [
    'a numbered list',
    '1. Sea View: R520\n2. Hill House: R640',
    ['Sea View 520\n2 rooms\nHill House 640'],
    [],
  ],
  ['sums of what it shows', 'R520 a night, so R1560 for three.', ['Rooms from 520'], []],
  ['free things', 'It costs $0.', ['Free entry'], []],
  ['nothing read yet', 'Around $40.', [' '], []],
])('%s', (_, reply, sources, unconfirmed) => {
  expect(unconfirmedPrices(reply, sources)).toEqual(unconfirmed);
});

test('one price has one key, however it is written', () => {
  for (const price of ['1 299,00', '1,299.00', '1299', "1'299.5"])
    expect(moneyKey(price), price).toBe('1299');
  // 5551234 and 2026 have no currency beside them, so they must not be taken for prices.
  const reply = 'R 1 299,00 or US$ 80, 15 euros, £3.50; call 5551234 in 2026.';
  expect(reply.match(MONEY_PATTERN)).toEqual(['R 1 299,00', 'US$ 80', '15 euros', '£3.50']);
});
