// Where the work signs hang: each over its vorl, inside the view, and clear of the others. All in screen pixels.

import { clamp } from '../../../core/foundation/vocabulary/clamp.ts';
import { round } from '../world/numbers.ts';
import type { Point } from '../world/village-map.ts';

/** The room that a long sign takes. Measuring each would cost a layout in every frame. */
const SIGN = { width: 248, height: 70 };

/** A sign, and the top of the head over which it belongs. */
export interface Sign {
  element: HTMLElement;
  head: Point;
}

/** The nearest vorl has its sign right over its head; those behind raise theirs as far as they must. */
export function hangSigns(signs: Sign[], viewWidth: number): void {
  const half = Math.min(SIGN.width, viewWidth) / 2;
  const taken: Point[] = [];
  for (const { element, head } of signs.toSorted((a, b) => b.head.y - a.head.y)) {
    const x = clamp(head.x, half, viewWidth - half);
    const y = taken
      .filter((other) => Math.abs(other.x - x) < SIGN.width)
      .toSorted((a, b) => b.y - a.y)
      .reduce(
        (free, other) => (Math.abs(other.y - free) < SIGN.height ? other.y - SIGN.height : free),
        head.y,
      );
    taken.push({ x, y });
    element.style.setProperty('transform', `translate3d(${round(x, 1)}px, ${round(head.y, 1)}px, 0)`);
    element.style.setProperty('--raised', `${Math.round(head.y - y)}px`);
    element.style.setProperty('--tail', `${Math.round(head.x - x)}px`);
  }
}
