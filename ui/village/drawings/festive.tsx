// What hangs and flies above the meadow: bunting, lanterns, butterflies and fireflies.

import { memo } from 'react';
import { mixColor } from '../../avatar/colors.ts';
import type { Weather } from '../light/calendar.ts';
import { isFair } from '../light/calendar.ts';
import { shading } from '../light/palette.ts';
import { goldenPhase } from '../stage/motion.ts';
import type { Growth } from '../world/growth.ts';
import { times } from '../world/numbers.ts';
import type { Hanging, Pair } from '../world/path-text.ts';
import { droopPath, droopPoint, pennantsPath, placeAt, svg } from '../world/path-text.ts';
import { BUTTERFLY_SPOTS, FLYING_LANTERN_SPOTS, LANTERN_LINES } from '../world/prop-spots.ts';
import { depthY } from '../world/village-map.ts';
import { Butterfly } from './creatures.tsx';
import type { Lit } from './scene-kit.tsx';
import { Dots, GlowDisc, Line, MotionGroup, Shape, useSceneIds } from './scene-kit.tsx';

interface FestiveProps extends Lit {
  growth: Growth;
  weather: Weather;
}

/**
 * Memoised, so it renders again only when p, growth or weather changes identity; a caller that
 * builds a new growth object each time loses that benefit.
 */
export const FestiveLayer = memo(function FestiveLayer({ p, growth, weather }: FestiveProps) {
  // One threshold splits two casts: butterflies need isDark false, while fireflies and flying
  // lanterns need it true, so butterflies never share the meadow with either. The lantern strings
  // have their own lower limit, a bloom of 0.2, and light up before the fireflies come out.
  const isDark = p.bloom >= 0.3;
  const isButterflyWeather = p.dark < 0.4 && !isDark && isFair(weather) && p.snow === 0;
  const wings = [p.flowers[1], p.flowers[0], '#9fd0ff'];
  return (
    <>
      {growth.festival &&
        p.bloom >= 0.2 &&
        LANTERN_LINES.map((line, seed) => <LanternString key={line.from[0]} p={p} line={line} seed={seed} />)}
      {growth.festival &&
        isDark &&
        FLYING_LANTERN_SPOTS.map((at, seed) => <FlyingLanterns key={at[0]} at={at} seed={seed} />)}
      {isButterflyWeather &&
        BUTTERFLY_SPOTS.slice(0, growth.butterflies).map((at, index) => (
          <Butterfly key={at[0]} at={at} color={wings[index % 3] ?? p.blue} seed={index + 1} />
        ))}
      {isDark && p.snow === 0 && <Fireflies p={p} />}
    </>
  );
});

/**
 * The straight distance between the two ends, not the length along the droop. It only decides how
 * many pennants or lanterns a line gets.
 */
const lengthOf = ({ from, to }: Hanging) => Math.hypot(to[0] - from[0], to[1] - from[1]);

/** Pennants between two poles that stand at `ground`. */
export function Bunting({ p, line, seed }: Lit & { line: Hanging & { ground: number }; seed: number }) {
  const { from, to, ground } = line;
  // About one pennant per 10 units of span, and never fewer than five: a span of 84 gives 8, a
  // span of 30 still gives 5. The three pennant paths below must share this count, because they
  // differ only in their 0, 1 or 2 and together make up one string.
  const count = Math.max(5, Math.round(lengthOf(line) / 10));
  // Halfway between the ends, but at the height of the first end. The poles are drawn outside the
  // swaying group, so they stand still while cloth and cord move around this point.
  const pivot: Pair = [(from[0] + to[0]) / 2, from[1]];
  return (
    <>
      <Line
        d={svg`M${from[0]} ${from[1] - 2}V${ground}M${to[0]} ${to[1] - 2}V${ground}`}
        color={p.woodDark}
        width={1.8}
      />
      <MotionGroup
        motion={{
          kind: 'sway',
          deg: 0.7,
          period: 4.2 + (seed % 5) * 0.3,
          phase: goldenPhase(seed + 11),
          pivot,
        }}
      >
        <path d={pennantsPath(line, count, 7, 0, 3)} fill={p.accent} />
        <path d={pennantsPath(line, count, 7, 1, 3)} fill={mixColor('#ffd659', p.wall, 0.2 + 0.4 * p.dark)} />
        <path d={pennantsPath(line, count, 7, 2, 3)} fill={p.blue} />
        <Line d={droopPath(line)} color={shading(p).detail(p.wood, 0.3)} width={0.8} />
      </MotionGroup>
    </>
  );
}

function LanternString({ p, line, seed }: Lit & { line: Hanging; seed: number }) {
  // About one lantern per 13 units, at least six, so a span of 130 carries ten.
  const count = Math.max(6, Math.round(lengthOf(line) / 13));
  // Adding a half puts each lantern in the middle of its own share of the cord, so none hangs at
  // an end: ten lanterns sit at 0.05, 0.15 and so on up to 0.95. The shift of 2.5 then hangs them
  // just below the cord.
  const lanterns = times(count, (at) => droopPoint(line, (at + 0.5) / count)).map(
    ([x, y]): Pair => [x, y + 2.5],
  );
  // The string appears at a bloom of 0.2 with opacity 0.4 and is fully there from 0.5. The glow
  // discs stay outside the pulsing group, so only the lantern bodies and their bright cores
  // flicker.
  return (
    <g opacity={Math.min(1, 2 * p.bloom)}>
      <Line d={droopPath(line)} color={shading(p).detail(p.woodDark, 0.4)} width={0.9} />
      {lanterns.map((at) => (
        <GlowDisc key={at[0]} p={p} r={9} at={at} />
      ))}
      <MotionGroup
        motion={{
          kind: 'pulse',
          min: 0.55,
          max: 1,
          period: 2.6 + (seed % 4) * 0.4,
          phase: goldenPhase(seed + 5),
        }}
      >
        <Dots at={lanterns} color="#ffc65c" width={4.2} />
        <Dots at={lanterns} color="#fff6d0" width={2.4} />
      </MotionGroup>
    </g>
  );
}

/**
 * Offsets of three lanterns that rise as one group. The x also serves as React key, so it must
 * differ from lantern to lantern.
 */
const LANTERN_FEET: Pair[] = [
  [0, 0],
  [15, -12],
  [-13, -18],
];

function FlyingLanterns({ at, seed }: { at: Pair; seed: number }) {
  const { url } = useSceneIds();
  // The remainders by 3, 4 and 5 have no common factor, so the same mix of drift, climb and period
  // returns only after 60 seeds. Seed 4, for example, gives dx 34, dy 190 and period 42.
  const flight = { dx: 26 + (seed % 3) * 8, dy: 190 + (seed % 4) * 20, period: 26 + (seed % 5) * 4 };
  return (
    <MotionGroup
      motion={{
        kind: 'rise',
        scale: [0.8, 1.15],
        phase: goldenPhase(seed + 2),
        base: placeAt(...at),
        ...flight,
      }}
      opacity={0.9}
    >
      {LANTERN_FEET.map(([x, y]) => (
        <g key={x} transform={placeAt(x, y)}>
          <circle cy={-5} r={14} fill={url('glow')} fillOpacity={0.8} />
          <Shape d="M-3 0Q-5.6-6-3.4-9Q0-11.4 3.4-9Q5.6-6 3 0Z" fill="#ffbe74" edge={0.6} stroke="#e98a3a" />
          <ellipse cy={-2} rx={1.8} ry={2.2} fill="#fff3c4" />
        </g>
      ))}
    </MotionGroup>
  );
}

// biome-ignore format: a table
const SWARMS: { x: number; y: number; rx: number; period: number; phase: number; flies: Pair[] }[] = [
  { x: 500, y: 462, rx: 18, period: 12, phase: 0, flies: [[0, 0], [16, -8], [-12, -12], [8, 10]] },
  { x: 704, y: 440, rx: 16, period: 14, phase: 0.4, flies: [[0, 0], [-14, 6], [12, -10]] },
  { x: 590, y: 404, rx: 20, period: 11, phase: 0.7, flies: [[0, 0], [14, 8], [-10, -9], [4, -16]] },
];

function Fireflies({ p }: Lit) {
  // Fireflies start at a bloom of 0.3, which gives 0.36 here, and reach full strength at about
  // 0.83.
  const opacity = Math.min(1, 1.2 * p.bloom);
  // What is left in flight (rx, period and phase) goes straight into the wander motion, so a new
  // column in the table would land there too. The height of the path is 0.6 of its width, 10.8 for
  // an rx of 18. The inner pulse slows from swarm to swarm, 2.6, 3.3 and 4, which keeps them from
  // blinking together. The flies are drawn twice, as a wide faint halo and a small bright core.
  return SWARMS.map(({ x, y, flies, ...flight }, at) => (
    <MotionGroup
      key={x}
      motion={{ kind: 'wander', ry: 0.6 * flight.rx, base: placeAt(x, depthY(y)), ...flight }}
    >
      <MotionGroup motion={{ kind: 'pulse', min: 0.1, max: 1, period: 2.6 + 0.7 * at }}>
        <Dots at={flies} color="#fff3a8" width={7} opacity={0.18 * opacity} />
        <Dots at={flies} color="#fff3a8" width={2.6} opacity={opacity} />
      </MotionGroup>
    </MotionGroup>
  ));
}
