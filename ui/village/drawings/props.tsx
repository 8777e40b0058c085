// The village's furniture, each piece around the middle of its ground line.

import { mixColor } from '../../avatar/colors.ts';
import { shading, windowColor } from '../light/palette.ts';
import { times } from '../world/numbers.ts';
import { placeAt, svg } from '../world/path-text.ts';
import type { HomeSpot } from '../world/village-map.ts';
import { benchPoint } from '../world/village-map.ts';
import type { Lit } from './scene-kit.tsx';
import { Dots, GlowDisc, GlowPool, GroundShadow, Line, MotionGroup, Shape, SnowCap } from './scene-kit.tsx';

/**
 * The right-shaded stone is drawn whole, then a darker left face is painted over it, its colour
 * mixed 70% towards `stoneDark`. Both paths begin with the same left outline, so a change to one
 * must be made in the other or the lower shape shows through.
 */
export function Rock({ p }: Lit) {
  const { left, right } = shading(p);
  return (
    <>
      <GroundShadow p={p} rx={13} />
      <Shape d="M-12 0Q-13-9-6-12Q2-16 8-10Q13-6 12 0Q0 2.6-12 0Z" fill={right(p.stone)} edge={1.5} />
      <Shape
        d="M-12 0Q-13-9-6-12Q-7-6-3-3Q6-1 12-2V0Q0 2.6-12 0Z"
        fill={left(mixColor(p.stone, p.stoneDark, 0.7))}
        edge={1.5}
      />
      <SnowCap p={p} d="M-10-9Q-2-18 8-10.6Q4-8 0-10Q-5-7-10-9Z" />
    </>
  );
}

/**
 * Drawing order makes the light: the pool goes down before the post, which then stands on it, and
 * the disc comes last so that it veils the lantern. Both glows vanish unless `p.lit`, while the
 * glass follows `bloom` by itself: a bloom of 0.1 already warms it by 0.16, below the 0.12 that
 * lights the lamps.
 */
export function Lamp({ p }: Lit) {
  const { front, detail } = shading(p);
  const iron = detail(p.stoneDark, 0.4);
  return (
    <>
      <GroundShadow p={p} rx={9} ry={2.4} />
      <GlowPool p={p} rx={30} at={[0, 3]} />
      <Shape d="M-4 1L-2.4-7H-1.3V-53H1.3V-7H2.4L4 1Z" fill={iron} edge={0.6} />
      <Shape d="M-4.6-53L-5.6-64H5.6L4.6-53Z" fill={windowColor(p)} edge={1.5} stroke={front(p.woodDark)} />
      <Shape d="M-7.4-64L0-71L7.4-64Z" fill={iron} edge={1.4} />
      <SnowCap p={p} d="M-6-66L0-72L6-66Q0-68-6-66Z" />
      <GlowDisc p={p} r={30} at={[0, -58]} />
    </>
  );
}

/**
 * The legs come first so that the slats cover them. Snow lies on the top slat and the seat only,
 * 0.6 above their upper edges at -24 and -11, so a slat that moves must take its snow along.
 */
export function Bench({ p }: Lit) {
  const { front } = shading(p);
  return (
    <>
      <GroundShadow p={p} rx={24} ry={3.4} />
      <Line d="M-15 0V-24M15 0V-24" color={front(p.woodDark)} width={3.2} />
      <Shape d="M-19-11H19V-7.4H-19ZM-18-24H18V-21H-18ZM-18-18H18V-15.4H-18Z" fill={front(p.wood)} edge={1} />
      <SnowCap p={p} d="M-18-24.6Q0-28.6 18-24.6ZM-18-11.6Q0-15 18-11.6Z" />
    </>
  );
}

/**
 * The upper board points right and the lower one left, and both are closed outlines in one path,
 * so they share a fill. The thin dashes stand in for writing and follow the boards' heights, -47
 * and -33.
 */
export function Signpost({ p }: Lit) {
  const { front, right, detail } = shading(p);
  return (
    <>
      <GroundShadow p={p} rx={12} ry={2.6} />
      <Line d="M0 0V-55" color={right(p.woodDark)} width={3.6} />
      <Shape d="M-3-52H24L30-47L24-42H-3ZM3-38H-22L-28-33L-22-28H3Z" fill={front(p.wood)} edge={1} />
      <Line d="M4-47h7m3 0h7M-4-33h-4m-3 0h-8" color={detail(p.wood, 0.45)} width={1.2} opacity={0.8} />
      <SnowCap p={p} d="M-2-56Q0-60 2-56ZM3-52.6Q13-55 23-52.6Z" />
    </>
  );
}

/**
 * Runs from x 0 to `length` instead of around a middle, so it is placed by its left end.
 */
export function Fence({ p, length }: Lit & { length: number }) {
  // Gaps are about 9 wide, but are stretched to fit the length exactly: 40 / 9 rounds to 4 gaps of
  // 10, with posts at 0, 10, 20, 30 and 40. At least two gaps leave a short fence its middle post.
  const gaps = Math.max(2, Math.round(length / 9));
  const xs = times(gaps + 1, (at) => (at * length) / gaps);
  const { front } = shading(p);
  // All pickets are joined into one path, and all snow dots into another, so a long fence costs no
  // more elements than a short one. The rails lie behind the pickets and stick out by 1 at both
  // ends.
  return (
    <>
      <Line d={`M0 1.5H${length}`} color={p.shadow} width={4} opacity={p.shadowOpacity} />
      <Line d={`M-1-3.5H${length + 1}M-1-8H${length + 1}`} color={front(p.woodDark)} width={1.7} />
      <path d={xs.map((x) => svg`M${x - 2.1} 1V-10l2.1-3.4l2.1 3.4V1Z`).join('')} fill={front(p.wood)} />
      {p.snow > 0 && <Dots at={xs.map((x) => [x, -12.6])} color={p.snowColor} width={4} />}
    </>
  );
}

/** Stands beside a vorl that works, with the hammer on the vorl's side. */
export function WorkBenchSpot({ p, slot }: Lit & { slot: HomeSpot }) {
  const { front, right } = shading(p);
  const { x, y } = benchPoint(slot);
  // Shared by both sparks, as `sheet` is by both papers; each copy adds its own drift, and the
  // second a phase that sets it apart. `as const` keeps `kind` a literal, which the motion type
  // needs. Their groups start at opacity 0, so they stay hidden when no stage animates them.
  const spark = { kind: 'rise', scale: [1, 0.3], period: 1.2, base: placeAt(-4, -24) } as const;
  const sheet = { kind: 'rise', scale: [0.9, 1.15], peak: 0.85, period: 5, base: placeAt(5, -20) } as const;
  // Only the x scale carries `side`, so a side of -1 mirrors the bench without turning it upside
  // down. At scale 0.5 the hammer's pivot at x -18 then lands at 9 instead of -9.
  return (
    <g transform={svg`${placeAt(x, y)} scale(${slot.side * slot.scale} ${slot.scale})`}>
      <GroundShadow p={p} rx={22} ry={3.4} />
      <Line d="M-12-7V0M12-7V0" color={right(p.woodDark)} width={3} />
      <path d="M-14-10H14V-7H-14Z" fill={front(p.woodDark)} />
      <Shape d="M-16-14H16V-10.6H-16Z" fill={front(p.wood)} edge={1} />
      <path d="M-6-14V-21L0-26L6-21V-14Z" fill={front(p.accent)} />
      <MotionGroup motion={{ kind: 'sway', deg: 22, period: 1.2, pivot: [-18, -22] }}>
        <Line d="M-18-22L-6-33" color={front(p.woodDark)} width={2.2} />
        <Line d="M-8.6-36L-2.6-29.6" color={front(p.stoneDark)} width={5} />
      </MotionGroup>
      <MotionGroup motion={{ ...spark, dx: -5, dy: 12 }} opacity={0}>
        <circle r={1.7} fill="#ffd659" />
      </MotionGroup>
      <MotionGroup motion={{ ...spark, dx: 4, dy: 9, phase: 0.5 }} opacity={0}>
        <circle r={1.4} fill="#ffb347" />
      </MotionGroup>
      <MotionGroup motion={{ ...sheet, dx: 7, dy: 30 }} opacity={0}>
        <rect width={6.8} height={4.8} fill="#fff" />
      </MotionGroup>
      <MotionGroup motion={{ ...sheet, dx: -5, dy: 26, phase: 0.5 }} opacity={0}>
        <rect width={6} height={4.4} fill={front(p.wall)} />
      </MotionGroup>
    </g>
  );
}
