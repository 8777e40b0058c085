import { useEffect, useState } from 'react';

/** True for a while after the value changes. What is known for the first time hasn't changed. */
export function useJustChanged(value: unknown, ms: number): boolean {
  const [settled, setSettled] = useState(value);
  if (settled === undefined && value !== undefined) setSettled(value);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(value), ms);
    return () => clearTimeout(timer);
  }, [value, ms]);
  return value !== settled;
}
