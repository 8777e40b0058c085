// Who else lives in the village.

import { lighten, mixColor } from '../../avatar/colors.ts';
import { shading } from '../light/palette.ts';
import { goldenPhase } from '../stage/motion.ts';
import type { Pair } from '../world/path-text.ts';
import { circlesPath, ellipsePath, placeAt } from '../world/path-text.ts';
import type { Lit } from './scene-kit.tsx';
import { GroundShadow, Line, MotionGroup, Shape } from './scene-kit.tsx';

/**
 * Also mixed into a butterfly's colour to darken its outline and body.
 */
const EYE = '#2a2a36';

export function Balloon({ p }: Lit) {
  // The three parts of the envelope are laid over each other and meet at its mouth, y 24, so their
  // order decides which colour shows. Everything is inside the one moving group, basket included.
  return (
    <MotionGroup
      motion={{
        kind: 'loop',
        dx: 1640,
        dy: -26,
        bob: 6,
        bobPeriod: 8,
        period: 230,
        phase: 0.62,
        base: placeAt(600, 178),
      }}
    >
      <path d="M-4.5 24C-10 15-20.5 7-20.5-6A20.5 20 0 0 1 20.5-6C20.5 7 10 15 4.5 24Z" fill={p.accent} />
      <path d="M-1.6 24C-9 4-11-22 0-26C11-22 9 4 1.6 24Z" fill="#ffd659" />
      <path d="M-4.5 24C-8 18-14 13-17.4 6Q0 11 17.4 6C14 13 8 18 4.5 24Z" fill={p.blue} />
      <Line d="M-14-10Q-13-17-8-20" color="#fff" width={2} opacity={0.4} />
      <Line d="M-4 24L-3 32M4 24L3 32" color={p.woodDark} width={0.9} />
      <rect x={-4.5} y={32} width={9} height={6} rx={1.4} fill={p.wood} />
    </MotionGroup>
  );
}

export function Duck({
  p,
  at,
  reach,
  period,
  phase,
}: Lit & { at: Pair; reach: number; period: number; phase: number }) {
  // Taken from the wall's colour, as is the outline, so the duck changes with the palette and
  // needs no night colour of its own.
  const feathers = lighten(p.wall, 0.3);
  const outline = shading(p).detail(p.wall, 0.25);
  // The ripple is part of the group and travels with the duck. The bill is painted before the
  // body, which hides its root.
  return (
    <MotionGroup motion={{ kind: 'patrol', dx: reach, bob: 0.7, period, phase, base: placeAt(...at) }}>
      <Line d="M-15 3.4Q0 5 15 3.4" color={p.waterLight} width={1.4} opacity={0.85} />
      <Shape d="M14-10.4L19-9L14-7.8Z" fill="#ffab3d" edge={0.6} />
      <Shape
        d="M-10-6Q-5-3 0-5Q4-6 7-5.6A4.6 4.6 0 1 1 12.6-5.6Q14 3 5 3H-2Q-9 2-10-6Z"
        fill={feathers}
        edge={0.7}
        stroke={outline}
      />
      <Line d="M-4-2Q1 1.6 5-2" color={outline} width={1} />
      <circle cx={11.4} cy={-10.4} r={0.8} fill={EYE} />
    </MotionGroup>
  );
}

export function Fish({ at }: { at: Pair }) {
  // With an opacity of 0 the fish stays unseen unless the leap itself brings it into view.
  return (
    <MotionGroup
      motion={{
        kind: 'leap',
        height: 15,
        dx: 34,
        every: 16,
        length: 1,
        phase: goldenPhase(6),
        base: placeAt(...at),
      }}
      opacity={0}
    >
      <path d="M7.5 0Q2-6-4-1L-7.5-3.6L-6.4 0L-7.5 3.6L-4 1Q2 6 7.5 0Z" fill="#ff9b4a" />
      <circle cx={4.2} cy={-0.6} r={0.7} fill={EYE} />
    </MotionGroup>
  );
}

/**
 * The seed varies both periods, so neighbours drift apart: seed 7 gives 15 + 2 * 2.2 = 19.4 for
 * the wandering and 0.42 + 1 * 0.05 = 0.47 for the wings.
 */
export function Butterfly({ at, color, seed }: { at: Pair; color: string; seed: number }) {
  // The outer group carries the whole butterfly and the inner one holds just the wings, so the
  // body doesn't flap with them. The wings are drawn evenly around x 0, where the body lies.
  return (
    <MotionGroup
      motion={{
        kind: 'wander',
        rx: 34,
        ry: 13,
        period: 15 + (seed % 5) * 2.2,
        phase: goldenPhase(seed),
        base: placeAt(...at),
      }}
    >
      <MotionGroup
        motion={{ kind: 'flap', min: 0.12, period: 0.42 + (seed % 3) * 0.05, phase: goldenPhase(seed + 9) }}
      >
        <Shape
          d="M0 0C-3-8-11-6-5.4 0C-8 4-2 6 0 0C2 6 8 4 5.4 0C11-6 3-8 0 0Z"
          fill={color}
          edge={0.6}
          stroke={mixColor(color, EYE, 0.4)}
        />
      </MotionGroup>
      <Line d="M0-2.4V2.4" color={mixColor(color, EYE, 0.7)} width={1.1} />
    </MotionGroup>
  );
}

export function Rabbit({ p }: Lit) {
  // A little of the shadow's colour is mixed in even by day, 0.08, rising to 0.38 when `p.dark` is
  // 1.
  const fur = shading(p).front(mixColor('#c9b49c', p.shadow, 0.08 + 0.3 * p.dark));
  // The shadow is outside the hopping group and so stays on the ground. The hop has no `base`,
  // which leaves the rabbit at the origin for its parent to place.
  return (
    <>
      <GroundShadow p={p} rx={11} ry={2.6} />
      <MotionGroup motion={{ kind: 'hop', height: 7, every: 8.5, length: 0.7, phase: 0.35 }}>
        <circle cx={-8.6} cy={-6} r={2.8} fill={p.snowColor} />
        <path
          d={
            circlesPath([
              [0, -8, 8.4],
              [7.4, -16.4, 5.4],
            ]) + ellipsePath(5, -1, 5, 2)
          }
          fill={fur}
        />
        <path
          d="M4-20C-1-28 0-34 2.4-33.5C5-33 7-26 7-20ZM7.6-20C7-28 9-34 11.4-33C14-31 13-25 10.6-19Z"
          fill={fur}
        />
        <circle cx={3} cy={-7} r={4.4} fill={lighten(fur, 0.4)} />
        <circle cx={9.6} cy={-17.4} r={1} fill={EYE} />
        <Line d="M12.6-15.6h.01M10.8-29.4l-.8 5" color="#ff9db4" width={1.6} />
      </MotionGroup>
    </>
  );
}
