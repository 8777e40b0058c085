import { type RefObject, useEffect, useRef, useState } from 'react';

/** So close to the end, the owner wants to stay there. */
const NEAR_PX = 80;

/** Keeps the end of a list in view, unless the owner has scrolled away from it. */
export function useEnd(list: RefObject<HTMLElement | null>) {
  const isNear = useRef(true);
  const [isAway, setIsAway] = useState(false);

  useEffect(() => {
    const scroller = list.current;
    if (!scroller) return;
    const observer = new ResizeObserver(() => {
      if (isNear.current) scroller.scrollTop = 0;
    });
    for (const part of [scroller, ...scroller.children]) observer.observe(part);
    return () => observer.disconnect();
  }, [list]);

  return {
    /** More than a page away. */
    isAway,
    onScroll() {
      if (!list.current) return;
      // In a list that is laid out from its end, this counts from there.
      const distance = -list.current.scrollTop;
      isNear.current = distance < NEAR_PX;
      setIsAway(distance > list.current.clientHeight);
    },
    leave() {
      isNear.current = false;
    },
    goThere: () => list.current?.scrollTo({ top: 0, behavior: 'smooth' }),
  };
}
