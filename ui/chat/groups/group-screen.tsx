import { useEffect, useEffectEvent } from 'react';
import type { Group, Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { useGroup } from '../../client/live/use-group.ts';
import { WhenLoaded } from '../../kit/states/when-loaded.tsx';
import { useSteady } from '../../kit/use-steady.ts';
import { GroupChat } from './group-chat.tsx';
import { GroupInfo } from './group-info.tsx';

interface GroupScreenProps {
  groupId: string;
  /** The group as the list of chats knows it; one that was just made isn't there yet. */
  known: Group | undefined;
  section: 'chat' | 'info';
  /** All of the owner's vorls. */
  vorls: Vorl[];
  /** How many messages wait in other chats. */
  unreadElsewhere: number;
  /** Marks the chat as read. */
  onSeen(): void;
  /** Called when the group no longer exists. */
  onGone(): void;
}

/** One group's side of the messenger. */
export function GroupScreen({ groupId, known, section, onGone, ...props }: GroupScreenProps) {
  const state = useGroup(groupId, known);
  const vorls = useSteady(props.vorls);
  const leave = useEffectEvent(onGone);
  useEffect(() => {
    if (state.isGone) leave();
  }, [state.isGone]);

  const { group } = state;
  if (state.isGone) return null;
  if (group && section === 'info') return <GroupInfo group={group} vorls={vorls} />;
  return (
    <WhenLoaded {...state} isLoaded={group !== null} trouble="This chat didn't load">
      {group && <GroupChat {...props} state={state} group={group} vorls={vorls} />}
    </WhenLoaded>
  );
}
