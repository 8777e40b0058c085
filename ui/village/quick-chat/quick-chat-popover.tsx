/*
 * Measures the rendered quick chat, asks placePopover for a spot and hands the answer to the
 * styles as three custom properties. This runs in a layout effect, so the popover has its place
 * before the first paint, and again whenever the window is resized.
 */
import { useLayoutEffect, useRef } from 'react';
import { type Anchor, type PopoverPlace, placePopover } from './popover-place.ts';
import { QuickChat, type QuickChatProps } from './quick-chat.tsx';

/** The quick chat beside what was pressed; in a narrow window its styles make it a sheet at the bottom. */
export function QuickChatPopover({ anchor, ...chat }: QuickChatProps & { anchor: Anchor }) {
  const layer = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    function place(): void {
      if (!layer.current) return;
      // Offset sizes leave CSS transforms out, so a popover caught while scaled still gives its
      // full size.
      const { offsetWidth: width, offsetHeight: height, style } = layer.current;
      const spot = placePopover(anchor, { width, height }, { width: innerWidth, height: innerHeight });
      style.setProperty('--left', `${spot.left}px`);
      style.setProperty('--top', `${spot.top}px`);
      style.setProperty('--origin', growsFrom(spot, anchor));
    }
    place();
    window.addEventListener('resize', place);
    return () => window.removeEventListener('resize', place);
  }, [anchor]);

  return (
    <div ref={layer} className="quick-popover">
      <QuickChat {...chat} />
    </div>
  );
}

/**
 * A point on the popover's own box, on the edge that faces the anchor: an anchor centered at 525
 * with the popover's left at 355 gives 170px.
 */
const growsFrom = ({ from, left }: PopoverPlace, anchor: Anchor) =>
  from === 'side'
    ? 'center'
    : `${anchor.left + anchor.width / 2 - left}px ${from === 'below' ? '100%' : '0'}`;
