/*
 * Draws the top bar of a chat: the way back to all chats, the picture and name as one link to the
 * details, and whatever links the caller passes as children. It keeps no state; the connection and
 * the unread count come in as props.
 */
import type { ReactNode } from 'react';
import { Icon, type IconName } from '../../kit/icon.tsx';
import { BackLink } from '../../kit/pages/way-back.tsx';
import './chat-header.css';

interface ChatHeaderProps {
  picture: ReactNode;
  name: string;
  /** Where its picture and name lead. */
  href: string;
  /** What stands below the name, if anything. */
  words: string;
  /**
   * While false, "Reconnecting…" takes the place of `words`.
   */
  connected: boolean;
  /**
   * Shown as a badge on the back link, and only above zero.
   */
  unreadElsewhere: number;
  /** The links to what there is beside the chat. */
  children: ReactNode;
}

export function ChatHeader({
  picture,
  name,
  href,
  words,
  connected,
  unreadElsewhere,
  children,
}: ChatHeaderProps) {
  return (
    <header className="chat-header">
      <BackLink className="icon-button chat-back" href="#/chats">
        <Icon name="back" size={24} />
        <span className="for-screen-readers">All vorls</span>
        {unreadElsewhere > 0 && (
          <span className="badge">
            {unreadElsewhere}
            <span className="for-screen-readers"> unread</span>
          </span>
        )}
      </BackLink>
      <a className="chat-header-who" href={href} title={`${name}: details`}>
        {picture}
        <div className="chat-header-words">
          <h1>
            <span>{name}</span>
            <Icon name="chevron" size={14} />
          </h1>
          <p>{connected ? words : <span className="reconnecting">Reconnecting…</span>}</p>
        </div>
      </a>
      {children}
    </header>
  );
}

interface HeaderLinkProps {
  icon: IconName;
  name: string;
  href: string;
  /**
   * Runs in addition to following `href`, unless the handler prevents the default.
   */
  onClick?(): void;
}

/**
 * The link shows only an icon, so `name` serves as both its accessible label and its tooltip.
 */
export function HeaderLink({ icon, name, href, onClick }: HeaderLinkProps) {
  return (
    <a className="icon-button" href={href} aria-label={name} title={name} onClick={onClick}>
      <Icon name={icon} />
    </a>
  );
}
