import type { ReactNode } from 'react';
import { RestingVorl } from '../../avatar/resting-vorl.tsx';
import { Refusal } from '../actions/refusal.ts';
import { EmptyState } from './empty-state.tsx';
import { Loading } from './loading.tsx';

interface WhenLoadedProps {
  isLoaded: boolean;
  problem: Error | null;
  refresh(): void;
  /** What is said when it can't be loaded. */
  trouble: string;
  children: ReactNode;
}

/** What the core was asked for, once it is here. */
export function WhenLoaded({ isLoaded, problem, refresh, trouble, children }: WhenLoadedProps) {
  if (isLoaded) return children;
  if (!problem) return <Loading />;
  return <NotLoaded title={trouble} why={refusalOf(problem)} onRetry={refresh} />;
}

/** What the core said to it; a request that never got there says nothing. */
const refusalOf = (problem: Error) => (problem instanceof Refusal ? problem.message : undefined);

interface NotLoadedProps {
  title: string;
  why?: string;
  onRetry(): void;
}

/** Stands in place of what couldn't be loaded. */
export function NotLoaded({ title, why, onRetry }: NotLoadedProps) {
  const retry = (
    <button type="button" className="button" onClick={onRetry}>
      Try again
    </button>
  );
  return (
    <EmptyState art={<RestingVorl />} title={title} action={retry}>
      {why ?? 'Check your connection and try again.'}
    </EmptyState>
  );
}
