import { useEffect, useEffectEvent, useState } from 'react';

/** What the core answers to a request. It is asked again when the reason changes, and keeps its last answer until then. */
export function useAnswer<Answer>(ask: () => Promise<Answer>, reason: unknown) {
  const [answer, setAnswer] = useState<Answer | null>(null);
  const [problem, setProblem] = useState<Error | null>(null);
  const [turn, setTurn] = useState(0);
  const askNow = useEffectEvent(ask);

  // biome-ignore lint/correctness/useExhaustiveDependencies: both only say when to ask
  useEffect(() => {
    let isAwaited = true;
    askNow().then(
      (given) => {
        if (!isAwaited) return;
        setAnswer(given);
        setProblem(null);
      },
      (error) => isAwaited && setProblem(error),
    );
    return () => {
      isAwaited = false;
    };
  }, [reason, turn]);

  return { answer, setAnswer, problem, refresh: () => setTurn((last) => last + 1) };
}
