/*
 * Pins how `sanitizeLook` merges a partial or malformed change into an existing look, and that the
 * catalogue agrees with it. The last test runs each catalogue entry against the shapes or the item
 * rules, so a new item that a look would refuse fails here.
 */
import { expect, test } from 'vitest';
import { CATALOG, itemById } from './item-catalogue.ts';
import { DEFAULT_LOOK, ITEM_SLOTS, type Look, sanitizeLook, VORL_SHAPES } from './look.ts';

test('a look keeps what is allowed and takes the rest from the fallback', () => {
  expect(sanitizeLook({ shape: 'foxx', color: '#a1b2c3', eyes: 'wink', glasses: 3 }, DEFAULT_LOOK)).toEqual({
    ...DEFAULT_LOOK,
    color: '#A1B2C3',
    eyes: 'wink',
  });
  expect(sanitizeLook({ color: '#12345' }, DEFAULT_LOOK).color).toBe('#8B9CFF');
  expect(sanitizeLook('fox', DEFAULT_LOOK)).toEqual(DEFAULT_LOOK);
});

test('items stay on unless the change speaks of them', () => {
  const dressed: Look = { ...DEFAULT_LOOK, items: { head: 'head.cap' } };
  expect(sanitizeLook({ eyes: 'happy' }, dressed).items).toEqual({ head: 'head.cap' });
  // Empty items undress the vorl, unlike absent ones, and the key itself goes away.
  expect(sanitizeLook({ items: {} }, dressed)).not.toHaveProperty('items');
  // "feet" is no slot, "Face" has a capital, and 49 characters are one too many.
  expect(
    sanitizeLook({ items: { neck: 'neck.bell', feet: 'x', face: 'Face', hand: 'a'.repeat(49) } }, dressed)
      .items,
  ).toEqual({ neck: 'neck.bell' });
});

test('every item of the catalogue can be worn', () => {
  expect(new Set(CATALOG.map((item) => item.id)).size).toBe(42);
  expect(CATALOG.filter((item) => item.tier === 'earned')).toHaveLength(14);
  for (const { id, slot } of CATALOG) {
    if (slot === 'shape') expect(VORL_SHAPES).toContain(id.slice('shape.'.length));
    else expect(sanitizeLook({ items: { [slot]: id } }, DEFAULT_LOOK).items).toEqual({ [slot]: id });
  }
  // Guards the order of the list: the wizard hat is the seventh head item.
  expect(CATALOG.filter((item) => item.slot === ITEM_SLOTS[0]).map((item) => item.name)[6]).toBe(
    'Wizard hat',
  );
  expect(itemById('shape.orb')).toBeNull();
});
