// What every drawing of the village is made of: strokes, dots, light and movement.
// Shapes are made faint by `fillOpacity` and `strokeOpacity`: `opacity` on each would triple the cost of a frame.

import { type ComponentProps, createContext, type ReactNode, use, useCallback, useId } from 'react';
import { fnv1a, seededRandom } from '../../kit/seeds.ts';
import { shading } from '../light/palette.ts';
import type { Palette } from '../light/palette-tables.ts';
import { goldenPhase, type Motion } from '../stage/motion.ts';
import { useStage } from '../stage/stage-context.ts';
import { round, times } from '../world/numbers.ts';
import { dotsPath, type Pair, placeAt } from '../world/path-text.ts';

/** Every drawing is given the palette. */
export interface Lit {
  p: Palette;
}

/** Ends the ids of one view's definitions, so that two views never share one. */
export const SceneSuffix = createContext('');

export function useSceneIds() {
  const suffix = use(SceneSuffix);
  return { id: (name: string) => name + suffix, url: (name: string) => `url(#${name}${suffix})` };
}

/** As an element's `ref`, has the stage move it. */
export function useMotion(motion: Motion) {
  const stage = useStage();
  // As text, so that an equal motion isn't registered again.
  const text = JSON.stringify(motion);
  return useCallback(
    (element: Element | null) => (element ? stage?.animate(element, JSON.parse(text)) : undefined),
    [stage, text],
  );
}

export function MotionGroup({ motion, ...group }: { motion: Motion } & ComponentProps<'g'>) {
  return <g ref={useMotion(motion)} transform={motion.base} {...group} />;
}

export function treeSway(seed: string, pivot: Pair = [0, -34]): Motion {
  const hash = fnv1a(seed);
  return { kind: 'sway', deg: 0.9, period: 6 + (hash % 7) * 0.45, phase: goldenPhase(hash % 997), pivot };
}

export function Placed({
  at,
  children,
}: {
  at: { x: number; y: number; scale?: number };
  children: ReactNode;
}) {
  return <g transform={placeAt(at.x, at.y, at.scale)}>{children}</g>;
}

/** A prop that the view has defined once. */
export function PropUse({ name, x, y, scale }: { name: string; x: number; y: number; scale?: number }) {
  return <use href={`#${useSceneIds().id(name)}`} transform={placeAt(x, y, scale)} />;
}

interface StrokeProps {
  color: string;
  width: number;
  opacity?: number;
}

/** An open stroke. The view makes all caps and joins round. */
export function Line({ d, color, width, opacity }: StrokeProps & { d: string }) {
  return <path d={d} fill="none" stroke={color} strokeWidth={width} strokeOpacity={opacity} />;
}

export function Dots({ at, ...stroke }: StrokeProps & { at: readonly Pair[] }) {
  return <Line d={dotsPath(at)} {...stroke} />;
}

interface ShapeProps {
  d: string;
  fill: string;
  /** The width of its outline, which has its own colour unless `stroke` names another. */
  edge?: number;
  stroke?: string;
}

export function Shape({ d, fill, edge, stroke = fill }: ShapeProps) {
  return <path d={d} fill={fill} stroke={edge ? stroke : undefined} strokeWidth={edge} />;
}

/** A shape that stands on x 0, with one half turned to the light and one away. */
export function Sided({ p, d, color, edge }: Lit & { d: string; color: string; edge?: number }) {
  const { left, right } = shading(p);
  const id = useId();
  return (
    <>
      <linearGradient id={id} gradientUnits="userSpaceOnUse" x1={-0.4} x2={0.4}>
        <stop stopColor={left(color)} />
        <stop offset={1} stopColor={right(color)} />
      </linearGradient>
      <Shape d={d} fill={`url(#${id})`} edge={edge} />
    </>
  );
}

export function SnowCap({ p, d, edge = 1.5 }: Lit & { d: string; edge?: number }) {
  return p.snow > 0 && <Shape d={d} fill={p.snowColor} edge={edge} />;
}

/** Slides away from the light, and is long in the morning and evening. */
export function GroundShadow({ p, rx, ry = Math.max(3, rx * 0.15) }: Lit & { rx: number; ry?: number }) {
  return (
    <ellipse
      cx={round(-p.lightX * p.shadowLen * rx * 0.34)}
      cy={1.5}
      rx={round(rx * (1 + p.shadowLen * 0.5))}
      ry={ry}
      fill={p.shadow}
      fillOpacity={p.shadowOpacity}
      pointerEvents="none"
    />
  );
}

export function GlowDisc({ p, r, at: [x, y] }: Lit & { r: number; at: Pair }) {
  const fill = useSceneIds().url('glow');
  return p.lit && <circle className="v-glow" cx={x} cy={y} r={r} fill={fill} fillOpacity={p.bloom * 1.15} />;
}

export function GlowPool({ p, rx, at: [x, y] }: Lit & { rx: number; at: Pair }) {
  const fill = useSceneIds().url('glow');
  return (
    p.lit && (
      <ellipse
        className="v-glow"
        cx={x}
        cy={y}
        rx={rx}
        ry={rx * 0.28}
        fill={fill}
        fillOpacity={p.bloom * 0.9}
      />
    )
  );
}

/** Points spread evenly over a slightly flattened disc; always the same for a seed. */
export function scatterInDisc(seed: string, count: number, [x, y]: Pair, radius: number): Pair[] {
  const next = seededRandom(fnv1a(seed));
  return times(count, () => {
    const [angle, distance] = [next() * 2 * Math.PI, Math.sqrt(next()) * radius];
    return [x + Math.cos(angle) * distance, y + Math.sin(angle) * distance * 0.9];
  });
}
