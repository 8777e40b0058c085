// The text of SVG paths and transforms, built from numbers.

import { round, steps, times } from './numbers.ts';

export type Pair = readonly [x: number, y: number];
export type Circle = readonly [x: number, y: number, r: number];

/** A template whose numbers are written with two decimals at most. */
export function svg(words: TemplateStringsArray, ...values: (number | string)[]): string {
  return String.raw({ raw: words }, ...values.map((one) => (typeof one === 'number' ? round(one) : one)));
}

export const placeAt = (x: number, y: number, scale = 1): string =>
  `translate(${round(x, 1)} ${round(y, 1)})${scale === 1 ? '' : ` scale(${round(scale, 3)})`}`;

export const ellipsePath = (x: number, y: number, rx: number, ry: number): string =>
  svg`M${x - rx} ${y}a${rx} ${ry} 0 1 0 ${2 * rx} 0a${rx} ${ry} 0 1 0 ${-2 * rx} 0Z`;

export const circlePath = (x: number, y: number, r: number): string => ellipsePath(x, y, r, r);

export const circlesPath = (circles: readonly Circle[]): string =>
  circles.map((circle) => circlePath(...circle)).join('');

/** Stroked with round caps, each point becomes a dot as wide as the stroke. */
export const dotsPath = (points: readonly Pair[]): string =>
  points.map(([x, y]) => svg`M${x} ${y}h0.01`).join('');

export const polygonPath = (points: readonly Pair[]): string =>
  `M${points.map(([x, y]) => svg`${x} ${y}`).join('L')}Z`;

/** A door or window from its sill up to `top`, round above. */
export function archPath(left: number, right: number, sill: number, top: number): string {
  const r = (right - left) / 2;
  return svg`M${left} ${sill}V${top + r}a${r} ${r} 0 0 1 ${2 * r} 0V${sill}Z`;
}

/** A Catmull-Rom curve through every point. "L" continues an outline that has begun. */
export function smoothPath(points: readonly Pair[], command = 'M'): string {
  const curves = points.map(([x2, y2], at) => {
    const from = points[at - 1];
    if (!from) return svg`${command}${x2} ${y2}`;
    const [x1, y1] = from;
    const [x0, y0] = points[at - 2] ?? from;
    const [x3, y3] = points[at + 1] ?? [x2, y2];
    return svg`C${x1 + (x2 - x0) / 6} ${y1 + (y2 - y0) / 6} ${x2 - (x3 - x1) / 6} ${y2 - (y3 - y1) / 6} ${x2} ${y2}`;
  });
  return curves.join('');
}

/** The land under a smooth line, down to `base`. */
export function hillPath(points: readonly Pair[], base: number): string {
  const first = points[0];
  return first && points.length > 1 ? svg`M${first[0]} ${base}${smoothPath(points, 'L')}V${base}Z` : '';
}

/** What lies between two smooth lines. */
export const betweenPath = (one: readonly Pair[], other: readonly Pair[]): string =>
  `${smoothPath(one)}${smoothPath(other.toReversed(), 'L')}Z`;

/** A band along points that each know their half width. */
export function bandPath(centre: readonly Circle[], extra = 0): string {
  const edge = (side: number) => centre.map(([x, y, half]): Pair => [x + side * (half + extra), y]);
  return centre.length > 1 ? betweenPath(edge(-1), edge(1)) : '';
}

export function scallopPath(x: number, y: number, width: number, count: number, depth: number): string {
  return svg`M${x} ${y}` + svg`q${width / count / 2} ${2 * depth} ${width / count} 0`.repeat(count);
}

export function shinglesPath([x, top]: Pair, eave: number, half: number, rows: number, size = 8): string {
  return times(rows, (row) => {
    const down = (row + 1) / (rows + 0.6);
    const reach = half * down;
    const count = Math.max(1, Math.round((2 * reach) / size));
    return scallopPath(x - reach, top + (eave - top) * down, 2 * reach, count, 0.28 * size);
  }).join('');
}

export const plankLinesV = (x0: number, y0: number, x1: number, y1: number, step = 6): string =>
  steps(x0 + step, x1 - 0.5, step)
    .map((x) => svg`M${x} ${y0}V${y1}`)
    .join('');

export const plankLinesH = (x0: number, y0: number, x1: number, y1: number, step = 6): string =>
  steps(y0 + step, y1 - 0.5, step)
    .map((y) => svg`M${x0} ${y}H${x1}`)
    .join('');

export function bricksPath(x0: number, y0: number, x1: number, y1: number, course = 6, brick = 11): string {
  const joints = steps(y0, y1, course).map((top, row) =>
    plankLinesV(row % 2 ? x0 - brick / 2 : x0, top, x1, Math.min(top + course, y1), brick),
  );
  return plankLinesH(x0, y0, x1, y1, course) + joints.join('');
}

/** A string that hangs between two points. */
export interface Hanging {
  from: Pair;
  to: Pair;
  droop: number;
}

export const droopPath = ({ from: [x0, y0], to: [x1, y1], droop }: Hanging): string =>
  svg`M${x0} ${y0}Q${(x0 + x1) / 2} ${(y0 + y1) / 2 + 2 * droop} ${x1} ${y1}`;

export function droopPoint({ from: [x0, y0], to: [x1, y1], droop }: Hanging, along: number): Pair {
  return [x0 + (x1 - x0) * along, y0 + (y1 - y0) * along + 4 * droop * along * (1 - along)];
}

/** Of `count` pennants along a string, one in `every`, beginning with number `offset`. */
export function pennantsPath(line: Hanging, count: number, size: number, offset = 0, every = 1): string {
  return steps(offset % every, count, every)
    .map((at) => droopPoint(line, (at + 0.5) / count))
    .map(([x, y]) => svg`M${x - size / 2} ${y}h${size}L${x} ${y + 1.15 * size}Z`)
    .join('');
}
