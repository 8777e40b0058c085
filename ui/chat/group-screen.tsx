import { useEffect, useEffectEvent, useMemo, useState } from 'react';
import type { Vorl } from '../../core/foundation/records.ts';
import { EmptyState, Spinner } from '../shell/kit/controls.tsx';
import { useGroup } from '../shell/live/use-group.ts';
import { RestingVorl } from '../shell/resting-vorl.tsx';
import { GroupChat } from './groups/group-chat.tsx';
import { GroupInfo } from './groups/group-info.tsx';
import { setOwnerTimeZone } from './times.ts';

interface GroupScreenProps {
  groupId: string;
  section: 'chat' | 'info';
  /** All of the owner's vorls. */
  vorls: Vorl[];
  timezone: string | undefined;
  /** How many messages wait in other chats. */
  unreadElsewhere: number;
  /** Marks the chat as read. */
  onSeen(): void;
  /** Called when the group no longer exists. */
  onGone(): void;
}

/** One group's side of the messenger. */
export function GroupScreen({ groupId, section, timezone, onGone, ...props }: GroupScreenProps) {
  const state = useGroup(groupId);
  const vorls = useSteady(props.vorls);
  useMemo(() => setOwnerTimeZone(timezone), [timezone]);
  const leave = useEffectEvent(onGone);
  useEffect(() => {
    if (state.isGone) leave();
  }, [state.isGone]);

  const { group } = state;
  if (group && section === 'info') return <GroupInfo group={group} vorls={vorls} />;
  if (group) return <GroupChat {...props} state={state} group={group} vorls={vorls} />;
  if (!state.problem || state.isGone) return <Spinner />;
  return (
    <EmptyState art={<RestingVorl />} title="This chat didn't load">
      <button type="button" className="button" onClick={state.refresh}>
        Try again
      </button>
    </EmptyState>
  );
}

/** The same list until something in it changes, so that a long chat isn't drawn anew for nothing. */
function useSteady<Entry>(list: Entry[]): Entry[] {
  const [known, setKnown] = useState(list);
  if (known.length === list.length && known.every((entry, place) => entry === list[place])) return known;
  setKnown(list);
  return list;
}
