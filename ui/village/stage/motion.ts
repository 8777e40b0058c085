// How scenery moves: by formula, from the stage's clock alone. World units, degrees and seconds.

import { clamp } from '../../../core/foundation/vocabulary/clamp.ts';
import { round, wrap } from '../world/numbers.ts';
import { type Pair, svg } from '../world/path-text.ts';

/**
 * `period` is the seconds of one full cycle; the time is divided by it, so it must not be zero. At
 * the end of a cycle `loop` and `fall` jump back to their start, and `rise` does so while faded
 * out; the other kinds close without a break.
 */
type Cycle = { period: number } & (
  | { kind: 'skew'; deg: number }
  | { kind: 'sway'; deg: number; pivot?: Pair }
  | { kind: 'swing'; dx?: number; dy?: number }
  | { kind: 'loop'; dx: number; dy?: number; bob?: number; bobPeriod?: number }
  | { kind: 'spin'; pivot?: Pair }
  | { kind: 'pulse'; min: number; max: number }
  | { kind: 'rise'; dx?: number; dy: number; scale?: Pair; peak?: number }
  | { kind: 'flap'; min: number; axis?: 'x' | 'y' }
  | { kind: 'patrol'; dx: number; bob?: number }
  | { kind: 'wander'; rx: number; ry: number }
  | { kind: 'fall'; dy: number; sway?: number; spin?: number }
  | { kind: 'beam' }
);

/** Acts for `length` seconds in each `every`, and rests for the others. */
type Turn = { every: number; length: number } & (
  | { kind: 'hop'; height: number }
  | { kind: 'leap'; height: number; dx: number }
  | { kind: 'streak'; dx: number; dy: number }
);

export type Motion = (Cycle | Turn) & {
  /** The share of a cycle that it is ahead. */
  phase?: number;
  /** The transform that places the element. */
  base?: string;
};

/**
 * A missing field leaves that attribute as it is.
 */
export interface Moved {
  transform?: string;
  opacity?: number;
}

const { sin, cos, PI } = Math;

/** Phases that keep things with neighbouring seeds from moving in step. */
export const goldenPhase = (seed: number): number => wrap(seed * 0.6180339887, 1);

/**
 * The same motion and time give the same answer, so frames may be skipped. A `Turn` is told by its
 * `every` and measured against its `length`: with `every` 10 and `length` 2, time 11 is halfway
 * through the act, while time 13 gives 1.5, which is rest.
 */
export function motionAt(motion: Motion, time: number): Moved {
  const { phase = 0, base } = motion;
  const { transform, opacity } =
    'every' in motion
      ? inTurn(motion, wrap(time + phase * motion.every, motion.every) / motion.length)
      : inCycle(motion, wrap(time / motion.period + phase, 1), time);
  // The base stands first, so the motion happens within the element's own placement.
  return {
    transform: base && transform ? `${base} ${transform}` : transform,
    opacity: opacity === undefined ? undefined : round(clamp(opacity, 0, 1), 3),
  };
}

const shift = (x: number, y: number) => svg`translate(${x} ${y})`;
const turn = (degrees: number, [x, y]: Pair = [0, 0]) => svg`rotate(${degrees} ${x} ${y})`;

function inCycle(motion: Cycle, done: number, time: number): Moved {
  const angle = 2 * PI * done;
  switch (motion.kind) {
    case 'skew':
      return { transform: svg`skewX(${motion.deg * sin(angle)})` };
    case 'sway':
      return { transform: turn(motion.deg * sin(angle), motion.pivot) };
    case 'swing':
      return { transform: shift((motion.dx ?? 0) * sin(angle), (motion.dy ?? 0) * sin(angle)) };
    case 'loop': {
      const { dx, dy = 0, bob = 0, bobPeriod = 5 } = motion;
      // The base marks the middle of the way: with `dx` 100, a quarter of the cycle stands at -25.
      // The bob follows the raw time, so a restart doesn't break it and `phase` doesn't shift it.
      return {
        transform: shift(dx * (done - 0.5), dy * (done - 0.5) + bob * sin((2 * PI * time) / bobPeriod)),
      };
    }
    case 'spin':
      return { transform: turn(360 * done, motion.pivot) };
    case 'pulse':
      return { opacity: motion.min + (motion.max - motion.min) * (0.5 + 0.5 * sin(angle)) };
    case 'rise': {
      // A positive `dy` goes up. The opacity is 0 at both ends, which hides the jump back.
      const { dx = 0, dy, scale: [from, to] = [1, 1], peak = 1 } = motion;
      return {
        transform: svg`${shift(dx * done, -dy * done)} scale(${from + (to - from) * done})`,
        opacity: peak * sin(PI * done) ** 0.7,
      };
    }
    case 'flap': {
      const open = motion.min + (1 - motion.min) * (0.5 + 0.5 * cos(angle));
      return { transform: motion.axis === 'y' ? svg`scale(1 ${open})` : svg`scale(${open} 1)` };
    }
    case 'patrol': {
      // The cosine is the slope of the sine, so with a positive `dx` the mirroring changes just
      // where the way turns back.
      const swum = shift(motion.dx * sin(angle), (motion.bob ?? 0) * sin(3 * angle));
      return { transform: `${swum} scale(${cos(angle) >= 0 ? 1 : -1} 1)` };
    }
    case 'wander':
      return { transform: shift(motion.rx * sin(angle), motion.ry * sin(2 * angle + 1.3)) };
    case 'fall': {
      const fallen = shift((motion.sway ?? 0) * sin(2 * angle), motion.dy * done);
      return { transform: motion.spin ? `${fallen} ${turn(motion.spin * sin(2 * angle + 0.8))}` : fallen };
    }
    case 'beam':
      return { transform: svg`scale(${cos(angle)} 1)` };
  }
}

function inTurn(motion: Turn, done: number): Moved {
  // The zero shift takes back what the last frame of a hop left behind. The other kinds are hidden
  // until their next turn.
  if (done > 1) return motion.kind === 'hop' ? { transform: shift(0, 0) } : { opacity: 0 };
  switch (motion.kind) {
    case 'hop':
      // Two jumps in a turn, the second lower: they reach about 0.93 and 0.78 of `height`.
      return { transform: shift(0, -motion.height * Math.abs(sin(2 * PI * done)) * (1 - 0.3 * done)) };
    case 'leap': {
      const flown = shift(motion.dx * (done - 0.5), -motion.height * 4 * done * (1 - done));
      return { transform: `${flown} ${turn(110 * done - 55)}`, opacity: 1 };
    }
    case 'streak':
      return { transform: shift(motion.dx * done, motion.dy * done), opacity: sin(PI * done) ** 0.6 };
  }
}
