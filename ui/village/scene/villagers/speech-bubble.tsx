/*
 * Draws a figure's speech bubble as an SVG path sized to its wrapped text, and keeps the last text
 * for a moment after the prop has gone.
 */
import { useEffect, useState } from 'react';
import { placeAt, svg } from '../../world/path-text.ts';
import { bubbleLines, bubbleTextWidth } from './village-vorl.ts';
import './speech-bubble.css';

const FONT_SIZE = 13;
const LEAVE_MS = 220;

/** Above a figure of this size. When the text goes, the bubble stays just long enough to pop. */
export function SpeechBubble({ text, size }: { text: string | undefined; size: number }) {
  const [lingering, setLingering] = useState(text);
  // Set while rendering, so new text never waits behind a painted frame of the old.
  if (text && text !== lingering) setLingering(text);
  useEffect(() => {
    if (text) return;
    // New text within these 220 ms clears the timer.
    const timer = setTimeout(() => setLingering(undefined), LEAVE_MS);
    return () => clearTimeout(timer);
  }, [text]);

  const lines = bubbleLines(lingering ?? '');
  if (lines.length === 0) return null;
  // The corners take 10 on each side, and a width of at least 28 leaves room between them.
  const half = Math.max(28, ...lines.map((line) => bubbleTextWidth(line, FONT_SIZE) + 20)) / 2;
  // Two lines give -49.
  const top = -16 * lines.length - 17;
  return (
    <g transform={placeAt(size * 0.12, -size * 0.94)}>
      <g className="v-speech" data-leaving={!text}>
        <path
          d={svg`M${10 - half} ${top}H${half - 10}a10 10 0 0 1 10 10V-19a10 10 0 0 1-10 10H5L0 0L-3-9H${10 - half}a10 10 0 0 1-10-10V${top + 10}a10 10 0 0 1 10-10Z`}
        />
        <text y={top + 1} fontSize={FONT_SIZE}>
          {lines.map((line) => (
            <tspan key={line} x={0} dy={16}>
              {`${line} `}
            </tspan>
          ))}
        </text>
      </g>
    </g>
  );
}
