import { useMemo } from 'react';
import {
  type GroupLabel,
  groupLabels,
  groupTitle,
  nameList,
  readers,
  turnsOf,
} from '../../../core/foundation/group-names.ts';
import type { Group, Message, Vorl } from '../../../core/foundation/records.ts';
import { EmptyState } from '../../shell/kit/controls.tsx';
import type { GroupView } from '../../shell/live/use-group.ts';
import { groupHref } from '../../shell/routes.ts';
import { GroupAvatar } from '../../village/avatar/group-avatar.tsx';
import { ChatHeader, HeaderLink } from '../chat-header.tsx';
import { Conversation } from '../conversation.tsx';
import { GroupAtWork } from './group-at-work.tsx';
import { GroupComposer } from './group-composer.tsx';
import { markMentions } from './mentions.tsx';

interface GroupChatProps {
  state: GroupView;
  group: Group;
  /** All of the owner's vorls. */
  vorls: Vorl[];
  unreadElsewhere: number;
  onSeen(): void;
}

/** The owner's chat with several vorls at once. */
export function GroupChat({ state, group, vorls, unreadElsewhere, onSeen }: GroupChatProps) {
  const members = useMemo(() => membersOf(group, vorls), [group, vorls]);
  const labels = useMemo(() => groupLabels(members), [members]);
  const voices = useMemo(() => voicesOf(labels, vorls), [labels, vorls]);
  const messages = useMemo(() => state.messages.filter(isByOneOf(vorls)), [state.messages, vorls]);
  const sent = messages.findLast(({ role }) => role === 'owner');
  const isAnswering = sent?.data.pending === true;
  const title = groupTitle(group.name, labels);

  return (
    <Conversation
      {...state}
      name={title}
      voices={voices}
      messages={messages}
      receipt={receiptOf(sent, labels)}
      header={
        <ChatHeader
          picture={<GroupAvatar members={members} size={40} />}
          name={title}
          // Without a name of its own, the group is called after them already.
          words={group.name && nameList(labels.map(({ label }) => label))}
          connected={state.connected}
          unreadElsewhere={unreadElsewhere}
        >
          <HeaderLink icon="info" name="Details" href={groupHref(group.id, 'info')} />
        </ChatHeader>
      }
      greeting={
        <EmptyState art={<GroupAvatar members={members} size={150} />} title="Say hi to everyone">
          They all hear what you say here. Use @ to ask one in particular.
        </EmptyState>
      }
      atWork={
        <GroupAtWork
          members={members}
          labels={labels}
          turns={isAnswering ? turnsOf(sent.data) : {}}
          pondering={state.pondering}
          doing={state.doing}
        />
      }
      composer={(place) => (
        <GroupComposer
          {...place}
          groupId={group.id}
          title={title}
          members={members}
          labels={labels}
          isAnswering={isAnswering}
        />
      )}
      onSeen={onSeen}
    />
  );
}

/** The members' records, in their order. */
export const membersOf = (group: Group, vorls: Vorl[]): Vorl[] =>
  group.members.flatMap(({ vorlId }) => vorls.find(({ id }) => id === vorlId) ?? []);

function voicesOf(labels: GroupLabel[], vorls: Vorl[]) {
  const nameOf = (vorlId: unknown) =>
    labels.find((member) => member.vorlId === vorlId)?.label ??
    vorls.find(({ id }) => id === vorlId)?.name ??
    'Someone';
  return { nameOf, group: { labels, vorls, mark: (text: string) => markMentions(text, labels) } };
}

/** A vorl that is deleted takes its messages with it. */
const isByOneOf = (vorls: Vorl[]) => {
  const ids = new Set(vorls.map(({ id }) => id));
  return ({ authorId }: Message) => authorId === undefined || ids.has(authorId);
};

/** Who has read the owner's message. */
function receiptOf(sent: Message | undefined, labels: GroupLabel[]): string {
  const read = sent ? readers(sent.data) : [];
  const names = labels.filter(({ vorlId }) => read.includes(vorlId)).map(({ label }) => label);
  if (names.length === 0) return 'Delivered';
  return `Read by ${names.length === labels.length ? 'everyone' : nameList(names)}`;
}
