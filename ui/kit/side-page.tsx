import type { ReactNode } from 'react';
import { Icon } from './icon.tsx';
import { BackLink } from './way-back.tsx';
import './side-page.css';

interface SidePageProps {
  label: string;
  /** What lies above it. */
  back: { href: string; name: string };
  children: ReactNode;
}

/** What there is beside a chat, with the way back always in sight. */
export function SidePage({ label, back, children }: SidePageProps) {
  return (
    <section ref={takeLostFocus} className="side-page" aria-label={label} tabIndex={-1}>
      <div className="side-page-bar">
        <BackLink className="button is-quiet side-page-back" href={back.href}>
          <Icon name="back" /> {back.name}
        </BackLink>
      </div>
      {children}
    </section>
  );
}

/** The link that led here is gone, so the keyboard goes on from the top of this page. */
function takeLostFocus(page: HTMLElement | null): void {
  if (document.activeElement === document.body) page?.focus({ preventScroll: true });
}
