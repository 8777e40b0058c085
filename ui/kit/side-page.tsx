import type { ReactNode } from 'react';
import { Icon } from './icon.tsx';
import { BackLink } from './way-back.tsx';
import './side-page.css';

interface SidePageProps {
  label: string;
  /** The chat that it belongs to. */
  chat: { href: string; name: string };
  children: ReactNode;
}

/** What there is beside a chat, with the way back to it. */
export function SidePage({ label, chat, children }: SidePageProps) {
  return (
    <section className="side-page" aria-label={label}>
      <BackLink className="button is-quiet side-page-back" href={chat.href}>
        <Icon name="back" /> {chat.name}
      </BackLink>
      {children}
    </section>
  );
}
