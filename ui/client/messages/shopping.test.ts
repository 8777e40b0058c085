import { expect, test } from 'vitest';
import { parseProductCard, parseProductItem, postedAgo, priceText, ratingPercent } from './shopping.ts';

const lamp = { url: 'https://www.shop.test/lamp', title: 'Lamp' };

test.each([
  [{ url: '/lamp' }, null],
  [{ url: 'ftp://shop.test/lamp' }, null],
  [{ url: 'https://' }, null],
  [{ title: ' ' }, null],
  [{}, { source: 'shop.test', rating: null, condition: null }],
  [
    { image: 'http://a.test/i', favicon: 'http://a.test/f' },
    { image: 'http://a.test/i', favicon: null },
  ],
  [{ image: 'javascript:alert(1)' }, { image: null }],
  [{ rating: 7 }, { rating: 5 }],
  [{ rating: '4' }, { rating: null }],
  [
    { condition: 'stolen', availability: 'in_stock' },
    { condition: null, availability: 'in_stock' },
  ],
  [{ postedAt: '2026-09-29T10:00:00Z' }, { postedAt: null }],
])('a product with %o is read as %o', (fields, expected) => {
  const item = parseProductItem({ ...lamp, ...fields });
  if (expected) expect(item).toMatchObject(expected);
  else expect(item).toBeNull();
});

test('a card keeps its usable products, and is none without any', () => {
  const data = { layout: 'products', items: [lamp, {}, null], notes: ['a', '', 3, ...'bcdefg'] };
  expect(parseProductCard({ data })?.items).toHaveLength(1);
  expect(parseProductCard({ data })?.notes).toEqual(['a', 'b', 'c', 'd', 'e', 'f']);
  expect(parseProductCard({ data: { ...data, items: [{}] } })).toBeNull();
  expect(parseProductCard({ data: { ...data, layout: 'images' } })).toBeNull();
});

test('prices and stars', () => {
  const item = { ...lamp, price: 12.5, currency: 'EUR' };
  const price = (fields: object) => priceText(parseProductItem({ ...item, ...fields }) as never);
  expect([
    price({}),
    price({ currency: null }),
    price({ price: null }),
    price({ priceText: '€ 12' }),
  ]).toEqual(['EUR 12.5', '12.5', null, '€ 12']);
  expect(ratingPercent(4.25)).toBe(85);
});

test.each([
  ['2026-09-30', null],
  ['soon', null],
  ['2026-09-29', 'today'],
  ['2026-09-28', 'yesterday'],
  ['2026-09-16', '13 days ago'],
  ['2026-09-15', '2 weeks ago'],
  ['2026-08-01', '8 weeks ago'],
  ['2026-07-31', '31 Jul'],
  ['2025-07-31', '31 Jul 2025'],
])('a listing of %s was posted %s', (date, words) => {
  expect(postedAgo(date, new Date('2026-09-29T00:10:00Z'))).toBe(words);
});
