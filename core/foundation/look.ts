/**
 * Holds the words a vorl's look is made of. Each list exists at run time, for choosing or
 * checking, and its union type is derived from it, so a word added to or taken from a list changes
 * the type as well. `Look` combines one word of each kind with a colour and worn items.
 */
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

/**
 * 'none' is a value of its own, so `Look` requires `glasses` even when there are none; an empty
 * item slot is simply absent.
 */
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
