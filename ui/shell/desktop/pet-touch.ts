/*
 * Follows one press from pointer down to its end in a ref, so moves cause no render. Every press
 * starts as a possible click and is told to the desktop as a drag; once it has travelled far
 * enough, moves go to the desktop and the temper, and its end no longer pokes.
 */
import { type ComponentProps, type PointerEvent, type RefObject, useRef } from 'react';
import type { LiveTemper } from '../../village/temper/live-temper.ts';

/** A press that travels less is a click. */
const PET_DRAG_PX = 4;

/** Tells a click on the pet from a drag. The desktop moves the window, so all is measured on the screen. */
export function usePetTouch(
  temper: LiveTemper,
  figure: RefObject<HTMLElement | null>,
  onPoke: (side: number) => void,
): ComponentProps<'button'> {
  const press = useRef<{ x: number; y: number; side: number; moved: boolean }>(null);

  // Up, cancel and the context menu can all end the same press. The first clears it, so the
  // desktop hears of one end only.
  function endPress({ currentTarget }: { currentTarget: HTMLElement }): void {
    if (!press.current) return;
    if (press.current.moved) temper.letGo(figure.current);
    press.current = null;
    currentTarget.removeAttribute('data-pressed');
    window.kelvoPet?.drag('end');
  }

  return {
    onPointerDown({ button, ctrlKey, currentTarget, pointerId, clientX, screenX, screenY }: PointerEvent) {
      if (button !== 0 || ctrlKey) return;
      const { left, width } = currentTarget.getBoundingClientRect();
      currentTarget.setPointerCapture(pointerId);
      currentTarget.setAttribute('data-pressed', '');
      // From -1 at the left edge to 1 at the right: a quarter of the way in gives -0.5.
      press.current = { x: screenX, y: screenY, side: ((clientX - left) / width) * 2 - 1, moved: false };
      window.kelvoPet?.drag('start');
      temper.hold(screenX, screenY);
    },
    onPointerMove({ screenX, screenY }) {
      if (!press.current) return;
      // Once a drag, it stays one, even back at its start. 3 px across and 3 down make 4.2, which
      // is enough.
      press.current.moved ||= Math.hypot(screenX - press.current.x, screenY - press.current.y) >= PET_DRAG_PX;
      if (!press.current.moved) return;
      window.kelvoPet?.drag('move');
      temper.move(screenX, screenY);
    },
    onPointerUp(event) {
      // Kept before endPress clears it, as the poke needs its side.
      const ended = press.current;
      endPress(event);
      if (ended && !ended.moved) onPoke(ended.side);
    },
    onPointerCancel: endPress,
    onContextMenu(event) {
      event.preventDefault();
      endPress(event);
      window.kelvoPet?.menu();
    },
    // The keyboard's click comes without a pointer.
    onClick: ({ detail }) => detail === 0 && onPoke(0),
  };
}
