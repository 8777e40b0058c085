/*
 * Draws one vorl as an SVG from a look and a mood. The look becomes a shape, a paint and a list of
 * worn items, which are handed down to the parts that draw body, face, accessory and items. SVG
 * paints elements in the order they are written, so the sequence of the layers alone decides what
 * covers what. Gradients and clip paths are defined inside each picture and reached through ids
 * that end in its uid. Between renders the component remembers its beat and how often the vorl has
 * turned.
 */
import { type CSSProperties, memo, useId, useState } from 'react';
import { clamp } from '../../core/foundation/vocabulary/clamp.ts';
import {
  ITEM_SLOTS,
  type ItemSlot,
  type Look,
  type VorlAccessory,
} from '../../core/foundation/vocabulary/look.ts';
import './avatar.css';
import { type BodyShape, shapeOf } from './body/body-shapes.tsx';
import { Brows, Eyes, Mouth } from './body/face.tsx';
import { HappySparkles, MoodEffects, SleepLetters } from './body/mood-marks.tsx';
import { BusyRing } from './body/orbit.tsx';
import { darken, flushColor, lighten } from './colors.ts';
import { Accessory, Glasses } from './items/glasses-and-accessories.tsx';
import type { ItemPaint } from './items/item-art.ts';
import { type WornItem, wornItems } from './items/worn-items.ts';
import type { AvatarMood } from './moods.ts';
import { anyBeat, moveInSight } from './motion.ts';

interface AvatarProps {
  look: Look;
  mood?: AvatarMood;
  /** Width and height in pixels. */
  size?: number;
  /** Without idle motion, ring, sleep letters and sparkles: for small and repeated avatars. */
  still?: boolean;
  className?: string;
  /** What a screen reader says; "" beside a name that says it already. */
  title?: string;
  /**
   * Spread after the beat, so a --beat given here replaces the avatar's own.
   */
  style?: CSSProperties;
  /** How red anger turns the body, 0 to 1. */
  flush?: number;
  /**
   * Away leaves out the face and the items in the hand, and moves the shine to the other side.
   */
  facing?: 'front' | 'away';
}

/** One vorl, drawn in 100 × 100 units. */
export const Avatar = memo(function Avatar({
  look,
  mood = 'idle',
  size = 96,
  still = false,
  className,
  title = 'vorl',
  style,
  flush = 0,
  facing = 'front',
}: AvatarProps) {
  // Ids count for the whole page: without this part two avatars would share one gradient, and the
  // second would take the first one's colours.
  const uid = useId();
  const turns = useTurns(facing);
  // React calls anyBeat itself, on mounting; later renders keep the value, so a new mood does not
  // shift the rhythm.
  const [beat] = useState(anyBeat);
  const shape = shapeOf(look.shape);
  const { faceX, faceY, top } = shape;
  const paint = paintOf(look, shape, flush, uid);
  const items = wornItems(look);
  const away = facing === 'away';
  // Undefined for still avatars and for moods missing from RING_SECONDS, and then neither half of
  // the ring is drawn.
  const seconds = still ? undefined : RING_SECONDS[mood];
  const ring = seconds && { faceY, light: paint.light, base: paint.base, seconds };

  // The ring is drawn twice, once before and once after the body, each time clipped at faceY: for
  // an orb the back copy shows from y 0 to 56 and the front copy from 56 to 100, so the dots seem
  // to circle the body. Aura items and the ring stay outside the group keyed by turns, so a turn
  // does not rebuild them. At 0 turns the group has no turning class, so a new avatar appears
  // without spinning.
  return (
    <svg
      ref={moveInSight}
      className={['vorl', still && 'vorl-still', className].filter(Boolean).join(' ')}
      data-mood={mood}
      viewBox="0 0 100 100"
      width={size}
      height={size}
      role="img"
      aria-label={title}
      aria-hidden={title === ''}
      style={{ '--beat': beat, ...style } as CSSProperties}
    >
      <Definitions shape={shape} paint={paint} />
      <ellipse className="vorl-shadow" cx={50} cy={96} rx={22} ry={2.6} opacity={0.1} />
      <g className="vorl-float">
        <ItemLayers items={items} layer="behind" slots={['aura']} paint={paint} />
        {ring && <BusyRing {...ring} opacity={0.9} clipPath={`url(#back${uid})`} />}
        <g key={turns} className={turns > 0 ? 'vorl-turn' : undefined}>
          <g className="vorl-body" data-facing={away ? 'away' : undefined}>
            <ItemLayers items={items} layer="behind" slots={ON_BODY} paint={paint} />
            <Body shape={shape} paint={paint} away={away} />
            {!away && (
              <Face look={look} mood={mood} flush={flush} shape={shape} paint={paint} items={items} />
            )}
            <ItemLayers items={items} layer="front" slots={['neck']} paint={paint} />
            <g transform={accessoryPlace(shape, look.accessory)}>
              <Accessory kind={look.accessory} top={top} faceY={faceY} />
            </g>
            <ItemLayers
              items={items}
              layer="front"
              slots={away ? ['head'] : ['head', 'hand']}
              paint={paint}
            />
          </g>
        </g>
        <MoodEffects mood={mood} top={top} faceX={faceX} faceY={faceY} away={away} />
        {ring && <BusyRing {...ring} opacity={0.7} clipPath={`url(#front${uid})`} />}
        <ItemLayers items={items} layer="front" slots={['aura']} paint={paint} />
        {mood === 'paused' && !still && <SleepLetters top={top} />}
        {mood === 'happy' && !still && <HappySparkles />}
      </g>
    </svg>
  );
});

/** How long the dots of a busy vorl take for one lap. */
const RING_SECONDS: Partial<Record<AvatarMood, number>> = { thinking: 1.5, working: 2.6 };

/**
 * Slots whose back layer turns with the body; the aura is drawn separately, outside the turning
 * group.
 */
const ON_BODY = ITEM_SLOTS.filter((slot) => slot !== 'aura');

/** Counts the changes of facing: each one rebuilds the turning group, which plays the turn again. */
function useTurns(facing: 'front' | 'away'): number {
  // Setting state while rendering makes React run the component again at once, before its
  // children. The comparison below ends that: on the second pass the facing matches. Front, away,
  // front counts 0, 1, 2.
  const [drawn, setDrawn] = useState({ facing, turns: 0 });
  if (drawn.facing === facing) return drawn.turns;
  const next = { facing, turns: drawn.turns + 1 };
  setDrawn(next);
  return next.turns;
}

/**
 * Light and dark are derived from the flushed base, so anger reddens the gradient and the details
 * together.
 */
function paintOf(look: Look, shape: BodyShape, flush: number, uid: string): ItemPaint {
  const base = flushColor(look.color, flush);
  return {
    fill: `url(#g${uid})`,
    base,
    light: lighten(base, 0.55),
    dark: darken(base, 0.18),
    uid,
    a: shape.anchors,
    face: { x: shape.faceX, y: shape.faceY, gap: shape.eyeGap },
  };
}

function Definitions({ shape, paint: { base, light, dark, uid } }: { shape: BodyShape; paint: ItemPaint }) {
  // The gradient is written for a unit square and stretched over the box: for an orb its centre
  // lands at 17 + 0.36 × 66 = 40.76 and 24 + 0.3 × 66 = 43.8. Because it uses the drawing's
  // coordinates, ears, tails and eyelids filled with it continue the body's shading instead of
  // starting their own.
  const { x, y, w, h } = shape.box;
  return (
    <defs>
      <radialGradient
        id={`g${uid}`}
        gradientUnits="userSpaceOnUse"
        gradientTransform={`translate(${x} ${y}) scale(${w} ${h})`}
        cx={0.36}
        cy={0.3}
        r={0.78}
      >
        <stop offset={0} stopColor={light} />
        <stop offset={0.58} stopColor={base} />
        <stop offset={1} stopColor={dark} />
      </radialGradient>
      <radialGradient id={`h${uid}`}>
        <stop offset={0} stopColor="#fff" stopOpacity={0.9} />
        <stop offset={1} stopColor="#fff" stopOpacity={0} />
      </radialGradient>
      <clipPath id={`back${uid}`}>
        <rect width={100} height={shape.faceY} />
      </clipPath>
      <clipPath id={`front${uid}`}>
        <rect y={shape.faceY} width={100} height={100 - shape.faceY} />
      </clipPath>
    </defs>
  );
}

function Body({ shape, paint, away }: { shape: BodyShape; paint: ItemPaint; away: boolean }) {
  // Without its own shine an orb gets (37, 36). Facing away mirrors that to x 63 and flips the
  // tilt.
  const { x: shineX, y: shineY } = shape.shine ?? { x: 37, y: shape.top + 12 };
  return (
    <>
      {shape.behind?.(paint)}
      <path
        d={shape.path}
        fill={paint.fill}
        stroke={shape.round ? paint.fill : undefined}
        strokeWidth={shape.round}
        strokeLinejoin="round"
      />
      {shape.over?.(paint)}
      <ellipse
        rx={10}
        ry={5.5}
        transform={`translate(${away ? 100 - shineX : shineX} ${shineY}) rotate(${away ? 28 : -28})`}
        fill={`url(#h${paint.uid})`}
        opacity={0.75}
      />
    </>
  );
}

interface FaceProps {
  look: Look;
  mood: AvatarMood;
  flush: number;
  shape: BodyShape;
  paint: ItemPaint;
  items: WornItem[];
}

function Face({ look, mood, flush, shape, paint, items }: FaceProps) {
  const { faceX: cx, faceY: cy, eyeGap: gap } = shape;
  // These moods fix the cheeks at 0.5, which is also what full flush reaches; half flush gives
  // 0.26 + 0.12 = 0.38.
  const blushing = mood === 'sorry' || mood === 'loving';
  return (
    <>
      <g fill="#FF6F91" opacity={blushing ? 0.5 : 0.26 + 0.24 * clamp(flush, 0, 1)}>
        <ellipse cx={cx - 17} cy={cy + 8} rx={5.2} ry={3} />
        <ellipse cx={cx + 17} cy={cy + 8} rx={5.2} ry={3} />
      </g>
      <Brows mood={mood} cx={cx} cy={cy} gap={gap} />
      <Eyes style={look.eyes} mood={mood} cx={cx} cy={cy} gap={gap} lid={paint.fill} />
      <Mouth mood={mood} cx={cx} y={cy + 9} />
      {shape.face?.(paint)}
      <ItemLayers items={items} layer="front" slots={['face', 'back']} paint={paint} />
      <Glasses kind={look.glasses} cx={cx} cy={cy} gap={gap} />
    </>
  );
}

/**
 * SVG applies a list of transforms from right to left, so each one here is read from its end.
 */
function accessoryPlace(shape: BodyShape, kind: VorlAccessory): string | undefined {
  const { accessory, around, top, faceY } = shape;
  // Moves the middle to the origin, scales, then moves it to x. On a leaf the scarf's point (80,
  // 57) becomes 46.5 + 30 × 0.8 = 70.5, at the same height.
  if (around && (kind === 'scarf' || kind === 'headphones')) {
    const { x, scale } = around[kind];
    return `translate(${x} ${faceY}) scale(${scale}) translate(-50 ${-faceY})`;
  }
  if (!accessory) return undefined;
  // Shifts first, then tilts about the top of the head: on a moon 9 units to the left, then -14
  // degrees about (41, 28).
  const { x, rot } = accessory;
  return `rotate(${rot} ${x} ${top}) translate(${x - 50} 0)`;
}

interface ItemLayersProps {
  items: WornItem[];
  layer: 'behind' | 'front';
  slots: readonly ItemSlot[];
  paint: ItemPaint;
}

function ItemLayers({ items, layer, slots, paint }: ItemLayersProps) {
  return items.map(({ id, slot, art }) => {
    // Items outside the slots, or without art for this layer, yield false or undefined, which
    // React leaves blank. The stacking follows the order of items, not that of slots.
    const drawing = slots.includes(slot) && art[layer]?.(paint);
    return (
      drawing && (
        <g key={id} data-item={id}>
          {drawing}
        </g>
      )
    );
  });
}
