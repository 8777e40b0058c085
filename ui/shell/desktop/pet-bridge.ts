// What the pet and the desktop around it tell each other. In a tab there is no bridge, and nothing is told.

import { type RefObject, useEffect, useEffectEvent, useState } from 'react';
import { isNotFound } from '../../client/request.ts';
import { api } from '../../client/requests/api.ts';
import { transport } from '../../client/transport.ts';
import { useAnswer } from '../../client/use-answer.ts';
import type { HitRect, PetBridgeState } from '../../kit/device/desktop-app.ts';

const PET_SIZES = [96, 140, 200];

export function usePetBridgeState(): PetBridgeState {
  const [state, setState] = useState<PetBridgeState>(() => {
    const size = Number(new URLSearchParams(window.location.search).get('size'));
    return { size: PET_SIZES.includes(size) ? size : 140, quiet: false, napping: false, walking: 0 };
  });
  useEffect(() => {
    window.kelvoPet?.state().then(
      (told) => told && setState(told),
      // It will tell its next change.
      () => undefined,
    );
    return window.kelvoPet?.onState(setState);
  }, []);
  return state;
}

/** The pet's vorl once it is known. The desktop is told when there is none any more. */
export function usePetVorl(vorlId: string) {
  const { answer, problem, refresh } = useAnswer(() => api.vorl(vorlId), vorlId);
  const isMissing = isNotFound(problem);
  // A pet has no button to try again with, and may open before the server is up.
  const onReady = useEffectEvent(() => problem && !isMissing && refresh());

  useEffect(() => {
    if (isMissing) window.kelvoPet?.gone();
  }, [isMissing]);
  useEffect(() => {
    const stream = transport().events(api.eventsUrl(), vorlId);
    stream.addEventListener('ready', onReady);
    stream.addEventListener('vorl.deleted', () => window.kelvoPet?.gone());
    return () => stream.close();
  }, [vorlId]);
  return answer?.vorl;
}

interface Solids {
  body: RefObject<HTMLElement | null>;
  bubble: RefObject<HTMLElement | null>;
  size: number;
  bubbleId: string | undefined;
}

/** Tells the desktop where the pet is solid: everywhere else the pointer goes through its window. */
export function usePetHitRegions({ body, bubble, size, bubbleId }: Solids): void {
  useEffect(() => {
    const bridge = window.kelvoPet;
    if (!bridge) return;

    const tellRegions = () =>
      bridge.solid([
        // Hats rise above the drawing, and the bubble has a tail.
        ...regionOf(body.current, 6, { above: Math.round(size * 0.22) }),
        ...regionOf(bubbleId ? bubble.current : null, 4, { below: 6 }),
      ]);
    const sizes = new ResizeObserver(tellRegions);
    for (const solid of [body.current, bubble.current]) if (solid) sizes.observe(solid);
    tellRegions();
    window.addEventListener('resize', tellRegions);
    return () => {
      sizes.disconnect();
      window.removeEventListener('resize', tellRegions);
    };
  }, [body, bubble, size, bubbleId]);

  useEffect(() => {
    const listening = new AbortController();
    let wasOver = false;
    function hover(isOver: boolean): void {
      if (isOver !== wasOver) window.kelvoPet?.hover(isOver);
      wasOver = isOver;
    }
    const onMove = ({ target }: Event) =>
      hover(target instanceof Element && !!target.closest('[data-solid]'));
    // A window that lets the pointer through may be told of mouse moves only.
    for (const type of ['pointermove', 'mousemove'])
      document.addEventListener(type, onMove, { signal: listening.signal });
    document.documentElement.addEventListener('mouseleave', () => hover(false), { signal: listening.signal });
    return () => listening.abort();
  }, []);
}

function regionOf(element: HTMLElement | null, around: number, { above = 0, below = 0 }): HitRect[] {
  if (!element) return [];
  const { left, top, width, height } = element.getBoundingClientRect();
  return [
    {
      x: Math.floor(left - around),
      y: Math.floor(top - around - above),
      width: Math.ceil(width + 2 * around),
      height: Math.ceil(height + 2 * around + above + below),
    },
  ];
}
