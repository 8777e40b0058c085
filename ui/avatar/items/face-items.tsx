/*
 * Draws decorations on the face, looked up by item key and all of them in the front layer. onFace
 * moves the origin to the paint's face point, so the drawings get by with fixed offsets from there
 * and take no measures themselves.
 */
import type { ReactNode } from 'react';
import { starPath } from '../body/shape-paths.ts';
import { INK } from '../colors.ts';
import { mirrorPair } from '../mirror-pair.tsx';
import type { ItemArt, ItemPaint } from './item-art.ts';
import { Twinkle } from './item-pieces.tsx';

export const FACE_ITEMS: Record<string, ItemArt> = {
  'face.freckles': { front: (paint) => onFace(paint, <Freckles />) },
  'face.mustache': { front: (paint) => onFace(paint, <Mustache />) },
  'face.whiskers': { front: (paint) => onFace(paint, <Whiskers />) },
  'face.glitter': { front: (paint) => onFace(paint, <Glitter />) },
  'face.paint': { front: (paint) => onFace(paint, <FacePaint />) },
};

/** Places what is drawn with the point between the eyes at (0, 0). */
function onFace({ face }: ItemPaint, item: ReactNode) {
  return <g transform={`translate(${face.x} ${face.y})`}>{item}</g>;
}

/**
 * Holds the left cheek only; Freckles derives the right one. x is also the React key, so it has to
 * differ from spot to spot.
 */
const FRECKLES = [
  { x: -21, y: 6.2, r: 1.05 },
  { x: -17.2, y: 5, r: 1.2 },
  { x: -13.8, y: 6.6, r: 1 },
  { x: -19.4, y: 9.6, r: 1 },
  { x: -15.4, y: 9.4, r: 1.1 },
];

function Freckles() {
  return (
    <g fill="#B66A45" opacity={0.6}>
      {FRECKLES.map(({ x, y, r }, i) => {
        // The right cheek is no exact mirror of the left: that would look painted on.
        const [dx, dy] = i % 2 === 1 ? [1.1, -0.6] : [-0.8, 0.5];
        // The first spot, at -21, 6.2, gets its partner at 20.2, 6.7; the second, at -17.2, 5,
        // gets it at 18.3, 4.4.
        return (
          <g key={x}>
            <circle cx={x} cy={y} r={r} />
            <circle cx={-x + dx} cy={y + dy} r={0.95 * r} />
          </g>
        );
      })}
    </g>
  );
}

/**
 * Only the left half is written out. It starts and ends on x 0, so the mirrored half joins it
 * without a gap.
 */
function Mustache() {
  return (
    <g transform="translate(0 6.9) scale(0.86)">
      {mirrorPair(
        <>
          <path
            d="M0 -0.4C-2.2 -2.6 -6 -3 -8.8 -1.1C-11.4 0.7 -12.4 3.6 -10.2 4.9C-11.2 2.8 -9.2 1.4 -7.2 1.8C-4.2 2.3 -2.2 3.5 0 3.3Z"
            fill="#5E3B2A"
            stroke="#4A2D1F"
            strokeWidth={0.5}
            strokeLinejoin="round"
          />
          <path
            d="M-2.4 -0.6C-4.6 -1.6 -7 -1.6 -8.6 -0.4"
            fill="none"
            stroke="#9A6A4C"
            strokeWidth={0.7}
            strokeLinecap="round"
            opacity={0.8}
          />
        </>,
        0,
      )}
    </g>
  );
}

function Whiskers() {
  return (
    <g stroke={INK} strokeWidth={1.1} strokeLinecap="round" opacity={0.42}>
      {mirrorPair(<path d="M14 6.4L28 3.4M14 9.2H29M14 12L28 15" />, 0)}
    </g>
  );
}

/**
 * Placed spot by spot instead of mirrored, with six different delays, so the cheeks neither match
 * nor glint in step.
 */
function Glitter() {
  return (
    <g stroke="#E8A317" strokeWidth={0.35} strokeLinejoin="round">
      <Twinkle x={-20.5} y={4.4} r={2.7} fill="#FFD23F" delay={0} />
      <Twinkle x={-15.6} y={10.2} r={2.1} fill="#FFB3D9" delay={0.7} />
      <Twinkle x={-22} y={10.6} r={1.6} fill="#FFE27A" delay={1.3} />
      <Twinkle x={20.2} y={4.8} r={2.2} fill="#FFB3D9" delay={0.4} />
      <Twinkle x={15.4} y={10.4} r={2.6} fill="#FFD23F" delay={1} />
      <Twinkle x={22} y={9.4} r={1.5} fill="#FFE27A" delay={1.7} />
    </g>
  );
}

/**
 * The three arcs share the centre -19.5, 12.5, which is each start plus its radius, as in -26.9 +
 * 7.4. Radii fall by 2.2 under a stroke of 1.7, which leaves a gap of 0.5 between the colours. The
 * star stands at the mirrored x, 19.5.
 */
function FacePaint() {
  return (
    <>
      <g fill="none" strokeWidth={1.7} strokeLinecap="round" opacity={0.92}>
        <path d="M-26.9 12.5a7.4 7.4 0 0 1 14.8 0" stroke="#FF5C7A" />
        <path d="M-24.7 12.5a5.2 5.2 0 0 1 10.4 0" stroke="#FFC93F" />
        <path d="M-22.5 12.5a3 3 0 0 1 6 0" stroke="#4DA3FF" />
      </g>
      <path
        d={starPath(19.5, 9.4, 3.8, 1.7)}
        fill="#FFD23F"
        stroke="#E8A317"
        strokeWidth={0.6}
        strokeLinejoin="round"
      />
      <circle cx={24.4} cy={13.4} r={0.9} fill="#FF5C7A" />
      <circle cx={15} cy={13.6} r={0.8} fill="#4DA3FF" />
    </>
  );
}
