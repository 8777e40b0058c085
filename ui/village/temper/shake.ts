// Tells a shake from a drag: about five quick turns, or great speed.

/** One axis of the pointer's way. */
interface Axis {
  at: number;
  /** Smoothed, in pixels a millisecond. */
  velocity: number;
  /** -1 or 1; 0 until it has gone anywhere. */
  direction: number;
}

export interface ShakeTracker {
  /** 1 is shaken. */
  level: number;
  time: number;
  x: Axis;
  y: Axis;
}

const CALM_PER_SECOND = 0.35;
const FAST = 1.2;
const MOVING = 0.35;
const LEVEL_OF_A_TURN = 0.22;

export function startShake(x: number, y: number, now: number): ShakeTracker {
  const resting = { velocity: 0, direction: 0 };
  return { level: 0, time: now, x: { ...resting, at: x }, y: { ...resting, at: y } };
}

export function trackShake(tracker: ShakeTracker, toX: number, toY: number, now: number): ShakeTracker {
  const ms = now - tracker.time;
  if (ms < 12) return tracker;

  const x = follow(tracker.x, toX, ms);
  const y = follow(tracker.y, toY, ms);
  const speed = Math.hypot(toX - tracker.x.at, toY - tracker.y.at) / ms;
  const turns = [tracker.x.direction * x.direction, tracker.y.direction * y.direction].filter(
    (way) => way < 0,
  );
  const level =
    Math.max(0, tracker.level - (CALM_PER_SECOND * ms) / 1000) +
    (Math.max(0, speed - FAST) * Math.min(ms, 120)) / 1000 +
    turns.length * LEVEL_OF_A_TURN;
  return { level, time: now, x, y };
}

export const isShaken = ({ level }: ShakeTracker): boolean => level >= 1;

function follow(axis: Axis, to: number, ms: number): Axis {
  const kept = Math.exp(-Math.min(ms, 120) / 40);
  const velocity = kept * axis.velocity + ((1 - kept) * (to - axis.at)) / ms;
  return { at: to, velocity, direction: Math.abs(velocity) > MOVING ? Math.sign(velocity) : axis.direction };
}
