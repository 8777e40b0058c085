// The village's colours for an hour, a season and a weather, and how its light shades things.

import { lighten, mixColor } from '../../avatar/colors.ts';
import { wrap } from '../world/numbers.ts';
import type { Phase, Season, Weather } from './calendar.ts';
import { isFair } from './calendar.ts';
import { lightAt } from './daylight.ts';
import {
  BASE_PALETTE,
  DAY_KEYFRAMES,
  type Palette,
  PHASE_CHANGES,
  SEASON_CHANGES,
  TINTED,
} from './palette-tables.ts';

/** From this much bloom on, the lamps are lit. */
const LIT_BLOOM = 0.12;

/** These take less of the night's tint, or a house would vanish against its ground. */
const CATCHES_LIGHT = new Set([
  'wall',
  'snowColor',
  'path',
  'accent',
  'awning',
  'wood',
  'blossomA',
  'blossomB',
]);

export function paletteAt(anyHour: number, season: Season = 'summer', weather: Weather = 'clear'): Palette {
  const hour = wrap(anyHour, 24);
  const from = DAY_KEYFRAMES.findLast((frame) => frame.hour <= hour) ?? { hour: 0, phase: 'night' };
  const to = DAY_KEYFRAMES.find((frame) => frame.hour > hour) ?? { hour: 24, phase: 'night' };
  const between = (hour - from.hour) / (to.hour - from.hour);
  const clear = blendPalette(phasePalette(season, from.phase), phasePalette(season, to.phase), between);
  const palette = { ...clear, ...lightAt(hour), ...weatherTint(clear, weather) };
  return { ...palette, lit: palette.bloom >= LIT_BLOOM };
}

function phasePalette(season: Season, phase: Phase): Palette {
  const { tint, amount, sets } = PHASE_CHANGES[phase];
  const palette = { ...BASE_PALETTE, ...SEASON_CHANGES[season], ...sets };
  for (const key of Object.keys(TINTED) as (keyof typeof TINTED)[])
    palette[key] = mixColor(palette[key], tint, CATCHES_LIGHT.has(key) ? amount * 0.68 : amount);
  return palette;
}

function blendPalette(from: Palette, to: Palette, fraction: number): Palette {
  const blend = (a: unknown, b: unknown): unknown => {
    if (typeof a === 'string') return mixColor(a, b as string, fraction);
    if (typeof a === 'number') return a + ((b as number) - a) * fraction;
    return Array.isArray(a) ? a.map((one, at) => blend(one, (b as unknown[])[at])) : a;
  };
  const fields = Object.entries(from).map(([key, value]) => [key, blend(value, to[key as keyof Palette])]);
  return Object.fromEntries(fields);
}

function weatherTint(p: Palette, weather: Weather): Partial<Palette> {
  if (isFair(weather)) return {};
  const bloom = Math.max(p.bloom, 0.22);
  // Clouds are dark at night.
  const grey = (color: string, by: string, amount: number) =>
    mixColor(color, mixColor(by, '#1c2350', 0.75 * p.dark), amount);
  if (weather === 'rain') {
    // Rain deepens the grass, but turns no snow green.
    const wet = 0.25 * (1 - p.snow);
    return {
      backdropTop: grey(p.backdropTop, '#7a889c', 0.7),
      backdropMid: grey(p.backdropMid, '#98a6b8', 0.62),
      backdropBottom: grey(p.backdropBottom, '#b7c2cf', 0.5),
      cloud: grey(p.cloud, '#c3ccd8', 0.5),
      hillFar: grey(p.hillFar, '#a9b8b2', 0.2),
      hillMid: grey(p.hillMid, '#97aaa0', 0.15),
      water: grey(p.water, '#8aa3b8', 0.25),
      grass: grey(p.grass, '#6f9a8c', wet),
      grassLight: grey(p.grassLight, '#6f9a8c', wet),
      cloudOpacity: Math.max(p.cloudOpacity, 0.9),
      orbOpacity: 0.15,
      stars: p.stars * 0.4,
      bloom,
    };
  }
  if (weather === 'snow') {
    return {
      backdropTop: grey(p.backdropTop, '#b9c6d6', 0.62),
      backdropMid: grey(p.backdropMid, '#cfd8e3', 0.5),
      backdropBottom: grey(p.backdropBottom, '#e3e9f1', 0.42),
      cloud: grey(p.cloud, '#e4e9f1', 0.5),
      cloudOpacity: Math.max(p.cloudOpacity, 0.92),
      orbOpacity: 0.2,
      stars: p.stars * 0.45,
      bloom,
    };
  }
  const backdropBottom = grey(p.backdropBottom, '#eef1f5', 0.5);
  return {
    backdropTop: grey(p.backdropTop, '#dfe6ee', 0.4),
    backdropMid: grey(p.backdropMid, '#dfe6ee', 0.4),
    backdropBottom,
    hillFar: mixColor(p.hillFar, backdropBottom, 0.5),
    hillMid: mixColor(p.hillMid, backdropBottom, 0.3),
    orbOpacity: 0.5,
    stars: p.stars * 0.6,
    haze: 0.65,
    bloom,
  };
}

/** The colour of a face turned left (-1), to the viewer (0) or right (1): brighter towards the light. */
function sideShade(p: Palette, color: string, side: -1 | 0 | 1): string {
  const facing = side === 0 ? 0.3 : side * p.lightX;
  const weight = 0.5 + 0.5 * Math.abs(p.lightX);
  return facing >= 0
    ? lighten(color, 0.11 * facing * weight)
    : mixColor(color, p.shadow, 0.04 - 0.2 * facing * weight);
}

/** The light of a palette, as the words that drawings shade with. */
export const shading = (p: Palette) => ({
  left: (color: string) => sideShade(p, color, -1),
  front: (color: string) => sideShade(p, color, 0),
  right: (color: string) => sideShade(p, color, 1),
  /** For mortar, planks and shingles. */
  detail: (color: string, amount: number) => mixColor(color, p.shadow, amount),
});

/** Water mirrors the sky. */
export const waterColor = (p: Palette): string => mixColor(p.water, p.backdropTop, 0.3);

/** Plain by day, warm from dusk, and at least as warm as `floor`. */
export const windowColor = (p: Palette, floor = 0): string =>
  mixColor(p.window, p.windowLit, Math.max(Math.min(1, p.bloom * 1.6), floor));
