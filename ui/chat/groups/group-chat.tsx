/*
 * Prepares a group's live state for the shared conversation view. The group and the owner's vorls
 * give the members; from these come the title, the faces, the voices that name and mark speakers,
 * and the receipt under the last sent message. The messages are filtered once, and both the
 * owner's own and the pending ones are taken from that result. Header, greeting, progress and
 * composer are then handed to the conversation as ready parts.
 */
import { useMemo } from 'react';
import { groupTitle, nameList, readers } from '../../../core/foundation/vocabulary/group-names.ts';
import type { Group, Message, Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { GroupAvatar } from '../../avatar/group-avatar.tsx';
import type { LiveGroup } from '../../client/live/use-group.ts';
import { groupHref } from '../../kit/pages/routes.ts';
import { EmptyState } from '../../kit/states/empty-state.tsx';
import { WhenLoaded } from '../../kit/states/when-loaded.tsx';
import { ChatHeader, HeaderLink } from '../frame/chat-header.tsx';
import { Conversation } from '../frame/conversation.tsx';
import { GroupAtWork } from './group-at-work.tsx';
import { GroupComposer } from './group-composer.tsx';
import { type Member, membersOf } from './members.ts';
import { markMentions } from './mentions.tsx';

interface GroupChatProps {
  state: LiveGroup;
  group: Group;
  /** All of the owner's vorls. */
  vorls: Vorl[];
  unreadElsewhere: number;
  onSeen(): void;
}

/** The owner's chat with several vorls at once. */
export function GroupChat({ state, group, vorls, unreadElsewhere, onSeen }: GroupChatProps) {
  const members = useMemo(() => membersOf(group, vorls), [group, vorls]);
  const voices = useMemo(() => voicesOf(members, vorls), [members, vorls]);
  // The memo hands on the same array until the messages or vorls change, so a change to, say, the
  // tool in use doesn't make a new one.
  const messages = useMemo(() => state.messages.filter(isByOneOf(vorls)), [state.messages, vorls]);
  const sent = messages.filter(({ role }) => role === 'owner');
  const waiting = sent.filter(({ data }) => data.pending === true);
  const title = groupTitle(group.name, members);
  const faces = members.map(({ vorl }) => vorl);

  // The state is spread first, so that the filtered messages given below replace the unfiltered
  // ones it carries.
  return (
    <Conversation
      {...state}
      name={title}
      voices={voices}
      messages={messages}
      receipt={receiptOf(sent.at(-1), members)}
      header={
        <ChatHeader
          picture={<GroupAvatar members={faces} size={40} />}
          name={title}
          href={groupHref(group.id, 'info')}
          // Without a name of its own, the group is called after them already.
          words={group.name && nameList(members.map(({ label }) => label))}
          connected={state.connected}
          unreadElsewhere={unreadElsewhere}
        >
          <HeaderLink icon="info" name="Details" href={groupHref(group.id, 'info')} />
        </ChatHeader>
      }
      greeting={
        <WhenLoaded {...state} trouble="This chat didn't load">
          <EmptyState art={<GroupAvatar members={faces} size={150} />} title="Say hi to everyone">
            They all hear what you say here. Use @ to ask one in particular.
          </EmptyState>
        </WhenLoaded>
      }
      atWork={
        <GroupAtWork
          groupId={group.id}
          members={members}
          waiting={waiting}
          pondering={state.pondering}
          doing={state.doing}
        />
      }
      composer={(place) => <GroupComposer {...place} groupId={group.id} title={title} members={members} />}
      onSeen={onSeen}
    />
  );
}

/**
 * Names the author of a message in three steps: the label it has as a member, else the plain name
 * of a vorl that isn't in the group now, else "Someone". The labels and the marking of mentions
 * rest on the same members, so a name reads alike in both.
 */
function voicesOf(members: Member[], vorls: Vorl[]) {
  const nameOf = (vorlId: unknown) =>
    members.find((member) => member.vorlId === vorlId)?.label ??
    vorls.find(({ id }) => id === vorlId)?.name ??
    'Someone';
  return { nameOf, group: { labels: members, vorls, mark: (text: string) => markMentions(text, members) } };
}

/** A vorl that is deleted takes its messages with it. */
const isByOneOf = (vorls: Vorl[]) => {
  const ids = new Set(vorls.map(({ id }) => id));
  // A message without an author id stays, since it can't belong to a deleted vorl.
  return ({ authorId }: Message) => authorId === undefined || ids.has(authorId);
};

/** Who has read the owner's message. */
function receiptOf(sent: Message | undefined, members: Member[]): string {
  const read = sent ? readers(sent.data) : [];
  // Going through the members puts the names in the group's order and leaves out readers who
  // aren't members. With two readers among three members both are named; with three of three it
  // says "everyone". If nothing was sent or nobody has read it, the list is empty and "Delivered"
  // stands.
  const names = members.filter(({ vorlId }) => read.includes(vorlId)).map(({ label }) => label);
  if (names.length === 0) return 'Delivered';
  return `Read by ${names.length === members.length ? 'everyone' : nameList(names)}`;
}
