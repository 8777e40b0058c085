import { useEffect, useEffectEvent, useState } from 'react';

/** Acts every so many milliseconds, the first time after one such pause. Null stops it. */
export function useEvery(ms: number | null, act: () => void): void {
  const actNow = useEffectEvent(act);
  useEffect(() => {
    if (ms === null) return;
    const timer = setInterval(() => actNow(), ms);
    return () => clearInterval(timer);
  }, [ms]);
}

/** The time, and a new render with it every so many milliseconds. Null lets it stand still. */
export function useNow(everyMs: number | null): Date {
  const [now, setNow] = useState(() => new Date());
  useEvery(everyMs, () => setNow(new Date()));
  return now;
}
