import { useEffect, useEffectEvent, useState } from 'react';

export const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/** Acts every so many milliseconds, the first time after one such pause. Null stops it. */
export function useEvery(ms: number | null, act: () => void): void {
  const actNow = useEffectEvent(act);
  useEffect(() => {
    if (ms === null) return;
    const timer = setInterval(() => actNow(), ms);
    return () => clearInterval(timer);
  }, [ms]);
}

/** Answers what starts a round: an act after each of these pauses, all counted from then. A new round ends the last. */
export function useRounds(pausesMs: readonly number[], act: () => void): () => void {
  const [round, setRound] = useState(0);
  const actNow = useEffectEvent(act);
  useEffect(() => {
    if (round === 0) return;
    const timers = pausesMs.map((ms) => setTimeout(() => actNow(), ms));
    return () => timers.forEach(clearTimeout);
  }, [round, pausesMs]);
  return () => setRound((last) => last + 1);
}

/** The time, and a new render with it every so many milliseconds. Null lets it stand still. */
export function useNow(everyMs: number | null): Date {
  const [now, setNow] = useState(() => new Date());
  useEvery(everyMs, () => setNow(new Date()));
  return now;
}
