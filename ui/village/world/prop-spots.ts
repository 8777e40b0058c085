// Where the trees, lamps, fences and strings of the village stand. Rows begin with x and y.
// biome-ignore-all format: tables

import { nearPath, placeProps } from './ground.ts';
import type { Hanging, Pair } from './path-text.ts';
import type { BuiltPlaceId } from './places.ts';
import { depthY } from './village-map.ts';

export type TreeKind = 0 | 1 | 2;

/** A tree makes way when the place that it names arrives. */
export const TREE_SPOTS = placeProps<[scale: number, kind: TreeKind, until?: BuiltPlaceId]>([
  [40, 388, 1.2, 1], [126, 362, 0.95, 0], [214, 382, 1.25, 2], [268, 352, 0.85, 0], [308, 368, 1, 1],
  [342, 338, 0.7, 0], [446, 336, 0.56, 2], [572, 344, 0.6, 0, 'park'], [664, 340, 0.56, 1, 'market'],
  [770, 346, 0.62, 2, 'market'], [850, 350, 0.7, 0, 'treehouse'], [920, 376, 1, 0], [1000, 352, 0.8, 2],
  [1072, 380, 1.2, 1], [1150, 356, 0.9, 0], [1236, 384, 1.15, 2], [308, 600, 1.5, 0], [902, 598, 1.45, 1],
  [150, 592, 1.3, 2], [1050, 594, 1.35, 0], [214, 628, 1.55, 1],
]);

/**
 * The y written here is not always the final one. For the pine at [84, 396], depthY gives 446,
 * which lies between the banks at 422 and about 449.6. The near bank is closer, so offCreek moves
 * the tree to 458.
 */
export const PINE_SPOTS = placeProps<[scale: number]>([
  [14, 366, 1], [84, 396, 1.3], [168, 372, 1.05], [252, 394, 1.2], [372, 392, 0.9], [884, 394, 0.95],
  [960, 372, 1.1], [1040, 398, 1.25], [1120, 372, 0.95], [1200, 396, 1.2], [70, 594, 1.4], [1140, 602, 1.4],
]);

export const BUSH_SPOTS = placeProps<[scale: number, flowers?: true]>([
  [226, 486, 1.1, true],  [462, 448, 0.7, true], [842, 440, 0.8], [892, 476, 1.1, true],
  [980, 440, 1], [62, 456, 1.2, true], [160, 430, 0.9], [1110, 450, 1.1, true], [502, 566, 0.9, true],
  [682, 562, 1], [372, 594, 1.2, true], [836, 604, 1.1, true], [452, 630, 1.3], [752, 628, 1.2, true],
  [252, 570, 1.4, true], [960, 612, 1.3],
]);

export const ROCK_SPOTS = placeProps<[scale: number]>([
  [222, 446, 1.2], [584, 360, 0.7], [920, 420, 1], [1180, 430, 1.3], [418, 556, 0.9], [808, 560, 0.8],
]);

/**
 * placeProps moves rows off the water but not off the path, so each x must clear it by hand. The
 * first lamp lands at y 663, where the path runs from 563 to 625, and 546 leaves 17 units.
 */
export const LAMP_SPOTS = placeProps<[scale: number]>([
  [546, 520, 1], [646, 546, 1.04], [534, 584, 1.08], [650, 610, 1.12],
]);

export const BENCH_SPOTS = placeProps<[scale: number]>([[468, 548, 1], [738, 570, 1]]);

/** Some fences and beds belong to a place, and come with it. */
export const FENCE_SPOTS = placeProps<[length: number, after?: BuiltPlaceId]>([
  [350, 612, 150], [660, 618, 150], [418, 502, 66, 'garden'], [752, 504, 96, 'well'],
]);

export const BED_SPOTS = placeProps<[scale: number, after?: BuiltPlaceId]>([
  [440, 596, 1.05], [366, 502, 1, 'garden'], [718, 490, 1.1, 'well'],
]);

export const HEDGE_SPOTS = placeProps<[length: number]>([[138, 466, 90], [932, 456, 100]]);

/**
 * Fixing the row type once makes each call below check its kinds against TreeKind or 'pine'.
 */
const grove = placeProps<[scale: number, kind: TreeKind | 'pine']>;
/**
 * One inner list for each grove, so that a grove can arrive whole; growthAt counts them from 1 to
 * 3.
 */
export const GROVES = [
  grove([[278, 424, 1.1, 0], [322, 416, 0.85, 'pine']]),
  grove([[1004, 420, 1, 1], [1036, 436, 1.2, 2], [976, 428, 0.9, 'pine']]),
  grove([[200, 428, 1.1, 2], [228, 416, 0.8, 'pine'], [108, 436, 1.2, 0]]),
];

/**
 * Only stretched, with no step off the creek: at y 635 it is far below the near bank.
 */
export const SIGNPOST_SPOT = { x: 668, y: depthY(504) };
export const RABBIT_SPOT = { x: 700, y: depthY(602) };

/**
 * Flowers within 14 units of the path's edge are dropped. In the second row, at y 764, the path
 * with its margin covers about 534 to 637, so 548 goes and 640 stays.
 */
export const FLOWER_ROWS = [
  { y: depthY(540), xs: [412, 452, 520, 668, 716, 780] },
  { y: depthY(578), xs: [388, 446, 548, 640, 706, 770, 838] },
  { y: depthY(614), xs: [350, 420, 506, 668, 742, 804, 884] },
].map(({ y, xs }) => ({ y, xs: xs.filter((x) => !nearPath(x, y, 14)) }));

/** Each hangs between two poles, whose feet are at `ground`. */
export const BUNTING_LINES: (Hanging & { ground: number })[] = [
  { from: [598, 318], to: [662, 314], droop: 7, ground: 352 },
  { from: [414, 316], to: [478, 314], droop: 7, ground: 352 },
  { from: [836, 330], to: [906, 334], droop: 8, ground: 372 },
];

/**
 * These are world heights, not flat ones. The first two strings end at the x of the lamps, the
 * first 73 units above their feet at 663 and 708, so a moved lamp needs its string moved too.
 */
export const LANTERN_LINES: Hanging[] = [
  { from: [546, 590], to: [646, 635], droop: 12 },
  { from: [534, 692], to: [650, 737], droop: 14 },
  { from: [738, 305], to: [792, 335], droop: 9 },
];

export const FLYING_LANTERN_SPOTS: Pair[] = [[470, 640], [560, 700], [680, 660], [770, 720], [850, 650], [610, 760]];

export const BUTTERFLY_SPOTS: Pair[] = [[520, 700], [680, 742], [440, 650], [610, 590]];
