// A place at its spot: standing, rising from its building site, or outlined as the next to come.

import { useEffect, useState } from 'react';
import { PLACE_ART } from '../../drawings/buildings/place-art.ts';
import type { Lit } from '../../drawings/scene-kit.tsx';
import { Line, MotionGroup, Placed } from '../../drawings/scene-kit.tsx';
import { times } from '../../world/numbers.ts';
import { placeAt, svg } from '../../world/path-text.ts';
import type { Box, BuiltPlaceId, PlaceId } from '../../world/places.ts';
import { PLACE_SPOTS, villagePlaces } from '../../world/places.ts';
import './place-slot.css';

/**
 * How long a fresh place keeps its rising style and its building site; the confetti below starts
 * about 3 seconds in and has to fit within it.
 */
const RISE_MS = 4600;

/** What the layers know of the places. */
export interface Places {
  buildings: readonly string[];
  /** Those that the owner hasn't seen yet. */
  fresh: readonly string[];
  next: { id: BuiltPlaceId; level: number } | undefined;
  /**
   * Pressing the selected place again passes null to onSelect, which clears the choice.
   */
  selected: PlaceId | null;
  onSelect(id: PlaceId | null): void;
  /** One screen pixel in world units. */
  unit: number;
}

/** Nothing for a place that neither stands nor comes next. */
export function PlaceSlot({ p, id, places }: Lit & { id: BuiltPlaceId; places: Places }) {
  const { buildings, fresh, next, selected, onSelect, unit } = places;
  const stands = buildings.includes(id);
  // After this line a place that doesn't stand must be the next one, so the level handed to the
  // ghost is its own.
  if (!stands && next?.id !== id) return null;
  return (
    <Placed at={PLACE_SPOTS[id]}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches the places in the details */}
      <g className="v-thing" data-thing={id} onClick={() => onSelect(selected === id ? null : id)}>
        {selected === id && <Halo id={id} />}
        {stands ? (
          <Standing p={p} id={id} isFresh={fresh.includes(id)} />
        ) : (
          <NextPlaceGhost p={p} id={id} level={next?.level} unit={unit} />
        )}
      </g>
    </Placed>
  );
}

/**
 * Sized by the building: a box 100 wide gets an ellipse 124 wide and 20 high around its foot.
 */
function Halo({ id }: { id: BuiltPlaceId }) {
  const [, , width] = villagePlaces[id].box;
  return (
    <g transform={PLACE_SPOTS[id].slant}>
      <ellipse className="v-halo" cy={2} rx={width * 0.62} ry={width * 0.1} />
    </g>
  );
}

/**
 * A fresh place rises behind its building site until the timer ends, and then both are dropped at
 * once. One that isn't fresh is drawn plainly from the start.
 */
function Standing({ p, id, isFresh }: Lit & { id: BuiltPlaceId; isFresh: boolean }) {
  const [hasRisen, setHasRisen] = useState(false);
  // Nothing sets `hasRisen` back, so a place that has finished rising won't do so again while it
  // stays mounted.
  useEffect(() => {
    if (!isFresh) return;
    const timer = setTimeout(() => setHasRisen(true), RISE_MS);
    return () => clearTimeout(timer);
  }, [isFresh]);
  const isRising = isFresh && !hasRisen;
  // Needs its capital letter, as JSX would take a lower-case name for an SVG element.
  const Art = PLACE_ART[id];
  return (
    <g transform={PLACE_SPOTS[id].slant}>
      <g className={isRising ? 'v-rise' : undefined}>
        <Art p={p} />
      </g>
      {isRising && <ConstructionSite p={p} box={villagePlaces[id].box} />}
    </g>
  );
}

/**
 * Works in the building's own coordinates, where the ground is at 0 and `top` lies above it, so is
 * negative. The scaffold, the dust, the confetti and the sparkles all take their places from the
 * box and so fit any building.
 */
function ConstructionSite({ p, box: [left, top, width] }: Lit & { box: Box }) {
  // The poles stand 6 outside the box on each side: a left of -50 and a width of 100 give -56 and
  // 56, with the middle at 0.
  const [a, b, middle] = [left - 6, left + width + 6, left + width / 2];
  // Planks at 35% and 68% of the poles, which reach 92% of the building's height. For a top of
  // -100 that is about -32 and -63.
  const [low, high] = [top * 0.92 * 0.35, top * 0.92 * 0.68];
  // Six colors for twelve pieces, so each comes twice; the remainder by 6 below has to match this
  // count.
  const colors = [p.accent, p.flowers[1], p.blue, p.flowers[0], '#ffffff', p.awning];
  // Four curves bent inward make a star. It starts at its upper tip, so `x` and `y` are that tip
  // and not the center, and it is twice `arm` wide and high.
  const sparkle = (x: number, y: number, arm: number) =>
    svg`M${x} ${y}q0 ${arm} ${arm} ${arm}q${-arm} 0 ${-arm} ${arm}q0 ${-arm} ${-arm} ${-arm}q${arm} 0 ${arm} ${-arm}Z`;
  return (
    <g className="v-site">
      <g className="v-scaffold">
        <Line
          d={svg`M${a} ${top * 0.92}V0L${b} ${low}L${a} ${high}H${b}M${a} ${low}H${b}M${b} 0V${top * 0.92}`}
          color={p.woodDark}
          width={2.4}
        />
        <Line
          d={svg`M${a - 4} ${low + 2}H${b + 4}M${a - 4} ${high + 2}H${b + 4}`}
          color={p.wood}
          width={4.2}
        />
      </g>
      {[-0.4, 0, 0.4].map((along, puff) => (
        <circle
          key={along}
          className="v-dust"
          cx={middle + along * width}
          cy={-3}
          r={8}
          fill={p.cloud}
          style={{ '--d': `${puff * 0.18}s` }}
        />
      ))}
      {times(12, (piece) => {
        // The pieces leave 30 degrees apart, at distances that go through 38, 54 and 70, which
        // breaks up the ring.
        const [angle, far] = [(piece / 12) * 2 * Math.PI + 0.3, 38 + (piece % 3) * 16];
        // Each flight is flattened to 0.8 and lifted by 34, and neighbors spin opposite ways.
        // Piece 3 goes about 11 left and 5 up, turns 171 degrees and waits 3.15 seconds.
        const flight = {
          '--dx': svg`${Math.cos(angle) * far}px`,
          '--dy': svg`${Math.sin(angle) * far * 0.8 - 34}px`,
          '--spin': `${(piece % 2 ? 1 : -1) * (120 + 17 * piece)}deg`,
          '--delay': `${3 + (piece % 4) * 0.05}s`,
        };
        // Every third piece is a small square, and the others are flat strips.
        const size = piece % 3 ? { width: 4.8, height: 2.4 } : { width: 3, height: 3 };
        return (
          <rect
            key={piece}
            className="v-confetti"
            x={middle - 2.4}
            y={top * 0.4 - 2.4}
            rx={0.8}
            {...size}
            fill={colors[piece % 6]}
            style={flight}
          />
        );
      })}
      <path className="v-sparkle" d={sparkle(left + width * 0.2, top * 0.7, 5.2)} />
      <path className="v-sparkle" d={sparkle(left + width * 0.82, top * 0.45, 4.1)} />
    </g>
  );
}

/**
 * Draws the outline of the place to come, with a label above it that names its level.
 */
function NextPlaceGhost({ p, id, level, unit }: Lit & { id: BuiltPlaceId; level?: number; unit: number }) {
  const {
    box: [, top, width],
    outline,
  } = villagePlaces[id];
  // The label's measures are multiplied by `unit` and divided by this scale, which cancels the
  // spot's own. At a unit of 2 and a scale of 0.5, its gap of 18 pixels becomes 72 in here.
  const { scale, slant } = PLACE_SPOTS[id];
  // Dark or pale, never between: a middling blue vanishes in the dusk.
  const color = p.dark > 0.65 ? '#dfe5ff' : '#4d6be0';
  // The slant is the base of the pulsing motion, so the pulse keeps it. The label stands outside
  // that group and neither slants nor pulses.
  return (
    <g className="v-ghost">
      <MotionGroup
        motion={{ kind: 'pulse', min: 0.7, max: 1, period: 4.4, base: slant }}
        fill={color}
        fillOpacity={0.12}
        stroke={color}
        strokeOpacity={0.85}
      >
        <ellipse cy={2} rx={width * 0.56} ry={width * 0.09} strokeWidth={1.4} strokeDasharray="5 5" />
        <path d={outline} fillRule="evenodd" strokeWidth={1.8} strokeDasharray="6 5" />
      </MotionGroup>
      {/* Its words have the same size on every screen. */}
      <g transform={placeAt(0, top - (18 * unit) / scale, ((13 / 14.5) * unit) / scale)}>
        <rect x={-35} y={-13} width={70} height={26} rx={13} />
        <text y={5}>Level {level}</text>
      </g>
    </g>
  );
}
