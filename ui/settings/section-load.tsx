import { useEffect, useEffectEvent } from 'react';
import { ApiError } from '../client/request.ts';
import { whenOwnerReturns } from '../client/stores/shared-store.ts';
import { useAnswer } from '../client/use-answer.ts';
import { Row } from '../kit/rows/rows.tsx';
import { Spinner } from '../kit/states/loading.tsx';

/**
 * What a section shows, asked of the core when the section opens and whenever `reason` changes.
 * With `isMissing` the core is an older one that doesn't know the thing, and the section draws nothing.
 */
export function useSectionLoad<View>(ask: () => Promise<View>, reason = '') {
  const { answer, setAnswer, problem, refresh } = useAnswer(ask, reason);
  const isMissing = problem instanceof SyntaxError || (problem instanceof ApiError && problem.status === 404);
  return { view: answer, setView: setAnswer, isMissing, problem, refresh };
}

/** `useSectionLoad` for what all vorls share: another window may change it, so it is read again when the owner returns. */
export function useSharedSetting<View>(ask: () => Promise<View>, reason = '') {
  const load = useSectionLoad(ask, reason);
  const readAgain = useEffectEvent(load.refresh);
  useEffect(() => whenOwnerReturns(() => readAgain()), []);
  return load;
}

interface LoadRowProps {
  /** "your folders" */
  what: string;
  problem: Error | null;
  refresh(): void;
}

/** Stands in a section in place of the rows that aren't here yet, or couldn't be loaded. */
export function LoadRow({ what, problem, refresh }: LoadRowProps) {
  if (!problem) return <Row icon={<Spinner label={`Loading ${what}`} />} title="Checking…" />;
  return (
    <Row
      icon="warning"
      tint="orange"
      title={`Couldn't load ${what}`}
      detail="Check that Kelvo is running, then try again."
    >
      <button type="button" className="button is-small" onClick={refresh}>
        Try again
      </button>
    </Row>
  );
}
