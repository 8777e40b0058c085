import type { ReactNode } from 'react';
import './empty-state.css';

interface EmptyStateProps {
  art: ReactNode;
  title: string;
  /** `h1` where it stands in place of a whole screen. */
  heading?: 'h1' | 'h2';
  /** The way on, below the words. */
  action?: ReactNode;
  children?: ReactNode;
}

/** Stands where a page has nothing to list yet, and says what will be there. */
export function EmptyState({ art, title, heading: Heading = 'h2', action, children }: EmptyStateProps) {
  return (
    <div className="empty-state">
      {art}
      <Heading>{title}</Heading>
      {children && <p>{children}</p>}
      {action}
    </div>
  );
}
