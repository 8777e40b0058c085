/*
 * Checks that the head and the neck each carry one thing, be it a catalogue item or an accessory,
 * and that a shape changes the body instead of filling a slot.
 */
import { expect, test } from 'vitest';
import { itemById, type ShopItem } from '../../core/foundation/vocabulary/item-catalogue.ts';
import { DEFAULT_LOOK, type Look } from '../../core/foundation/vocabulary/look.ts';
import { setAccessory, takeOffSlot, wearItem } from './look-edits.ts';

const item = (id: string) => itemById(id) as ShopItem;
const wear = (look: Look, id: string) => wearItem(look, item(id));

test('a hat takes off what else is on the head, and the other way round', () => {
  const crowned = setAccessory(wear(DEFAULT_LOOK, 'neck.gem'), 'crown');
  const hatted = wear(crowned, 'head.beanie');
  expect(hatted).toMatchObject({ accessory: 'none', items: { head: 'head.beanie', neck: 'neck.gem' } });
  expect(setAccessory(hatted, 'bow').items).toEqual({ neck: 'neck.gem' });
  // A scarf claims the neck, so the gem goes and the beanie stays. toEqual passes over the neck
  // key that is left behind as undefined.
  expect(setAccessory(hatted, 'scarf').items).toEqual({ head: 'head.beanie' });
  expect(takeOffSlot(crowned, 'neck')).toMatchObject({ accessory: 'crown', items: {} });
});

test('a shape is worn as the body itself', () => {
  expect(wear(DEFAULT_LOOK, 'shape.fox')).toEqual({ ...DEFAULT_LOOK, shape: 'fox' });
});
