import type { Anchors } from '../anchors.ts';

export interface Point {
  x: number;
  y: number;
}

/** Numbers are drawn with at most two decimals: finer than any screen shows. */
export const round2 = (value: number) => Math.round(value * 100) / 100;

const FULL_TURN = 2 * Math.PI;

/** A star whose first point is straight up. */
export function starPath(x: number, y: number, outer: number, inner: number, points = 5): string {
  const corners = Array.from({ length: points * 2 }, (_, k) => {
    const angle = (k / (points * 2)) * FULL_TURN;
    const radius = k % 2 === 0 ? outer : inner;
    return `${round2(x + radius * Math.sin(angle))} ${round2(y - radius * Math.cos(angle))}`;
  });
  return `M${corners.join('L')}Z`;
}

/** The part of the first circle that lies outside the second. */
export function crescentPath(x1: number, y1: number, r1: number, x2: number, y2: number, r2: number): string {
  const [dx, dy] = [x2 - x1, y2 - y1];
  const distance = Math.hypot(dx, dy);
  const along = (r1 ** 2 - r2 ** 2 + distance ** 2) / (2 * distance);
  const across = Math.sqrt(r1 ** 2 - along ** 2);
  const crossing = (side: 1 | -1) => {
    const x = x1 + (along * dx + side * across * dy) / distance;
    const y = y1 + (along * dy - side * across * dx) / distance;
    return `${round2(x)} ${round2(y)}`;
  };
  return `M${crossing(1)}A${r1} ${r1} 0 1 0 ${crossing(-1)}A${r2} ${r2} 0 0 1 ${crossing(1)}Z`;
}

export function heartPath(x: number, y: number, size: number): string {
  const at = (dx: number, dy: number) => `${round2(x + dx * size)} ${round2(y + dy * size)}`;
  const [tip, notch] = [at(0, 0.95), at(0, -0.35)];
  return `M${tip}C${at(-1.55, 0.1)} ${at(-1.05, -1.15)} ${notch}C${at(1.05, -1.15)} ${at(1.55, 0.1)} ${tip}Z`;
}

export function flamePath(x: number, y: number, scale = 1): string {
  const at = (dx: number, dy: number) => `${round2(x + dx * scale)} ${round2(y + dy * scale)}`;
  return [
    `M${at(0, 5.4)}`,
    `C${at(-4.8, 5.4)} ${at(-5.6, 0.4)} ${at(-3.2, -3.4)}`,
    `C${at(-2.8, -1.6)} ${at(-1.9, -1.1)} ${at(-1.3, -1.9)}`,
    `C${at(-1.6, -4.8)} ${at(0.6, -7.4)} ${at(1.4, -9.6)}`,
    `C${at(2, -6.4)} ${at(5.4, -4)} ${at(5.1, 0.6)}`,
    `C${at(5, 3.9)} ${at(3, 5.4)} ${at(0, 5.4)}Z`,
  ].join('');
}

/** A dizzy eye; `direction` -1 is the same spiral turned half a turn. */
export function spiralPath(x: number, y: number, direction: 1 | -1): string {
  const arc = (radius: number, dx: number) => `a${radius} ${radius} 0 1 1 ${dx * direction} 0`;
  return `M${round2(x - 0.6 * direction)} ${round2(y)}${arc(0.6, 1.2)}${arc(1.8, -3.6)}${arc(3, 6)}${arc(4.2, -8.4)}`;
}

/** A four-pointed twinkle with hollow sides. */
export function twinklePath(x: number, y: number, radius: number): string {
  const at = (dx: number, dy: number) => `${round2(x + dx * radius)} ${round2(y + dy * radius)}`;
  const waist = 0.28 * Math.SQRT1_2;
  return [
    `M${at(0, -1)}`,
    `Q${at(waist, -waist)} ${at(1, 0)}`,
    `Q${at(waist, waist)} ${at(0, 1)}`,
    `Q${at(-waist, waist)} ${at(-1, 0)}`,
    `Q${at(-waist, -waist)} ${at(0, -1)}Z`,
  ].join('');
}

/** A line that winds clockwise outward from just above the centre. */
export function swirlPath(x: number, y: number, radius: number, turns: number): string {
  const segments = Math.round(turns * 28);
  const points = Array.from({ length: segments + 1 }, (_, k) => {
    const done = k / segments;
    const angle = done * turns * FULL_TURN;
    const reach = 1.2 + (radius - 1.2) * done;
    return `${round2(x + reach * Math.sin(angle))} ${round2(y - reach * Math.cos(angle))}`;
  });
  return `M${points.join('L')}`;
}

/** A point of the ellipse round a body: 0 degrees is its top, 90 its right end. */
export function auraPoint({ x, y, rx, ry }: Anchors['aura'], degrees: number): Point {
  const angle = (degrees / 360) * FULL_TURN;
  return { x: x + rx * Math.sin(angle), y: y - ry * Math.cos(angle) };
}

/** The point at `t`, 0 to 1, of the quadratic curve from `start` to `end`. */
export function curvePoint(start: Point, control: Point, end: Point, t: number): Point {
  const along = (axis: 'x' | 'y') =>
    (1 - t) ** 2 * start[axis] + 2 * (1 - t) * t * control[axis] + t ** 2 * end[axis];
  return { x: along('x'), y: along('y') };
}

interface Egg {
  top: number;
  left: number;
  /** The height at which the body is widest. */
  widest: number;
  bottom: number;
}

/** A rounded body, centred on x 50. */
export function eggPath({ top, left, widest, bottom }: Egg): string {
  const right = 100 - left;
  const [shoulder, hip] = [round2(0.62 * (50 - left)), round2(0.6 * (50 - left))];
  const [upper, lower] = [round2(widest - 0.62 * (widest - top)), round2(widest + 0.58 * (bottom - widest))];
  return [
    `M50 ${top}C${50 + shoulder} ${top} ${right} ${upper} ${right} ${widest}`,
    `C${right} ${lower} ${50 + hip} ${bottom} 50 ${bottom}`,
    `C${50 - hip} ${bottom} ${left} ${lower} ${left} ${widest}`,
    `C${left} ${upper} ${50 - shoulder} ${top} 50 ${top}Z`,
  ].join('');
}
