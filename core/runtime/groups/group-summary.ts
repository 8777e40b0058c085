import { rosterOf } from '../../brains/groups/roster.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { truncate } from '../../foundation/text/text.ts';
import type { MessageKind } from '../../foundation/vocabulary/message-kinds.ts';
import type { Group, MessageRole, Vorl } from '../../foundation/vocabulary/records.ts';

/** The last thing said in a chat, in one line. */
export interface LastWords {
  role: MessageRole;
  kind: MessageKind;
  text: string;
  at: string;
}

/** A group's row in the list of chats. */
export interface GroupSummary {
  group: Group;
  members: Vorl[];
  /** `by` is the id of the vorl that wrote it. */
  last: (LastWords & { by: string | null }) | null;
  unread: number;
  thinking: boolean;
}

/** The last words are looked for among so many messages; the others may be notices. */
const LAST_MESSAGES = 12;

/** A group's row in the list of chats. */
export function groupSummary(store: Store, group: Group, thinking: boolean): GroupSummary {
  const last = store
    .listMessages(group.id, { limit: LAST_MESSAGES })
    .findLast(({ kind, text }) => kind === 'text' && text.trim());
  return {
    group,
    members: rosterOf(store, group).map(({ vorl }) => vorl),
    last: last
      ? {
          role: last.role,
          kind: last.kind,
          text: truncate(last.text, 160),
          at: last.createdAt,
          by: last.authorId ?? null,
        }
      : null,
    unread: store.countGroupMessagesSince(group.id, store.readTo(group.id)),
    thinking,
  };
}
