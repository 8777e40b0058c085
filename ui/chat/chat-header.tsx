/*
 * Draws the bar on top of a chat from its props alone, without state or requests. One line under
 * the name shows either that the connection is lost or what the vorl is doing, and stays empty
 * when it is idle. The links around it lead to the list of chats and to the vorl's own pages.
 */
import type { Vorl } from '../../core/foundation/records.ts';
import { Icon } from '../shell/kit/icon.tsx';
import { vorlHref } from '../shell/routes.ts';
import { Avatar } from '../village/avatar/avatar.tsx';
import type { AvatarMood } from '../village/avatar/moods.ts';
import './chat-header.css';

interface ChatHeaderProps {
  vorl: Vorl;
  mood: AvatarMood;
  statusText: string;
  connected: boolean;
  unreadElsewhere: number;
}

/**
 * Compared letter by letter with `statusText`: an idle text worded otherwise would show up under
 * the name.
 */
const IDLE = 'Here for you';

export function ChatHeader({ vorl, mood, statusText, connected, unreadElsewhere }: ChatHeaderProps) {
  return (
    <header className="chat-header">
      <a className="icon-button chat-back" href="#/chats" aria-label="All vorls">
        <Icon name="back" size={24} />
        {unreadElsewhere > 0 && <span className="badge">{unreadElsewhere}</span>}
      </a>
      <Avatar look={vorl.look} mood={mood} size={40} title="" still />
      <div className="chat-header-words">
        <h1>{vorl.name}</h1>
        <p>
          {!connected && <span className="reconnecting">Reconnecting…</span>}
          {connected && statusText !== IDLE && statusText}
        </p>
      </div>
      <a className="icon-button" href={vorlHref(vorl.id, 'activity')} aria-label="Activity" title="Activity">
        <Icon name="activity" />
      </a>
      <a
        className="icon-button"
        href={vorlHref(vorl.id, 'documents')}
        aria-label="Documents"
        title="Documents"
      >
        <Icon name="doc" />
      </a>
    </header>
  );
}
