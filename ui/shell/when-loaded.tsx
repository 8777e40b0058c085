import type { ReactNode } from 'react';
import { Loading } from './kit/controls.tsx';
import { NotLoaded } from './not-loaded.tsx';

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
