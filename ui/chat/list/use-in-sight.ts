import { useEffect, useEffectEvent } from 'react';

/** Acts at first, when the value changes and when the owner comes back to the page, but never while it is hidden. */
export function useInSight(value: unknown, act: () => void): void {
  const look = useEffectEvent((_why: unknown) => {
    if (!document.hidden) act();
  });
  useEffect(() => {
    look(value);
    document.addEventListener('visibilitychange', look);
    return () => document.removeEventListener('visibilitychange', look);
  }, [value]);
}
