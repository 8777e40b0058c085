// The meadow, its path and its creek.

import { memo, useMemo } from 'react';
import { mixColor } from '../../../avatar/colors.ts';
import { seededRandom } from '../../../kit/seeds.ts';
import { shading, waterColor } from '../../light/palette.ts';
import { goldenPhase } from '../../stage/motion.ts';
import {
  cobbleSpots,
  creekPoint,
  FAR_BANK,
  grassTufts,
  NEAR_BANK,
  PATH,
  scatterFlowers,
} from '../../world/ground.ts';
import { steps, times, wrap } from '../../world/numbers.ts';
import type { Pair } from '../../world/path-text.ts';
import {
  bandPath,
  betweenPath,
  ellipsePath,
  hillPath,
  placeAt,
  smoothPath,
  svg,
} from '../../world/path-text.ts';
import { depthY, VILLAGE_GROUND } from '../../world/village-map.ts';
import { Flowers } from '../plants.tsx';
import type { Lit } from '../scene-kit.tsx';
import { Dots, Line, MotionGroup, PropUse, useSceneIds } from '../scene-kit.tsx';

/** It rises where the path meets the horizon. */
// biome-ignore format: a table
export const MEADOW = hillPath([
  [-300, 342], [-150, 336], [0, 338], [150, 332], [300, 336], [430, 330], [520, 324], [580, 316], [612, 311],
  [650, 314], [720, 324], [820, 328], [950, 334], [1080, 330], [1230, 336], [1400, 342],
], 1140);

/**
 * The tables below give positions and sizes before depth is applied: y goes through depthY and the
 * height is stretched to match, so a patch keeps its proportion to the ground. Both radii also
 * grow by 1.3, which turns an rx of 90 into 117.
 */
const patches = (ellipses: [x: number, y: number, rx: number, ry: number][]) =>
  ellipses.map(([x, y, rx, ry]) => ellipsePath(x, depthY(y), rx * 1.3, ry * 1.3 * VILLAGE_GROUND.stretch));

// biome-ignore format: a table
const LIGHT_PATCHES = patches([
  [180, 440, 90, 14], [470, 500, 100, 12], [820, 470, 110, 14], [1060, 500, 120, 14], [330, 360, 70, 8],
  [900, 350, 80, 8], [380, 566, 110, 14], [790, 606, 120, 14], [600, 650, 100, 12], [1010, 590, 120, 14],
  [150, 600, 110, 14],
]);
// biome-ignore format: a table
const DARK_PATCHES = patches([
  [60, 480, 100, 12], [640, 520, 90, 10], [980, 428, 90, 10], [250, 400, 70, 8], [300, 640, 110, 12],
  [900, 650, 110, 12], [490, 610, 80, 10],
]);
/** Low swells in the meadow, lit along their tops. */
// biome-ignore format: a table
const SLOPES = [
  hillPath([[-300, 530], [-60, 500], [160, 512], [400, 562], [640, 572], [860, 528], [1080, 498], [1400, 530]], 660),
  hillPath([[-300, 620], [0, 600], [260, 628], [520, 690], [780, 672], [1020, 622], [1400, 600]], 800),
  hillPath([[-300, 790], [100, 730], [400, 752], [660, 812], [900, 780], [1400, 750]], 940),
];
const TUFTS = grassTufts();

export function MeadowGround({ p, flowers }: Lit & { flowers: number }) {
  // The light changes p far more freely than the number of flowers, so the scattering is kept
  // until that number changes.
  const dots = useMemo(() => scatterFlowers(flowers), [flowers]);
  const { url } = useSceneIds();
  // The path itself is the React key, so two equal entries in one table would clash.
  const filled = (shapes: string[], gradient: string) =>
    shapes.map((d) => <path key={d} d={d} fill={url(gradient)} />);
  // Order matters here: the slopes lie on the meadow, the sunlit and shaded patches on the slopes,
  // and tufts and flowers on top of them all. Snow removes the flowers but leaves the tufts.
  return (
    <>
      <path d={MEADOW} fill={url('meadow')} />
      {filled(SLOPES, 'slope')}
      {filled(LIGHT_PATCHES, 'sunlit')}
      {filled(DARK_PATCHES, 'shaded')}
      <Line d={TUFTS} color={shading(p).detail(p.grassDark, 0.12)} width={1.2} opacity={0.7} />
      {p.snow === 0 && <Flowers p={p} byColour={dots} width={4.6} />}
    </>
  );
}

/**
 * Painted before PATH_BAND, so only what reaches beyond the band stays visible as a rim.
 */
const PATH_EDGE = bandPath(PATH, 4);
const PATH_BAND = bandPath(PATH);
/** Flat stones that grow towards the viewer, none quite like its neighbour. */
const cobbleChance = seededRandom(3);
/**
 * Each stone takes three draws in a fixed order: size, shift in x, shift in y. Adding or dropping
 * one would rearrange all later stones.
 */
const COBBLES = cobbleSpots()
  .map(([x, y]) => {
    // The first factor grows with y, from 1.7 at y 328 to 2.7 at y 748; the second varies each
    // stone between 0.75 and 1.15 of that.
    const size = (1.7 + (y - 328) / 420) * (0.75 + 0.4 * cobbleChance());
    return ellipsePath(x + cobbleChance() * 2 - 1, y + cobbleChance() * 3 - 1.5, size, size * 0.62);
  })
  .join('');

/**
 * Edge, band and cobbles share one clip, so no part of the path can show outside it. The cobbles
 * fade as it gets dark, from 0.6 to 0.35 when p.dark is 1.
 */
export function PathBand({ p, cobbles }: Lit & { cobbles: boolean }) {
  return (
    <g clipPath={useSceneIds().url('land')}>
      <path d={PATH_EDGE} fill={p.pathEdge} />
      <path d={PATH_BAND} fill={p.path} />
      {cobbles && (
        <path d={COBBLES} fill={shading(p).detail(p.pathEdge, 0.06)} fillOpacity={0.6 - 0.25 * p.dark} />
      )}
    </g>
  );
}

const FAR_LINE = smoothPath(FAR_BANK);
const NEAR_LINE = smoothPath(NEAR_BANK);
/**
 * Built from the same two banks as the lines along them, so water and shoreline stay together when
 * a bank is moved.
 */
const WATER = betweenPath(FAR_BANK, NEAR_BANK);
/**
 * The far bank and a copy of it 6 lower enclose a thin strip. It is painted over the water, as the
 * shade below that bank.
 */
const IN_BANKS_SHADE = betweenPath(
  FAR_BANK,
  FAR_BANK.map(([x, y]) => [x, y + 6]),
);

/**
 * Five points at equal steps in x, alternately a little less and a little more across the creek.
 * From 40 to 300 at 0.38 they stand at x 40, 105, 170, 235 and 300, with 0.34 and 0.48 taking
 * turns.
 */
const wave = (from: number, to: number, across: number) =>
  smoothPath(times(5, (at) => creekPoint(from + ((to - from) * at) / 4, across + (at % 2 ? 0.1 : -0.04))));
const WAVES = wave(40, 300, 0.38) + wave(420, 600, 0.36) + wave(690, 930, 0.34);

/**
 * Only the height comes from the creek at x. The stroke itself runs level from there and does not
 * follow the bends, so it has to stay short.
 */
const glint = (x: number, across: number, length: number) => svg`M${x} ${creekPoint(x, across)[1]}h${length}`;
/**
 * Two sets with different reach and period, 18 and 23, so that the glints do not slide to and fro
 * as one sheet.
 */
const GLINTS = [
  {
    d: glint(120, 0.62, 40) + glint(360, 0.5, 46) + glint(820, 0.62, 42) + glint(1010, 0.36, 50),
    dx: 14,
    period: 18,
    phase: 0,
  },
  {
    d: glint(210, 0.8, 30) + glint(540, 0.7, 38) + glint(940, 0.58, 34) + glint(1180, 0.6, 40),
    dx: 18,
    period: 23,
    phase: 0.4,
  },
];

/**
 * A flat ellipse on the water, with its height given as a share of its width: 11 at 0.36 is 3.96
 * high.
 */
const onCreek = (x: number, across: number, rx: number, flat: number) =>
  ellipsePath(...creekPoint(x, across), rx, rx * flat);
const LILY_PADS =
  onCreek(466, 0.52, 11, 0.36) +
  onCreek(506, 0.72, 9, 0.36) +
  onCreek(484, 0.2, 8, 0.36) +
  onCreek(452, 0.8, 7, 0.36);
/**
 * These sit on the first two pads, 2 to the right and 0.02 less far across. Move a pad and its
 * flower has to follow by hand.
 */
const LILIES = [creekPoint(468, 0.5), creekPoint(508, 0.7)];
/**
 * Declared as const so that each entry stays a pair of numbers that creekPoint accepts. The x
 * values are also React keys and must differ.
 */
const RAIN_RINGS = [
  [430, 0.4],
  [520, 0.5],
  [606, 0.35],
  [690, 0.55],
  [790, 0.4],
  [880, 0.5],
] as const;

/**
 * The grass line along the far bank comes before the water, which covers the half that would lie
 * on it; the light line along the near bank comes after and stays whole. Snow removes lilies and
 * reeds. The rain rings use the rise motion with a dy of 0, so they stay in place and only spread,
 * from 0.3 to 1.7 of their size.
 */
export function Creek({ p, rain }: Lit & { rain: boolean }) {
  return (
    <>
      <Line d={FAR_LINE} color={p.grassDark} width={5} opacity={0.7} />
      <path d={WATER} fill={waterColor(p)} />
      <path d={IN_BANKS_SHADE} fill={p.blueDark} fillOpacity={0.16} />
      <Line d={NEAR_LINE} color={p.waterLight} width={2} opacity={0.75} />
      <Line d={WAVES} color={p.waterLight} width={1.6} opacity={0.6} />
      {GLINTS.map(({ d, ...drift }) => (
        <MotionGroup key={d} motion={{ kind: 'swing', ...drift }}>
          <Line d={d} color={p.waterLight} width={1.5} opacity={0.7} />
        </MotionGroup>
      ))}
      {p.snow === 0 && (
        <>
          <path d={LILY_PADS} fill={p.pine} fillOpacity={0.85} />
          <Dots at={LILIES} color={p.blossomA} width={4} />
          <MotionGroup
            motion={{ kind: 'sway', deg: 2.2, period: 4.6, base: placeAt(...creekPoint(532, 0.14)) }}
          >
            <Line d="M0 0V-18M4 0Q5-8 8-14M-4 0Q-5-9-8-15M8 2Q10-4 14-8" color={p.pineDark} width={1.6} />
            <Line d="M0-15v-5M7.4-12.6l2-4" color={p.soil} width={3} />
          </MotionGroup>
        </>
      )}
      {rain &&
        RAIN_RINGS.map(([x, across], at) => (
          <MotionGroup
            key={x}
            motion={{
              kind: 'rise',
              dy: 0,
              scale: [0.3, 1.7],
              peak: 0.8,
              period: 1.9,
              phase: goldenPhase(at + 1),
              base: placeAt(...creekPoint(x, across)),
            }}
            opacity={0.4}
          >
            <Line d={ellipsePath(0, 0, 8, 2.4)} color={p.waterLight} width={1.2} />
          </MotionGroup>
        ))}
    </>
  );
}

/**
 * From right to left the stones also go further across, from 0.17 to 0.78, which makes a slanting
 * row over the creek.
 */
const STONES =
  onCreek(674, 0.17, 8, 0.4) +
  onCreek(654, 0.38, 9, 0.4) +
  onCreek(633, 0.57, 9, 0.42) +
  onCreek(613, 0.78, 10, 0.4);

/**
 * The same outline is used twice. The copy 2.2 lower comes first and shows below the tops as the
 * stones' sides, with a light line of water around it. Snow changes the colour of the tops alone.
 */
export function SteppingStones({ p }: Lit) {
  return (
    <>
      <g transform="translate(0 2.2)">
        <Line d={STONES} color={p.waterLight} width={3.4} opacity={0.7} />
        <path d={STONES} fill={p.stoneDark} />
      </g>
      <path d={STONES} fill={p.snow > 0 ? p.snowColor : p.stone} />
    </>
  );
}

/** The grass right before the viewer, along the bottom of the view. */
export const FrontLayer = memo(function FrontLayer({ p, bottom }: Lit & { bottom: number }) {
  // The group is moved to the bottom edge, so y is 0 there and negative values reach up into the
  // view. The two rows of blades start 7 apart, half of their spacing of 14, so one fills the gaps
  // of the other.
  return (
    <g transform={placeAt(0, bottom)}>
      <Line d={blades(-233)} color={mixColor(p.grass, p.grassDark, 0.5)} width={1.6} />
      <Line d={blades(-240)} color={shading(p).detail(p.grassDark, 0.08)} width={2} />
      {p.snow === 0 && <Flowers p={p} byColour={FRONT_FLOWERS} width={6} />}
      <PropUse name="bushFlowers" x={-60} y={2} scale={1.5} />
      <PropUse name="bushFlowers" x={120} y={4} scale={1.15} />
      <PropUse name="bushFlowers" x={1130} y={2} scale={1.3} />
      <PropUse name="bushFlowers" x={1300} y={4} scale={1.6} />
    </g>
  );
});

/**
 * Declared below FrontLayer, which works because it is called only on rendering, after the whole
 * module has run.
 */
const blades = (from: number) =>
  steps(from, 1440, 14)
    .map((x) => {
      // Arithmetic on x instead of a random generator, so a blade looks the same on every render.
      // Heights start at 9 and leans at -4: x 12 gives 444, which leaves 4 by 11, and 156, which
      // leaves 3 by 9, so a height of 13 and a lean of -1.
      const [height, lean] = [9 + wrap(x * 37, 11), wrap(x * 13, 9) - 4];
      // The root lies 8 below the bottom edge, out of view. The control point takes a fifth of the
      // lean, so a blade starts nearly upright and bends towards its tip.
      return svg`M${x} 8Q${x + 0.2 * lean} ${-0.6 * height} ${x + lean} ${-height}`;
    })
    .join('');

/**
 * The colours start 46 apart and each repeats after 138, three times as much, so they take turns
 * along the edge at even distances before the small shifts are added.
 */
const FRONT_FLOWERS = times(3, (colour) =>
  steps(-220 + 46 * colour, 1420, 138).map((x): Pair => [x + wrap(x * 17, 23), -6 - wrap(x * 29, 9)]),
);
