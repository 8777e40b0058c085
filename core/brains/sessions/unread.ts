// One visible chat is one memory. Whatever came into it without the brain's doing (from a project, an alarm, another
// device or another member) is told to the brain before it speaks again.

import { chatCursor } from '../../foundation/storage/row-mapping.ts';
import type { Message, TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import type { RuntimeContext } from '../context.ts';
import type { Session } from './session.ts';
import { entrySize, inShort, transcriptSize } from './shortening.ts';

/** How far back a brain reads that missed more. */
const MOST_UNREAD = 200;

/** A chat as one brain reads it. */
export interface VisibleChat {
  /** The vorl's id, or the group's. */
  id: string;
  /** Nothing from earlier is read. */
  since?: string;
  /** A message as the brain reads it: none for what it needn't know, and what led to it before its own words. */
  entriesOf(message: Message): TranscriptEntry[];
  /** Stands for the older messages that are left out. */
  earlier: string;
}

/** What the owner wrote on another device, which is still answering it: done here too, it would be done twice. */
export function leftToAnother(words: string): TranscriptEntry {
  const why =
    "On another device they wrote what follows, and you are answering it there right now. Don't answer it here, and do nothing for it:";
  return { role: 'note', text: `${why}\n${words}` };
}

/** What the brain hasn't read yet. */
export interface Unread {
  entries: TranscriptEntry[];
  /** The place up to which it has read then. */
  cursor: string | null;
}

/** A message as entries for the transcript. */
interface Part {
  messageId: string;
  entries: TranscriptEntry[];
}

/** At most about `room` characters, but what is being answered always and whole. */
export function unreadOf(
  { store }: RuntimeContext,
  session: Session,
  chat: VisibleChat,
  { answering, room }: { answering: Message[]; room: number },
): Unread {
  const { id, since = '' } = chat;
  const cursor = chatCursor.read(session.record.seenTo ?? null);
  const arrived = store.messagesSince(id, cursor, MOST_UNREAD);
  const newest = cursor ? arrived[0] : store.messagesSince(id, null, 1)[0];
  const wanted = new Set(answering.map((message) => message.id));
  // A chat from before places were kept: the brain was there.
  const hasReadAll = !cursor && session.transcript.length > 0;
  const messages = arrived
    .filter((message) => message.createdAt >= since && (!hasReadAll || wanted.has(message.id)))
    .sort((a, b) => (chatCursor.write(a) < chatCursor.write(b) ? -1 : 1));
  const parts = unknownParts(messages, session.transcript, chat);
  const readable = newestOf(parts, room, wanted);
  const entries = readable.flatMap((part) => part.entries);
  if (messages.length === MOST_UNREAD || readable.length < parts.length) {
    entries.unshift({ role: 'note', text: chat.earlier });
  }
  return { entries, cursor: newest ? chatCursor.write(newest) : null };
}

export function takeIn(session: Session, { entries, cursor }: Unread): void {
  session.append(...entries);
  if (cursor && cursor !== session.record.seenTo) session.markSeen(cursor);
}

/** At the end of a turn: when all that came in meanwhile is the brain's own doing, it has read that too. */
export function markOwnRead(
  { store }: RuntimeContext,
  session: Session,
  chat: string,
  isOwn: (message: Message) => boolean,
): void {
  const arrived = store.messagesSince(chat, chatCursor.read(session.record.seenTo ?? null), MOST_UNREAD);
  if (arrived[0] && arrived.every(isOwn)) session.markSeen(chatCursor.write(arrived[0]));
}

/** Leaves out what the brain said itself, and owner messages that stand in its transcript already. */
function unknownParts(messages: Message[], transcript: TranscriptEntry[], chat: VisibleChat): Part[] {
  const taken = new Set(transcript.flatMap((entry) => (entry.role === 'user' && entry.messageId) || []));
  const said = transcript.flatMap((entry) => (entry.role === 'assistant' ? [entry.text.trim()] : []));
  return messages.flatMap((message) => {
    const entries = chat.entriesOf(message);
    if (entries.length === 0 || taken.has(message.id)) return [];
    const words = entries.find((entry) => entry.role === 'assistant');
    const at = words ? said.indexOf(words.text.trim()) : -1;
    if (at >= 0) said.splice(at, 1);
    return at < 0 ? [{ messageId: message.id, entries }] : [];
  });
}

/** When there is too much to read: the newest of it, long texts in short. What is being answered stays whole. */
function newestOf(parts: Part[], room: number, answering: Set<string>): Part[] {
  if (transcriptSize(parts.flatMap(({ entries }) => entries)) <= 2 * room) return parts;
  let size = 0;
  return parts
    .map((part) =>
      answering.has(part.messageId)
        ? part
        : { ...part, entries: part.entries.map((entry) => inShort(entry, room)) },
    )
    .toReversed()
    .filter(({ messageId, entries }, at) => {
      size += entries.reduce((sum, entry) => sum + entrySize(entry), 0);
      return at === 0 || size <= room || answering.has(messageId);
    })
    .toReversed();
}
