import { useEffect, useEffectEvent, useRef, useState } from 'react';

const stepInHistory = (): number => window.history.state?.step ?? 0;

/** Gives each step an entry in the browser's history, so that its Back goes back one step and loses nothing. */
export function useStepHistory() {
  const [at, setAt] = useState(0);
  const furthest = useRef(0);
  const isHeld = useRef(false);
  const afterLeaving = useRef<() => void>(null);

  const follow = useEffectEvent(() => {
    const step = stepInHistory();
    if (afterLeaving.current) return afterLeaving.current();
    // Steps beyond the furthest are left from before a reload, and their answers are gone.
    if (!isHeld.current && step <= furthest.current) setAt(step);
    else if (step !== at) window.history.go(at - step);
  });
  useEffect(() => {
    const onMove = () => follow();
    onMove();
    window.addEventListener('popstate', onMove);
    return () => window.removeEventListener('popstate', onMove);
  }, []);

  return {
    at,
    next(): void {
      furthest.current = at + 1;
      window.history.pushState({ ...window.history.state, step: at + 1 }, '');
      setAt(at + 1);
    },
    back: () => window.history.back(),
    /** While it is held, the step stays whatever the browser's buttons say. */
    hold(held: boolean): void {
      isHeld.current = held;
    },
    /** Takes the steps out of the way back before going elsewhere. */
    leave(goElsewhere: () => void): void {
      if (afterLeaving.current) return;
      afterLeaving.current = goElsewhere;
      if (stepInHistory() === 0) goElsewhere();
      else window.history.go(-stepInHistory());
    },
  };
}
