// What the owner's vorls may wear, for the shop and the designer.

import type { ShopView } from '../../../core/foundation/vocabulary/play.ts';
import { request } from '../request.ts';
import { api } from '../requests/api.ts';
import { transport } from '../transport.ts';
import { refreshLimits } from './limits-store.ts';
import { createSharedStore, oneAtATime, whenOwnerReturns } from './shared-store.ts';

/** `view` is null when the core was asked and has never answered. */
const shop = createSharedStore<{ view: ShopView | null }>(() => {
  const stream = transport().events(api.eventsUrl());
  for (const type of ['ready', 'owner.updated', 'play.updated'] as const)
    stream.addEventListener(type, loadShop);
  stream.addEventListener('owner.updated', refreshLimits);
  const stopWatching = whenOwnerReturns(loadShop);
  void loadShop();
  return () => {
    stream.close();
    stopWatching();
  };
});

/** Without an answer the last one stays. */
export const loadShop = oneAtATime(async () => {
  const view = await request('GET /api/shop').catch(() => shop.get()?.view ?? null);
  shop.set({ view });
});

export async function unlockItem(itemId: string): Promise<void> {
  shop.set({ view: await request('POST /api/shop/:itemId/unlock', { itemId }) });
  // A load that began before it may still bring an older view.
  void loadShop();
}

/** `ready` once the core was asked, whatever came of it. */
export function useShop(): { view: ShopView | null; ready: boolean } {
  const known = shop.use();
  return { view: known?.view ?? null, ready: known !== null };
}
