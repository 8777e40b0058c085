import { useEffect, useState } from 'react';
import { isSameDay } from '../../kit/times.ts';

const MINUTE_MS = 60_000;

/** A moment of the current day that changes only when the day does, so that "Today" doesn't stay on yesterday. */
export function useToday(): number {
  const [today, setToday] = useState(Date.now);
  useEffect(() => {
    const look = () => setToday((known) => (isSameDay(known, Date.now()) ? known : Date.now()));
    const timer = setInterval(look, MINUTE_MS);
    return () => clearInterval(timer);
  }, []);
  return today;
}
