import { groupsApi } from '../../client/requests/groups.ts';
import { attempt } from '../../kit/actions/use-action.ts';
import { Icon } from '../../kit/icon.tsx';
import { Composer, type ComposerPlace } from '../composer/composer.tsx';
import type { Member } from './members.ts';
import { MentionMenu } from './mention-menu.tsx';
import './group-composer.css';

interface GroupComposerProps extends ComposerPlace {
  groupId: string;
  title: string;
  members: Member[];
  /** Whether the owner's last message is still being answered. */
  isAnswering: boolean;
}

/** Where the owner writes to a group, asks some of it by name, and ends the round. */
export function GroupComposer({ groupId, title, members, isAnswering, ...place }: GroupComposerProps) {
  return (
    <Composer
      {...place}
      chatId={groupId}
      name={title}
      send={(words, replyTo) => groupsApi.send(groupId, { ...words, replyTo })}
      whenEmpty={isAnswering && <StopButton groupId={groupId} />}
    >
      <MentionMenu field={place.field} members={members} />
    </Composer>
  );
}

function StopButton({ groupId }: { groupId: string }) {
  return (
    <button
      type="button"
      className="send-button stop-button"
      aria-label="Stop answering"
      title="Stop answering"
      onClick={() => attempt(() => groupsApi.interrupt(groupId))}
    >
      <Icon name="stop" />
    </button>
  );
}
