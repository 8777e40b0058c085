import { useMemo } from 'react';
import type { GroupLabel } from '../../../core/foundation/group-names.ts';
import type { Vorl } from '../../../core/foundation/records.ts';
import { groupsApi } from '../../shell/client/groups.ts';
import { errorText } from '../../shell/client/request.ts';
import { Icon } from '../../shell/kit/icon.tsx';
import { toast } from '../../shell/kit/toast.tsx';
import { Composer, type ComposerPlace } from '../composer.tsx';
import { MentionMenu } from './mention-menu.tsx';
import './group-composer.css';

interface GroupComposerProps extends ComposerPlace {
  groupId: string;
  title: string;
  members: Vorl[];
  labels: GroupLabel[];
  /** Whether members still answer. */
  isAnswering: boolean;
}

/** Where the owner writes to a group, asks some of it by name, and ends the round. */
export function GroupComposer({
  groupId,
  title,
  members,
  labels,
  isAnswering,
  ...place
}: GroupComposerProps) {
  const mentionables = useMemo(
    () => [
      ...labels.map(({ vorlId, label }) => ({
        name: label,
        vorl: members.find(({ id }) => id === vorlId) ?? null,
      })),
      { name: 'everyone', vorl: null },
    ],
    [labels, members],
  );
  return (
    <Composer
      {...place}
      chatId={groupId}
      name={title}
      send={(words, replyTo) => groupsApi.send(groupId, words, replyTo)}
      whenEmpty={isAnswering && <StopButton groupId={groupId} />}
    >
      <MentionMenu field={place.field} mentionables={mentionables} />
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
      onClick={() => groupsApi.interrupt(groupId).catch((error) => toast(errorText(error)))}
    >
      <Icon name="stop" />
    </button>
  );
}
