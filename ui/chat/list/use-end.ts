import { type RefObject, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';

/** So close to the end, the owner wants to see what comes next. */
const NEAR_PX = 80;

interface Ends {
  /** Changes when something comes in above. */
  beginning: unknown;
  newestId: string | undefined;
}

/** Opens a list at its end and stays there while it grows; once the owner has scrolled away, the text stays in place. */
export function useEnd(list: RefObject<HTMLElement | null>, { beginning, newestId }: Ends) {
  /** How far from the end the owner is, in the list as they saw it last. */
  const distance = useRef(0);
  const height = useRef(0);
  const [isAway, setIsAway] = useState(false);

  const place = (scroller: HTMLElement, toEnd: number) => {
    distance.current = toEnd;
    setIsAway(toEnd > scroller.clientHeight);
  };

  const stay = useEffectEvent((scroller: HTMLElement) => {
    const { scrollHeight, clientHeight, scrollTop } = scroller;
    if (distance.current < 2) scroller.scrollTop = scrollHeight;
    // A list that became shorter brings its owner nearer to the end.
    else place(scroller, Math.min(distance.current, scrollHeight - clientHeight - scrollTop));
    height.current = scrollHeight;
  });

  useLayoutEffect(() => {
    const scroller = list.current;
    if (!scroller) return;
    stay(scroller);
    const observer = new ResizeObserver(() => stay(scroller));
    for (const part of [scroller, ...scroller.children]) observer.observe(part);
    return () => observer.disconnect();
  }, [list]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is about what is new
  useLayoutEffect(() => {
    if (!list.current || distance.current >= NEAR_PX) return;
    distance.current = 0;
    stay(list.current);
  }, [newestId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is about what came in above
  useLayoutEffect(() => {
    if (!list.current) return;
    // Browsers hold on to the text in view by themselves, but not at the very top, and Safari nowhere.
    const isHeld = CSS.supports('overflow-anchor', 'auto') && list.current.scrollTop > 0;
    if (isHeld) return;
    list.current.scrollTop += list.current.scrollHeight - height.current;
    height.current = list.current.scrollHeight;
  }, [beginning]);

  return {
    /** More than a page away. */
    isAway,
    onScroll() {
      // A list that became shorter was moved by the browser, not by its owner.
      if (!list.current || list.current.scrollHeight < height.current) return;
      // What came in since the last frame takes nobody away from the end.
      place(list.current, height.current - list.current.clientHeight - list.current.scrollTop);
    },
  };
}
