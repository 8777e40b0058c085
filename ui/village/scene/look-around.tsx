// How the owner learns that there is more village to either side.

import { useEffect, useState } from 'react';
import { recall, remember } from '../../kit/device/remembered.ts';
import { Icon } from '../../kit/icon.tsx';
import type { Edges } from '../stage/stage.ts';

const HINT_KEY = 'kelvo.village.hint';
/**
 * Counts mounts, not hints that were really seen.
 */
const HINT_TIMES = 3;

/**
 * A negative `dx` looks left and a positive one right; the buttons ask for 280 either way.
 */
interface LookAroundProps {
  hintId: string;
  hasLooked: boolean;
  edges: Edges;
  onLook(dx: number): void;
}

/**
 * Offers a short hint to drag, and a button for each side that is hidden while `edges` reports
 * nothing there.
 */
export function LookAround({ hintId, hasLooked, edges, onLook }: LookAroundProps) {
  const [isHintDue, setIsHintDue] = useState(false);
  useEffect(() => {
    // Nothing stored, or something that is no number, counts as 0.
    const given = Number(recall(HINT_KEY)) || 0;
    if (given >= HINT_TIMES) return;
    // Written at once, so a visit that ends before the hint appears uses up one of the three as
    // well.
    remember(HINT_KEY, String(given + 1));
    // The hint is due from 1.4 to 7.8 seconds after mounting, unless the owner has looked around
    // by then. Leaving clears both timers.
    const timers = [setTimeout(() => setIsHintDue(true), 1400), setTimeout(() => setIsHintDue(false), 7800)];
    return () => timers.forEach(clearTimeout);
  }, []);

  return (
    <>
      <div id={hintId} className="village-hint" data-shown={isHintDue && !hasLooked}>
        <Icon name="chevron" size={14} strokeWidth={2.4} />
        Drag to look around
        <Icon name="chevron" size={14} strokeWidth={2.4} />
      </div>
      <button
        type="button"
        className="village-look"
        data-side="left"
        aria-label="Look left"
        hidden={!edges.left}
        onClick={() => onLook(-280)}
      >
        <Icon name="back" strokeWidth={2.2} />
      </button>
      <button
        type="button"
        className="village-look"
        data-side="right"
        aria-label="Look right"
        hidden={!edges.right}
        onClick={() => onLook(280)}
      >
        <Icon name="chevron" strokeWidth={2.2} />
      </button>
    </>
  );
}
