// How much of the world fits an element, and how the camera moves across it.

import { clamp } from '../../../core/foundation/vocabulary/clamp.ts';
import { VILLAGE_GROUND, VILLAGE_WORLD, WORLD_CENTRE } from '../world/village-map.ts';

export interface VillageFit {
  /** Screen pixels for one world unit. */
  scale: number;
  /** The width of world that shows. */
  visible: number;
  /** How far the camera may move to either side. */
  range: number;
  top: number;
  bottom: number;
}

export function fitVillage(width: number, height: number): VillageFit {
  const { horizon, foot, crown } = VILLAGE_GROUND;
  if (!(width > 0 && height > 0))
    return { scale: 1, visible: VILLAGE_WORLD.width, range: 0, top: 0, bottom: VILLAGE_WORLD.height };
  const aspect = width / height;
  const wanted = Math.min(width / clamp(aspect * 620, 440, VILLAGE_WORLD.width), 1.45);
  const scale = Math.max(wanted, width / VILLAGE_WORLD.width, height / 1000);
  const [visible, tall] = [width / scale, height / scale];
  const sky = 0.37 + 0.03 * clamp((aspect - 0.5) / 0.6, 0, 1);
  const top = Math.min(Math.max(horizon - sky * tall, foot + 36 - tall), crown);
  return { scale, visible, range: Math.max(0, (VILLAGE_WORLD.width - visible) / 2), top, bottom: top + tall };
}

export interface Camera {
  /** From the middle of the world. */
  x: number;
  /** The speed of a fling. */
  v: number;
  /** Where it glides to. */
  goal: number | null;
}

const GLIDE_TAU = 0.2;
const FRICTION = 3.4;
const STOP_SPEED = 6;
const MAX_FLING = 2400;

export const clampCamera = (x: number, range: number): number => clamp(x, -range, range) + 0;

export const restingAt = (x: number, range: number): Camera => ({
  x: clampCamera(x, range),
  v: 0,
  goal: null,
});

export const cameraAtRest = ({ v, goal }: Camera): boolean => goal === null && v === 0;

export function stepCamera({ x, v, goal }: Camera, dt: number, range: number): Camera {
  if (goal !== null) {
    const target = clampCamera(goal, range);
    const glided = x + (target - x) * (1 - Math.exp(-dt / GLIDE_TAU));
    return Math.abs(target - glided) < 0.25
      ? restingAt(target, range)
      : { ...restingAt(glided, range), goal: target };
  }
  const flung = { x: x + v * dt, v: v * Math.exp(-FRICTION * dt), goal };
  return Math.abs(flung.x) > range || Math.abs(flung.v) < STOP_SPEED ? restingAt(flung.x, range) : flung;
}

/** The camera that has `x` of a layer with this parallax in the middle. */
export const cameraToShow = (x: number, factor: number): number =>
  (x - WORLD_CENTRE) / Math.max(factor, 0.01);

/** How far from the middle of the view `x` of a layer shows. */
export const offsetFromCentre = (x: number, factor: number, cameraX: number): number =>
  x - cameraX * factor - WORLD_CENTRE;

export interface CameraSample {
  time: number;
  x: number;
}

/** The speed over the last tenth of a second; none when the finger had come to rest. */
export function flingVelocity(samples: CameraSample[], now: number): number {
  const last = samples.at(-1);
  const first = last && samples.find(({ time }) => last.time - time <= 100);
  if (!first || now - last.time > 80 || first.time === last.time) return 0;
  return clamp(((last.x - first.x) / (last.time - first.time)) * 1000, -MAX_FLING, MAX_FLING);
}
