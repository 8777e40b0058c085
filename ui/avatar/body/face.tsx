/*
 * Draws the brows, eyes and mouth of a vorl from its mood, its eye style and a few coordinates.
 * The caller passes one centre and one eye gap to brows and eyes, so they stay aligned on any
 * body. An eye is a function of its position and side, which lets the same drawing serve a mood
 * and a style. For eyes a mood with its own drawing mostly outranks the style; brows and mouth
 * know nothing of the style. Heights grow downwards, so a minus means higher up.
 */
import type { ReactNode } from 'react';
import type { VorlEyes } from '../../../core/foundation/vocabulary/look.ts';
import { INK } from '../colors.ts';
import { ANGRY_MOODS, type AvatarMood } from '../moods.ts';
import { flamePath, heartPath, spiralPath, starPath } from './shape-paths.ts';
import './face.css';

/** -1 is the eye on the left of the drawing, 1 the one on the right. */
type Side = -1 | 1;
/** Draws one eye centred at (x, y). */
type EyeDrawing = (x: number, y: number, side: Side) => ReactNode;

interface EyesProps {
  style: VorlEyes;
  mood: AvatarMood;
  cx: number;
  cy: number;
  gap: number;
  /** The paint of eyelids: the body's own. */
  lid: string;
}

/**
 * The order of the tests is the order of rank. Sleepy is asked before happy, so a vorl with sleepy
 * eyes keeps them in a happy mood, while anger, regret and love replace any style.
 */
export function Eyes({ style, mood, cx, cy, gap, lid }: EyesProps) {
  // One drawing serves both eyes unless a second is given, as for the wink. With cx 50 and gap 19
  // they land at x 40.5 and 59.5.
  const eyes = (left: EyeDrawing, right = left) => (
    <>
      {left(cx - gap / 2, cy, -1)}
      {right(cx + gap / 2, cy, 1)}
    </>
  );
  // Dizzy and fiery eyes return before the blinking groups are added, and so take neither the gaze
  // nor the blink classes.
  if (mood === 'dizzy') return <g className="vorl-eyes-dizzy">{eyes(spiralEye)}</g>;
  if (mood === 'furious' || mood === 'shouting') return <g className="vorl-eyes-fire">{eyes(flameEye)}</g>;

  // The shift has a group to itself, so a transform set through the inner class cannot replace it.
  // The px are units of the drawing: 1.2 becomes 2.4 screen pixels in an avatar 200 wide.
  const blinking = (drawn: ReactNode, [dx, dy] = [0, 0]) => (
    <g className="vorl-gaze" style={{ transform: `translate(${dx}px, ${dy}px)` }}>
      <g className="vorl-eyes">{drawn}</g>
    </g>
  );
  if (mood === 'angry') return blinking(eyes(lidded(lid, HEAVY_LIDS)));
  if (mood === 'annoyed') return blinking(eyes(lidded(lid, FLAT_LIDS)));
  if (mood === 'sorry') return blinking(eyes(bigDotEye), [0, 1.4]);
  if (mood === 'loving') return blinking(eyes(heartEye));
  if (mood === 'paused' || style === 'sleepy') return blinking(eyes(sleepyArc));
  if (mood === 'happy' || style === 'happy') return blinking(eyes(happyArc));
  if (style === 'wink') return blinking(eyes(dotEye, happyArc));
  // A style missing from the table gets the plain dot. A thinking vorl looks up and to the right.
  return blinking(eyes(EYE_STYLES[style] ?? dotEye), mood === 'thinking' ? [1.2, -1.6] : [0, 0]);
}

/**
 * The highlight sits to the right in both eyes, not mirrored, as if one light fell on the face.
 */
const dotEye: EyeDrawing = (x, y) => (
  <>
    <ellipse cx={x} cy={y} rx={3.4} ry={4.4} fill={INK} />
    <circle cx={x + 1.1} cy={y - 1.6} r={1.15} fill="#fff" />
  </>
);

const bigDotEye: EyeDrawing = (x, y) => (
  <>
    <ellipse cx={x} cy={y} rx={4.3} ry={5.4} fill={INK} />
    <circle cx={x + 1.4} cy={y - 2} r={1.6} fill="#fff" />
    <circle cx={x - 1.3} cy={y + 1.8} r={0.8} fill="#fff" opacity={0.8} />
  </>
);

const roundEye: EyeDrawing = (x, y) => (
  <>
    <circle cx={x} cy={y} r={4.7} fill={INK} />
    <circle cx={x + 1.4} cy={y - 1.7} r={1.55} fill="#fff" />
    <circle cx={x - 1.5} cy={y + 1.9} r={0.75} fill="#fff" opacity={0.8} />
  </>
);

/**
 * A quadratic curve goes only halfway to its control point: the ends are at y + 1 and the control
 * at y - 4, so the arc peaks at y - 1.5.
 */
const happyArc: EyeDrawing = (x, y) => (
  <Line d={`M${x - 4} ${y + 1}Q${x} ${y - 4} ${x + 4} ${y + 1}`} width={2.6} />
);

const sleepyArc: EyeDrawing = (x, y) => (
  <Line d={`M${x - 4} ${y - 0.5}Q${x} ${y + 3} ${x + 4} ${y - 0.5}`} width={2.4} />
);

const heartEye: EyeDrawing = (x, y) => (
  <>
    <path
      d={heartPath(x, y + 0.3, 5)}
      fill="#FF4F81"
      stroke="#D93A6A"
      strokeWidth={0.8}
      strokeLinejoin="round"
    />
    <ellipse
      rx={1.15}
      ry={0.7}
      transform={`translate(${x - 1.9} ${y - 1.4}) rotate(-35)`}
      fill="#fff"
      opacity={0.85}
    />
  </>
);

const starEye: EyeDrawing = (x, y) => (
  <path
    d={starPath(x, y + 0.4, 6, 2.7)}
    fill="#FFD23F"
    stroke="#E8A317"
    strokeWidth={0.9}
    strokeLinejoin="round"
  />
);

/**
 * The arc is 9.2 wide with a radius of 4.6, hence the lower half of a disc, cut flat under the
 * thick line.
 */
const coolEye: EyeDrawing = (x, y) => (
  <>
    <path d={`M${x - 4.6} ${y - 1.2}a4.6 4.6 0 0 0 9.2 0Z`} fill={INK} />
    <Line d={`M${x - 5.4} ${y - 1.2}h10.8`} width={2.2} />
    <circle cx={x + 1.3} cy={y + 1.3} r={1.05} fill="#fff" />
  </>
);

const closedEye: EyeDrawing = (x, y, side) => {
  // Both lashes start here, at the end away from the nose: side turns the offset to the left for
  // the left eye.
  const outerEnd = `M${x + 4.4 * side} ${y}`;
  return (
    <>
      <Line d={`M${x - 4.4} ${y}h8.8`} width={2.4} />
      <Line d={`${outerEnd}l${1.9 * side} -1.8${outerEnd}l${2 * side} 1.5`} width={1.4} />
    </>
  );
};

/** How far below the eye's centre a lid ends: at its outer and its inner edge, and its rim there. */
interface LidEdges {
  lid: [outer: number, inner: number];
  rim: [outer: number, inner: number];
}
/** Covers the eye, and ends below an angry brow. */
const LID_TOP = 5.6;
/**
 * Level lids from y - 5.6 to y - 1.1 hide the top 3.3 units of an eye 8.8 high.
 */
const FLAT_LIDS: LidEdges = { lid: [-1.1, -1.1], rim: [-1.1, -1.1] };
/**
 * The lid hangs lower at the inner edge, which gives the glare. The rim stops 0.9 units short of
 * the lid at either end, so its heights lie slightly between the lid's.
 */
const HEAVY_LIDS: LidEdges = { lid: [-3.9, -0.4], rim: [-3.55, -0.75] };

/**
 * Builds an eye drawing out of a paint and edges. The dot comes first, the lid covers its top in
 * the body's gradient, and the rim hides the cut.
 */
const lidded =
  (paint: string, { lid, rim }: LidEdges): EyeDrawing =>
  (x, y, side) => {
    // For the left eye at 40.5 the outer edge is 34.9 and the inner 46.1; side swaps the
    // directions for the right eye.
    const [outer, inner] = [x + 5.6 * side, x - 5.6 * side];
    return (
      <>
        {dotEye(x, y, side)}
        <path
          d={`M${outer} ${y - LID_TOP}L${inner} ${y - LID_TOP}L${inner} ${y + lid[1]}L${outer} ${y + lid[0]}Z`}
          fill={paint}
        />
        <Line d={`M${x + 4.7 * side} ${y + rim[0]}L${x - 4.7 * side} ${y + rim[1]}`} width={2.2} />
      </>
    );
  };

/**
 * Painted from the outside in: each smaller, paler flame must follow the larger one or be buried
 * by it.
 */
const flameEye: EyeDrawing = (x, y) => (
  <g className="vorl-flame">
    <path d={flamePath(x, y - 0.6, 1.08)} fill="#FF6A1A" stroke="#E2470E" strokeWidth={0.7} />
    <path d={flamePath(x + 0.2, y + 1.6, 0.62)} fill="#FFC23A" />
    <ellipse cx={x + 0.1} cy={y + 3} rx={1.5} ry={1.7} fill="#FFF4C2" />
  </g>
);

const spiralEye: EyeDrawing = (x, y, side) => (
  <path
    className="vorl-spiral"
    d={spiralPath(x, y, side === -1 ? 1 : -1)}
    fill="none"
    stroke={INK}
    strokeWidth={1.5}
    strokeLinecap="round"
  />
);

/**
 * Sleepy, happy and wink are absent because Eyes handles them before it looks here.
 */
const EYE_STYLES: Partial<Record<VorlEyes, EyeDrawing>> = {
  sparkle: bigDotEye,
  round: roundEye,
  heart: heartEye,
  starry: starEye,
  cool: coolEye,
  closed: closedEye,
};

interface MouthProps {
  mood: AvatarMood;
  cx: number;
  y: number;
}

/**
 * Where the control point lies above the ends, the corners droop, as in angry and sorry; below
 * them the mouth smiles. Moods without a case get the small smile.
 */
export function Mouth({ mood, cx: x, y }: MouthProps) {
  switch (mood) {
    case 'happy':
    case 'loving':
      return (
        <>
          <path d={`M${x - 5} ${y - 1}Q${x} ${y + 8.8} ${x + 5} ${y - 1}Z`} fill={INK} />
          <ellipse cx={x} cy={y + 2.6} rx={2.2} ry={1.3} fill={TONGUE} />
        </>
      );
    case 'thinking':
      return <ellipse cx={x + 1} cy={y + 1} rx={1.8} ry={2.2} fill={INK} />;
    case 'paused':
      return <Line d={`M${x - 2.6} ${y + 1}h5.2`} width={2} />;
    case 'annoyed':
      return (
        <Line
          d={`M${x - 3} ${y + 1.6}Q${x - 0.6} ${y + 0.4} ${x + 1.2} ${y + 1.6}T${x + 4.4} ${y + 1.2}`}
          width={2.1}
        />
      );
    case 'angry':
      return <Line d={`M${x - 4.6} ${y + 3.2}Q${x} ${y - 1.6} ${x + 4.6} ${y + 3.2}`} width={2.3} />;
    case 'furious':
      return <GrittedTeeth x={x} y={y} />;
    case 'shouting':
      return <ShoutingMouth x={x} y={y} />;
    case 'dizzy':
      // Each t mirrors the control point before it, so the four pieces swing up and down by turns
      // and cover 4 × 2.5 = 10 units.
      return <Line d={`M${x - 5} ${y + 1.4}q1.25 -2.2 2.5 0t2.5 0t2.5 0t2.5 0`} width={1.9} />;
    case 'sorry':
      return <Line d={`M${x - 3.4} ${y + 2.6}Q${x} ${y - 0.4} ${x + 3.4} ${y + 2.6}`} width={2} />;
    default:
      return <Line d={`M${x - 4} ${y}Q${x} ${y + 3.8} ${x + 4} ${y}`} width={2.1} />;
  }
}

const TONGUE = '#FF7C95';

function GrittedTeeth({ x, y }: { x: number; y: number }) {
  return (
    <g stroke={INK}>
      <rect x={x - 6} y={y - 1.2} width={12} height={5.6} rx={2.4} fill="#fff" strokeWidth={1.7} />
      <path
        d={`M${x - 5.4} ${y + 1.6}h10.8M${x - 2} ${y - 1}v5.2M${x + 2} ${y - 1}v5.2`}
        fill="none"
        strokeWidth={0.9}
      />
    </g>
  );
}

function ShoutingMouth({ x, y }: { x: number; y: number }) {
  const upperEdge = `M${x - 4.6} ${y - 1.2}Q${x} ${y - 2.6} ${x + 4.6} ${y - 1.2}`;
  // Begins with a line, not a move, so it continues the upper edge and closes a single band of
  // teeth; alone it would be no valid path.
  const lowerEdge = `L${x + 3.8} ${y + 0.4}Q${x} ${y - 0.6} ${x - 3.8} ${y + 0.4}Z`;
  return (
    <>
      <ellipse cx={x} cy={y + 3.2} rx={6.4} ry={7.2} fill={INK} />
      <path d={upperEdge + lowerEdge} fill="#fff" />
      <ellipse cx={x} cy={y + 7.4} rx={3.6} ry={2.2} fill={TONGUE} />
    </>
  );
}

interface BrowsProps {
  mood: AvatarMood;
  cx: number;
  cy: number;
  gap: number;
}

export function Brows({ mood, cx, cy, gap }: BrowsProps) {
  const angry = ANGRY_MOODS.has(mood);
  if (!angry && mood !== 'sorry') return null;
  // Angry brows drop towards the nose, sorry ones rise: at cy 57 the ends are 45.8 outside and
  // 49.6 inside, against 49.8 and 46.8.
  const [outerY, innerY] = angry ? [cy - 11.2, cy - 7.4] : [cy - 7.2, cy - 10.2];
  // Returns path text that starts with its own move, so both brows join into one path.
  const brow = (side: Side) => {
    const eye = cx + (side * gap) / 2;
    return `M${eye + 5 * side} ${outerY}L${eye - 4.2 * side} ${innerY}`;
  };
  return <Line d={brow(-1) + brow(1)} width={angry ? 2.7 : 2} />;
}

/**
 * Without fill none, SVG would fill the open curves with black.
 */
function Line({ d, width }: { d: string; width: number }) {
  return <path d={d} fill="none" stroke={INK} strokeWidth={width} strokeLinecap="round" />;
}
