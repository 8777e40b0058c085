import {
  type Look,
  VORL_ACCESSORIES,
  VORL_GLASSES,
  VORL_SHAPES,
  type VorlAccessory,
  type VorlEyes,
  type VorlGlasses,
} from '../../core/foundation/vocabulary/look.ts';
import { PALETTE } from './colors.ts';

/** The sleeping vorl shown where none is known yet. */
export const RESTING_LOOK: Look = {
  shape: 'orb',
  color: '#C9CED6',
  eyes: 'sleepy',
  glasses: 'none',
  accessory: 'none',
};

// A word that stands several times in a list is drawn that much more often.
const SIMPLE_SHAPES = VORL_SHAPES.slice(0, 10);
const LIVELY_EYES: VorlEyes[] = [
  'dots',
  'dots',
  'sparkle',
  'happy',
  'wink',
  'round',
  'heart',
  'starry',
  'cool',
];
const MOSTLY_NO_GLASSES: VorlGlasses[] = ['none', 'none', 'none', ...VORL_GLASSES];
const SOMETIMES_AN_ACCESSORY: VorlAccessory[] = ['none', ...VORL_ACCESSORIES];

export function randomLook(): Look {
  return {
    shape: anyOf(SIMPLE_SHAPES),
    color: anyOf(PALETTE).hex,
    eyes: anyOf(LIVELY_EYES),
    glasses: anyOf(MOSTLY_NO_GLASSES),
    accessory: anyOf(SOMETIMES_AN_ACCESSORY),
  };
}

const anyOf = <T>(list: readonly T[]): T => list[Math.floor(Math.random() * list.length)] as T;
