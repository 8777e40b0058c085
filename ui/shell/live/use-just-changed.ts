import { useEffect, useState } from 'react';

/** True for a while after the value changes. */
export function useJustChanged(value: unknown, ms: number): boolean {
  const [settled, setSettled] = useState(value);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(value), ms);
    return () => clearTimeout(timer);
  }, [value, ms]);
  return value !== settled;
}
