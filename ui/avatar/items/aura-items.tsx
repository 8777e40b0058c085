/*
 * Draws the decorations that surround a body, looked up by item key. Each entry fills a behind
 * layer, a front layer or both; sparkles and bubbles spread their pieces over the two. Apart from
 * the rainbow, pieces are stored as angles and turned into points by auraPoint, so they follow the
 * aura measures in the paint.
 */
import { auraPoint, round2, starPath } from '../body/shape-paths.ts';
import type { ItemArt, ItemPaint } from './item-art.ts';
import { delayStyle, pivotStyle, Shine, Twinkle } from './item-pieces.tsx';

export const AURA_ITEMS: Record<string, ItemArt> = {
  'aura.sparkles': {
    behind: (paint) => <Sparkles paint={paint} sparkles={FAR_SPARKLES} />,
    front: (paint) => <Sparkles paint={paint} sparkles={NEAR_SPARKLES} />,
  },
  'aura.bubbles': {
    behind: (paint) => <Bubbles paint={paint} bubbles={FAR_BUBBLES} />,
    front: (paint) => <Bubbles paint={paint} bubbles={NEAR_BUBBLES} />,
  },
  'aura.stars': { front: (paint) => <Starlight paint={paint} /> },
  'aura.rainbow': { behind: (paint) => <Rainbow paint={paint} /> },
};

/** A piece of an aura: its place on the ellipse round the body in degrees, and when its motion starts. */
interface AuraPiece {
  angle: number;
  r: number;
  delay: number;
  fill?: string;
}

const FAR_SPARKLES: AuraPiece[] = [
  { angle: 64, r: 2.6, fill: '#FFB3D9', delay: 0.5 },
  { angle: 238, r: 2.8, fill: '#C8B0FF', delay: 1.2 },
  { angle: 336, r: 2.4, fill: '#8FE3C0', delay: 1.9 },
];
const NEAR_SPARKLES: AuraPiece[] = [
  { angle: 18, r: 3.6, fill: '#FFD23F', delay: 0 },
  { angle: 112, r: 3.2, fill: '#9ED8FF', delay: 0.9 },
  { angle: 284, r: 3.9, fill: '#FFD23F', delay: 1.8 },
];

/**
 * The angle is both place and React key, so no two pieces of one list may share it. The rest of
 * the piece goes to Twinkle as it stands.
 */
function Sparkles({ paint, sparkles }: { paint: ItemPaint; sparkles: AuraPiece[] }) {
  return sparkles.map(({ angle, ...sparkle }) => (
    <Twinkle key={angle} {...auraPoint(paint.a.aura, angle)} {...sparkle} />
  ));
}

const FAR_BUBBLES: AuraPiece[] = [
  { angle: 58, r: 5.2, delay: 0.3 },
  { angle: 236, r: 3.6, delay: 1.4 },
  { angle: 330, r: 4.4, delay: 2.1 },
];
const NEAR_BUBBLES: AuraPiece[] = [
  { angle: 24, r: 3.4, delay: 0.9 },
  { angle: 106, r: 5.6, delay: 0 },
  { angle: 290, r: 3, delay: 1.8 },
  { angle: 150, r: 2.6, delay: 2.6 },
];

/**
 * The bob class and the translate sit on separate groups, since a CSS transform on an element
 * replaces its transform attribute.
 */
function Bubbles({ paint, bubbles }: { paint: ItemPaint; bubbles: AuraPiece[] }) {
  return bubbles.map(({ angle, r, delay }) => {
    const { x, y } = auraPoint(paint.a.aura, angle);
    // Scales the highlights with the bubble: at r 5.2 the shine is 1.04 wide; at r 2.6 it would be
    // 0.52, which the lower limit lifts to 0.8.
    const part = (fraction: number) => round2(fraction * r);
    return (
      <g key={angle} className="item-bob" style={delayStyle(delay)}>
        <g transform={`translate(${round2(x)} ${round2(y)})`}>
          <circle
            r={r}
            fill="#AEDCFF"
            fillOpacity={0.2}
            stroke="#74BDFF"
            strokeOpacity={0.8}
            strokeWidth={0.8}
          />
          <Shine
            d={`M${part(-0.62)} ${part(-0.1)}A${part(0.64)} ${part(0.64)} 0 0 1 ${part(-0.1)} ${part(-0.62)}`}
            width={Math.max(0.8, part(0.2))}
            opacity={0.9}
          />
          <circle cx={part(0.4)} cy={part(0.4)} r={Math.max(0.5, part(0.12))} fill="#fff" opacity={0.8} />
        </g>
      </g>
    );
  });
}

const STARS: AuraPiece[] = [
  { angle: 20, r: 4.6, fill: '#FFD23F', delay: 0 },
  { angle: 94, r: 3.2, fill: '#FFB3D9', delay: 0.55 },
  { angle: 160, r: 4, fill: '#FFD23F', delay: 1.1 },
  { angle: 232, r: 3, fill: '#FFD23F', delay: 1.65 },
  { angle: 304, r: 3.8, fill: '#FFE27A', delay: 2.2 },
];

/**
 * The group pivots on the aura's middle, so when it turns, each star keeps its distance from that
 * point.
 */
function Starlight({ paint: { a } }: { paint: ItemPaint }) {
  return (
    <g
      className="item-circle"
      style={pivotStyle(a.aura.x, a.aura.y)}
      stroke="#E8A317"
      strokeOpacity={0.7}
      strokeWidth={0.6}
      strokeLinejoin="round"
    >
      {STARS.map(({ angle, r, fill, delay }) => {
        const { x, y } = auraPoint(a.aura, angle);
        return (
          <path
            key={angle}
            className="item-twinkle"
            style={delayStyle(delay)}
            d={starPath(x, y, r, 0.45 * r)}
            fill={fill}
          />
        );
      })}
    </g>
  );
}

const RAINBOW_BANDS = ['#FF6B6B', '#FFA94D', '#FFD45E', '#6FD6AE', '#5CA8FF', '#A98BFF'];

function Rainbow({ paint }: { paint: ItemPaint }) {
  const { x, y, rx, ry } = paint.a.aura;
  // The band height gets the same 6 added, so lowering the feet leaves the top where ry puts it.
  const foot = y + 6;
  const outer = rx - 1;
  return (
    <>
      <g fill="none" strokeWidth={3.6}>
        {RAINBOW_BANDS.map((color, n) => {
          // Distance of the band's middle line from the outer edge: 1.7, 5.1, 8.5 and so on. Steps
          // of 3.4 under a stroke of 3.6 make neighbours overlap by 0.2, so no gap shows. With rx
          // 40 the half widths run from 37.3 down to 20.3; an rx below 19.7 would make the last
          // one negative.
          const inward = 3.4 * (n + 0.5);
          const [width, height] = [round2(outer - inward), round2(ry + 6 - inward)];
          return (
            <path
              key={color}
              d={`M${x - width} ${foot}a${width} ${height} 0 0 1 ${2 * width} 0`}
              stroke={color}
            />
          );
        })}
      </g>
      <CloudPuff x={x - outer + 1.5} y={foot} toMiddle={1} />
      <CloudPuff x={x + outer - 1.5} y={foot} toMiddle={-1} />
    </>
  );
}

/**
 * Drawn with its bigger side lobe to the right; toMiddle -1 flips it, so that this lobe points
 * inward on both feet. Painted after the bands, it covers the ends of the outer ones.
 */
function CloudPuff({ x, y, toMiddle }: { x: number; y: number; toMiddle: 1 | -1 }) {
  return (
    <g transform={`translate(${x} ${y}) scale(${toMiddle} 1)`} fill="#fff">
      <g stroke="#CFE3FA" strokeWidth={0.9}>
        <circle r={5.2} />
        <circle cx={5.4} cy={1.4} r={4.2} />
        <circle cx={-3.6} cy={2} r={3.6} />
      </g>
      {/* Hides the outlines inside the cloud. */}
      <circle cy={0.4} r={4.6} />
    </g>
  );
}
