import type {
  Group,
  GroupMember,
  Message,
  MessageKind,
  Owner,
  SessionRecord,
  TranscriptEntry,
  Vorl,
} from '../vocabulary/records.ts';
import { gatherChats, nextMessageRow, searchChat } from './chat-search.ts';
import { Database, type Synchronous } from './database.ts';
import { CARD_STATUS, IS_CARD, MAYBE_PENDING } from './indexes.ts';
import {
  groupFromRow,
  groupMemberFromRow,
  type MessageCursor,
  messageFromRow,
  ownerFromRow,
  recordOrNull,
  sessionFromRow,
  toJsonText,
  vorlFromRow,
} from './row-mapping.ts';

/** What hangs on a vorl and goes with it, in the order in which it goes. */
const TABLES_OF_A_VORL = [
  'sessions',
  'messages',
  'tasks',
  'documents',
  'activity',
  'approvals',
  'rules',
  'routines',
  'triggers',
  'notes',
  'feedback',
  'secrets',
  'plugins',
  'folder_grants',
  'inbox_settings',
  'inbox_sources',
  'inbox_items',
  'inbox_senders',
  'outcomes',
  'learning_signals',
  'learning_state',
  'learning_switch',
  'lesson_tombstones',
  'sender_importance',
  'learning_offers',
  'mail_accounts',
  'mail_cursors',
  'mail_sent',
  'mail_watches',
  'attachments',
  'notes_fts',
];

/** What the key-value table holds about a vorl and its rows. */
const KEYS_OF_A_VORL = [
  "SELECT 'read.' || ?",
  "SELECT 'relay:' || ?",
  "SELECT 'here:' || id FROM tasks WHERE vorl_id = ?",
  "SELECT 'taskclock:' || id FROM tasks WHERE vorl_id = ?",
  "SELECT 'trigger-payload:' || id FROM tasks WHERE vorl_id = ?",
  "SELECT 'approval-print.' || id FROM approvals WHERE vorl_id = ?",
  "SELECT 'ran:' || id FROM routines WHERE vorl_id = ?",
  "SELECT 'mail.answered.' || id FROM mail_watches WHERE vorl_id = ?",
  `SELECT 'here:' || json_extract(data_json, '$.callId') FROM messages
   WHERE vorl_id = ? AND kind = 'call' AND ${IS_CARD} AND json_valid(data_json)`,
  `SELECT key FROM kv CROSS JOIN messages ON id = replace(key, 'slack.post.', '')
   WHERE key GLOB 'slack.post.*' AND vorl_id = ?`,
  "SELECT key FROM kv CROSS JOIN messages ON id = value WHERE key GLOB 'slack.thread.*' AND vorl_id = ?",
];

/** The tables that grow with the years, and which of their rows go with a vorl or a group. */
const HISTORY = [
  ['transcripts', 'session_id IN (SELECT id FROM sessions WHERE vorl_id = ?)'],
  ['transcripts', 'session_id IN (SELECT id FROM sessions WHERE group_id = ?)'],
  ['sessions', 'vorl_id = ? AND NOT EXISTS (SELECT 1 FROM transcripts WHERE session_id = sessions.id)'],
  ['messages', 'author_id = ?'],
  ...['messages', 'tasks', 'documents', 'activity', 'approvals', 'notes', 'notes_fts', 'inbox_items'].map(
    (table) => [table, 'vorl_id = ?'],
  ),
];

const SLICE_ROWS = 250;

/** Which messages of a chat are wanted. `status` is that of a card, and `limit` keeps the newest. */
export interface MessageFilter {
  kind?: MessageKind;
  status?: string;
  channel?: string;
  taskId?: string;
  limit?: number;
}

/** Unread messages are counted no further: the list shows "99+". */
const MOST_UNREAD = 100;

/** Later than every stored time. */
const END_OF_TIME = '9999';

/**
 * The Store's people and conversations. A chat is named by one id: the vorl's for its own chat with the owner,
 * the group's for a group chat. Times are compared as text.
 */
export class ChatStore {
  /** For services that keep tables of their own. */
  readonly db: Database;

  constructor(path: string) {
    this.db = new Database(path);
    if (!this.db.isNewer) gatherChats(this.db);
  }

  close(): void {
    this.db.close();
  }

  transaction<T>(fn: () => Synchronous<T>): T {
    return this.db.transaction<T>(fn);
  }

  /** Does the work once the open transaction is committed, and at once when none is open. */
  afterCommit(work: () => void): void {
    this.db.afterCommit(work);
  }

  // Owners

  insertOwner(owner: Owner): void {
    this.db.run(
      `INSERT INTO owners (id, handle, display_name, timezone, country, currency, locale, prefs_json, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      owner.id,
      owner.handle,
      owner.displayName,
      owner.timezone,
      owner.country,
      owner.currency,
      owner.locale,
      toJsonText(owner.prefs ?? {}),
      owner.createdAt,
    );
  }

  updateOwner(owner: Owner): void {
    this.db.run(
      `UPDATE owners SET handle = ?, display_name = ?, timezone = ?, country = ?, currency = ?, locale = ?,
         prefs_json = ?
       WHERE id = ?`,
      owner.handle,
      owner.displayName,
      owner.timezone,
      owner.country,
      owner.currency,
      owner.locale,
      toJsonText(owner.prefs ?? {}),
      owner.id,
    );
  }

  getOwner(id: string): Owner | null {
    return recordOrNull(this.db.get('SELECT * FROM owners WHERE id = ?', id), ownerFromRow);
  }

  getOwnerByHandle(handle: string): Owner | null {
    return recordOrNull(this.db.get('SELECT * FROM owners WHERE handle = ?', handle), ownerFromRow);
  }

  listOwners(): Owner[] {
    return this.db.all('SELECT * FROM owners ORDER BY created_at').map(ownerFromRow);
  }

  // Vorls

  insertVorl(vorl: Vorl): void {
    this.db.run(
      `INSERT INTO vorls (id, owner_id, name, handle, look_json, tone, instructions, responsibilities_json, bio,
         status, proactive_json, boost, voice, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      vorl.id,
      vorl.ownerId,
      vorl.name,
      vorl.handle,
      toJsonText(vorl.look),
      vorl.tone,
      vorl.instructions,
      toJsonText(vorl.responsibilities),
      vorl.bio,
      vorl.status,
      toJsonText(vorl.proactive),
      Number(vorl.boost),
      vorl.voice,
      vorl.createdAt,
      vorl.updatedAt,
    );
  }

  updateVorl(vorl: Vorl): void {
    this.db.run(
      `UPDATE vorls SET name = ?, handle = ?, look_json = ?, tone = ?, instructions = ?, responsibilities_json = ?,
         bio = ?, status = ?, proactive_json = ?, boost = ?, voice = ?, updated_at = ?
       WHERE id = ?`,
      vorl.name,
      vorl.handle,
      toJsonText(vorl.look),
      vorl.tone,
      vorl.instructions,
      toJsonText(vorl.responsibilities),
      vorl.bio,
      vorl.status,
      toJsonText(vorl.proactive),
      Number(vorl.boost),
      vorl.voice,
      vorl.updatedAt,
      vorl.id,
    );
  }

  getVorl(id: string): Vorl | null {
    return recordOrNull(this.db.get('SELECT * FROM vorls WHERE id = ?', id), vorlFromRow);
  }

  getVorlByHandle(handle: string): Vorl | null {
    return recordOrNull(this.db.get('SELECT * FROM vorls WHERE handle = ?', handle), vorlFromRow);
  }

  /** Without an owner: everybody's. */
  listVorls(ownerId?: string): Vorl[] {
    const rows = ownerId
      ? this.db.all('SELECT * FROM vorls WHERE owner_id = ? ORDER BY created_at', ownerId)
      : this.db.all('SELECT * FROM vorls ORDER BY created_at');
    return rows.map(vorlFromRow);
  }

  /** Deletes the vorl and all that hangs on it. What its brain calls cost stays in the books. */
  deleteVorlCascade(vorlId: string): void {
    this.transaction(() => {
      this.db.run(
        'DELETE FROM transcripts WHERE session_id IN (SELECT id FROM sessions WHERE vorl_id = ?)',
        vorlId,
      );
      for (const groupId of this.groupsOfVorl(vorlId)) {
        this.removeGroupMember(groupId, vorlId);
        if (this.listGroupMembers(groupId).length === 0) this.deleteGroupCascade(groupId);
      }
      this.db.run('DELETE FROM messages WHERE author_id = ?', vorlId);
      this.#deleteSettingsOf(vorlId);
      for (const table of TABLES_OF_A_VORL) this.db.run(`DELETE FROM ${table} WHERE vorl_id = ?`, vorlId);
      this.db.run('DELETE FROM vorls WHERE id = ?', vorlId);
    });
  }

  /**
   * Deletes what has piled up in a vorl's or a group's life, a slice at each step, so that little is left for its
   * cascade. It takes no step for one that has little.
   */
  *deleteHistory(id: string): Generator<void> {
    this.#deleteSettingsOf(id);
    for (const [table, belongs] of HISTORY) {
      const slice = `SELECT rowid FROM ${table} WHERE ${belongs} LIMIT ${SLICE_ROWS}`;
      while (this.#count(`SELECT count(*) AS n FROM (${slice})`, id) === SLICE_ROWS) {
        this.db.run(`DELETE FROM ${table} WHERE rowid IN (${slice})`, id);
        yield;
      }
    }
  }

  /** Before the rows by which their keys are found. */
  #deleteSettingsOf(vorlId: string): void {
    for (const keys of KEYS_OF_A_VORL) this.db.run(`DELETE FROM kv WHERE key IN (${keys})`, vorlId);
  }

  // Messages

  insertMessage(message: Message): void {
    this.db.run(
      `INSERT INTO messages (rowid, id, vorl_id, role, kind, text, data_json, channel, task_id, created_at,
         author_id)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      nextMessageRow(this.db, message.vorlId),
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
  }

  /** Changes the text and the data; the rest of a message never changes. */
  updateMessage(message: Message): void {
    this.db.run(
      'UPDATE messages SET text = ?, data_json = ? WHERE id = ?',
      message.text,
      toJsonText(message.data),
      message.id,
    );
  }

  getMessage(id: string): Message | null {
    return recordOrNull(this.db.get('SELECT * FROM messages WHERE id = ?', id), messageFromRow);
  }

  /** The newest messages of the chat, or the newest before a time; oldest first. */
  listMessages(chat: string, { before, limit = 100 }: { before?: string; limit?: number } = {}): Message[] {
    return this.db
      .all(
        `SELECT * FROM messages WHERE vorl_id = ? AND created_at < ?
         ORDER BY created_at DESC, id DESC LIMIT ?`,
        chat,
        before ?? END_OF_TIME,
        limit,
      )
      .map(messageFromRow)
      .reverse();
  }

  /** The chat's messages after a place in it, oldest first. */
  listMessagesAfter(
    chat: string,
    cursor: MessageCursor | null,
    { notBefore = '', limit = 500 }: { notBefore?: string; limit?: number } = {},
  ): Message[] {
    const after = cursor ?? { createdAt: '', id: '' };
    return this.db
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
  }

  /** Every message of the chat that matches each filter given, oldest first. */
  findMessages(chat: string, { kind, status, channel, taskId, limit = -1 }: MessageFilter): Message[] {
    const filters = Object.entries({ kind, [CARD_STATUS]: status, channel, task_id: taskId }).filter(
      (filter): filter is [string, string] => Boolean(filter[1]),
    );
    const conditions = filters.map(([column]) => `AND ${column} = ?`);
    if (kind && kind !== 'text' && !taskId) conditions.push(`AND ${IS_CARD}`);
    return this.db
      .all(
        `SELECT * FROM messages WHERE vorl_id = ? ${conditions.join(' ')}
         ORDER BY created_at DESC, id DESC LIMIT ?`,
        chat,
        ...filters.map(([, value]) => value),
        limit,
      )
      .map(messageFromRow)
      .reverse();
  }

  /** The owner's messages that wait for their answer, wherever they stand in the chat; oldest first. */
  pendingMessages(chat: string): Message[] {
    return this.db
      .all(
        `SELECT * FROM messages WHERE vorl_id = ? AND ${MAYBE_PENDING}
         ORDER BY created_at, id`,
        chat,
      )
      .map(messageFromRow)
      .filter(({ data }) => data.pending === true);
  }

  /** When the last thing happened in the chat: a message, or a member's joining. */
  lastMomentIn(chat: string): string | null {
    const last = this.db.get<{ at: string | null }>(
      `SELECT max(at) AS at FROM (
         SELECT max(created_at) AS at FROM messages WHERE vorl_id = ?
         UNION ALL
         SELECT max(joined_at) FROM chat_group_members WHERE group_id = ?
       )`,
      chat,
      chat,
    );
    return last?.at ?? null;
  }

  /** The chat's messages that match a full-text query, best first. */
  searchMessages(chat: string, query: string, n: number): Message[] {
    if (!query.trim()) return [];
    return searchChat(this.db, chat, query, n).map(messageFromRow);
  }

  /** What the owner last typed in the chat, oldest first; nothing that was spoken. */
  recentOwnerTexts(chat: string, n: number): string[] {
    return this.db
      .all<{ text: string }>(
        `SELECT text FROM messages
         WHERE vorl_id = ? AND role = 'owner' AND kind = 'text' AND text <> ''
           AND channel NOT GLOB 'call:*' AND instr(data_json, '"voiceNote":') = 0
         ORDER BY created_at DESC, id DESC LIMIT ?`,
        chat,
        n,
      )
      .map((row) => row.text)
      .reverse();
  }

  recentVorlTexts(chat: string, n: number): string[] {
    return this.db
      .all<{ text: string }>(
        `SELECT text FROM messages
         WHERE vorl_id = ? AND role = 'vorl' AND kind IN ('text', 'checkin') AND text <> ''
         ORDER BY created_at DESC, id DESC LIMIT ?`,
        chat,
        n,
      )
      .map((row) => row.text)
      .reverse();
  }

  /** How often the owner wrote in the chat; counts no further than `most`, which is quick in a long chat. */
  countOwnerMessages(chat: string, most = Number.MAX_SAFE_INTEGER): number {
    return this.#count(
      `SELECT count(*) AS n FROM (
         SELECT 1 FROM messages WHERE vorl_id = ? AND role = 'owner' AND kind = 'text' LIMIT ?
       )`,
      chat,
      most,
    );
  }

  /** How much of the vorl's chat the owner hasn't seen, if they last looked at `since`: what has words or files. */
  countVorlMessagesSince(vorlId: string, since: string | null): number {
    return this.#count(
      `SELECT count(*) AS n FROM (
         SELECT 1 FROM messages WHERE vorl_id = ? AND created_at > ? AND role = 'vorl'
           AND (text <> '' OR kind = 'file' OR instr(data_json, '"attachments":[{') > 0)
         LIMIT ${MOST_UNREAD}
       )`,
      vorlId,
      since ?? '',
    );
  }

  /** When the owner last wrote in the chat, or in any chat. */
  lastOwnerMessageAt(chat?: string): string | null {
    if (chat) {
      const newest = this.db.get<{ at: string }>(
        `SELECT created_at AS at FROM messages WHERE vorl_id = ? AND role = 'owner'
         ORDER BY created_at DESC LIMIT 1`,
        chat,
      );
      return newest?.at ?? null;
    }

    // One look into each chat: nothing orders the messages of all chats by time.
    const newest = this.db.get<{ at: string | null }>(
      `SELECT max((
         SELECT created_at FROM messages WHERE vorl_id = chats.id AND role = 'owner'
         ORDER BY created_at DESC LIMIT 1
       )) AS at
       FROM (SELECT id FROM vorls UNION ALL SELECT id FROM chat_groups) AS chats`,
    );
    return newest?.at ?? null;
  }

  // Groups

  insertGroup(group: Group): void {
    this.transaction(() => {
      this.db.run(
        `INSERT INTO chat_groups (id, owner_id, name, reply_mode, created_at, updated_at)
         VALUES (?, ?, ?, ?, ?, ?)`,
        group.id,
        group.ownerId,
        group.name,
        group.replyMode,
        group.createdAt,
        group.updatedAt,
      );
      for (const member of group.members) this.addGroupMember(group.id, member, group.createdAt);
    });
  }

  /** Changes the name and who answers; members come and go one by one. */
  updateGroup(group: Group): void {
    this.db.run(
      'UPDATE chat_groups SET name = ?, reply_mode = ?, updated_at = ? WHERE id = ?',
      group.name,
      group.replyMode,
      group.updatedAt,
      group.id,
    );
  }

  getGroup(id: string): Group | null {
    const row = this.db.get('SELECT * FROM chat_groups WHERE id = ?', id);
    return row ? groupFromRow(row, this.listGroupMembers(id)) : null;
  }

  /** Without an owner: everybody's. */
  listGroups(ownerId?: string): Group[] {
    const rows = ownerId
      ? this.db.all('SELECT * FROM chat_groups WHERE owner_id = ? ORDER BY created_at, id', ownerId)
      : this.db.all('SELECT * FROM chat_groups ORDER BY created_at, id');
    return rows.map((row) => groupFromRow(row, this.listGroupMembers(String(row.id))));
  }

  listGroupMembers(groupId: string): GroupMember[] {
    return this.db
      .all(
        'SELECT * FROM chat_group_members WHERE group_id = ? ORDER BY position, joined_at, vorl_id',
        groupId,
      )
      .map(groupMemberFromRow);
  }

  /** The ids of the groups that the vorl is in. */
  groupsOfVorl(vorlId: string): string[] {
    return this.db
      .all<{ group_id: string }>(
        'SELECT group_id FROM chat_group_members WHERE vorl_id = ? ORDER BY group_id',
        vorlId,
      )
      .map((row) => row.group_id);
  }

  addGroupMember(groupId: string, member: GroupMember, createdAt = member.joinedAt): void {
    this.db.run(
      `INSERT INTO chat_group_members (id, group_id, vorl_id, position, joined_at, created_at)
       VALUES (?, ?, ?, ?, ?, ?)
       ON CONFLICT (id) DO NOTHING`,
      `${groupId}:${member.vorlId}`,
      groupId,
      member.vorlId,
      member.position,
      member.joinedAt,
      createdAt,
    );
  }

  /** What the member said stays in the chat. */
  removeGroupMember(groupId: string, vorlId: string): void {
    this.transaction(() => {
      this.deleteGroupSession(groupId, vorlId);
      this.db.run('DELETE FROM chat_group_members WHERE group_id = ? AND vorl_id = ?', groupId, vorlId);
    });
  }

  deleteGroupCascade(groupId: string): void {
    this.transaction(() => {
      this.db.run(
        'DELETE FROM transcripts WHERE session_id IN (SELECT id FROM sessions WHERE group_id = ?)',
        groupId,
      );
      this.db.run('DELETE FROM sessions WHERE group_id = ?', groupId);
      this.db.run('DELETE FROM messages WHERE vorl_id = ?', groupId);
      this.db.run('DELETE FROM chat_group_members WHERE group_id = ?', groupId);
      this.db.run('DELETE FROM chat_groups WHERE id = ?', groupId);
      this.db.run('DELETE FROM kv WHERE key = ?', `read.${groupId}`);
    });
  }

  deleteAllGroups(): void {
    this.transaction(() => {
      for (const group of this.listGroups()) this.deleteGroupCascade(group.id);
      // Members can arrive from another device without their group.
      this.db.run('DELETE FROM chat_group_members');
    });
  }

  /** How much of the group's chat the owner hasn't seen, if they last looked at `since`. */
  countGroupMessagesSince(groupId: string, since: string | null): number {
    return this.#count(
      `SELECT count(*) AS n FROM (
         SELECT 1 FROM messages
         WHERE vorl_id = ? AND created_at > ? AND role = 'vorl' AND author_id <> '' AND text <> ''
         LIMIT ${MOST_UNREAD}
       )`,
      groupId,
      since ?? '',
    );
  }

  /** The vorl that spoke last in the group. */
  lastGroupSpeaker(groupId: string): string | null {
    const newest = this.db.get<{ author_id: string }>(
      `SELECT author_id FROM messages
       WHERE vorl_id = ? AND role = 'vorl' AND author_id <> '' AND kind = 'text' AND text <> ''
       ORDER BY created_at DESC, id DESC LIMIT 1`,
      groupId,
    );
    return newest?.author_id ?? null;
  }

  // Sessions and their transcripts

  insertSession(session: SessionRecord): void {
    this.db.run(
      `INSERT INTO sessions (id, vorl_id, task_id, kind, system, tools_json, epoch, created_at, group_id, seen_to)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      session.id,
      session.vorlId,
      session.taskId,
      session.kind,
      session.system,
      toJsonText(session.tools),
      session.epoch,
      session.createdAt,
      session.groupId ?? null,
      session.seenTo ?? null,
    );
  }

  updateSessionFrame(session: SessionRecord): void {
    this.db.run(
      'UPDATE sessions SET system = ?, tools_json = ?, epoch = ? WHERE id = ?',
      session.system,
      toJsonText(session.tools),
      session.epoch,
      session.id,
    );
  }

  getSessionForTask(taskId: string): SessionRecord | null {
    return recordOrNull(this.db.get('SELECT * FROM sessions WHERE task_id = ?', taskId), sessionFromRow);
  }

  getConversationSession(vorlId: string): SessionRecord | null {
    const newest = this.db.get(
      `SELECT * FROM sessions WHERE vorl_id = ? AND kind = 'conversation' ORDER BY created_at DESC LIMIT 1`,
      vorlId,
    );
    return recordOrNull(newest, sessionFromRow);
  }

  getGroupSession(groupId: string, vorlId: string): SessionRecord | null {
    const newest = this.db.get(
      `SELECT * FROM sessions WHERE group_id = ? AND vorl_id = ? AND kind = 'group'
       ORDER BY created_at DESC LIMIT 1`,
      groupId,
      vorlId,
    );
    return recordOrNull(newest, sessionFromRow);
  }

  /** Notes what a member of a group has read up to, as `groupCursor` writes it. */
  setSessionSeen(sessionId: string, seenTo: string): void {
    this.db.run('UPDATE sessions SET seen_to = ? WHERE id = ?', seenTo, sessionId);
  }

  deleteGroupSession(groupId: string, vorlId: string): void {
    this.transaction(() => {
      this.db.run(
        `DELETE FROM transcripts
         WHERE session_id IN (SELECT id FROM sessions WHERE group_id = ? AND vorl_id = ?)`,
        groupId,
        vorlId,
      );
      this.db.run('DELETE FROM sessions WHERE group_id = ? AND vorl_id = ?', groupId, vorlId);
    });
  }

  appendTranscript(sessionId: string, epoch: number, entries: TranscriptEntry[], createdAt: string): void {
    this.transaction(() => {
      const stored = this.#count(
        'SELECT ifnull(max(seq) + 1, 0) AS n FROM transcripts WHERE session_id = ? AND epoch = ?',
        sessionId,
        epoch,
      );
      for (const [index, entry] of entries.entries()) {
        this.db.run(
          `INSERT INTO transcripts (session_id, epoch, seq, message_json, created_at) VALUES (?, ?, ?, ?, ?)`,
          sessionId,
          epoch,
          stored + index,
          toJsonText(entry),
          createdAt,
        );
      }
    });
  }

  /** All that a project's brain saw and did, also what was summed up since. */
  getTaskTranscript(taskId: string): TranscriptEntry[] {
    const session = this.getSessionForTask(taskId);
    if (!session) return [];
    return Array.from({ length: session.epoch + 1 }, (_, epoch) =>
      this.getTranscript(session.id, epoch),
    ).flat();
  }

  getTranscript(sessionId: string, epoch: number): TranscriptEntry[] {
    return this.db
      .all<{ message_json: string }>(
        'SELECT message_json FROM transcripts WHERE session_id = ? AND epoch = ? ORDER BY seq',
        sessionId,
        epoch,
      )
      .map((row) => JSON.parse(row.message_json));
  }

  #count(sql: string, ...args: (string | number)[]): number {
    return this.db.get<{ n: number }>(sql, ...args)?.n ?? 0;
  }
}
