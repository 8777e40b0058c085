/*
 * Draws what a body wears on its back, looked up by item key. The part behind the body and the
 * part in front, such as a pack and its straps, are separate drawings that take their measures
 * from the same paint and so fit together. Shapes are drawn round a local origin and then moved
 * into place. Gradient ids start with the paint's uid, because an id counts for the whole page and
 * two avatars would otherwise share one.
 */
import type { ReactNode } from 'react';
import { clamp } from '../../../core/foundation/vocabulary/clamp.ts';
import { round2, swirlPath } from '../body/shape-paths.ts';
import { mirrorPair } from '../mirror-pair.tsx';
import type { ItemArt, ItemPaint } from './item-art.ts';
import { delayStyle, pivotStyle, Shine, Twinkle } from './item-pieces.tsx';

export const BACK_ITEMS: Record<string, ItemArt> = {
  'back.backpack': {
    behind: (paint) => onShoulders(paint, <Backpack shoulder={paint.a.back.w} />),
    front: (paint) =>
      onShoulders(paint, <Straps shoulder={paint.a.back.w} color="#E0782B" buckle="#FFE2BC" />),
  },
  'back.shell': { behind: (paint) => <Shell paint={paint} /> },
  'back.cape': {
    behind: (paint) => <Cape paint={paint} />,
    front: ({ a: { cx, neck } }) => <CapeClasp x={cx} y={neck.y} />,
  },
  'back.wings.angel': { behind: (paint) => <FlappingWings paint={paint} span={31.5} wing={AngelWing} /> },
  'back.wings.fairy': { behind: (paint) => <FlappingWings paint={paint} span={33} wing={FairyWing} /> },
  'back.jetpack': {
    behind: (paint) => onShoulders(paint, <Jetpack shoulder={paint.a.back.w} />),
    front: (paint) =>
      onShoulders(paint, <Straps shoulder={paint.a.back.w} color="#7A8396" buckle="#D5DEEC" width={3} />),
  },
};

/** Places what is drawn with the middle of the shoulder line at (0, 0). */
function onShoulders({ a: { cx, back } }: ItemPaint, item: ReactNode) {
  return <g transform={`translate(${cx} ${back.y})`}>{item}</g>;
}

interface StrapsProps {
  /** How far each shoulder is from the middle. */
  shoulder: number;
  color: string;
  buckle: string;
  width?: number;
}

/**
 * Only the strap at positive x is written out; mirrorPair adds the other about x 0, which
 * onShoulders has put at the body's middle. The buckle sits on the curve, between 8 and 9 inside
 * the shoulder, so the two have to move together.
 */
function Straps({ shoulder: w, color, buckle, width = 3.6 }: StrapsProps) {
  return mirrorPair(
    <>
      <path
        d={`M${w - 4} -13C${w - 5} -4 ${w - 10} 3 ${w - 13} 12`}
        fill="none"
        stroke={color}
        strokeWidth={width}
        strokeLinecap="round"
      />
      <rect x={w - 10.4} y={0.4} width={4} height={2.8} rx={0.8} fill={buckle} />
    </>,
    0,
  );
}

function Backpack({ shoulder }: { shoulder: number }) {
  // Half widths: a shoulder of 20 makes the pack 50 wide at the top and 38 at the bottom.
  const [top, bottom] = [shoulder + 5, shoulder - 1];
  // Left open at its right end, because two shapes go on from there: the pack with roundedBottom
  // and the flap with its own curve.
  const roundedTop = `M${1.5 - top} -5Q${-top} -15 ${10 - top} -15H${top - 10}Q${top} -15 ${top - 1.5} -5`;
  // The straight lower edge runs from bottom - 9 to 9 - bottom, so with a shoulder below 10 it
  // would turn back on itself.
  const roundedBottom = `L${bottom + 1.4} 15Q${bottom} 24 ${bottom - 9} 24H${9 - bottom}Q${-bottom} 24 ${-bottom - 1.4} 15Z`;
  return (
    <>
      <g stroke="#D9792A" strokeWidth={0.9} strokeLinejoin="round">
        <path d={roundedTop + roundedBottom} fill="#FF9F43" strokeWidth={1} />
        <g fill="#F28A2E">
          <path d={`${roundedTop}L${top - 1} 1Q0 8 ${1 - top} 1Z`} />
          {mirrorPair(<rect x={top - 5.6} y={7} width={9.2} height={14} rx={3.4} />, 0)}
        </g>
      </g>
      <Shine d={`M${3 - top} -11Q${1.5 - top} -1 ${3 - bottom} 12`} width={1.6} opacity={0.35} />
    </>
  );
}

/**
 * Sits to the right of the body's middle: with cx 50 and w 20 it is centred at 67.2 and reaches
 * from 47.7 to 86.7.
 */
function Shell({ paint: { a, uid } }: { paint: ItemPaint }) {
  const x = round2(a.cx + 0.86 * a.back.w);
  return (
    <g transform={`translate(${x} ${a.back.y - 14})`}>
      <radialGradient id={`${uid}-shell`} cx={0.35} cy={0.3} r={0.8}>
        <stop offset={0} stopColor="#FFE0B5" />
        <stop offset={0.55} stopColor="#F4B97F" />
        <stop offset={1} stopColor="#D98F5C" />
      </radialGradient>
      <circle r={19.5} fill={`url(#${uid}-shell)`} stroke="#C97A45" />
      <path
        d={swirlPath(0, 0, 16, 2.4)}
        fill="none"
        stroke="#C97A45"
        strokeWidth={1.7}
        strokeLinecap="round"
        strokeLinejoin="round"
        opacity={0.85}
      />
      <Shine d="M-4 -15.5A16 16 0 0 1 9 -12" width={1.8} opacity={0.5} />
    </g>
  );
}

/**
 * The group shifts x only, so x counts from the body's middle while y stays in the picture's own
 * coordinates.
 */
function Cape({ paint: { a, uid } }: { paint: ItemPaint }) {
  const { y, w } = a.back;
  const top = y - 6;
  // A low body gets a shorter cape: y 50 puts the hem at 80, y 62 at 88 instead of 92. The waves
  // of the outline go a little below this line.
  const hem = Math.min(88, y + 30);
  const part = (fraction: number) => round2(fraction * w);
  // Goes down the left side, along the hem and up the right side. Each piece starts where the one
  // before it ended and brings its own command letter, so the order matters and no separator is
  // needed.
  const outline = [
    `M${part(-0.62)} ${top}`,
    `C${part(-0.9) - 6} ${top + 16} ${-w - 12} ${hem - 18} ${-w - 13} ${hem - 4}`,
    `C${-w - 6} ${hem + 5} ${part(-0.5)} ${hem - 2} ${part(-0.2)} ${hem + 4}`,
    `C0 ${hem + 7} ${part(0.3)} ${hem - 1} ${part(0.6)} ${hem + 5}`,
    `C${w + 4} ${hem + 8} ${w + 13} ${hem + 1} ${w + 13} ${hem - 4}`,
    `C${w + 12} ${hem - 18} ${part(0.9) + 6} ${top + 16} ${part(0.62)} ${top}Z`,
  ];
  return (
    <g transform={`translate(${a.cx} 0)`} stroke="#B3343D">
      <linearGradient id={`${uid}-cape`} x2={0} y2={1}>
        <stop offset={0} stopColor="#F4676F" />
        <stop offset={1} stopColor="#C9414B" />
      </linearGradient>
      <path d={outline.join('')} fill={`url(#${uid}-cape)`} strokeLinejoin="round" />
      <g fill="none" strokeLinecap="round" opacity={0.28}>
        {mirrorPair(<path d={`M${part(0.45)} ${top + 10}Q${w + 2} ${hem - 22} ${w + 5} ${hem}`} />, 0)}
      </g>
    </g>
  );
}

function CapeClasp({ x, y }: { x: number; y: number }) {
  return (
    <g transform={`translate(${x} ${y})`}>
      <path
        d="M-10 -2.4Q-4.6 2.6 0 1.4Q4.6 2.6 10 -2.4"
        fill="none"
        stroke="#B3343D"
        strokeWidth={2.4}
        strokeLinecap="round"
      />
      <circle cy={2} r={3.2} fill="#FFCF4A" stroke="#C98A12" strokeWidth={0.9} />
      <circle cx={-0.8} cy={1.2} r={0.9} fill="#fff" opacity={0.8} />
    </g>
  );
}

interface WingProps {
  side: 'left' | 'right';
  uid: string;
}

interface FlappingWingsProps {
  paint: ItemPaint;
  /** How far the wing reaches from its root. */
  span: number;
  /** Drawn with its root at (0, 0), reaching to the left; what it defines, the left one defines for both. */
  wing: (props: WingProps) => ReactNode;
}

/**
 * One drawing serves both sides: the right root mirrors the left one about cx, and a negative x
 * scale turns the wing over. The flap class and its pivot sit on an outer group, away from the
 * transform attribute, which a CSS transform would replace.
 */
function FlappingWings({ paint: { a, uid }, span, wing: Wing }: FlappingWingsProps) {
  // With cx 50 and w 30 the root is at 29; a span of 33 then gives a scale of 28 / 33, or 0.85,
  // and the tip ends about 1 from the left edge. For a root left of about 19 the floor of 0.55
  // takes over and that margin is lost.
  const left = round2(a.cx - 0.7 * a.back.w);
  const right = round2(2 * a.cx - left);
  const y = a.back.y - 3;
  // Smaller on a body whose shoulders are near the edge, so that the tip stays in the picture.
  const scale = round2(clamp((left - 1) / span, 0.55, 1));
  return (
    <>
      <g className="item-flap-left" style={pivotStyle(left, y)}>
        <g transform={`translate(${left} ${y}) scale(${scale})`}>
          <Wing side="left" uid={uid} />
        </g>
      </g>
      <g className="item-flap-right" style={pivotStyle(right, y)}>
        <g transform={`translate(${right} ${y}) scale(${-scale} ${scale})`}>
          <Wing side="right" uid={uid} />
        </g>
      </g>
    </>
  );
}

/**
 * The right wing is filled with a gradient that only the left one defines, so it depends on the
 * left being drawn too. The root has to stay at (0, 0), the point about which the parent scales
 * and mirrors.
 */
function AngelWing({ side, uid }: WingProps) {
  return (
    <g strokeLinejoin="round">
      {side === 'left' && (
        <linearGradient id={`${uid}-angel`} x1={0.2} x2={0.6} y2={1}>
          <stop offset={0} stopColor="#FFFFFF" />
          <stop offset={1} stopColor="#D9E8FC" />
        </linearGradient>
      )}
      <path
        d="M0 0C-4 -14 -12 -28 -21 -31C-27 -33 -30.5 -28 -27 -24C-32.5 -24 -33 -15.5 -27 -14C-32.5 -12 -31 -4 -25 -3C-28.5 1.5 -25 7 -19.5 5.5C-17 10.8 -9 10.8 -6 5.5C-3 5 -1 3 0 0Z"
        fill={`url(#${uid}-angel)`}
        stroke="#B3CAEA"
        strokeWidth={1.1}
      />
      <path
        d="M0 0Q-13 -9 -25 -24M0 0Q-14 -2 -26 -9M0 0Q-9 5 -17 7"
        fill="none"
        stroke="#CFE0F6"
        strokeWidth={0.9}
        strokeLinecap="round"
      />
    </g>
  );
}

/**
 * The lower wing comes first, so that the upper one covers it near the root. The sides start their
 * twinkle at 0.2 and 1.1 to keep them out of step.
 */
function FairyWing({ side, uid }: WingProps) {
  return (
    <>
      {side === 'left' && (
        <linearGradient id={`${uid}-fairy`} x1={0.1} x2={0.9} y2={1}>
          <stop offset={0} stopColor="#FF9FDD" />
          <stop offset={0.5} stopColor="#B9A2FF" />
          <stop offset={1} stopColor="#7FD6FF" />
        </linearGradient>
      )}
      <g fill={`url(#${uid}-fairy)`} stroke="#9C82E6" opacity={0.92}>
        <path d="M0 2C-9 1 -21 3 -26 11C-29 17 -23 22.5 -17 20C-9 16.5 -3 9 0 2Z" />
        <path d="M0 0C-4 -14 -13 -30 -24 -32C-31 -33 -33 -25 -29 -19C-23 -9 -10 -3 0 0Z" />
      </g>
      <Shine d="M0 0Q-12 -10 -25 -27M0 0Q-14 -5 -27 -16M0 2Q-11 6 -22 15" width={0.8} opacity={0.75} />
      <Shine d="M-9 -12Q-14 -22 -21 -27" width={2.4} opacity={0.3} />
      <Twinkle x={-25} y={-24} r={2.6} delay={side === 'left' ? 0.2 : 1.1} />
      <circle cx={-18} cy={12} r={1.2} fill="#fff" opacity={0.95} />
    </>
  );
}

/**
 * The tanks are drawn after the crossbar and hide its ends: with a shoulder of 20 the bar stops at
 * 20, inside a tank that reaches from 15.2 to 26.8.
 */
function Jetpack({ shoulder }: { shoulder: number }) {
  return (
    <>
      <rect x={-shoulder} y={-7} width={2 * shoulder} height={5} rx={2} fill="#9AA3B5" />
      <RocketTank x={-shoulder - 1} delay={0} />
      <RocketTank x={shoulder + 1} delay={0.9} />
    </>
  );
}

/**
 * Painting order hides the seams: the tank covers the top of the nozzle, and the nose cap covers
 * the tank's rounded end. The cap's control point at -24 brings its tip to -15.5, past the tank's
 * top at -12.
 */
function RocketTank({ x, delay }: { x: number; delay: number }) {
  return (
    <g transform={`translate(${x} 0)`}>
      <path d="M-4.2 20H4.2L3.2 24.4H-3.2Z" fill="#5B6272" />
      <rect x={-5.8} y={-12} width={11.6} height={32} rx={5.8} fill="#EEF2F8" stroke="#B5C0D3" />
      <path
        d="M-5.8 -7Q0 -24 5.8 -7Z"
        fill="#EF5B64"
        stroke="#C9414B"
        strokeWidth={0.9}
        strokeLinejoin="round"
      />
      <rect x={-5.8} y={3} width={11.6} height={4.6} fill="#4D7CFF" opacity={0.9} />
      <Shine d="M-3.4 -6V14" width={1.5} opacity={0.7} />
      <g className="item-bob" style={delayStyle(delay)} strokeWidth={0.7}>
        <circle cy={29} r={4.4} fill="#fff" stroke="#D5DEEC" />
        <circle cx={-3} cy={33} r={3.4} fill="#FFF1C9" stroke="#EBD9A6" />
        <circle cx={3} cy={34} r={2.6} fill="#fff" stroke="#D5DEEC" />
      </g>
    </g>
  );
}
