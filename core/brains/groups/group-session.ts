// What one member of a group remembers of the chat. Each member has a transcript of its own: what the others said stands
// in it with their names in front, and it begins when the member joined.

import { groupCursor } from '../../foundation/storage/row-mapping.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { isRecord } from '../../foundation/text/json.ts';
import type { Message, TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import type { RuntimeContext } from '../context.ts';
import { NOTES_HEADING } from '../memory/memory-brief.ts';
import { chatLimits } from '../sessions/chat-limits.ts';
import {
  type CompactionOutcome,
  compactKeptChat,
  isCompactionDue,
  type KeptChat,
  makeRoom,
  savedNotesBlock,
} from '../sessions/compaction.ts';
import { type Frame, Session } from '../sessions/session.ts';
import { entrySize, inShort, transcriptSize } from '../sessions/shortening.ts';
import { groupFrame } from './group-prompt.ts';
import type { Seat } from './roster.ts';

/** How far back a member reads that missed more. */
const MOST_UNREAD = 200;

const KEEPER_NOTE =
  'This chat is a group: the person ("THEM") and several assistants, "YOU" being the one who will read your notes. A ' +
  'line that starts with a name is another assistant in the group. Keep who said what, and what the others said when it ' +
  "matters for what YOU should know, say or do. Don't write down anything that was only said in a private chat, and " +
  'nothing you were not given here.';

/** A message as a member's brain reads it. */
interface Line {
  messageId: string;
  entry: TranscriptEntry;
}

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
    const unread = unreadMessages(store, seat, session.record.seenTo);
    const lines = groupLines(store, seat, unread, session.transcript);
    const { keep } = chatLimits(context, frame);
    const readable = newestOf(lines, keep, new Set(answering.map(({ id }) => id)));
    const entries = readable.map(({ entry }) => entry);
    if (unread.length === MOST_UNREAD || readable.length < lines.length) {
      entries.unshift({ role: 'note', text: 'Earlier messages in this group are not shown.' });
    }
    makeRoom(context, groupChat(seat, session, frame), transcriptSize(entries));
    session.append(...entries);
    const newest = unread.at(-1);
    if (newest) session.markSeen(groupCursor.write(newest));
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

function unreadMessages(store: Store, { group, joinedAt }: Seat, seenTo: string | null = null): Message[] {
  return store
    .listMessages(group.id, { limit: MOST_UNREAD })
    .filter((message) => message.createdAt >= joinedAt && groupCursor.write(message) > (seenTo ?? ''));
}

/** What a member reads of these messages. What it said itself stands in its transcript already. */
function groupLines(store: Store, seat: Seat, messages: Message[], transcript: TranscriptEntry[]): Line[] {
  const known = transcript.flatMap((entry) => (entry.role === 'assistant' ? [entry.text.trim()] : []));
  return messages.flatMap((message) => {
    const entry = entryOf(store, seat, message);
    const at = entry?.role === 'assistant' ? known.indexOf(entry.text.trim()) : -1;
    if (at >= 0) known.splice(at, 1);
    return entry && at < 0 ? [{ messageId: message.id, entry }] : [];
  });
}

function entryOf(store: Store, seat: Seat, message: Message): TranscriptEntry | null {
  const { role, kind, text, data, authorId } = message;
  if (!text.trim()) return null;
  if (kind === 'notice') return data.event ? { role: 'note', text: text.trim() } : null;
  if (kind !== 'text') return null;
  if (role === 'owner') return { role: 'user', text: withQuote(store, seat, message) };
  if (authorId === seat.vorl.id) return { role: 'assistant', text, toolCalls: [] };
  const name = labelOf(seat, authorId) ?? (data.authorName || 'Someone');
  return { role: 'user', text: `${name}: ${withQuote(store, seat, message)}`, fromVorl: true };
}

/** The text after the message that it answers, unless that is from before the member's time. */
function withQuote(store: Store, seat: Seat, { text, data }: Message): string {
  const quote = data.replyTo;
  if (!isRecord(quote)) return text;
  const quoted = store.getMessage(String(quote.id));
  if (!quoted || quoted.createdAt < seat.joinedAt) return `(Replying to a message you didn't see)\n${text}`;
  return `(Replying to ${whose(seat, quoted)} message: "${quote.text}")\n${text}`;
}

function whose(seat: Seat, { role, authorId }: Message): string {
  if (role === 'owner') return 'their earlier';
  return authorId === seat.vorl.id ? 'your' : `${labelOf(seat, authorId) ?? 'another member'}'s`;
}

function labelOf({ roster }: Seat, vorlId: string | undefined): string | undefined {
  return roster.find((member) => member.vorlId === vorlId)?.label;
}

/** When there is too much to read: the newest of it, long texts in short. What is being answered stays whole. */
function newestOf(lines: Line[], room: number, answering: Set<string>): Line[] {
  if (transcriptSize(lines.map(({ entry }) => entry)) <= 2 * room) return lines;
  let size = 0;
  return lines
    .map((line) => (answering.has(line.messageId) ? line : { ...line, entry: inShort(line.entry, room) }))
    .toReversed()
    .filter(({ messageId, entry }, at) => {
      size += entrySize(entry);
      return at === 0 || size <= room || answering.has(messageId);
    })
    .toReversed();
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
