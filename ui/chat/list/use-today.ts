import { useState } from 'react';
import { useEvery } from '../../kit/timers.ts';
import { isSameDay } from '../../kit/words/times.ts';

const MINUTE_MS = 60_000;

/** A moment of the current day that changes only when the day does, so that "Today" doesn't stay on yesterday. */
export function useToday(): number {
  const [today, setToday] = useState(Date.now);
  useEvery(MINUTE_MS, () => setToday((known) => (isSameDay(known, Date.now()) ? known : Date.now())));
  return today;
}
