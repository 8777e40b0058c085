/*
 * Draws the small SVG marks that go with a mood, around a body whose middle lies at x 50.
 * MoodEffects chooses among them and passes on the heights of the body's top and of the face, from
 * which the marks work out their places. Sleep letters and sparkles are exported apart from it, so
 * the caller decides when those appear. Nothing here keeps state: the stars move through Lap, and
 * the other marks carry class names for the style sheet.
 */
import { ANGER_RED } from '../colors.ts';
import { ANGRY_MOODS, type AvatarMood } from '../moods.ts';
import { type Ellipse, Lap } from './orbit.tsx';
import { heartPath, starPath } from './shape-paths.ts';
import './mood-marks.css';

interface MoodEffectsProps {
  mood: AvatarMood;
  top: number;
  faceX: number;
  faceY: number;
  away: boolean;
}

/** The marks that a mood puts round the body. A vorl that has turned its back only huffs. */
export function MoodEffects({ mood, top, faceX, faceY, away }: MoodEffectsProps) {
  if (away) return <HuffPuffs top={top} />;
  return (
    <>
      {ANGRY_MOODS.has(mood) && <AngerCross x={faceX + 25} y={top + 14} />}
      {mood === 'shouting' && <ShoutLines faceY={faceY} />}
      {mood === 'dizzy' && <DizzyStars top={top} />}
      {mood === 'loving' && <RisingHearts top={top} faceY={faceY} />}
      {mood === 'sorry' && <SweatDrop x={faceX + 24} y={faceY - 16} />}
    </>
  );
}

function HuffPuffs({ top }: { top: number }) {
  return (
    <g className="vorl-huff" fill="#fff" strokeWidth={0.6}>
      <circle cx={84} cy={top + 10} r={4} />
      <circle cx={89} cy={top + 6} r={2.6} />
    </g>
  );
}

/**
 * The place sits on an outer group and the class on an inner one, because a CSS transform on the
 * class would replace a transform attribute of the same element.
 */
function AngerCross({ x, y }: { x: number; y: number }) {
  const d = 'M-5 -1.5Q-1.8 -1.8 -1.5 -5M5 -1.5Q1.8 -1.8 1.5 -5M-5 1.5Q-1.8 1.8 -1.5 5M5 1.5Q1.8 1.8 1.5 5';
  return (
    <g transform={`translate(${x} ${y})`}>
      <g className="vorl-cross" fill="none" strokeLinecap="round">
        {/* A white rim keeps the red mark visible on a red body. */}
        <path d={d} stroke="#fff" strokeWidth={3.5} />
        <path d={d} stroke={ANGER_RED} strokeWidth={2.1} />
      </g>
    </g>
  );
}

/**
 * The strokes mirror each other about x 50 (8 and 92, 1 and 99) and follow the face in height
 * alone. The middle pair reaches x -2 and 102.
 */
function ShoutLines({ faceY }: { faceY: number }) {
  return (
    <g transform={`translate(0 ${faceY})`} opacity={0.8}>
      <path
        className="vorl-shout-lines"
        d="M8 -14L1 -19M6 -2H-2M8 10L1 15M92 -14L99 -19M94 -2H102M92 10L99 15"
        strokeWidth={2.2}
        strokeLinecap="round"
      />
    </g>
  );
}

function DizzyStars({ top }: { top: number }) {
  // The ring's lowest point is top - 4 + 4.5, half a unit below the top of the body. The stars are
  // drawn round 0 0 because the motion adds the place on the ring; starts of 0, -0.47 and -0.93
  // seconds keep them a third of a lap apart.
  const path: Ellipse = { cx: 50, cy: top - 4, rx: 16, ry: 4.5 };
  return (
    <g className="vorl-dizzy-stars" fill="#FFD23F" stroke="#E8A317" strokeWidth={0.7}>
      {[0, 1, 2].map((k) => (
        <path key={k} d={starPath(0, 0, 4.2, 1.9)}>
          <Lap round={path} seconds={1.4} from={k / 3} />
        </path>
      ))}
    </g>
  );
}

function RisingHearts({ top, faceY }: { top: number; faceY: number }) {
  return (
    <g className="vorl-love-hearts" fill="#FF4F81">
      <path d={heartPath(16, top + 14, 4.2)} />
      <path d={heartPath(85, top + 6, 3.4)} />
      <path d={heartPath(80, faceY + 16, 2.8)} />
    </g>
  );
}

function SweatDrop({ x, y }: { x: number; y: number }) {
  return (
    <g transform={`translate(${x} ${y})`}>
      <path
        className="vorl-sweat"
        d="M0 0C-1.2 2.6 -3.5 4.6 -3.5 6.7A3.5 3.3 0 0 0 3.5 6.7C3.5 4.6 1.2 2.6 0 0Z"
        fill="#8FD3FF"
        stroke="#5DB4F0"
        strokeWidth={0.7}
      />
    </g>
  );
}

export function SleepLetters({ top }: { top: number }) {
  return (
    <g className="vorl-zz">
      <text x={76} y={top + 4} fontSize={9}>
        z
      </text>
      <text x={83} y={top - 5} fontSize={7}>
        z
      </text>
    </g>
  );
}

export function HappySparkles() {
  return (
    <g className="vorl-sparkles" fill="#FFD66B">
      <path d={starPath(14, 37, 7, 2, 4)} />
      <path d={starPath(84, 29.5, 5.5, 1.5, 4)} />
      <path d={starPath(88, 74.2, 4.2, 1.2, 4)} />
    </g>
  );
}
