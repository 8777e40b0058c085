// What the owner does over a window's picture, as that window would have felt it.

import { firstChars } from '../../../core/foundation/text/text.ts';
import { clamp } from '../../../core/foundation/vocabulary/clamp.ts';
import {
  LIVE_VIEWPORT,
  type LiveInputEvent,
  MAX_INPUT_TEXT,
  type MouseButton,
  NAMED_KEYS,
} from '../../../core/foundation/vocabulary/live-view.ts';

type Key = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey' | 'isComposing'>;
type Pointer = Pick<MouseEvent, 'clientX' | 'clientY'>;
type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;

export interface Press {
  x: number;
  y: number;
  time: number;
  clicks: number;
}

/** Null for what isn't sent as a key: composing, a modifier alone, and pasting, whose text comes by itself. */
export function keyToInputEvent(pressed: Key): LiveInputEvent | null {
  const { key, ctrlKey: ctrl, altKey: alt, shiftKey: shift, metaKey: meta } = pressed;
  if (pressed.isComposing) return null;
  const held = { ...(ctrl && { ctrl }), ...(alt && { alt }), ...(shift && { shift }), ...(meta && { meta }) };
  if (NAMED_KEYS.has(key)) return { type: 'key', key, ...held };
  if ([...key].length !== 1) return null;
  // Control with Alt is how many keyboards write "@".
  if (!meta && (!ctrl || alt)) return { type: 'text', text: key };
  return key.toLowerCase() === 'v' ? null : { type: 'key', key: key.toLowerCase(), ...held };
}

export const pasted = (text: string): LiveInputEvent => ({
  type: 'text',
  text: firstChars(text, MAX_INPUT_TEXT),
  paste: true,
});

/** The pixel of the window under the pointer; null while the picture has no size. */
export function placeIn(box: Box, { clientX, clientY }: Pointer): { x: number; y: number } | null {
  if (!box.width || !box.height) return null;
  const along = (share: number, length: number) => Math.round(clamp(share, 0, 1) * length);
  return {
    x: along((clientX - box.left) / box.width, LIVE_VIEWPORT.width),
    y: along((clientY - box.top) / box.height, LIVE_VIEWPORT.height),
  };
}

/** A press soon after the last and near it counts on, up to a triple click. */
export function pressAfter(last: Press | null, { x, y, time }: Omit<Press, 'clicks'>): Press {
  const follows = last && time - last.time <= 450 && Math.abs(x - last.x) <= 6 && Math.abs(y - last.y) <= 6;
  return { x, y, time, clicks: follows ? Math.min(last.clicks + 1, 3) : 1 };
}

export const buttonOf = (button: number): MouseButton =>
  (['left', 'middle', 'right'] as const)[button] ?? 'left';

/** A wheel counts in pixels, lines or pages. */
const WHEEL_PIXELS = [1, 16, 400];

export function scrollOf(box: Box, wheel: Pick<WheelEvent, 'deltaX' | 'deltaY' | 'deltaMode'>) {
  const scale = (WHEEL_PIXELS[wheel.deltaMode] ?? 1) * (LIVE_VIEWPORT.width / box.width);
  const pixels = (delta: number) => clamp(Math.round(delta * scale), -2000, 2000);
  return { dx: pixels(wheel.deltaX), dy: pixels(wheel.deltaY) };
}
