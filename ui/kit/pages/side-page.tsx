import type { ReactNode } from 'react';
import { Icon } from '../icon.tsx';
import { BackLink } from './way-back.tsx';
import './side-page.css';

interface SidePageProps {
  label: string;
  /** What lies above it: at an address, or within the same one. */
  back: { name: string } & ({ href: string } | { onClick(): void });
  children: ReactNode;
}

/** What there is beside a chat, with the way back always in sight. */
export function SidePage({ label, back, children }: SidePageProps) {
  const { name, ...way } = back;
  const Back = 'href' in way ? BackLink : 'button';
  return (
    <section ref={takeLostFocus} className="side-page" aria-label={label} tabIndex={-1}>
      <div className="side-page-bar">
        <Back className="button is-quiet side-page-back" {...way}>
          <Icon name="back" /> {name}
        </Back>
      </div>
      {children}
    </section>
  );
}

/** The link that led here is gone, so the keyboard goes on from the top of this page. */
function takeLostFocus(page: HTMLElement | null): void {
  if (document.activeElement === document.body) page?.focus({ preventScroll: true });
}
