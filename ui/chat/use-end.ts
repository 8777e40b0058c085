import { type RefObject, useLayoutEffect, useRef, useState } from 'react';

/** So close to the end, the owner wants to stay there. */
const NEAR_PX = 80;

/** Keeps the end of a list in view when something new comes, unless the owner has scrolled away from it. */
export function useEnd(list: RefObject<HTMLElement | null>, newestId: string | undefined) {
  const isNear = useRef(true);
  const [isAway, setIsAway] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is about what is new
  useLayoutEffect(() => {
    if (isNear.current) list.current?.scrollTo(0, 0);
  }, [newestId]);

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
  };
}
