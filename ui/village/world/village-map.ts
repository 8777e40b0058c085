// The world that the camera pans across, in units of its own, and where the vorls live in it.

import { clamp } from '../../../core/foundation/vocabulary/clamp.ts';
import type { Spot } from './places.ts';

export const VILLAGE_WORLD = { width: 1200, height: 900 };
export const WORLD_CENTRE = VILLAGE_WORLD.width / 2;

export const VILLAGE_GROUND = {
  horizon: 300,
  /** Depth below this line is stretched. */
  meadow: 330,
  stretch: 1.75,
  /** The lowest ground that should stay in view. */
  foot: 642,
  /** The top of the view never lies lower. */
  crown: 130,
};

/** The meadow is laid out flat; this gives the foreground its room. */
export function depthY(y: number): number {
  const { meadow, stretch } = VILLAGE_GROUND;
  return y <= meadow ? y : Math.round(meadow + (y - meadow) * stretch);
}

/** How far each layer moves with the camera, from back to front. */
export const PARALLAX = { backdrop: 0.05, clouds: 0.16, far: 0.38, mid: 0.7, main: 1, front: 1.32 };
export type Layer = keyof typeof PARALLAX;

export interface Point {
  x: number;
  y: number;
}

export interface Region {
  x0: number;
  x1: number;
  y0: number;
  y1: number;
}

export interface HomeSpot extends Spot {
  /** 1 when the vorl stays to the right of its house, -1 to the left. */
  side: 1 | -1;
}

export const HOME_SPOTS: HomeSpot[] = [
  { x: 730, y: depthY(444), scale: 1, side: -1 },
  { x: 526, y: depthY(454), scale: 1, side: 1 },
  { x: 444, y: depthY(426), scale: 0.86, side: -1 },
  { x: 378, y: depthY(351), scale: 0.7, side: 1 },
  { x: 800, y: depthY(408), scale: 0.86, side: 1 },
  { x: 300, y: depthY(468), scale: 0.9, side: 1 },
];

export const doorPoint = ({ x, y }: HomeSpot): Point => ({ x, y: y + 2 });

export const restPoint = ({ x, y, scale, side }: HomeSpot): Point => ({ x: x + side * 66 * scale, y: y + 3 });

export function benchPoint(spot: HomeSpot): Point {
  const { x, y } = restPoint(spot);
  return { x: x + spot.side * 34 * spot.scale, y };
}

export function wanderRegion(spot: HomeSpot): Region {
  const { x, y } = restPoint(spot);
  return { x0: x - 21 * spot.scale, x1: x + 21 * spot.scale, y0: y - 6, y1: y + 11 };
}

/** From the left end of so many homes to their right end. */
function homesSpan(count: number): [left: number, right: number] | null {
  if (count <= 0) return null;
  const xs = HOME_SPOTS.slice(0, count).flatMap((spot) => [
    spot.x - 47 * spot.scale,
    spot.x + 47 * spot.scale,
    restPoint(spot).x,
  ]);
  return [Math.min(...xs), Math.max(...xs)];
}

export function homesCentre(count: number): number {
  const span = homesSpan(count);
  return span ? (span[0] + span[1]) / 2 : WORLD_CENTRE;
}

/** Where the camera looks at first: at the homes, leaning towards the next place as far as they stay in view. */
export function villageFocus(count: number, visible: number, next: Spot | null): number {
  const span = homesSpan(count);
  const centre = homesCentre(count);
  if (!next) return centre;
  if (!span) return next.x;
  const left = Math.min(span[0], next.x - 50 * next.scale);
  const right = Math.max(span[1], next.x + 50 * next.scale);
  if (right - left <= visible - 24) return (left + right) / 2;
  const leeway = Math.max(0, (visible - (span[1] - span[0])) / 2 - 12);
  return clamp(next.x, centre - leeway, centre + leeway);
}
