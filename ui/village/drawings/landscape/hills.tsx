// The hills behind the meadow, from the farthest to the nearest.

import { memo } from 'react';
import { mixColor } from '../../../avatar/colors.ts';
import { seededRandom } from '../../../kit/seeds.ts';
import { waterColor } from '../../light/palette.ts';
import type { Palette } from '../../light/palette-tables.ts';
import { lineAt } from '../../world/ground.ts';
import { steps } from '../../world/numbers.ts';
import type { Pair } from '../../world/path-text.ts';
import { ellipsePath, hillPath, svg } from '../../world/path-text.ts';
import type { Lit } from '../scene-kit.tsx';
import { Line, useSceneIds } from '../scene-kit.tsx';

// biome-ignore format: a table
const FAR_HILLS = hillPath([
  [-250, 334], [-100, 272], [40, 234], [170, 264], [290, 240], [420, 278], [540, 252], [660, 284], [780, 246],
  [900, 272], [1020, 228], [1150, 264], [1300, 242], [1450, 304],
], 400);

/** The castle stands on its highest point. */
// biome-ignore format: a table
const RIDGE: Pair[] = [
  [-300, 372], [-160, 322], [-20, 288], [120, 284], [250, 312], [330, 330], [420, 292], [520, 256], [600, 238],
  [690, 257], [780, 292], [880, 270], [1000, 258], [1120, 280], [1240, 300], [1400, 340],
];

/** The windmill and the lighthouse stand on its two crests. */
// biome-ignore format: a table
const MID_HILLS: Pair[] = [
  [-300, 392], [-150, 344], [0, 312], [130, 304], [260, 322], [380, 304], [468, 279], [560, 300], [640, 346],
  [700, 304], [752, 286], [880, 298], [1000, 310], [1120, 308], [1260, 326], [1400, 360],
];

/** Little woods along the top of a hill, each from one x to another. */
function woodsPath(hill: Pair[], size: number, woods: Pair[]): string {
  const next = seededRandom(size * 100);
  const xs = woods.flatMap(([from, to]) => steps(from, to, size * 1.25));
  return xs
    .map((x) => {
      const [y, r] = [lineAt(hill, x) + size * (0.4 + next() * 0.7), size * (0.7 + 0.5 * next())];
      return next() < 0.35
        ? svg`M${x} ${y - r * 3.1}Q${x - r * 0.5} ${y - r * 1.6} ${x - r} ${y}H${x + r}Q${x + r * 0.5} ${y - r * 1.6} ${x} ${y - r * 3.1}Z`
        : ellipsePath(x, y - r, r, r * 1.12);
    })
    .join('');
}

const RIDGE_WOODS = woodsPath(RIDGE, 5.5, [
  [-40, 70],
  [140, 215],
  [365, 425],
  [690, 725],
  [850, 935],
  [1030, 1140],
  [1190, 1260],
]);
const MID_WOODS = woodsPath(MID_HILLS, 7.5, [
  [-80, 30],
  [90, 150],
  [290, 372],
  [535, 580],
  [990, 1075],
  [1160, 1280],
]);

/** Distance takes on the colour of the sky, most of all in twilight. */
const distant = (p: Palette, color: string, amount: number) =>
  mixColor(color, p.backdropTop, amount + Math.min(0.28, p.dark));

export const FarHills = memo(function FarHills({ p }: Lit) {
  return (
    <>
      <path d={FAR_HILLS} fill={mixColor(distant(p, p.hillFar, 0.3), p.backdropBottom, 0.2)} />
      <rect x={-300} y={200} width={1800} height={170} fill={useSceneIds().url('haze')} />
    </>
  );
});

export function HillRidge({ p }: Lit) {
  return (
    <>
      <path d={RIDGE_WOODS} fill={distant(p, mixColor(p.hillFar, p.pineDark, 0.24), 0.06)} />
      <path d={hillPath(RIDGE, 440)} fill={distant(p, p.hillFar, 0.06)} />
    </>
  );
}

export function MidHills({ p }: Lit) {
  return (
    <>
      <path d={MID_WOODS} fill={distant(p, mixColor(p.hillMid, p.pineDark, 0.38), 0)} />
      <path d={hillPath(MID_HILLS, 440)} fill={mixColor(p.hillMid, distant(p, p.hillMid, 0.06), 0.5)} />
      <ellipse cx={872} cy={322} rx={104} ry={12} fill={waterColor(p)} stroke={p.hillNear} strokeWidth={2} />
      <Line d="M820 318h44M876 322h52M842 326h24" color={p.waterLight} width={1.6} opacity={0.7} />
    </>
  );
}
