import { type RefObject, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';

/** So close to the end, the owner wants to see what comes next. */
const NEAR_PX = 80;

const distanceToEnd = (list: HTMLElement) => list.scrollHeight - list.clientHeight - list.scrollTop;

interface Ends {
  /** Changes when something comes in above. */
  beginning: unknown;
  newestId: string | undefined;
}

/** Opens a list at its end and stays there while it grows; once the owner has scrolled away, the text stays in place. */
export function useEnd(list: RefObject<HTMLElement | null>, { beginning, newestId }: Ends) {
  const distance = useRef(0);
  const height = useRef(0);
  /** Where the list was put, until the owner scrolls. */
  const putAt = useRef<number | null>(null);
  const [isAway, setIsAway] = useState(false);

  const toEnd = useEffectEvent((scroller: HTMLElement) => {
    scroller.scrollTop = scroller.scrollHeight;
    putAt.current = scroller.scrollTop;
  });

  useLayoutEffect(() => {
    const scroller = list.current;
    if (!scroller) return;
    const stay = () => {
      if (distance.current < 2) toEnd(scroller);
      height.current = scroller.scrollHeight;
    };
    stay();
    const observer = new ResizeObserver(stay);
    for (const part of [scroller, ...scroller.children]) observer.observe(part);
    return () => observer.disconnect();
  }, [list]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is about what is new
  useLayoutEffect(() => {
    if (!list.current || distance.current >= NEAR_PX) return;
    distance.current = 0;
    toEnd(list.current);
  }, [newestId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is about what came in above
  useLayoutEffect(() => {
    if (!list.current) return;
    // Browsers hold on to the text in view by themselves, but not at the very top, and Safari nowhere.
    const isHeld = CSS.supports('overflow-anchor', 'auto') && list.current.scrollTop > 0;
    if (!isHeld) list.current.scrollTop += list.current.scrollHeight - height.current;
  }, [beginning]);

  return {
    /** More than a page away. */
    isAway,
    onScroll() {
      // By the time that this tells of our own doing, the list may have grown again.
      if (!list.current || list.current.scrollTop === putAt.current) return;
      putAt.current = null;
      distance.current = distanceToEnd(list.current);
      setIsAway(distance.current > list.current.clientHeight);
    },
  };
}
