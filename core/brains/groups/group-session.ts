// What one member of a group remembers of the chat. Each member has a transcript of its own: what the others said stands
// in it with their names in front, and it begins when the member joined.

import type { Store } from '../../foundation/storage/store.ts';
import { replyingTo } from '../../foundation/vocabulary/frames.ts';
import { quoteIn } from '../../foundation/vocabulary/message-data.ts';
import type { Message, TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import type { RuntimeContext } from '../context.ts';
import { NOTES_HEADING } from '../memory/memory-brief.ts';
import {
  type CompactionOutcome,
  catchUp,
  compactKeptChat,
  isCompactionDue,
  type KeptChat,
  savedNotesBlock,
} from '../sessions/compaction.ts';
import { type Frame, Session } from '../sessions/session.ts';
import { leftToAnother, type VisibleChat } from '../sessions/unread.ts';
import { groupFrame } from './group-prompt.ts';
import type { Seat } from './roster.ts';

const KEEPER_NOTE =
  'This chat is a group: the person ("THEM") and several assistants, "YOU" being the one who will read your notes. A ' +
  'line that starts with a name is another assistant in the group. Keep who said what, and what the others said when it ' +
  "matters for what YOU should know, say or do. Don't write down anything that was only said in a private chat, and " +
  'nothing you were not given here.';

/**
 * The chat as the member's brain will read it, with all that was said since its last turn. Without a pause, so that a
 * member that leaves meanwhile leaves nothing behind.
 */
export function openGroupSession(
  context: RuntimeContext,
  seat: Seat,
  frame: Frame,
  answering: Message[],
): Session {
  const { store } = context;
  return store.transaction(() => {
    const session = sessionOf(context, seat, frame);
    catchUp(context, groupChat(seat, session, frame), groupView(store, seat), answering);
    return session;
  });
}

function sessionOf(context: RuntimeContext, { group, vorl }: Seat, frame: Frame): Session {
  const record = context.store.getGroupSession(group.id, vorl.id);
  if (record) return Session.load(context, record);
  const session = Session.create(context, {
    vorlId: vorl.id,
    taskId: null,
    kind: 'group',
    groupId: group.id,
    ...frame,
  });
  const notes = savedNotesBlock(context, vorl);
  if (notes) session.append({ role: 'note', text: `${NOTES_HEADING}\n${notes}` });
  return session;
}

/** The group as the member sees it: what it said itself, and the others with their names in front. */
function groupView(store: Store, seat: Seat): VisibleChat {
  return {
    id: seat.group.id,
    since: seat.joinedAt,
    entriesOf: (message) => entryOf(store, seat, message) ?? [],
    earlier: 'Earlier messages in this group are not shown.',
  };
}

function entryOf(store: Store, seat: Seat, message: Message): TranscriptEntry[] | null {
  const { role, kind, text, data, authorId } = message;
  if (!text.trim()) return null;
  if (kind === 'notice') return data.event ? [{ role: 'note', text: text.trim() }] : null;
  if (kind !== 'text') return null;
  if (role === 'owner') {
    const words = withQuote(store, seat, message);
    return [data.answeredElsewhere ? leftToAnother(words) : { role: 'user', text: words }];
  }
  if (authorId === seat.vorl.id) return [{ role: 'assistant', text, toolCalls: [] }];
  const name = labelOf(seat, authorId) ?? (data.authorName || 'Someone');
  return [{ role: 'user', text: `${name}: ${withQuote(store, seat, message)}`, fromVorl: true }];
}

/** The text after the message that it answers, unless that is from before the member's time. */
function withQuote(store: Store, seat: Seat, { text, data }: Message): string {
  const quote = quoteIn(data);
  if (!quote) return text;
  const quoted = store.getMessage(quote.id);
  if (!quoted || quoted.createdAt < seat.joinedAt) return `(Replying to a message you didn't see)\n${text}`;
  return `${replyingTo(whose(seat, quoted), quote.text)}\n${text}`;
}

function whose(seat: Seat, { role, authorId }: Message): string {
  if (role === 'owner') return 'their earlier';
  return authorId === seat.vorl.id ? 'your' : `${labelOf(seat, authorId) ?? 'another member'}'s`;
}

function labelOf({ roster }: Seat, vorlId: string | undefined): string | undefined {
  return roster.find((member) => member.vorlId === vorlId)?.label;
}

function groupChat({ vorl }: Seat, session: Session, frame: Frame): KeptChat {
  const intro = 'This is a continuation of the group chat.';
  return { vorl, session, frame, intro, keeperNote: KEEPER_NOTE };
}

export function groupCompactionDue(context: RuntimeContext, groupId: string, vorlId: string): boolean {
  const record = context.store.getGroupSession(groupId, vorlId);
  return record !== null && isCompactionDue(context, Session.load(context, record), record);
}

/** Writes up the older part of what a member remembers, while the owner is away. */
export async function compactGroupSession(
  context: RuntimeContext,
  seat: Seat,
  signal: AbortSignal,
): Promise<CompactionOutcome> {
  const frame = await groupFrame(context, seat);
  const record = context.store.getGroupSession(seat.group.id, seat.vorl.id);
  if (!record) return false;
  return compactKeptChat(context, groupChat(seat, Session.load(context, record), frame), signal);
}
