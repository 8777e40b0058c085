import type { ReactNode } from 'react';
import { itemById } from '../../core/foundation/vocabulary/item-catalogue.ts';
import { ITEM_SLOTS, type ItemSlot, type Look } from '../../core/foundation/vocabulary/look.ts';
import type { Anchors } from './anchors.ts';
import { AURA_ITEMS, BACK_ITEMS } from './back-and-aura-items.tsx';
import type { BodyPaint } from './body-details.tsx';
import { FACE_ITEMS } from './face-items.tsx';
import { HAND_ITEMS } from './hand-items.tsx';
import { HEAD_ITEMS } from './head-items.tsx';
import { NECK_ITEMS } from './neck-items.tsx';

/** What an item's drawing knows of the vorl that wears it. */
export interface ItemPaint extends BodyPaint {
  a: Anchors;
  face: { x: number; y: number; gap: number };
}

type ItemLayer = (paint: ItemPaint) => ReactNode;

/** A drawing's parts behind the body and in front of it. */
export interface ItemArt {
  behind?: ItemLayer;
  front?: ItemLayer;
}

export interface WornItem {
  id: string;
  slot: ItemSlot;
  art: ItemArt;
}

export const ITEM_ART: ReadonlyMap<string, ItemArt> = new Map(
  [HEAD_ITEMS, FACE_ITEMS, NECK_ITEMS, BACK_ITEMS, HAND_ITEMS, AURA_ITEMS].flatMap(Object.entries<ItemArt>),
);

/** The items of a look that can be drawn, in the order of the slots. */
export function wornItems({ items = {} }: Look): WornItem[] {
  return ITEM_SLOTS.flatMap((slot) => {
    const id = items[slot];
    if (id === undefined || itemById(id)?.slot !== slot) return [];
    const art = ITEM_ART.get(id);
    return art ? [{ id, slot, art }] : [];
  });
}
