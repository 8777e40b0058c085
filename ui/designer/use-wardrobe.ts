import { useEffect, useEffectEvent, useState } from 'react';
import type { ShopItem } from '../../core/foundation/vocabulary/item-catalogue.ts';
import type { Look } from '../../core/foundation/vocabulary/look.ts';
import { guardianOf, useLimits } from '../client/stores/limits-store.ts';
import { useShop } from '../client/stores/shop-store.ts';
import { putBackSlot, TIER_NAMES, type TryOn, tryOnItem, wearItem, withTryOn } from './look-edits.ts';

export type Wardrobe = ReturnType<typeof useWardrobe>;

/** Puts on what the owner has, and only tries on what is still locked. */
export function useWardrobe(look: Look, onChange: (look: Look) => void) {
  const { view } = useShop();
  const limits = useLimits();
  const [wornAtOpen] = useState(() => Object.values(look.items ?? {}));
  const [overlay, setOverlay] = useState<TryOn>([]);
  const isShopOn = limits.allows.shop && view?.allowed !== false;

  /** Why it can't be worn; null when it can. */
  function lockOf({ id, tier }: ShopItem): string | null {
    const entry = view?.entries.find(({ item }) => item.id === id);
    if (tier === 'free' || entry?.owned || wornAtOpen.includes(id)) return null;
    if (!isShopOn) return `${guardianOf(limits)} turned the shop off`;
    const note = entry ? entry.note : "Can't check right now";
    return note ? `${TIER_NAMES[tier]}: ${note}` : TIER_NAMES[tier];
  }

  const tried = overlay.filter(lockOf);
  const unlocked = overlay.filter((item) => !lockOf(item));
  const keepUnlockedOn = useEffectEvent(() => {
    onChange(withTryOn(look, unlocked));
    setOverlay(tried);
  });
  useEffect(() => {
    if (unlocked.length > 0) keepUnlockedOn();
  }, [unlocked.length]);

  /** Changes the look, and puts back what was tried on in the slot that the change is about. */
  function change(next: Look, slot: ShopItem['slot'] | null): void {
    setOverlay(putBackSlot(overlay, slot));
    onChange(next);
  }

  return {
    tried,
    /** The look with what is tried on. */
    shown: withTryOn(look, overlay),
    lockOf,
    change,
    pick(item: ShopItem): void {
      if (!lockOf(item)) change(wearItem(look, item), item.slot);
      else if (isShopOn) setOverlay(tryOnItem(overlay, item));
    },
    putAllBack: () => setOverlay([]),
  };
}
