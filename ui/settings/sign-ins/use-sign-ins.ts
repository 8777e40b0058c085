import { useEffect, useEffectEvent } from 'react';
import { signInsApi } from '../../client/requests/sign-ins.ts';
import { useSectionLoad } from '../section-load.tsx';

const SIGN_INS_POLL_MS = 2000;

/** A vorl's sign-ins. While a window is open they are asked for again and again: no event tells of its end. */
export function useSignIns(vorlId: string) {
  const { view, problem, refresh } = useSectionLoad(() => signInsApi.view(vorlId), vorlId);
  const poll = useEffectEvent(refresh);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a failure is an answer too, after which the next is asked for
  useEffect(() => {
    if (!view?.handoff) return;
    const timer = setTimeout(poll, SIGN_INS_POLL_MS);
    return () => clearTimeout(timer);
  }, [view, problem]);

  return { view, problem, refresh };
}
