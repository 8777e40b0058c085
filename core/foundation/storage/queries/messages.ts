import { asSaid } from '../../text/pasted.ts';
import type { MessageKind } from '../../vocabulary/message-kinds.ts';
import type { Message } from '../../vocabulary/records.ts';
import type { Database } from '../database.ts';
import type { MessageCursor } from '../row-mapping.ts';
import { messageFromRow, recordOrNull, toJsonText } from '../row-mapping.ts';
import { CARD_STATUS, IS_CARD, MAYBE_PENDING } from '../schema/indexes.ts';
import { newestRows, nextMessageRow, searchChat } from '../search/chat-search.ts';

/** Which messages of a chat are wanted. `status` is that of a card, and `limit` keeps the newest. */
export interface MessageFilter<Kind extends MessageKind> {
  kind?: Kind;
  status?: string;
  channel?: string;
  taskId?: string;
  limit?: number;
}

/** Unread messages are counted no further: the list shows "99+". */
const MOST_UNREAD = 100;

/** Later than every stored time. */
const END_OF_TIME = '9999';

/** Every chat's messages. A chat is named by one id: the vorl's for its own chat, the group's for a group's. */
export function messageQueries(db: Database) {
  return {
    insertMessage(message: Message): void {
      db.run(
        `INSERT INTO messages (rowid, id, vorl_id, role, kind, text, data_json, channel, task_id, created_at,
         author_id)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
        nextMessageRow(db, message.vorlId),
        message.id,
        message.vorlId,
        message.role,
        message.kind,
        message.text,
        toJsonText(message.data),
        message.channel,
        message.taskId,
        message.createdAt,
        message.authorId ?? null,
      );
    },

    /** Changes the text and the data; the rest of a message never changes. */
    updateMessage(message: Message): void {
      db.run(
        'UPDATE messages SET text = ?, data_json = ? WHERE id = ?',
        message.text,
        toJsonText(message.data),
        message.id,
      );
    },

    getMessage(id: string): Message | null {
      return recordOrNull(db.get('SELECT * FROM messages WHERE id = ?', id), messageFromRow);
    },

    /** The newest messages of the chat, or the newest before a time; oldest first. */
    listMessages(chat: string, { before, limit = 100 }: { before?: string; limit?: number } = {}): Message[] {
      return db
        .all(
          `SELECT * FROM messages WHERE vorl_id = ? AND created_at < ?
         ORDER BY created_at DESC, id DESC LIMIT ?`,
          chat,
          before ?? END_OF_TIME,
          limit,
        )
        .map(messageFromRow)
        .reverse();
    },

    /** The chat's messages after a place in it, oldest first. */
    listMessagesAfter(
      chat: string,
      cursor: MessageCursor | null,
      { notBefore = '', limit = 500 }: { notBefore?: string; limit?: number } = {},
    ): Message[] {
      const after = cursor ?? { createdAt: '', id: '' };
      return db
        .all(
          `SELECT * FROM messages WHERE vorl_id = ? AND created_at >= ? AND (created_at, id) > (?, ?)
         ORDER BY created_at, id LIMIT ?`,
          chat,
          notBefore > after.createdAt ? notBefore : after.createdAt,
          after.createdAt,
          after.id,
          limit,
        )
        .map(messageFromRow);
    },

    /**
     * What came into the chat after the message at a place in it, the last first. Another of the owner's devices may
     * have written it long before.
     */
    messagesSince(chat: string, place: MessageCursor | null, limit: number): Message[] {
      const row = db.get<{ row: number }>(
        'SELECT rowid AS row FROM messages WHERE id = ?',
        place?.id ?? '',
      )?.row;
      return newestRows(db, chat, row ?? null, limit)
        .map(messageFromRow)
        .filter(({ createdAt }) => row !== undefined || !place || createdAt > place.createdAt);
    },

    /** Every message of the chat that matches each filter given, oldest first. */
    findMessages<Kind extends MessageKind>(
      chat: string,
      { kind, status, channel, taskId, limit = -1 }: MessageFilter<Kind>,
    ): Message<Kind>[] {
      const filters = Object.entries({ kind, [CARD_STATUS]: status, channel, task_id: taskId }).filter(
        (filter): filter is [string, string] => Boolean(filter[1]),
      );
      const conditions = filters.map(([column]) => `AND ${column} = ?`);
      if (kind && kind !== 'text' && !taskId) conditions.push(`AND ${IS_CARD}`);
      return db
        .all(
          `SELECT * FROM messages WHERE vorl_id = ? ${conditions.join(' ')}
         ORDER BY created_at DESC, id DESC LIMIT ?`,
          chat,
          ...filters.map(([, value]) => value),
          limit,
        )
        .map(messageFromRow<Kind>)
        .reverse();
    },

    /** The owner's messages that wait for their answer, wherever they stand in the chat; oldest first. */
    pendingMessages(chat: string): Message[] {
      return db
        .all(
          `SELECT * FROM messages WHERE vorl_id = ? AND ${MAYBE_PENDING}
         ORDER BY created_at, id`,
          chat,
        )
        .map(messageFromRow)
        .filter(({ data }) => data.pending === true);
    },

    /** When the last thing happened in the chat: a message, or a member's joining. */
    lastMomentIn(chat: string): string | null {
      const last = db.get<{ at: string | null }>(
        `SELECT max(at) AS at FROM (
         SELECT max(created_at) AS at FROM messages WHERE vorl_id = ?
         UNION ALL
         SELECT max(joined_at) FROM chat_group_members WHERE group_id = ?
       )`,
        chat,
        chat,
      );
      return last?.at ?? null;
    },

    /** The chat's messages that match a full-text query, best first. */
    searchMessages(chat: string, query: string, n: number): Message[] {
      if (!query.trim()) return [];
      return searchChat(db, chat, query, n).map(messageFromRow);
    },

    /** What the owner last typed in the chat, oldest first; nothing that was spoken. */
    recentOwnerTexts(chat: string, n: number, textOf = ({ text }: Message) => text): string[] {
      return db
        .all(
          `SELECT * FROM messages
         WHERE vorl_id = ? AND role = 'owner' AND kind = 'text' AND text <> ''
           AND channel NOT GLOB 'call:*' AND instr(data_json, '"voiceNote":') = 0
         ORDER BY created_at DESC, id DESC LIMIT ?`,
          chat,
          n,
        )
        .map((row) => textOf(asSaid(messageFromRow(row))))
        .reverse();
    },

    recentVorlTexts(chat: string, n: number): string[] {
      return db
        .all<{ text: string }>(
          `SELECT text FROM messages
         WHERE vorl_id = ? AND role = 'vorl' AND kind IN ('text', 'checkin') AND text <> ''
         ORDER BY created_at DESC, id DESC LIMIT ?`,
          chat,
          n,
        )
        .map((row) => row.text)
        .reverse();
    },

    /** How often the owner wrote in the chat. One of years is quick to count up to `most`, or since a time. */
    countOwnerMessages(
      chat: string,
      { most = -1, since = '' }: { most?: number; since?: string } = {},
    ): number {
      return db.count(
        `SELECT count(*) AS n FROM (
         SELECT 1 FROM messages
         WHERE vorl_id = ? AND role = 'owner' AND kind = 'text' AND created_at >= ? LIMIT ?
       )`,
        chat,
        since,
        most,
      );
    },

    /** Up to when the owner has read the chat, on any of their devices. */
    readTo(chat: string): string | null {
      return db.get<{ at: string }>('SELECT updated_at AS at FROM read_marks WHERE id = ?', chat)?.at ?? null;
    },

    /** Notes that the owner has seen all that the chat holds, and answers whether that is news. */
    markRead(chat: string): boolean {
      const last = this.lastMomentIn(chat);
      if (!last || last <= (this.readTo(chat) ?? '')) return false;
      db.run(
        `INSERT INTO read_marks (id, vorl_id, updated_at) VALUES (?, ?, ?)
         ON CONFLICT (id) DO UPDATE SET updated_at = excluded.updated_at`,
        ...[chat, chat, last],
      );
      return true;
    },

    /** How much of the vorl's chat the owner hasn't seen, if they last looked at `since`: what has words or files. */
    countVorlMessagesSince(vorlId: string, since: string | null): number {
      return db.count(
        `SELECT count(*) AS n FROM (
         SELECT 1 FROM messages WHERE vorl_id = ? AND created_at > ? AND role = 'vorl'
           AND (text <> '' OR kind = 'file' OR instr(data_json, '"attachments":[{') > 0)
           AND instr(data_json, '"noteTo":') = 0
         LIMIT ${MOST_UNREAD}
       )`,
        vorlId,
        since ?? '',
      );
    },

    /** When the owner last wrote in the chat, or in any chat. */
    lastOwnerMessageAt(chat?: string): string | null {
      if (chat) {
        const newest = db.get<{ at: string }>(
          `SELECT created_at AS at FROM messages WHERE vorl_id = ? AND role = 'owner'
         ORDER BY created_at DESC LIMIT 1`,
          chat,
        );
        return newest?.at ?? null;
      }

      // One look into each chat: nothing orders the messages of all chats by time.
      const newest = db.get<{ at: string | null }>(
        `SELECT max((
         SELECT created_at FROM messages WHERE vorl_id = chats.id AND role = 'owner'
         ORDER BY created_at DESC LIMIT 1
       )) AS at
       FROM (SELECT id FROM vorls UNION ALL SELECT id FROM chat_groups) AS chats`,
      );
      return newest?.at ?? null;
    },

    /** How much of the group's chat the owner hasn't seen, if they last looked at `since`. */
    countGroupMessagesSince(groupId: string, since: string | null): number {
      return db.count(
        `SELECT count(*) AS n FROM (
         SELECT 1 FROM messages
         WHERE vorl_id = ? AND created_at > ? AND role = 'vorl' AND author_id <> '' AND text <> ''
         LIMIT ${MOST_UNREAD}
       )`,
        groupId,
        since ?? '',
      );
    },

    /** The vorl that spoke last in the group. */
    lastGroupSpeaker(groupId: string): string | null {
      const newest = db.get<{ author_id: string }>(
        `SELECT author_id FROM messages
       WHERE vorl_id = ? AND role = 'vorl' AND author_id <> '' AND kind = 'text' AND text <> ''
       ORDER BY created_at DESC, id DESC LIMIT 1`,
        groupId,
      );
      return newest?.author_id ?? null;
    },

    /** The project's cards of a kind, oldest first. */
    cardsOfTask<Kind extends MessageKind>(taskId: string, kind: Kind): Message<Kind>[] {
      const task = db.get<{ vorl_id: string }>('SELECT vorl_id FROM tasks WHERE id = ?', taskId);
      return task ? this.findMessages(task.vorl_id, { kind, taskId }) : [];
    },
  };
}
