// The creek and the path, and what grows around them.

import { seededRandom } from '../../kit/seeds.ts';
import { round, steps, times } from './numbers.ts';
import { type Circle, type Pair, svg } from './path-text.ts';
import { depthY, VILLAGE_GROUND } from './village-map.ts';

// biome-ignore format: a table
const CREEK_TOP: Pair[] = [
  [-300, 394], [-160, 382], [0, 374], [140, 388], [270, 372], [390, 384], [440, 362], [490, 358], [540, 372],
  [620, 376], [700, 368], [800, 372], [900, 380], [1010, 370], [1130, 382], [1260, 376], [1400, 386],
];
// biome-ignore format: a table
const CREEK_BOTTOM: Pair[] = [
  [-300, 412], [-150, 408], [30, 402], [170, 412], [300, 402], [420, 410], [480, 418], [540, 412],
  [620, 400], [700, 398], [800, 396], [900, 398], [1010, 396], [1130, 402], [1260, 398], [1400, 404],
];
/** The creek widens less than the meadow stretches. */
const CREEK_WIDEN = 1.25;

export const FAR_BANK = CREEK_TOP.map(([x, y]): Pair => [x, depthY(y)]);
export const NEAR_BANK = CREEK_BOTTOM.map(([x, y]): Pair => {
  const far = lineAt(CREEK_TOP, x);
  return [x, Math.round(depthY(far) + (y - far) * CREEK_WIDEN)];
});

/** The height of a line of points at `x`; beyond its ends it runs level. */
export function lineAt(points: Pair[], x: number): number {
  const before = points.findLast(([at]) => at <= x);
  const after = points.find(([at]) => at > x);
  if (!before || !after) return (before ?? after)?.[1] ?? 0;
  return before[1] + ((after[1] - before[1]) * (x - before[0])) / (after[0] - before[0]);
}

const creekEdges = (x: number): [far: number, near: number] => [lineAt(FAR_BANK, x), lineAt(NEAR_BANK, x)];

/** On the water, a fraction of the way from the far bank to the near one. */
export function creekPoint(x: number, across: number): Pair {
  const [far, near] = creekEdges(x);
  return [x, far + (near - far) * across];
}

export function nearCreek(x: number, y: number, margin: number): boolean {
  const [far, near] = creekEdges(x);
  return y > far - margin && y < near + margin;
}

/** What would stand in the water steps onto the nearer bank. */
function offCreek(x: number, y: number): number {
  if (!nearCreek(x, y, 6)) return y;
  const [far, near] = creekEdges(x);
  return Math.round(y - far < near - y ? far - 7 : near + 8);
}

/** Rows that begin with an x and a y of the flat meadow, as they stand in the world. */
export const placeProps = <Rest extends unknown[]>(rows: [x: number, y: number, ...Rest][]) =>
  rows.map(([x, y, ...rest]): [x: number, y: number, ...Rest] => [x, offCreek(x, depthY(y)), ...rest]);

// biome-ignore format: a table
const PATH_POINTS: Circle[] = [
  [610, 304, 7], [622, 328, 11], [652, 351, 15], [686, 369, 18], [644, 383, 18], [600, 397, 21], [604, 418, 22],
  [616, 442, 23], [610, 470, 26], [598, 500, 29], [590, 540, 33], [584, 590, 39], [578, 650, 47], [574, 720, 56],
];
/** The middle of the path from the horizon to the front, with its half width. */
export const PATH = PATH_POINTS.map(([x, y, half]): Circle => [x, depthY(y), half]);
const PATH_CENTRE = PATH.map(([x, y]): Pair => [y, x]);
const PATH_HALF = PATH.map(([, y, half]): Pair => [y, half]);
const PATH_END = depthY(720);

function pathAt(y: number): [centre: number, half: number] {
  return y < 304 || y > PATH_END ? [610, 0] : [lineAt(PATH_CENTRE, y), lineAt(PATH_HALF, y)];
}

export function nearPath(x: number, y: number, margin: number): boolean {
  const [centre, half] = pathAt(y);
  return Math.abs(x - centre) <= half + margin;
}

export const cobbleSpots = (): Pair[] =>
  steps(328, PATH_END, 9).flatMap((y, row) => {
    const [centre, half] = pathAt(y);
    const xs = steps(centre - half + 6 + (row % 2) * 4.5, centre + half - 5, 9);
    return xs.map((x): Pair => [Math.round(x), y]);
  });

// biome-ignore format: a table
const FLOWER_PATCHES = placeProps<[rx: number, ry: number, count: number]>([
  [470, 470, 40, 12, 18], [700, 476, 44, 12, 18], [560, 434, 34, 9, 12], [770, 426, 32, 10, 12],
  [410, 418, 30, 9, 10], [880, 460, 46, 14, 16], [330, 456, 46, 14, 14], [490, 556, 52, 14, 18],
  [706, 566, 56, 14, 18], [1010, 466, 60, 16, 18], [200, 462, 60, 16, 18], [390, 600, 60, 16, 16],
  [810, 606, 60, 16, 16], [90, 440, 50, 14, 14], [1120, 436, 50, 14, 14], [250, 560, 70, 16, 14],
  [960, 566, 70, 16, 14],
]);

/** The meadow's flowers by their three colours. None moves when the density grows. */
export function scatterFlowers(density: number): Pair[][] {
  const next = seededRandom(21);
  const flowers = FLOWER_PATCHES.flatMap(([x, y, rx, ry, count]) =>
    times(count, () => {
      const [angle, radius, colour] = [next() * 2 * Math.PI, Math.sqrt(next()), Math.floor(next() * 3)];
      const down = Math.sin(angle) * radius * ry * VILLAGE_GROUND.stretch;
      return { x: x + Math.cos(angle) * radius * rx, y: y + down, colour };
    }).slice(0, Math.round(count * density)),
  ).filter(({ x, y }) => !nearPath(x, y, 12) && !nearCreek(x, y, 4));
  return times(3, (colour) =>
    flowers.filter((one) => one.colour === colour).map(({ x, y }) => [Math.round(x), Math.round(y)]),
  );
}

/** Three strokes for each tuft, larger towards the viewer. */
export function grassTufts(): string {
  const next = seededRandom(5);
  const [top, bottom] = [depthY(344), depthY(660)];
  return times(170, (): Pair => [Math.round(next() * 1500 - 150), Math.round(top + next() * (bottom - top))])
    .filter(([x, y]) => !nearPath(x, y, 8) && !nearCreek(x, y, 6))
    .map(([x, y]) => {
      const size = 1 + ((y - 360) / 560) * 0.9;
      const blade = (dx: number, dy: number) => svg`M${x} ${y}l${round(dx * size, 1)} ${round(dy * size, 1)}`;
      return blade(-2.4, -4.4) + blade(0, -5.4) + blade(2.4, -4.4);
    })
    .join('');
}
