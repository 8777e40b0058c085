// What the owner's hands do to the vorls: call one out and chat with it, poke it, carry it about.

import { type PointerEvent, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { Offset } from '../../stage/wander.ts';
import type { Tempers } from '../../temper/use-temper.ts';
import type { VorlHandlers } from './villager.tsx';
import { OUT_WINDOW_MS } from './vorl-activity.ts';
import type { PressVorl } from './vorl-home.tsx';

/**
 * Measured in a straight line from where the pointer went down: 4 px across and 4 down is about
 * 5.7 and still a poke, 5 and 4 is about 6.4 and a drag.
 */
const VILLAGER_DRAG_PX = 6;
const FOLLOW_MS = 1800;

export function useVorlTouch(tempers: Tempers) {
  const [popover, setPopover] = useState<{ id: string; anchor: DOMRect } | null>(null);
  const [lift, setLift] = useState<(Offset & { id: string }) | null>(null);
  const [calls, setCalls] = useState<Record<string, { waves: number; outUntil: number }>>({});
  // Set from pointer down to up or cancel, otherwise null. A ref, so that pointer moves below the
  // drag distance cause no render.
  const drag = useRef<{ id: string; x: number; y: number; rect: DOMRect; moved: boolean }>(null);
  // The handlers stay the same for good, or every figure would be drawn again with each change.
  const latest = useRef({ tempers, popover });
  // Has no dependency list, so it runs after each commit and the unchanging handlers read current
  // tempers and popover through the ref.
  useLayoutEffect(() => void Object.assign(latest.current, { tempers, popover }));

  const call = useCallback((id: string, anchor: DOMRect) => {
    // Calling the vorl whose chat is already open adds no wave, but still extends its time
    // outside.
    const more = latest.current.popover?.id === id ? 0 : 1;
    setCalls((all) => ({
      ...all,
      [id]: { waves: (all[id]?.waves ?? 0) + more, outUntil: Date.now() + OUT_WINDOW_MS },
    }));
    setPopover({ id, anchor });
  }, []);

  const press = useCallback<PressVorl>(
    (id, rect) => {
      if (!latest.current.tempers.looks.get(id)?.cross) call(id, rect);
    },
    [call],
  );

  const handlers = useCallback<VorlHandlers>(
    (id) => {
      const temper = () => latest.current.tempers.handle(id);
      function end({ type, currentTarget }: PointerEvent): void {
        if (drag.current?.id !== id) return;
        const { x, rect, moved } = drag.current;
        const reaction = currentTarget.querySelector('[data-reaction]');
        drag.current = null;
        setLift(null);
        // Once set, moved stays set, so carrying a vorl back to its starting point doesn't turn
        // the drag into a poke.
        if (moved || type === 'pointercancel') {
          temper()?.letGo(reaction);
          return;
        }
        press(id, rect);
        // Maps the point where the press began to -1 at the left edge and 1 at the right: with
        // left 100 and width 80, x 120 gives -0.5. A rectangle without width gives 0 instead of
        // dividing by zero.
        temper()?.poke(reaction, rect.width ? ((x - rect.left) / rect.width) * 2 - 1 : 0);
      }
      return {
        onPointerDown({ button, currentTarget, pointerId, clientX: x, clientY: y }) {
          if (button !== 0) return;
          // Keeps the move and up events coming to this figure after the pointer has left it.
          currentTarget.setPointerCapture(pointerId);
          drag.current = {
            id,
            x,
            y,
            rect: figureRect(id) ?? currentTarget.getBoundingClientRect(),
            moved: false,
          };
          temper()?.hold(x, y);
        },
        onPointerMove({ clientX, clientY }) {
          if (drag.current?.id !== id) return;
          const [dx, dy] = [clientX - drag.current.x, clientY - drag.current.y];
          drag.current.moved ||= Math.hypot(dx, dy) >= VILLAGER_DRAG_PX;
          if (!drag.current.moved) return;
          setLift({ id, dx, dy });
          temper()?.move(clientX, clientY);
        },
        onPointerUp: end,
        onPointerCancel: end,
      };
    },
    [press],
  );

  // Set during render, so React renders again at once without the chat; popover is then null,
  // which keeps this from looping.
  if (popover && tempers.looks.get(popover.id)?.cross) setPopover(null);

  useEffect(() => {
    if (!popover) return;
    const { id, anchor } = popover;
    const following = setInterval(() => {
      const rect = figureRect(id);
      if (rect && Math.max(Math.abs(rect.left - anchor.left), Math.abs(rect.top - anchor.top)) > 4)
        setPopover({ id, anchor: rect });
    }, FOLLOW_MS);
    const closeFromOutside = ({ target }: Event) => {
      // Figures and houses are left out because their own handlers decide whether the chat moves
      // to another vorl.
      if (!(target as Element).closest('.quick-popover, .v-vorl, .v-home')) setPopover(null);
    };
    window.addEventListener('pointerdown', closeFromOutside, true);
    return () => {
      clearInterval(following);
      window.removeEventListener('pointerdown', closeFromOutside, true);
    };
  }, [popover]);

  function closePopover(): void {
    // The keyboard goes on from the house at which the chat was opened.
    if (popover && document.querySelector('.quick-popover:focus-within'))
      document
        .querySelector<SVGElement>(`[data-home-of="${CSS.escape(popover.id)}"]`)
        ?.focus({ preventScroll: true });
    setPopover(null);
  }

  return { popover, closePopover, lift, calls, press, handlers };
}

const figureRect = (id: string) =>
  document.querySelector(`[data-vorl-id="${CSS.escape(id)}"] .v-grip`)?.getBoundingClientRect();
