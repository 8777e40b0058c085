/*
 * Puts a header with the title, and the subtitle and actions where given, above a page's content.
 */
import type { ReactNode } from 'react';
import './page.css';

interface PageProps {
  title: string;
  /**
   * Stands inside a paragraph, so it must be inline content.
   */
  subtitle?: ReactNode;
  actions?: ReactNode;
  children: ReactNode;
}

/** A column of readable width under a large title. */
export function Page({ title, subtitle, actions, children }: PageProps) {
  return (
    <div className="page">
      <header className="page-head">
        <div>
          <h1>{title}</h1>
          {subtitle && <p>{subtitle}</p>}
        </div>
        {actions && <div className="actions">{actions}</div>}
      </header>
      {children}
    </div>
  );
}
