// Shopping cards: the products and links that a vorl found.

import { isRecord } from '../../../core/foundation/text/json.ts';
import { domainOf } from '../../../core/foundation/text/text.ts';
import {
  AVAILABILITY_LABELS,
  type ProductItem,
} from '../../../core/foundation/vocabulary/cards/found-cards.ts';
import { clamp } from '../../../core/foundation/vocabulary/clamp.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import type { Stored } from '../../../core/foundation/vocabulary/stored.ts';
import { formatCount } from '../../kit/words/counts.ts';
import {
  clipText,
  httpsUrlOrNull,
  httpUrlOrNull,
  listOf,
  nonBlankText,
  numberOrNull,
  oneOf,
} from './values.ts';

export const CONDITION_LABELS = {
  new: 'New',
  used: 'Second-hand',
  refurbished: 'Refurbished',
} as const;

export interface ProductCard {
  layout: 'products' | 'links';
  heading: string | null;
  query: string | null;
  /** What the owner asked for, as the vorl understood it. */
  asked: string | null;
  notes: string[];
  items: ProductItem[];
}

export function parseProductCard({ data }: Pick<Message<'cards'>, 'data'>): ProductCard | null {
  const layout = oneOf(['products', 'links'], data.layout);
  const items = listOf(data.items).flatMap((item) => parseProductItem(item) ?? []);
  if (!layout || items.length === 0) return null;
  return {
    layout,
    heading: nonBlankText(data.heading),
    query: nonBlankText(data.query),
    asked: clipText(data.asked, 200),
    notes: listOf(data.notes)
      .flatMap((note) => clipText(note, 200) ?? [])
      .slice(0, 6),
    items,
  };
}

export function parseProductItem(value: unknown): ProductItem | null {
  if (!isRecord(value)) return null;
  const item: Stored<ProductItem> = value;
  const url = httpUrlOrNull(item.url);
  const title = nonBlankText(item.title);
  const source = nonBlankText(item.source) ?? domainOf(url ?? '');
  if (!url || !title || !source) return null;
  const rating = numberOrNull(item.rating);
  const postedAt = nonBlankText(item.postedAt);
  return {
    url,
    title,
    image: httpUrlOrNull(item.image),
    price: numberOrNull(item.price),
    currency: nonBlankText(item.currency),
    priceText: nonBlankText(item.priceText),
    rating: rating === null ? null : withinFive(rating),
    reviews: numberOrNull(item.reviews),
    brand: nonBlankText(item.brand),
    source,
    favicon: httpsUrlOrNull(item.favicon),
    availability: oneOf(keysOf(AVAILABILITY_LABELS), item.availability),
    condition: oneOf(keysOf(CONDITION_LABELS), item.condition),
    note: nonBlankText(item.note),
    location: clipText(item.location, 80),
    seller: clipText(item.seller, 60),
    postedAt: postedAt && /^\d{4}-\d\d-\d\d$/.test(postedAt) ? postedAt : null,
  };
}

const keysOf = <Key extends string>(labels: Record<Key, string>) => Object.keys(labels) as Key[];

const withinFive = (rating: number) => clamp(rating, 0, 5);

export function priceText({ priceText, price, currency }: ProductItem): string | null {
  if (priceText || price === null) return priceText;
  return currency ? `${currency} ${price}` : `${price}`;
}

/** How much of the stars is filled. */
export const ratingPercent = (rating: number): number => Math.round((withinFive(rating) / 5) * 100);

export function ratingText({ rating, reviews }: ProductItem): string {
  if (rating === null) return '';
  const count = reviews ? `, from ${formatCount(reviews)} reviews` : '';
  return `Rated ${rating.toFixed(1)} out of 5${count}`;
}

/** Beside second-hand things, new ones say that they are. */
export const hasUsedItems = (items: ProductItem[]): boolean =>
  items.some(({ condition }) => condition !== null && condition !== 'new');

const DAY = 24 * 60 * 60 * 1000;

/** How long ago a listing was posted, counted in days whatever the hour; null for no date or a coming one. */
export function postedAgo(date: string, now = new Date()): string | null {
  const today = now.toISOString().slice(0, 10);
  const days = (Date.parse(today) - Date.parse(date)) / DAY;
  if (!(days >= 0)) return null;
  if (days < 2) return days < 1 ? 'today' : 'yesterday';
  if (days < 14) return `${days} days ago`;
  if (days < 60) return `${Math.floor(days / 7)} weeks ago`;
  const year = date.slice(0, 4) === today.slice(0, 4) ? undefined : 'numeric';
  return new Date(date).toLocaleDateString('en-GB', {
    day: 'numeric',
    month: 'short',
    year,
    timeZone: 'UTC',
  });
}
