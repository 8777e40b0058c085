/*
 * Puts one product into a page as JSON-LD and checks the price and rating that productsIn reads,
 * null where there's no number.
 */
import { expect, test } from 'vitest';
import { productsIn } from './products.ts';

test.each([
  ['1,299.00', '4,5', 1299, 4.5],
  ['1.299', '4.667', 1299, 4.667],
  [12.345, 4.667, 12.345, 4.667],
  ['R 1 299,50', '4.5 of 5', 1299.5, 4.5],
  ['ask us', '', null, null],
])('the price %j and the rating %j are read as %j and %j', (written, ratingValue, price, rating) => {
  // Another site's address, so the item must fall back to the shop's.
  const url = 'https://another.test/';
  const product = { '@type': 'Product', url, offers: { price: written }, aggregateRating: { ratingValue } };
  const html = `<script type="application/ld+json">${JSON.stringify(product)}</script>`;
  expect(productsIn(html, 'https://shop.test/')).toMatchObject([
    { price, rating, url: 'https://shop.test/' },
  ]);
});
