import type { ReactNode } from 'react';
import { RestingVorl } from '../../avatar/resting-vorl.tsx';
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
  return problem ? <NotLoaded title={trouble} onRetry={refresh} /> : <Loading />;
}

/** Stands in place of what couldn't be loaded. */
export function NotLoaded({ title, onRetry }: { title: string; onRetry(): void }) {
  const retry = (
    <button type="button" className="button" onClick={onRetry}>
      Try again
    </button>
  );
  return (
    <EmptyState art={<RestingVorl />} title={title} action={retry}>
      Check your connection and try again.
    </EmptyState>
  );
}
