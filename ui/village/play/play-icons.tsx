/*
 * Draws the village's two filled icons on top of the shared one, with the same stroke and fill for
 * both.
 */
import { Icon } from '../../kit/icon.tsx';
import './play-icons.css';

/**
 * With currentColor the shape takes on the CSS text color around it.
 */
const FILLED = { strokeWidth: 1.7, fill: 'currentColor' };

/** The streak, lit once today counts. */
export function Flame({ isLit, size = 16 }: { isLit: boolean; size?: number }) {
  return <Icon name="flame" className="play-flame" data-lit={isLit} size={size} {...FILLED} />;
}

export function Sparkle({ size = 16 }: { size?: number }) {
  return <Icon name="sparkle" className="play-sparkle" size={size} {...FILLED} />;
}
