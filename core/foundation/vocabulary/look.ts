import { isRecord } from '../text/json.ts';

export const VORL_SHAPES = [
  'orb',
  'bean',
  'drop',
  'cloud',
  'pebble',
  'star',
  'squircle',
  'leaf',
  'moon',
  'jelly',
  'ghost',
  'bunny',
  'cat',
  'fox',
  'robot',
  'dino',
  'mushroom',
  'comet',
] as const;
export type VorlShape = (typeof VORL_SHAPES)[number];

export const VORL_EYES = [
  'dots',
  'happy',
  'sparkle',
  'sleepy',
  'wink',
  'round',
  'heart',
  'starry',
  'cool',
  'closed',
] as const;
export type VorlEyes = (typeof VORL_EYES)[number];

export const VORL_GLASSES = ['none', 'round', 'square', 'shades', 'heart', 'star', 'monocle'] as const;
export type VorlGlasses = (typeof VORL_GLASSES)[number];

export const VORL_ACCESSORIES = [
  'none',
  'bow',
  'beret',
  'headphones',
  'sprout',
  'scarf',
  'crown',
  'flower',
  'halo',
] as const;
export type VorlAccessory = (typeof VORL_ACCESSORIES)[number];

export const ITEM_SLOTS = ['head', 'face', 'neck', 'back', 'hand', 'aura'] as const;
export type ItemSlot = (typeof ITEM_SLOTS)[number];

export interface Look {
  shape: VorlShape;
  /** "#" and six upper-case hex digits. */
  color: string;
  eyes: VorlEyes;
  glasses: VorlGlasses;
  accessory: VorlAccessory;
  /** The id of the item worn in each slot; absent when nothing is worn. */
  items?: Partial<Record<ItemSlot, string>>;
}

/** The look of a new vorl. */
export const DEFAULT_LOOK: Look = {
  shape: 'orb',
  color: '#8B9CFF',
  eyes: 'dots',
  glasses: 'none',
  accessory: 'none',
};

/** Builds a look from untrusted input; whatever isn't allowed is taken from `fallback`. */
export function sanitizeLook(input: unknown, fallback: Look): Look {
  const given = isRecord(input) ? input : {};
  const items = given.items === undefined ? fallback.items : sanitizeItems(given.items);
  return {
    shape: oneOf(VORL_SHAPES, given.shape, fallback.shape),
    color: isColor(given.color) ? given.color.toUpperCase() : fallback.color,
    eyes: oneOf(VORL_EYES, given.eyes, fallback.eyes),
    glasses: oneOf(VORL_GLASSES, given.glasses, fallback.glasses),
    accessory: oneOf(VORL_ACCESSORIES, given.accessory, fallback.accessory),
    ...(items ? { items } : {}),
  };
}

/** The well-formed item ids by slot, or null when nothing is worn. Whether the owner may wear them is the shop's say. */
function sanitizeItems(input: unknown): Look['items'] | null {
  if (!isRecord(input)) return null;
  const worn = ITEM_SLOTS.flatMap((slot) => (isItemId(input[slot]) ? [[slot, input[slot]]] : []));
  return worn.length > 0 ? Object.fromEntries(worn) : null;
}

function oneOf<Value extends string>(allowed: readonly Value[], value: unknown, fallback: Value): Value {
  return allowed.find((each) => each === value) ?? fallback;
}

function isColor(value: unknown): value is string {
  return typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value);
}

function isItemId(value: unknown): value is string {
  return typeof value === 'string' && /^[a-z0-9][a-z0-9._-]{0,47}$/.test(value);
}
