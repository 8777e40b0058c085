/*
 * Works out from the owner's waiting messages who is writing in a group and who follows. Each
 * message yields its turn states by vorl id; from these come at most one typing member, shown with
 * a way to interrupt the group, and a row of small faces for the queue. It keeps no state, so what
 * it shows follows from the props alone.
 */
import { nameList, turnsOf } from '../../../core/foundation/vocabulary/group-names.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { Avatar } from '../../avatar/avatar.tsx';
import { groupsApi } from '../../client/requests/groups.ts';
import { Typing } from '../list/typing.tsx';
import type { Member } from './members.ts';
import './group-at-work.css';

interface GroupAtWorkProps {
  groupId: string;
  members: Member[];
  /** The owner's messages that are still being answered, oldest first. */
  waiting: Message[];
  pondering: boolean;
  /** The tool in use. */
  doing: string | null;
}

/** Who answers, at the place where the answer will stand, and who comes next. */
export function GroupAtWork({ groupId, members, waiting, pondering, doing }: GroupAtWorkProps) {
  const turns = waiting.map(({ data }) => turnsOf(data));
  // All waiting messages count here, and the first match in the members' order is the one shown.
  const typing = members.find(({ vorlId }) => turns.some((each) => each[vorlId] === 'typing'));
  // The queue is read from the newest waiting message alone; when none waits, the empty object
  // leaves it empty.
  const queue = Object.entries(turns.at(-1) ?? {}).filter(([, state]) => state === 'queued');
  // Going through the queue rather than the members keeps its order, and an id without a member
  // drops out.
  const next = queue.flatMap(([id]) => members.filter(({ vorlId }) => vorlId === id));
  const nextWords = `Next: ${nameList(next.map(({ label }) => label))}`;
  return (
    <div className="group-at-work">
      {typing && (
        <>
          <Avatar key={typing.vorlId} look={typing.vorl.look} mood="thinking" size={32} title="" />
          <Typing
            name={typing.label}
            pondering={pondering}
            doing={doing}
            stop={() => groupsApi.interrupt(groupId)}
          />
        </>
      )}
      {next.length > 0 && (
        <span className="group-next" role="img" aria-label={nextWords} title={nextWords}>
          {next.map(({ vorlId, vorl }) => (
            <Avatar key={vorlId} look={vorl.look} size={24} title="" still />
          ))}
        </span>
      )}
    </div>
  );
}
