// A vorl's house, and the roofs and flags that the places share with it.

import { lighten, mixColor } from '../../../avatar/colors.ts';
import { shading, windowColor } from '../../light/palette.ts';
import { goldenPhase } from '../../stage/motion.ts';
import {
  archPath,
  bricksPath,
  circlePath,
  placeAt,
  plankLinesH,
  scallopPath,
  shinglesPath,
  svg,
} from '../../world/path-text.ts';
import { Flowers } from '../plants.tsx';
import type { Lit } from '../scene-kit.tsx';
import { GlowDisc, GlowPool, GroundShadow, Line, MotionGroup, Shape, Sided, SnowCap } from '../scene-kit.tsx';

interface RoofProps extends Lit {
  color: string;
  /**
   * Height of the tip. Up is negative, so it must be less than `eave`.
   */
  apex: number;
  eave: number;
  /** Half its width at the eaves. */
  half: number;
  /** Of shingles. */
  rows?: number;
  /**
   * Width of the outline around the tiles; the snow on top gets 1 more, so that it covers that
   * outline.
   */
  thick?: number;
}

export function Roof({ p, color, apex, eave, half, rows = 0, thick = 3 }: RoofProps) {
  // Snow reaches 72% of the way down from the tip. For the house, with its tip at -86 and eaves at
  // -42, that is y -54.32.
  const snowLine = apex + (eave - apex) * 0.72;
  // At 72% of the height the triangle is also 72% as wide, so with the same factor the snow's edge
  // ends right on the slopes. The house's half of 47 gives 5 scallops; the lighthouse's 11 would
  // round to 1 and is raised to 2.
  const snow = scallopPath(-half * 0.72, snowLine, half * 1.44, Math.max(2, Math.round(half / 9)), half / 22);
  return (
    <>
      <Sided p={p} d={svg`M${-half} ${eave}L0 ${apex}L${half} ${eave}Z`} color={color} edge={thick} />
      <Line
        d={shinglesPath([0, apex], eave, half, rows)}
        color={shading(p).detail(color, 0.3)}
        width={0.9}
        opacity={0.55}
      />
      <SnowCap p={p} d={svg`${snow}L0 ${apex - 1}Z`} edge={thick + 1} />
    </>
  );
}

/** A pennant on a pole that rises from `foot`. */
export function Flag({ p, foot, color, seed }: Lit & { foot: number; color: string; seed: number }) {
  // The pole is 16 high and the pennant's middle sits 12 up, so its upper corner reaches the
  // pole's top. The pennant is drawn from x 0, which keeps it fastened to the pole while it sways
  // around `base`.
  return (
    <>
      <Line d={`M0 ${foot}v-16`} color={p.woodDark} width={1.5} />
      <MotionGroup
        motion={{
          kind: 'sway',
          deg: 9,
          period: 2.3,
          phase: goldenPhase(seed + 3),
          base: placeAt(0, foot - 12),
        }}
      >
        <path d="M0-4Q6-4 13 0Q6 2 0 4Z" fill={color} />
      </MotionGroup>
    </>
  );
}

interface HouseProps extends Lit {
  /**
   * The plain daytime colour; the house darkens it itself.
   */
  roof: string;
  /** Its vorl is inside. */
  sleeping: boolean;
  banner: boolean;
  /**
   * Sets the phases of the smoke, the flag and the sleeping sign. Each adds its own offset (0, 3
   * and 5), so they don't move in step.
   */
  seed: number;
}

export function House({ p, roof, sleeping, banner, seed }: HouseProps) {
  const { front, detail } = shading(p);
  // Used by the gable window and the square one, which show whether the vorl is in. The small
  // round window on the left takes `windowColor(p)` either way.
  const glass = sleeping ? windowColor(p, 0.6) : p.window;
  // The vorl's colour dims with the night like all else.
  const tiles = mixColor(roof, '#18215c', 0.4 * p.dark);
  // The streak of light lies on the slope that faces the light, the right one when `lightX` is 0.
  // Its ends are fitted by hand to this roof: at y -49 the slope is about 39.5 out and the streak
  // stops at 38. Move them along if the apex, the eaves or the half width change.
  const [shineFrom, shineTo] = p.lightX >= 0 ? [3, 38] : [-3, -38];
  // Painted from back to front: the chimney comes before the wall and the roof, which hide its
  // lower end, and the flag before the roof. Glows come late so that they spread over what they
  // light. The streak and the window flowers are left out as soon as there is any snow.
  return (
    <>
      <GroundShadow p={p} rx={50} />
      <Chimney p={p} seed={seed} />
      <Sided p={p} d="M-34-46H34V-5H-34Z" color={p.wall} />
      <Line d={plankLinesH(-33.5, -46, 33.5, -9, 7)} color={detail(p.wall, 0.18)} width={0.8} opacity={0.5} />
      <path d="M-34-9H34V-4q0 5-5 5H-29q-5 0-5-5Z" fill={front(p.stone)} />
      <Line d={bricksPath(-33, -9, 33, 0.5, 5, 11)} color={p.stoneDark} width={0.7} opacity={0.7} />
      <path d="M-34-39H34V-34H-34Z" fill={p.shadow} fillOpacity={0.14} />
      {banner && <Flag p={p} foot={-88} color={p.accent} seed={seed} />}
      <Roof p={p} color={tiles} apex={-86} eave={-42} half={47} rows={4} thick={7} />
      {p.snow === 0 && (
        <Line
          d={`M${shineFrom}-82L${shineTo}-49`}
          color={lighten(tiles, 0.5)}
          width={2.6}
          opacity={0.28 + 0.4 * Math.abs(p.lightX)}
        />
      )}
      <Shape d={circlePath(0, -58, 6.2)} fill={glass} edge={2.2} stroke={p.woodDark} />
      <Line d="M0-64V-52M-6-58H6" color={p.woodDark} width={1} />
      <Shape d={archPath(-9, 9, 0, -31)} fill={front(p.door)} edge={1.4} stroke={p.woodDark} />
      <Line d="M-3-29V-1M3-29V-1" color={detail(p.door, 0.3)} width={0.7} opacity={0.5} />
      <circle cx={5.4} cy={-12} r={1.4} fill="#ffe08a" />
      <rect x={-12} y={-0.6} width={24} height={3.4} rx={1.6} fill={front(p.stoneDark)} />
      <Shape d={circlePath(-19, -25, 3.2)} fill={windowColor(p)} edge={1.2} stroke={p.woodDark} />
      <rect
        x={13}
        y={-34}
        width={16}
        height={14}
        rx={3.4}
        fill={glass}
        stroke={p.woodDark}
        strokeWidth={1.8}
      />
      <Line d="M21-34V-20M13-27H29" color={p.woodDark} width={1.2} />
      <rect x={11} y={-19} width={20} height={5} rx={2} fill={front(p.woodDark)} />
      <SnowCap p={p} d="M12-19Q21-22.6 30-19Z" />
      {p.snow === 0 && (
        <Flowers
          p={p}
          byColour={[
            [
              [15.4, -20],
              [26.6, -20],
            ],
            [[21, -20.6]],
          ]}
          width={5}
        />
      )}
      <GlowDisc p={p} r={11} at={[-19, -25]} />
      {sleeping && (
        <>
          <GlowDisc p={p} r={32} at={[21, -27]} />
          <GlowPool p={p} rx={26} at={[14, 7]} />
          <MotionGroup
            motion={{
              kind: 'rise',
              dx: 9,
              dy: 20,
              scale: [0.8, 1.25],
              peak: 0.95,
              period: 4.6,
              phase: goldenPhase(seed + 5),
              base: placeAt(38, -58),
            }}
            opacity={0.9}
          >
            <Line
              d="M0 0h5.2l-5.2 6.2h5.2M8-8.4h4.6l-4.6 5.2h4.6"
              color={mixColor('#5f68ab', '#e3e8ff', Math.min(1, 1.4 * p.bloom))}
              width={1.7}
            />
          </MotionGroup>
        </>
      )}
    </>
  );
}

/**
 * The stack ends at y -58, below the roof's slope at both of its sides, so it relies on the house
 * painting the roof over it.
 */
function Chimney({ p, seed }: Lit & { seed: number }) {
  const { front, right } = shading(p);
  // Two puffs share one path, with phases 0.5 apart so that they don't rise together. They are
  // painted before the stack and start just above its cap, centred on it at x 21.
  return (
    <>
      {[3.6, 4.6].map((r, puff) => (
        <MotionGroup
          key={r}
          motion={{
            kind: 'rise',
            dx: 9,
            dy: 26,
            scale: [0.5, 1.6],
            peak: 0.8,
            period: 5.5,
            phase: goldenPhase(seed) + 0.5 * puff,
            base: placeAt(21, -93),
          }}
          opacity={0.5}
        >
          <circle r={r} fill={p.cloud} />
        </MotionGroup>
      ))}
      <path d="M15-58V-84H27V-58Z" fill={right(p.stone)} />
      <rect x={13} y={-89} width={16} height={6} rx={1.6} fill={front(p.stoneDark)} />
      <SnowCap p={p} d="M14-89Q21-92 28-89Z" />
    </>
  );
}
