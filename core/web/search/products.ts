// Reads what a shop's page sells: from the facts that it gives to machines, or else from what it tells link previews.

import { attributesOf, type HtmlToken, tokenizeHtml } from '../../foundation/text/html/html-tokens.ts';
import { isRecord } from '../../foundation/text/json.ts';
import { siteOf } from '../../foundation/text/sites.ts';
import { collapseSpaces, decodeEntities, domainOf, truncate } from '../../foundation/text/text.ts';
import type { ProductItem } from '../../foundation/vocabulary/cards/found-cards.ts';
import type { JsonObject } from '../../foundation/vocabulary/records.ts';
import { statedThings } from './structured-data.ts';

const MOST_TOKENS = 100_000;
const MOST_PRODUCTS = 50;

interface ShopPage {
  address: string;
  title: string;
  favicon: string;
  /** What the page tells link previews. */
  preview: Map<string, string>;
}

/** Each product that the page names; for a page that names none, what it says of itself. */
export function productsIn(html: string, address: string, locale = 'en'): ProductItem[] {
  const tokens = tokenizeHtml(html, MOST_TOKENS);
  const page = shopPage(tokens, address);
  const products = statedThings(tokens, isProduct).slice(0, MOST_PRODUCTS);
  // A lone product may fill its gaps from the page's title and preview. With none, the empty
  // record still gives one item, whose title may be empty.
  if (products.length < 2) return [itemFrom(products[0] ?? {}, page, locale)];

  // The preview speaks of the page as a whole.
  const listing = { ...page, title: '', preview: new Map() };
  // The listing has no title to lend, so a product without a name ends up with an empty one and is
  // left out.
  const items = products.map((product) => itemFrom(product, listing, locale)).filter(({ title }) => title);
  // Of items with the same address the last one stays, in the place of the first. Those without a
  // usable address share the page's, so they count as the same.
  return [...new Map(items.map((item) => [item.url, item])).values()];
}

function shopPage(tokens: HtmlToken[], address: string): ShopPage {
  const page: ShopPage = { address, title: '', favicon: '/favicon.ico', preview: new Map() };
  for (const token of tokens) {
    // The first title with text stays, while of repeated meta names the last one counts.
    if (token.type === 'raw' && token.name === 'title') page.title ||= plain(token.text) ?? '';
    if (token.type !== 'open' || (token.name !== 'meta' && token.name !== 'link')) continue;
    const attributes = attributesOf(token);
    const name = attributes.get('property') ?? attributes.get('name');
    // Lower case, as itemFrom looks the names up that way.
    if (name) page.preview.set(name.toLowerCase(), attributes.get('content') ?? '');
    // Matches “shortcut icon” and “apple-touch-icon” alike, since a hyphen ends a word.
    if (/\bicon\b/i.test(attributes.get('rel') ?? '')) page.favicon = attributes.get('href') ?? page.favicon;
  }
  return page;
}

const isProduct = (thing: JsonObject) => [thing['@type']].flat().includes('Product');

function itemFrom(product: JsonObject, page: ShopPage, locale: string): ProductItem {
  const { preview, address } = page;
  const offer = firstRecord(product.offers);
  const rated = firstRecord(product.aggregateRating);
  // Only null and undefined fall through, so a price of 0 stands; an offer's price that can't be
  // read as a number gives way to the preview's.
  const price =
    numberFrom(offer.price ?? offer.lowPrice ?? firstRecord(offer.priceSpecification).price) ??
    numberFrom(preview.get('product:price:amount') ?? preview.get('og:price:amount'));
  const currency =
    plain(offer.priceCurrency) ??
    plain(preview.get('product:price:currency') ?? preview.get('og:price:currency'));
  // The score is brought to a scale of five below: 8.5 with a best of 10 becomes 4.25. Without a
  // best rating, five is assumed.
  const rating = scoreFrom(rated.ratingValue);
  const url = webAddress(product.url ?? offer.url, address) ?? address;
  return {
    // On a card, another site would seem to sell it.
    url: siteOf(url) === siteOf(address) ? url : address,
    title: truncate(plain(product.name) ?? plain(preview.get('og:title')) ?? page.title, 140),
    image: webAddress(pictureOf(product.image) ?? preview.get('og:image'), address),
    price,
    currency,
    priceText: formatPrice(price, currency, locale),
    rating: rating && (rating * 5) / (scoreFrom(rated.bestRating) || 5),
    reviews: numberFrom(rated.reviewCount ?? rated.ratingCount),
    brand: plain(product.brand),
    source: domainOf(address),
    favicon: webAddress(page.favicon, address),
    availability: wordFrom(AVAILABILITY, offer.availability ?? preview.get('product:availability')),
    condition: wordFrom(
      CONDITIONS,
      offer.itemCondition ?? product.itemCondition ?? preview.get('product:condition'),
    ),
    note: null,
    location: plain(firstRecord(firstRecord(offer.availableAtOrFrom).address).addressLocality),
    seller: plain(offer.seller),
    postedAt: /^\d{4}-\d\d-\d\d/.exec(String(product.datePosted ?? offer.datePosted))?.[0] ?? null,
  };
}

/**
 * The first match decides, so “available for preorder” is a preorder.
 */
const AVAILABILITY = [
  [/out_?of_?stock|sold_?out|discontinued/i, 'out_of_stock'],
  [/pre_?order|back_?order/i, 'preorder'],
  [/in_?stock|available|limited|online_?only/i, 'in_stock'],
] as const;

/**
 * “used, like new” counts as used, because that pattern comes before the one for new.
 */
const CONDITIONS = [
  [/refurbished/i, 'refurbished'],
  [/used|damaged/i, 'used'],
  [/new/i, 'new'],
] as const;

function wordFrom<Word>(words: readonly (readonly [RegExp, Word])[], value: unknown): Word | null {
  return words.find(([pattern]) => typeof value === 'string' && pattern.test(value))?.[1] ?? null;
}

export function formatPrice(price: number | null, currency: string | null, locale = 'en'): string | null {
  if (price === null || !currency) return null;
  try {
    return new Intl.NumberFormat(locale, { style: 'currency', currency }).format(price);
  } catch {
    // Intl throws on a currency that isn't three letters: 5 in “euros” is then written “euros 5”.
    return `${currency} ${price}`;
  }
}

/** Shops write "1,299.00" and "1299,00" where a plain number is asked for. */
function numberFrom(value: unknown): number | null {
  if (typeof value === 'number') return value >= 0 ? value : null;
  // “R 1 299,50” shrinks to “1299,50” here.
  const text = String(value ?? '').replace(/[^\d.,]/g, '');
  // A comma before one or two last digits becomes the decimal point; then marks before groups of
  // three go. “1.299,00” turns into “1.299.00” and then “1299.00”.
  const number = text.replace(/,(\d{1,2})$/, '.$1').replace(/[.,](?=\d{3}(?:\D|$))/g, '');
  // No digits, or a second point left over, give null.
  return /^\d+(?:\.\d+)?$/.test(number) ? Number(number) : null;
}

/** No rating runs into the thousands: "4.667" is below five. */
function scoreFrom(value: unknown): number | null {
  // Takes the first number, so “4.5 of 5” is 4.5.
  const [score] = /\d+(?:[.,]\d+)?/.exec(String(value ?? '')) ?? [];
  return score ? Number(score.replace(',', '.')) : null;
}

/** A text without markup; of a thing its name. */
function plain(value: unknown): string | null {
  // Blank text becomes null, so that the ?? chains of the callers go on to their next source.
  const text = isRecord(value) ? value.name : [value].flat()[0];
  return (typeof text === 'string' && collapseSpaces(decodeEntities(text))) || null;
}

function firstRecord(value: unknown): JsonObject {
  return [value].flat().find(isRecord) ?? {};
}

function pictureOf(value: unknown): unknown {
  const [first] = [value].flat();
  return isRecord(first) ? (first.url ?? first.contentUrl) : first;
}

function webAddress(value: unknown, page: string): string | null {
  // Relative addresses are resolved against the page; what can't be parsed or isn't http or https,
  // such as “data:”, gives null.
  const url = typeof value === 'string' ? URL.parse(value, page) : null;
  return url && /^https?:$/.test(url.protocol) ? url.href : null;
}
