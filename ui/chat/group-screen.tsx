import { useEffect, useEffectEvent } from 'react';
import type { Vorl } from '../../core/foundation/records.ts';
import { Spinner } from '../shell/kit/controls.tsx';
import { useGroup } from '../shell/live/use-group.ts';
import { useSteady } from '../shell/live/use-steady.ts';
import { NotLoaded } from '../shell/not-loaded.tsx';
import { GroupChat } from './groups/group-chat.tsx';
import { GroupInfo } from './groups/group-info.tsx';

interface GroupScreenProps {
  groupId: string;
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
export function GroupScreen({ groupId, section, onGone, ...props }: GroupScreenProps) {
  const state = useGroup(groupId);
  const vorls = useSteady(props.vorls);
  const leave = useEffectEvent(onGone);
  useEffect(() => {
    if (state.isGone) leave();
  }, [state.isGone]);

  const { group } = state;
  if (group && section === 'info') return <GroupInfo group={group} vorls={vorls} />;
  if (group) return <GroupChat {...props} state={state} group={group} vorls={vorls} />;
  if (!state.problem || state.isGone) return <Spinner />;
  return <NotLoaded title="This chat didn't load" onRetry={state.refresh} />;
}
