// What falls from the sky or lies over the land. It stays where it is when the camera moves.

import { memo } from 'react';
import { lighten } from '../../../avatar/colors.ts';
import { fnv1a, seededRandom } from '../../../kit/seeds.ts';
import type { Weather } from '../../light/calendar.ts';
import { shading } from '../../light/palette.ts';
import { steps, times } from '../../world/numbers.ts';
import type { Pair } from '../../world/path-text.ts';
import { placeAt } from '../../world/path-text.ts';
import type { Lit } from '../scene-kit.tsx';
import { Line, MotionGroup, Shape, useSceneIds } from '../scene-kit.tsx';

/** One tile of marks, repeated down the whole view, so that a fall by one tile loops without a seam. */
function tiles(seed: string, count: number, height: number, mark: string): string {
  // The name is hashed into the seed, so each layer has its own pattern and keeps it from load to
  // load.
  const next = seededRandom(fnv1a(seed));
  // Drawn once and then reused for each tile; new points per tile would break the repeat.
  const points = times(count, (): Pair => [next() * 1400 - 100, next() * height]);
  // Starts two tiles above zero, so that marks are ready to come down from above: for a height of
  // 130 the tops are -260, -130, 0 and so on. Heights must be whole numbers, or rounding could
  // differ between tiles and show a seam.
  return steps(-2 * height, 960, height)
    .flatMap((top) => points.map(([x, y]) => `M${Math.round(x)} ${Math.round(top + y)}${mark}`))
    .join('');
}

/**
 * In both tables dy must equal the height of the tile, or the marks jump when the motion starts
 * over. Near rain covers 170 in the time far rain covers 130, so it seems closer.
 */
const RAIN = [
  { d: tiles('rain-far', 56, 130, 'l-2 10'), width: 0.9, opacity: 0.32, fall: { dy: 130, period: 0.46 } },
  { d: tiles('rain-near', 40, 170, 'l-3 15'), width: 1.3, opacity: 0.5, fall: { dy: 170, period: 0.46 } },
];
/**
 * The stroke is next to nothing long, so the width sets the size of a flake.
 */
const SNOW = [
  {
    d: tiles('snow-far', 52, 150, 'h.01'),
    width: 2.2,
    opacity: 0.75,
    fall: { dy: 150, sway: 4, period: 8, phase: 0.3 },
  },
  {
    d: tiles('snow-near', 36, 210, 'h.01'),
    width: 3.6,
    opacity: 0.92,
    fall: { dy: 210, sway: 7, period: 7.5 },
  },
];

/**
 * Other weathers end in false, for which React draws nothing.
 */
export const WeatherOverlay = memo(function WeatherOverlay({ p, weather }: Lit & { weather: Weather }) {
  if (weather === 'rain') return <Falling depths={RAIN} color={lighten(p.backdropBottom, 0.55)} />;
  if (weather === 'snow') return <Falling depths={SNOW} color={lighten(p.snowColor, 0.7)} />;
  if (weather === 'leaves') return <FallingLeaves p={p} />;
  return weather === 'mist' && <MistBands p={p} />;
});

/**
 * The distance of the fall is also the React key, so the layers of one table need different tile
 * heights.
 */
function Falling({ depths, color }: { depths: typeof RAIN | typeof SNOW; color: string }) {
  return depths.map(({ fall, ...marks }) => (
    <MotionGroup key={fall.dy} motion={{ kind: 'fall', ...fall }}>
      <Line {...marks} color={color} />
    </MotionGroup>
  ));
}

const leafChance = seededRandom(31);
/**
 * Five draws per leaf, in the order written. Leaves start between x 120 and 1080 and y 90 and 180,
 * and take 15 to 24 for a fall.
 */
const LEAVES = times(16, () => ({
  base: placeAt(120 + 960 * leafChance(), 90 + 90 * leafChance()),
  period: 15 + 9 * leafChance(),
  phase: leafChance(),
  sway: 18 + 20 * leafChance(),
}));
const PETAL = 'M0-3.5Q4 0 1.6 3Q0 4-1.6 3Q-4 0 0-3.5Z';
const LEAF = 'M-4.4 0Q0-6 4.4 0Q0 6-4.4 0ZM-6 0H3';

function FallingLeaves({ p }: Lit) {
  // Any blossom at all turns the leaves into petals, in shape as well as colour. The first petal
  // colour stands twice, so it falls twice as often.
  const colors = p.blossom > 0 ? [p.blossomA, p.blossomB, p.blossomA] : [p.leaf, p.leafAlt, p.flowers[1]];
  // Both motions must get the same period and phase, since the fade belongs to one particular
  // stage of the fall. The outer one has a dy of 0 and moves nothing itself.
  return LEAVES.map((leaf, at) => {
    const fill = colors[at % 3] ?? p.leaf;
    return (
      // Each fades in and out with its fall, rather than appear and vanish in mid-air.
      <MotionGroup key={leaf.base} motion={{ kind: 'rise', dy: 0, period: leaf.period, phase: leaf.phase }}>
        <MotionGroup motion={{ kind: 'fall', dy: 520, spin: 60, ...leaf }}>
          <Shape
            d={p.blossom > 0 ? PETAL : LEAF}
            fill={fill}
            edge={0.5}
            stroke={shading(p).detail(fill, 0.2)}
          />
        </MotionGroup>
      </MotionGroup>
    );
  });
}

const MIST = [
  { x: -100, y: 226, width: 1400, height: 82, opacity: 1, drift: { dx: 60, period: 48 } },
  { x: -140, y: 290, width: 1500, height: 80, opacity: 0.85, drift: { dx: 80, period: 62, phase: 0.4 } },
  { x: -80, y: 380, width: 1400, height: 120, opacity: 0.7, drift: { dx: 50, period: 55, phase: 0.7 } },
];

/**
 * Haze scales all three bands, so at a haze of 0 they are still there but cannot be seen.
 */
function MistBands({ p }: Lit) {
  const { url } = useSceneIds();
  return MIST.map(({ drift, opacity, ...band }) => (
    <MotionGroup key={band.y} motion={{ kind: 'swing', ...drift }}>
      <rect {...band} fill={url('mist')} fillOpacity={p.haze * opacity} />
    </MotionGroup>
  ));
}
