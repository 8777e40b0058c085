// Where the work signs hang: each over its vorl, inside the view, and clear of the others. All in screen pixels.

import { clamp } from '../../../core/foundation/vocabulary/clamp.ts';
import { round } from '../world/numbers.ts';
import type { Point } from '../world/village-map.ts';

/** The room that a long sign takes. Measuring each would cost a layout in every frame. */
const SIGN = { width: 248, height: 70 };

/** One that would have to hang so high is only a mark over its vorl's head, or the signs would fill the sky. */
const MOST_RAISED = 40;
const MARK = { width: 36, height: 38 };
/** The room of a vorl itself, below the top of its head. */
const VORL = { width: 40, height: 40 };

/** A sign, and the top of the head over which it belongs. */
export interface Sign {
  element: HTMLElement;
  head: Point;
}

/**
 * The nearest vorl has its sign right over its head; those behind raise theirs as far as they must. `others` are the heads
 * of those that don't work, but would be covered.
 */
export function hangSigns(signs: Sign[], others: Point[], viewWidth: number): void {
  const hung: Hung[] = others.map((head) => roomOf(head, VORL.height));
  // Over each head there is always room for its own mark.
  const rooms = new Map(signs.map(({ head }) => [head, roomOf(head, VORL.height + MARK.height)]));
  for (const { element, head } of signs.toSorted((a, b) => b.head.y - a.head.y)) {
    const taken = [...hung, ...[...rooms].flatMap(([other, room]) => (other === head ? [] : room))];
    const whole = hang(head, SIGN, taken, viewWidth);
    const isMark = head.y - whole.y > MOST_RAISED;
    const { x, y } = isMark ? hang(head, MARK, taken, viewWidth) : whole;
    hung.push({ ...(isMark ? MARK : SIGN), x, y });
    element.toggleAttribute('data-mark', isMark);
    element.style.setProperty('transform', `translate3d(${round(x, 1)}px, ${round(head.y, 1)}px, 0)`);
    element.style.setProperty('--raised', `${Math.round(head.y - y)}px`);
    element.style.setProperty('--tail', `${Math.round(head.x - x)}px`);
  }
}

const roomOf = ({ x, y }: Point, height: number): Hung => ({
  width: VORL.width,
  height,
  x,
  y: y + VORL.height,
});

interface Size {
  width: number;
  height: number;
}

/** The middle of its lower edge, and its size. */
type Hung = Point & Size;

/** As low over the head as those leave room that hang already. */
function hang(head: Point, size: Size, taken: Hung[], viewWidth: number): Hung {
  const half = Math.min(size.width, viewWidth) / 2;
  const x = clamp(head.x, half, viewWidth - half);
  const y = taken
    .filter((other) => Math.abs(other.x - x) < (other.width + size.width) / 2)
    .toSorted((a, b) => b.y - a.y)
    .reduce((free, other) => {
      const isClear = free <= other.y - other.height || free - size.height >= other.y;
      return isClear ? free : other.y - other.height;
    }, head.y);
  return { ...size, x, y };
}
