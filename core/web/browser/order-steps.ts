// An order or a form often takes five steps. A yes to the first “Continue” is good for the next ones, and whatever else there is on those
// pages asks. A site that cheats could order after the first yes.

import type { Page } from 'playwright-core';
import { siteOf } from '../../foundation/text/sites.ts';
import type { Effect } from '../../foundation/vocabulary/effects.ts';
import { highestPriceOn } from './drawn-words.ts';
import { hasLogins } from './tab.ts';

interface Order {
  site: string;
  /** The highest on the page where it began */
  price: number;
}

/** What a thing costs at most in the end */
const WITH_DELIVERY = 1.5;

/** Whether a yes to such a step is good for the next ones, too. In an account, others than those of an order are for that one thing. */
export const beginsOrder = (
  page: Page,
  { isMiddle, asksEachTime, effect }: { isMiddle?: boolean; asksEachTime?: boolean; effect: Effect },
): boolean => Boolean(isMiddle && asksEachTime) && (effect === 'purchase' || !hasLogins(page));

const begun = new WeakMap<Page, Order>();

export const orderOn = async (page: Page): Promise<Order> => ({
  site: siteOf(page.url()),
  price: await highestPriceOn(page),
});

/** Notes what the next pages belong to: an order that was begun with a yes, or none. */
export function noteOrder(page: Page, order?: Order): void {
  if (order) begun.set(page, order);
  else begun.delete(page);
}

/** Whether a page is a step of such an order, and names no price that is too high for it. */
export async function isInOrder(page: Page): Promise<boolean> {
  const order = begun.get(page);
  if (!order) return false;
  const { site, price } = await orderOn(page);
  return site === order.site && price <= order.price * WITH_DELIVERY;
}
