/*
 * Draws the small marks of an app: a coloured tile with its first letter, and its status with the
 * words and tone from `appStatus`.
 */
import type { AppView } from '../../../../api/views.ts';
import { textHash } from '../../../../core/foundation/text/text.ts';
import { appStatus } from './app-words.ts';

const APP_TILE_COLORS = ['#5E5CE6', '#0A84FF', '#30B0C7', '#34C759', '#FF9F0A', '#FF375F', '#BF5AF2'];

/** An app's first letter, on a colour that follows from its name. */
export function AppTile({ app: { name, title }, size = 30 }: { app: AppView; size?: number }) {
  // Destructuring a string takes a whole code point, so an emoji outside the basic range isn't cut
  // in half. A blank title gives "?".
  const [letter = '?'] = title.trim();
  // Goes by `name` and not `title`, so a new title keeps the colour. A hash of 16 gives 16 % 7 =
  // 2, the third colour; the hash must be a whole number and not negative.
  const background = APP_TILE_COLORS[textHash(name) % APP_TILE_COLORS.length];
  return (
    <span
      className="app-tile"
      aria-hidden="true"
      data-letter={letter.toUpperCase()}
      style={{ width: size, height: size, fontSize: size / 2, background }}
    />
  );
}

export function AppStatus({ app }: { app: AppView }) {
  const { text, tone } = appStatus(app);
  return (
    <span className="toned" data-tone={tone}>
      {text}
    </span>
  );
}
