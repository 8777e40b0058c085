import type { CSSProperties, ReactNode } from 'react';
import { clamp } from '../../../core/foundation/vocabulary/clamp.ts';
import { round2, twinklePath } from '../body/shape-paths.ts';
import type { ItemPaint } from './item-art.ts';
import './item-pieces.css';

/** Places a hat drawn with the middle of its brim at (0, 0) and its crown above. */
export function onHead({ a: { head } }: ItemPaint, hat: ReactNode, { tilt = 0, dy = 0 } = {}) {
  const scale = round2(clamp(head.w / 19.5, 0.72, 1.25));
  return (
    <g transform={`translate(${head.x} ${head.y + dy}) rotate(${head.rot + tilt}) scale(${scale})`}>{hat}</g>
  );
}

/** Places what hangs round the neck, drawn with the middle of the neck line at (0, 0). */
export function atNeck({ a: { neck } }: ItemPaint, item: ReactNode) {
  return <g transform={`translate(${neck.x} ${neck.y})`}>{item}</g>;
}

/** Places a thing drawn with its grip at (0, 0), and the hand that covers it. */
export function inHand(paint: ItemPaint, item: ReactNode, { gripY = 0, sways = false } = {}) {
  const { x, y } = paint.a.hand;
  const held = (
    <g transform={`translate(${x} ${y})`}>
      {item}
      <HandArt paint={paint} y={gripY} />
    </g>
  );
  if (!sways) return held;
  return (
    <g className="item-sway" style={pivotStyle(x, y)}>
      {held}
    </g>
  );
}

const HAND_RADIUS = 5.2;

function HandArt({ paint: { light, base, dark, uid }, y }: { paint: ItemPaint; y: number }) {
  return (
    <>
      <radialGradient id={`${uid}-hand`} cx={0.36} cy={0.3} r={0.85}>
        <stop offset={0} stopColor={light} />
        <stop offset={0.6} stopColor={base} />
        <stop offset={1} stopColor={dark} />
      </radialGradient>
      <circle
        cy={y}
        r={HAND_RADIUS}
        fill={`url(#${uid}-hand)`}
        stroke={dark}
        strokeWidth={0.9}
        strokeOpacity={0.55}
      />
      <Highlight
        x={-0.3 * HAND_RADIUS}
        y={y - 0.38 * HAND_RADIUS}
        rx={1.87}
        ry={1.14}
        turn={-30}
        opacity={0.55}
      />
    </>
  );
}

interface FlowerProps {
  x: number;
  y: number;
  r: number;
  petal: string;
  center: string;
  rot: number;
}

const FIVE_PETALS = [0, 72, 144, 216, 288];

export function FlowerArt({ x, y, r, petal, center, rot }: FlowerProps) {
  return (
    <g
      transform={`translate(${round2(x)} ${round2(y)}) rotate(${round2(rot)}) scale(${r})`}
      stroke="#00000026"
      strokeWidth={0.6 / r}
    >
      <g fill={petal}>
        {FIVE_PETALS.map((turn) => (
          <ellipse key={turn} cy={-0.62} rx={0.42} ry={0.62} transform={`rotate(${turn})`} />
        ))}
      </g>
      <circle r={0.36} fill={center} strokeWidth={0.5 / r} />
    </g>
  );
}

export function GoldGradient({ id }: { id: string }) {
  return (
    <linearGradient id={id} x2={0} y2={1}>
      <stop offset={0} stopColor="#FFF0A6" />
      <stop offset={0.5} stopColor="#FFD04D" />
      <stop offset={1} stopColor="#EBA821" />
    </linearGradient>
  );
}

/** A band round the neck that sags in the middle. */
export function collarPath(half: number, height: number, sag = 6.5): string {
  const lower = -1.5 + height;
  return `M${-half} -1.5Q0 ${sag} ${half} -1.5L${half} ${lower}Q0 ${sag + height} ${-half} ${lower}Z`;
}

interface ShineProps {
  d: string;
  width: number;
  opacity?: number;
}

/** A white line where light falls. */
export function Shine({ d, width, opacity }: ShineProps) {
  return <path d={d} fill="none" stroke="#fff" strokeWidth={width} strokeLinecap="round" opacity={opacity} />;
}

interface HighlightProps {
  x: number;
  y: number;
  rx: number;
  ry: number;
  turn: number;
  opacity: number;
}

/** A white spot where light falls. */
export function Highlight({ x, y, rx, ry, turn, opacity }: HighlightProps) {
  return (
    <ellipse
      rx={rx}
      ry={ry}
      transform={`translate(${round2(x)} ${round2(y)}) rotate(${turn})`}
      fill="#fff"
      opacity={opacity}
    />
  );
}

interface TwinkleProps {
  x: number;
  y: number;
  r: number;
  fill?: string;
  /** When its pulse starts, in seconds, so that neighbours are out of step. */
  delay: number;
}

export function Twinkle({ x, y, r, fill = '#fff', delay }: TwinkleProps) {
  return <path className="item-twinkle" style={delayStyle(delay)} d={twinklePath(x, y, r)} fill={fill} />;
}

export const delayStyle = (seconds: number) => ({ '--d': `${seconds}s` }) as CSSProperties;

/** Lets a drawing turn about a point of the avatar's 100 × 100 units. */
export const pivotStyle = (x: number, y: number): CSSProperties => ({
  transformBox: 'view-box',
  transformOrigin: `${round2(x)}px ${round2(y)}px`,
});
