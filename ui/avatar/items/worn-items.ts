/*
 * Merges the tables of the six kinds of items into one map and picks from it the drawings for a
 * look. Items without a drawing are left out silently.
 */
import { itemById } from '../../../core/foundation/vocabulary/item-catalogue.ts';
import { ITEM_SLOTS, type ItemSlot, type Look } from '../../../core/foundation/vocabulary/look.ts';
import { AURA_ITEMS } from './aura-items.tsx';
import { BACK_ITEMS } from './back-items.tsx';
import { FACE_ITEMS } from './face-items.tsx';
import { HAND_ITEMS } from './hand-items.tsx';
import { HEAD_ITEMS } from './head-items.tsx';
import type { ItemArt } from './item-art.ts';
import { NECK_ITEMS } from './neck-items.tsx';

export interface WornItem {
  id: string;
  slot: ItemSlot;
  art: ItemArt;
}

/**
 * If two tables held the same id, the later one would win.
 */
export const ITEM_ART: ReadonlyMap<string, ItemArt> = new Map(
  [HEAD_ITEMS, FACE_ITEMS, NECK_ITEMS, BACK_ITEMS, HAND_ITEMS, AURA_ITEMS].flatMap(Object.entries<ItemArt>),
);

/** The items of a look that can be drawn, in the order of the slots. */
export function wornItems({ items = {} }: Look): WornItem[] {
  return ITEM_SLOTS.flatMap((slot) => {
    const id = items[slot];
    // Also skips an id the catalogue doesn't know, or one filed under another slot, such as a hat
    // in the neck slot.
    if (id === undefined || itemById(id)?.slot !== slot) return [];
    const art = ITEM_ART.get(id);
    return art ? [{ id, slot, art }] : [];
  });
}
