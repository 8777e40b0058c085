import { ApiError } from '../client/request.ts';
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

interface LoadRowProps {
  /** "your folders" */
  what: string;
  problem: Error | null;
  refresh(): void;
}

/** Stands in a section in place of the rows that aren't here yet, or couldn't be loaded. */
export function LoadRow({ what, problem, refresh }: LoadRowProps) {
  if (!problem) {
    return (
      <Row title={<span className="row-value">Checking…</span>}>
        <Spinner label={`Loading ${what}`} />
      </Row>
    );
  }
  return (
    <Row
      wraps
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
