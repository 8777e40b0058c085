// Where sun and moon stand, and the light that they give.

import { clamp } from '../../../core/foundation/vocabulary/clamp.ts';
import { wrap } from '../world/numbers.ts';

export interface Orb {
  /** How far it has come, from rising (0) to setting (1). */
  t: number;
  alpha: number;
}

export const sunAt = (hour: number): Orb | null => orbAt(hour, 5.8, 18.8);
export const moonAt = (hour: number): Orb | null => orbAt(hour, 18, 31);

function orbAt(hour: number, rise: number, set: number): Orb | null {
  const up = wrap(hour - rise, 24);
  const left = set - rise - up;
  const fade = (hours: number) => clamp(hours / 0.6, 0, 1);
  return left < 0 ? null : { t: up / (set - rise), alpha: fade(up) * fade(left) };
}

/** Where the light comes from (-1 left, 1 right), and how long its shadows are. */
export function lightAt(hour: number): { lightX: number; shadowLen: number } {
  const down = { t: 0, alpha: 0 };
  const [sun, moon] = [sunAt(hour) ?? down, moonAt(hour) ?? down];
  const moonlight = 0.45 * moon.alpha;
  const light = sun.alpha + moonlight;
  if (light <= 0.001) return { lightX: 0.3, shadowLen: 0.4 };
  return {
    lightX: -(Math.cos(Math.PI * sun.t) * sun.alpha + Math.cos(Math.PI * moon.t) * 0.6 * moonlight) / light,
    shadowLen: ((1 - 0.62 * Math.sin(Math.PI * sun.t)) * sun.alpha + 0.55 * moonlight) / light,
  };
}
