// The garden: a raised bed, with a snowman in winter.

import { lighten, mixColor } from '../../../avatar/colors.ts';
import { shading } from '../../light/palette.ts';
import { times } from '../../world/numbers.ts';
import type { Pair } from '../../world/path-text.ts';
import { circlePath, ellipsePath, plankLinesV, svg } from '../../world/path-text.ts';
import { Flowers } from '../plants.tsx';
import type { Lit } from '../scene-kit.tsx';
import { Dots, GroundShadow, Line, Shape } from '../scene-kit.tsx';

/** So many plants in a row across the garden's bed, which narrows towards the back. */
function bedRow(count: number, y: number): Pair[] {
  // Half the row's width, following the slanted sides of the soil: 46 at y -2 and 34 at y -30, of
  // which 78% is planted. For y -23 that is 0.78 * (46 - 9) = 28.86.
  const half = 0.78 * (46 + (12 / 28) * (y + 2));
  // Spreads the plants evenly from -half to half, so five at y -23 stand at -28.86, -14.43, 0,
  // 14.43 and 28.86. A row needs at least two plants, since a count of 1 would divide by zero.
  return times(count, (at) => [half * ((2 * at) / (count - 1) - 1), y]);
}
/**
 * Listed from the back of the bed to the front. The rows don't depend on the palette, so they are
 * worked out once.
 */
const [SEEDLINGS, CABBAGES, BLOOMS] = [bedRow(5, -23), bedRow(4, -14), bedRow(5, -4)];

/**
 * Any snow at all turns the soil white and swaps the plants for the winter bed. The front board is
 * painted before either of them, so whatever grows low in the bed may overlap it.
 */
export function GardenArt({ p }: Lit) {
  const { front, right, detail } = shading(p);
  return (
    <>
      <GroundShadow p={p} rx={48} />
      <Shape
        d="M-46-1L-35-30H35L46-1Z"
        fill={p.snow > 0 ? p.snowColor : detail(p.soil, 0.12)}
        edge={3}
        stroke={front(p.wood)}
      />
      <Shape d="M-47 0H47L46 5H-46Z" fill={right(p.woodDark)} edge={1} />
      <Line d={plankLinesV(-46, 0, 46, 5, 15)} color={detail(p.woodDark, 0.3)} width={0.9} opacity={0.6} />
      {p.snow > 0 ? <WinterBed p={p} /> : <GardenPlants p={p} />}
      <Line d="M-51 0L-46-6M-57-4Q-63-7-61-2T-58 2" color={front(p.blueDark)} width={1.4} />
      <Shape d="M-58 4L-57-4H-51L-50 4Z" fill={front(p.blue)} edge={1} />
    </>
  );
}

function GardenPlants({ p }: Lit) {
  // Each stem rises 6 from its place in the row. The flower heads below use the same 6, so change
  // both together.
  const stems = [...SEEDLINGS, ...BLOOMS].map(([x, y]) => svg`M${x} ${y}v-6`);
  // Two leaves that start and end at one point, 1 below the tip of the stem.
  const leaves = SEEDLINGS.map(([x, y]) => svg`M${x} ${y - 5}q-6 1-6-4q6-1 6 4q0-6 6-5q0 6-6 5`);
  const heads = BLOOMS.map(([x, y]): Pair => [x, y - 6]);
  return (
    <>
      <Line
        d="M-34-22H34M-38-13H38M-41-4H41"
        color={shading(p).detail(p.soil, 0.3)}
        width={1.6}
        opacity={0.6}
      />
      <path d={leaves.join('')} fill={lighten(p.pine, 0.2)} />
      <path d={CABBAGES.map(([x, y]) => ellipsePath(x * 0.86, y - 2, 7, 4)).join('')} fill={p.pineDark} />
      <Dots at={CABBAGES.map(([x, y]) => [x * 0.86, y - 4])} color={p.pine} width={9} />
      <Dots
        at={CABBAGES.map(([x, y]) => [x * 0.86 + 1.2 * p.lightX, y - 4.8])}
        color={mixColor(p.pine, p.wall, 0.45)}
        width={5}
      />
      <Line d={stems.join('')} color={p.pine} width={1.4} />
      <Flowers
        p={p}
        byColour={[heads.filter((_, at) => at % 2 === 0), [], heads.filter((_, at) => at % 2)]}
        width={7}
      />
    </>
  );
}

/**
 * The snowman's two balls overlap between y -17.4 and -15.8, and the scarf is drawn after them to
 * cover that joint.
 */
function WinterBed({ p }: Lit) {
  return (
    <>
      <Line
        d="M-28-8v-8l-3-3M-16-19v-8l3-3M-4-7v-9l-2-3M8-20v-7M19-13l-7-5M33-13l7-6"
        color={p.trunk}
        width={1.3}
      />
      <Shape d={circlePath(26, -10, 7.4)} fill={p.snowColor} edge={0.8} stroke={p.stoneDark} />
      <Shape d={circlePath(26, -21, 5.2)} fill={p.snowColor} edge={0.8} stroke={p.stoneDark} />
      <Line d="M22-16.6Q26-14.6 30-16.6M29-16l1 4" color={p.accent} width={2} />
      <path d="M26-21.2L32-20L26-19.2Z" fill="#ff9a3c" />
      <Dots
        at={[
          [24.2, -22.4],
          [27.8, -22.4],
          [26, -11.4],
          [26, -8],
        ]}
        color="#3a3a46"
        width={1.3}
      />
    </>
  );
}
