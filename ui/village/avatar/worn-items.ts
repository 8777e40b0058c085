import type { ReactNode } from 'react';
import { itemById } from '../../../core/foundation/item-catalogue.ts';
import { ITEM_SLOTS, type ItemSlot, type Look } from '../../../core/foundation/look.ts';
import type { Anchors } from './anchors.ts';
import type { BodyPaint } from './body-details.tsx';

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

export const ITEM_ART: ReadonlyMap<string, ItemArt> = new Map();

/** The items of a look that can be drawn, in the order of the slots. */
export function wornItems({ items = {} }: Look): WornItem[] {
  return ITEM_SLOTS.flatMap((slot) => {
    const id = items[slot];
    if (id === undefined || itemById(id)?.slot !== slot) return [];
    const art = ITEM_ART.get(id);
    return art ? [{ id, slot, art }] : [];
  });
}
