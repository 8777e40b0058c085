/*
 * Shows the owner's streak and sparkle balance as one link to the village, or nothing while play
 * is absent or not enabled. The drawn numbers are hidden from screen readers, which get a single
 * sentence with the same figures instead.
 */
import { usePlay } from '../../client/stores/play-store.ts';
import { Icon } from '../../kit/icon.tsx';
import { useJustChanged } from '../../kit/use-just-changed.ts';
import { formatCount, formatCounted } from '../../kit/words/counts.ts';
import { Flame, Sparkle } from './play-icons.tsx';
import './play-chip.css';

const BUMP_MS = 500;

/** The streak and the sparkles above the chats, and the way into the village. */
export function PlayChip() {
  const play = usePlay();
  // Asked before the early return, because hooks must run in the same order on every render;
  // undefined takes the balance's place while there is none to show.
  const isBumped = useJustChanged(play?.enabled ? play.sparkles.balance : undefined, BUMP_MS);
  if (!play?.enabled) return null;

  const { streak, sparkles } = play;
  // One string serves as the spoken text, the shown text and the span's key: when it changes, the
  // span is made anew, so an animation on it can start over.
  const balance = formatCount(sparkles.balance);
  return (
    <a className="play-chip" href="#/village" title="Village">
      <span className="for-screen-readers">
        Village: {formatCounted(streak.current, 'day')} in a row, {balance} sparkles
      </span>
      <span className="play-streak" aria-hidden="true">
        <Flame isLit={streak.today} size={17} /> {streak.current}
      </span>
      <span className="play-sparkles" aria-hidden="true">
        <Sparkle size={17} />
        <span key={balance} data-bump={isBumped || undefined}>
          {balance}
        </span>
      </span>
      <Icon name="chevron" size={14} />
    </a>
  );
}
