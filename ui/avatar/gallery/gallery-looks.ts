/*
 * Supplies the looks that the gallery's sheets show, as plain data built through one helper.
 * Within each of the two lists every shape occurs once, and the sheets rely on that by using the
 * shape as the React key of a row or avatar.
 */
import type { Look, VorlShape } from '../../../core/foundation/vocabulary/look.ts';
import { PALETTE } from '../colors.ts';

/** The palette's colours in turn, from the start again after the last. */
export const colorAt = (index: number): string => (PALETTE[index % PALETTE.length] ?? PALETTE[0]).hex;

/**
 * The extras are spread last, so they win over the defaults, and even over the shape and colour if
 * they name them.
 */
export const plainLook = (shape: VorlShape, color: string, more: Partial<Look> = {}): Look => ({
  shape,
  color,
  eyes: 'dots',
  glasses: 'none',
  accessory: 'none',
  ...more,
});

/**
 * The constant assertion fixes the length of the list, so the gallery can take out its first four
 * looks by position without checking for undefined.
 */
export const GALLERY_LOOKS = [
  plainLook('bean', '#FFD66B', { glasses: 'round', accessory: 'bow' }),
  plainLook('cloud', '#7CC8FF', { eyes: 'happy', accessory: 'beret' }),
  plainLook('orb', '#C3A6FF', { eyes: 'sparkle', accessory: 'headphones' }),
  plainLook('pebble', '#6FD6AE', { eyes: 'wink', glasses: 'square', accessory: 'sprout' }),
  plainLook('drop', '#FF9FC6', { glasses: 'shades', accessory: 'crown' }),
  plainLook('star', '#FFB38A', { eyes: 'sparkle', accessory: 'scarf' }),
] as const;

/**
 * Each item id starts with the name of the slot it is filed under, as "head.wizard" under head.
 */
export const DRESSED_LOOKS: readonly Look[] = [
  plainLook('fox', '#FFB38A', {
    eyes: 'starry',
    items: { head: 'head.wizard', back: 'back.wings.angel', aura: 'aura.stars', neck: 'neck.bell' },
  }),
  plainLook('orb', '#8B9CFF', {
    eyes: 'round',
    glasses: 'heart',
    items: { head: 'head.cap', back: 'back.backpack', hand: 'hand.balloon', face: 'face.freckles' },
  }),
  plainLook('robot', '#FFD66B', {
    items: { head: 'head.crown.gold', neck: 'neck.bowtie', hand: 'hand.trophy', aura: 'aura.rainbow' },
  }),
  plainLook('mushroom', '#FF9FC6', {
    eyes: 'cool',
    items: { head: 'head.beanie', neck: 'neck.lei', back: 'back.shell', aura: 'aura.bubbles' },
  }),
  plainLook('ghost', '#C3A6FF', {
    eyes: 'heart',
    items: { head: 'head.party', back: 'back.wings.fairy', hand: 'hand.wand', aura: 'aura.sparkles' },
  }),
  plainLook('cat', '#6FD6AE', {
    eyes: 'closed',
    glasses: 'monocle',
    items: { head: 'head.chef', face: 'face.mustache', neck: 'neck.medal', back: 'back.cape' },
  }),
];
