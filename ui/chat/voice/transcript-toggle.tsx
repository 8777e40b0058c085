/*
 * Draws a button that holds no state of its own: the parent passes `isOpen` and gets the opposite
 * value back through `onToggle` with each click.
 */
import { Icon } from '../../kit/icon.tsx';
import './transcript-toggle.css';

interface TranscriptToggleProps {
  isOpen: boolean;
  onToggle(isOpen: boolean): void;
  children: string;
}

/** Unfolds the words of a call or a voice note. */
export function TranscriptToggle({ isOpen, onToggle, children }: TranscriptToggleProps) {
  return (
    <button
      type="button"
      className="transcript-toggle"
      aria-expanded={isOpen}
      onClick={() => onToggle(!isOpen)}
    >
      {children}
      <Icon name="chevron" size={14} />
    </button>
  );
}
