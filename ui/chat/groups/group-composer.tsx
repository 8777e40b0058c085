import { groupsApi } from '../../client/requests/groups.ts';
import { Composer, type ComposerPlace } from '../composer/composer.tsx';
import type { Member } from './members.ts';
import { MentionMenu } from './mention-menu.tsx';

interface GroupComposerProps extends ComposerPlace {
  groupId: string;
  title: string;
  members: Member[];
}

/** Where the owner writes to a group and asks some of it by name. */
export function GroupComposer({ groupId, title, members, ...place }: GroupComposerProps) {
  return (
    <Composer
      {...place}
      chatId={groupId}
      name={title}
      send={(words, replyTo) => groupsApi.send(groupId, { ...words, replyTo })}
    >
      <MentionMenu field={place.field} members={members} />
    </Composer>
  );
}
