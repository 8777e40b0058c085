// Changes to what a vorl looks like. Each answers a new look.

import type { ShopItem } from '../../core/foundation/vocabulary/item-catalogue.ts';
import type { ItemSlot, Look, VorlAccessory, VorlShape } from '../../core/foundation/vocabulary/look.ts';

export const SLOT_TITLES: Record<ShopItem['slot'], string> = {
  shape: 'Shapes',
  head: 'Head',
  face: 'Face',
  neck: 'Neck',
  back: 'Back',
  hand: 'Hand',
  aura: 'Around you',
};

export const TIER_NAMES: Record<ShopItem['tier'], string> = { free: 'Free', earned: 'Earned' };

const shapeOf = ({ id }: ShopItem) => id.slice('shape.'.length) as VorlShape;

export const isWorn = (look: Look, item: ShopItem): boolean =>
  item.slot === 'shape' ? look.shape === shapeOf(item) : look.items?.[item.slot] === item.id;

export const wearItem = (look: Look, item: ShopItem): Look =>
  item.slot === 'shape' ? { ...look, shape: shapeOf(item) } : setSlotItem(look, item.slot, item.id);

export const takeOffSlot = (look: Look, slot: ItemSlot): Look => setSlotItem(look, slot, undefined);

/** A hat and an accessory for the head are never worn together, nor are a scarf and something else on the neck. */
function setSlotItem(look: Look, slot: ItemSlot, itemId: string | undefined): Look {
  const isCovered = itemId && accessorySlot(look.accessory) === slot;
  return {
    ...look,
    items: { ...look.items, [slot]: itemId },
    accessory: isCovered ? 'none' : look.accessory,
  };
}

export function setAccessory(look: Look, accessory: VorlAccessory): Look {
  const slot = accessorySlot(accessory);
  return { ...(slot ? takeOffSlot(look, slot) : look), accessory };
}

export function accessorySlot(accessory: VorlAccessory): ItemSlot | null {
  if (accessory === 'none') return null;
  return accessory === 'scarf' ? 'neck' : 'head';
}

/** The look with this item and nothing else on. */
export const previewLook = (look: Look, item: ShopItem): Look =>
  wearItem({ ...look, items: undefined, accessory: 'none' }, item);

/** Items that are shown on a vorl without being worn, one to a slot. */
export type TryOn = readonly ShopItem[];

export const tryOnItem = (tried: TryOn, item: ShopItem): TryOn => [...putBackSlot(tried, item.slot), item];

export const putBackSlot = (tried: TryOn, slot: ShopItem['slot'] | null): TryOn =>
  tried.filter((item) => item.slot !== slot);

export const withTryOn = (look: Look, tried: TryOn): Look => tried.reduce(wearItem, look);
