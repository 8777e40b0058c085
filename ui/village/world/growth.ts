// How much stands and flies in a village of each level.

import { clamp } from '../../../core/foundation/vocabulary/clamp.ts';

const FIRST_LEVEL = {
  lamps: 1,
  fence: 1,
  cobbles: false,
  bunting: 0,
  groves: 1,
  beds: 1,
  /** The share of the meadow's flowers that bloom. */
  flowers: 0.55,
  benches: 1,
  banners: false,
  birds: 2,
  butterflies: 2,
  festival: false,
};

export type Growth = typeof FIRST_LEVEL;

/** What levels 2 to 10 change. */
const GAINS: Partial<Growth>[] = [
  { fence: 3, flowers: 0.62 },
  { lamps: 2, flowers: 0.7 },
  { groves: 2, beds: 2, birds: 3 },
  { fence: 4, cobbles: true, bunting: 1, benches: 2 },
  { lamps: 3, flowers: 0.8, butterflies: 3 },
  { bunting: 2, beds: 3, flowers: 0.86 },
  { lamps: 4, groves: 3, flowers: 0.93, birds: 4 },
  { bunting: 3, flowers: 1, banners: true },
  { festival: true },
];

export function growthAt(level: number): Growth {
  const gained = Number.isFinite(level) ? clamp(Math.round(level) - 1, 0, GAINS.length) : 0;
  return Object.assign({ ...FIRST_LEVEL }, ...GAINS.slice(0, gained));
}
