// What a vorl does outside its house: its little routine, its walks, and how its body goes along.

import { clamp } from '../../../core/foundation/vocabulary/clamp.ts';
import { seededRandom } from '../../kit/seeds.ts';
import { wrap } from '../world/numbers.ts';
import type { Point, Region } from '../world/village-map.ts';

export type Pose = 'sit' | 'look' | 'wave' | 'hop' | 'walk' | 'work';

export interface PoseSample extends Point {
  pose: Pose;
  /** 1 facing right, -1 left. */
  dir: number;
  /** How far through the activity, 0 to 1. */
  u: number;
  /** How high in a bounce, 0 to 1. */
  lift: number;
}

interface PlanStep {
  pose: Pose;
  t0: number;
  t1: number;
  from: Point;
  to: Point;
  dir: number;
}

/** Ends where it begins, and then starts again. */
export interface WanderPlan {
  steps: PlanStep[];
  length: number;
}

/** In screen pixels. */
export interface Offset {
  dx: number;
  dy: number;
}

/**
 * The weights add up to 11, so sitting is drawn about 4 times in 11.
 */
const SIT = { pose: 'sit', weight: 4, least: 5, most: 10 } as const;
const IDLE_POSES = [
  SIT,
  { pose: 'look', weight: 3, least: 3, most: 5.5 },
  { pose: 'wave', weight: 2, least: 2.4, most: 3.2 },
  { pose: 'hop', weight: 2, least: 1.9, most: 2.4 },
] as const;
/** Each pose as often as it weighs. */
const POSE_LOTS = IDLE_POSES.flatMap((idle) => Array<typeof idle>(idle.weight).fill(idle));

const MOVES = 5;
const STEP_LENGTH = 9;
const MIN_WANDER = 14;
export const DROP_SECONDS = 0.7;

const { sin, abs, PI } = Math;
const distance = (a: Point, b: Point) => Math.hypot(b.x - a.x, b.y - a.y);
const smoothstep = (u: number) => u * u * (3 - 2 * u);

/**
 * One generator serves the poses, the times and the places in a fixed order, so one more call to
 * next() shifts whatever comes after it for the same seed.
 */
export function makeWanderPlan(seed: number, region: Region, start: Point, facing = 1): WanderPlan {
  const next = seededRandom(seed);
  const between = (low: number, high: number) => low + (high - low) * next();
  const anywhere = () => ({ x: between(region.x0, region.x1), y: between(region.y0, region.y1) });
  // With a diagonal under MIN_WANDER no two points are far enough apart for elsewhere(), so the
  // vorl stays put. A region of 10 by 9 has about 13.5.
  const isRoomy = Math.hypot(region.x1 - region.x0, region.y1 - region.y0) >= MIN_WANDER;
  const plan: WanderPlan = { steps: [], length: 0 };
  let at = start;
  let dir = facing;

  // A step starts where the one before ended, in time and in place. dir is read here, so walk()
  // has to turn the vorl before it calls this.
  function add(pose: Pose, seconds: number, to = at): void {
    plan.steps.push({ pose, t0: plan.length, t1: plan.length + seconds, from: at, to, dir });
    plan.length += seconds;
    at = to;
  }
  // It covers 13 units a second, so 39 units take 3 seconds; below about 21 units the floor of 1.6
  // seconds holds.
  function walk(to: Point): void {
    if (abs(to.x - at.x) > 1) dir = Math.sign(to.x - at.x);
    add('walk', Math.max(1.6, distance(at, to) / 13), to);
  }
  // Draws up to nine points and takes the last one however near it is, so the recursion ends.
  function elsewhere(tries = 8): Point {
    const point = anywhere();
    return tries === 0 || distance(at, point) >= MIN_WANDER ? point : elsewhere(tries - 1);
  }

  for (let move = 0; move < MOVES; move++) {
    const { pose, least, most } = POSE_LOTS[Math.floor(next() * POSE_LOTS.length)] ?? SIT;
    add(pose, between(least, most));
    if (isRoomy) walk(elsewhere());
  }
  // The plan repeats, so without this walk home the vorl would jump back to start when it wraps.
  if (distance(at, start) > 1) walk(start);
  add('sit', between(4, 7));
  return plan;
}

export function samplePlan({ steps, length }: WanderPlan, time: number): PoseSample {
  const now = wrap(time, length);
  const { pose, t0, t1, from, to, dir } = steps.reduce((last, step) => (step.t0 <= now ? step : last));
  const u = (now - t0) / (t1 - t0);
  if (pose === 'walk') return { ...walking(from, to, u, 1), dir };
  // Three bounces fill the first 85% of a hop, the first at its top near u = 0.14. Then the vorl
  // stays down.
  return { ...from, pose, dir, u, lift: pose === 'hop' && u < 0.85 ? abs(sin((u / 0.85) * 3 * PI)) : 0 };
}

/**
 * The place follows the eased time, the bounces the plain one. Their number is whole, so lift is
 * back at 0 on arrival: 40 units give round(4.44) = 4 bounces.
 */
function walking(from: Point, to: Point, u: number, fewestSteps: number): PoseSample {
  const eased = smoothstep(u);
  const steps = Math.max(fewestSteps, Math.round(distance(from, to) / STEP_LENGTH));
  return {
    x: from.x + (to.x - from.x) * eased,
    y: from.y + (to.y - from.y) * eased,
    pose: 'walk',
    dir: to.x >= from.x ? 1 : -1,
    u,
    lift: abs(sin(u * steps * PI)),
  };
}

export const walkSeconds = (from: Point, to: Point): number => clamp(distance(from, to) / 24 + 0.6, 1.6, 4);

/** A walk through the door, in whose frame the vorl is small and faint. */
type DoorStep = PoseSample & { scale: number; alpha: number };

export function emergeStep(door: Point, rest: Point, fraction: number): DoorStep {
  const u = clamp(fraction, 0, 1);
  return {
    ...walking(door, rest, u, 2),
    scale: 0.55 + 0.45 * Math.min(1, u / 0.25),
    alpha: Math.min(1, u / 0.12),
  };
}

/**
 * Plays emergeStep backwards, so u falls from 1 to 0. dir is set anew, or the vorl would walk in
 * with its back to the door.
 */
export function enterStep(from: Point, door: Point, fraction: number): DoorStep {
  return { ...emergeStep(door, from, 1 - fraction), dir: door.x >= from.x ? 1 : -1 };
}

/** A vorl that was let go falls back to its place and bounces once. */
export function dropOffset({ dx, dy }: Offset, fraction: number): Offset {
  // The first half of fraction is the fall and the second the bounce. At 0.5 both offsets are 0;
  // at 0.75 dy is -9 * 1 * 0.5 = -4.5, which is upwards.
  const fallen = clamp(fraction * 2, 0, 1);
  const bounced = clamp(fraction * 2 - 1, 0, 1);
  return {
    dx: dx * (1 - smoothstep(fallen)),
    dy: dy * (1 - fallen ** 2) - 9 * sin(PI * bounced) * (1 - bounced),
  };
}

/** `stretch` is its height as a factor, `wave` how much of the hand shows and `hand` how far that is turned. */
export const STILL_POSE = { lift: 0, stretch: 1, tilt: 0, wave: 0, hand: 0 };

/**
 * Breathing and work follow time and so run on from step to step. The tilts of look and wave
 * follow u and are 0 at both ends of a step.
 */
export function poseBody({ pose, lift, dir, u }: PoseSample, time: number, size: number): typeof STILL_POSE {
  const breathing = (around: number) => ({ ...STILL_POSE, stretch: around + 0.012 * sin(time * 1.7) });
  switch (pose) {
    case 'walk':
      return { ...STILL_POSE, lift: lift * size * 0.07, stretch: 0.94 + 0.12 * lift, tilt: dir * 4 };
    case 'hop':
      return { ...STILL_POSE, lift: lift * size * 0.22, stretch: 0.88 + 0.24 * lift };
    case 'look':
      return { ...breathing(0.96), tilt: 6 * sin(2 * PI * u) };
    case 'wave': {
      const wave = clamp(Math.min(u, 1 - u) / 0.15, 0, 1);
      return { ...breathing(0.97), tilt: 6 * wave * sin(6 * PI * u), wave, hand: 30 * sin(10 * PI * u) };
    }
    case 'work':
      return { ...breathing(0.965), tilt: dir * 3 + 3.5 * sin((2 * PI * time) / 1.1) };
    case 'sit':
      return breathing(0.95);
  }
}
