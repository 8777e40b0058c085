/*
 * Draws the bar above a group's chat from its props alone: the way back to the list of chats, the
 * group's picture and title, and a link to its details.
 */
import type { Vorl } from '../../../core/foundation/records.ts';
import { Icon } from '../../shell/kit/icon.tsx';
import { groupHref } from '../../shell/routes.ts';
import { GroupAvatar } from '../../village/avatar/group-avatar.tsx';
import '../chat-header.css';

interface GroupHeaderProps {
  groupId: string;
  title: string;
  members: Vorl[];
  /** What stands below the title. */
  words: string;
  connected: boolean;
  unreadElsewhere: number;
}

export function GroupHeader({
  groupId,
  title,
  members,
  words,
  connected,
  unreadElsewhere,
}: GroupHeaderProps) {
  // Without a connection, the notice takes the place of the words below the title. The badge tests
  // for more than zero because React would print a bare 0.
  return (
    <header className="chat-header">
      <a className="icon-button chat-back" href="#/chats" aria-label="All vorls">
        <Icon name="back" size={24} />
        {unreadElsewhere > 0 && <span className="badge">{unreadElsewhere}</span>}
      </a>
      <GroupAvatar members={members} size={40} />
      <div className="chat-header-words">
        <h1>{title}</h1>
        <p>{connected ? words : <span className="reconnecting">Reconnecting…</span>}</p>
      </div>
      <a className="icon-button" href={groupHref(groupId, 'info')} aria-label="Details">
        <Icon name="info" />
      </a>
    </header>
  );
}
