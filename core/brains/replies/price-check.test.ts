import { expect, test } from 'vitest';
import { unconfirmedPrices } from './price-check.ts';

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
