/*
 * Pure geometry: an anchor and two sizes go in, one place comes out, and the page is never
 * touched. The result's left and top are the popover's own corner, while `from` names where the
 * anchor lies, so a popover put above its anchor reports 'below'.
 */
import { clamp } from '../../../core/foundation/vocabulary/clamp.ts';

export interface Size {
  width: number;
  height: number;
}

export interface Anchor extends Size {
  left: number;
  top: number;
}

export interface PopoverPlace {
  left: number;
  top: number;
  /** Where its anchor is. */
  from: 'below' | 'above' | 'side';
}

const POPOVER_MARGIN = 12;

/** Above the anchor, else below it, else on its roomier side; and always clear of the window's edges. */
export function placePopover(anchor: Anchor, size: Size, viewport: Size, gap = 10): PopoverPlace {
  const across = (left: number) => clamp(left, POPOVER_MARGIN, viewport.width - size.width - POPOVER_MARGIN);
  // The largest top that still leaves the margin under the popover: 700 high with a popover of 430
  // gives 258.
  const lowest = viewport.height - size.height - POPOVER_MARGIN;
  const left = across(anchor.left + (anchor.width - size.width) / 2);

  const above = anchor.top - gap - size.height;
  if (above >= POPOVER_MARGIN) return { left, top: above, from: 'below' };
  const below = anchor.top + anchor.height + gap;
  if (below <= lowest) return { left, top: below, from: 'above' };

  // Reached when neither above nor below has room; equal room on both sides goes to the right.
  const right = anchor.left + anchor.width;
  return {
    left: across(viewport.width - right >= anchor.left ? right + gap : anchor.left - gap - size.width),
    top: clamp(anchor.top + (anchor.height - size.height) / 2, POPOVER_MARGIN, lowest),
    from: 'side',
  };
}
