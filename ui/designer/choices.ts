/*
 * Gives the words of a look the labels that the designer shows for them. Eyes, glasses and
 * accessories are lists of pairs, whose order is the order on screen.
 */
import type {
  VorlAccessory,
  VorlEyes,
  VorlGlasses,
  VorlShape,
} from '../../core/foundation/vocabulary/look.ts';

/**
 * The type refuses a word that the look doesn't know, but doesn't notice one left out. Labels must
 * differ within a list, because a row uses them as React keys.
 */
type Choices<Word extends string> = readonly (readonly [value: Word, label: string])[];

export const EYE_CHOICES: Choices<VorlEyes> = [
  ['dots', 'Bright'],
  ['sparkle', 'Sparkly'],
  ['happy', 'Happy'],
  ['wink', 'Wink'],
  ['sleepy', 'Dreamy'],
  ['round', 'Round'],
  ['heart', 'Hearts'],
  ['starry', 'Starry'],
  ['cool', 'Cool'],
  ['closed', 'Calm'],
];

export const GLASSES_CHOICES: Choices<VorlGlasses> = [
  ['none', 'None'],
  ['round', 'Round'],
  ['square', 'Square'],
  ['shades', 'Shades'],
  ['heart', 'Hearts'],
  ['star', 'Stars'],
  ['monocle', 'Monocle'],
];

export const ACCESSORY_CHOICES: Choices<VorlAccessory> = [
  ['none', 'None'],
  ['bow', 'Bow'],
  ['beret', 'Beret'],
  ['headphones', 'Headphones'],
  ['sprout', 'Sprout'],
  ['scarf', 'Scarf'],
  ['crown', 'Crown'],
  ['flower', 'Flower'],
  ['halo', 'Halo'],
];

/**
 * As a record it must name every shape, or type checking fails. The order on screen comes from
 * `VORL_SHAPES`.
 */
export const SHAPE_NAMES: Record<VorlShape, string> = {
  orb: 'Orb',
  bean: 'Bean',
  drop: 'Drop',
  cloud: 'Cloud',
  pebble: 'Pebble',
  star: 'Star',
  squircle: 'Squircle',
  leaf: 'Leaf',
  moon: 'Moon',
  jelly: 'Jelly',
  ghost: 'Ghost',
  bunny: 'Bunny',
  cat: 'Cat',
  fox: 'Fox',
  robot: 'Robot',
  dino: 'Dino',
  mushroom: 'Mushroom',
  comet: 'Comet',
};
