/*
 * Keeps the inbox's settings, sources, messages and senders in SQL tables, and maps rows to
 * records and back. Reads of messages go through one private helper that ties them to a vorl, and
 * counts go through another. A message's state lives in its columns, so the queries pick it out by
 * status, importance, card and decider, and a judgement written by `updateItem` decides which of
 * them find it next. The insert and update statements are built from one list of columns, which
 * also sets the order in which values are bound. No method opens a transaction, so a caller that
 * needs several writes to hold together must wrap them.
 */
import type { Database, Row, SqlValue } from '../../foundation/storage/database.ts';
import {
  flag,
  messageFromRow,
  recordOrNull,
  textOrEmpty,
  textOrNull,
} from '../../foundation/storage/row-mapping.ts';
import { IS_CARD } from '../../foundation/storage/schema/indexes.ts';
import { clamp } from '../../foundation/vocabulary/clamp.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import {
  DEFAULT_SENDER_FACTS,
  type InboxRecord,
  type InboxSender,
  type InboxSettingsRecord,
  type InboxSource,
  type InboxSourceState,
  type Judgement,
} from './inbox-types.ts';

/** What can change about a stored message. */
const ITEM_COLUMNS: Record<keyof Judgement, string> = {
  status: 'status',
  importance: 'importance',
  reason: 'reason',
  oneLine: 'one_line',
  action: 'action',
  flagMessageId: 'flag_message_id',
  decidedBy: 'decided_by',
  decidedAt: 'decided_at',
  attempts: 'attempts',
  digested: 'digested',
};

/**
 * The `satisfies` clause makes the type check fail when a field of `InboxRecord` has no column
 * here. The order of the entries matters too: `INSERT_ITEM` names the columns in it and
 * `insertItem` binds the values in it.
 */
const ALL_COLUMNS = Object.entries({
  id: 'id',
  vorlId: 'vorl_id',
  sourceId: 'source_id',
  itemId: 'item_id',
  sourceKind: 'source_kind',
  firstSeenAt: 'first_seen_at',
  fromName: 'from_name',
  fromAddress: 'from_address',
  senderKey: 'sender_key',
  subject: 'subject',
  snippet: 'snippet',
  receivedAt: 'received_at',
  unread: 'unread',
  automated: 'automated',
  threadKey: 'thread_key',
  replied: 'replied',
  firstLook: 'first_look',
  ...ITEM_COLUMNS,
} satisfies Record<keyof InboxRecord, string>) as [keyof InboxRecord, string][];

/**
 * An array in a template string is joined with commas, so columns a, b and c would give "(a,b,c)"
 * and "(?,?,?)".
 */
const INSERT_ITEM = `INSERT INTO inbox_items (${ALL_COLUMNS.map(([, column]) => column)}) VALUES (${ALL_COLUMNS.map(() => '?')})`;
/**
 * Writes the whole judgement at once. The placeholders follow the order of `ITEM_COLUMNS`, and the
 * id comes last.
 */
const UPDATE_ITEM = `UPDATE inbox_items SET ${Object.values(ITEM_COLUMNS).map((column) => `${column} = ?`)} WHERE id = ?`;

/**
 * A message still to be dealt with that is on no card. It is a piece of SQL for the conditions
 * below, not a query of its own.
 */
const WAITING = "status = 'new' AND flag_message_id IS NULL";
/**
 * The id settles the order of messages received at the same moment, so a LIMIT cuts at the same
 * place each time.
 */
const NEWEST_FIRST = 'received_at DESC, id DESC';

export interface CheckOutcome {
  at: string;
  /** Null when it went well. */
  error: string | null;
  /**
   * Stored as given, not added to the stored number: the caller does the counting.
   */
  failures: number;
  nextPollAt: string;
}

/** The inbox's four tables. */
export class InboxStore {
  readonly #db: Database;

  constructor(db: Database) {
    this.#db = db;
  }

  // Settings

  allSettings(): Map<string, InboxSettingsRecord> {
    const rows = this.#db.all('SELECT * FROM inbox_settings');
    // A vorl that never saved settings has no entry, and it is `InboxSettings` that falls back to
    // the defaults.
    return new Map(rows.map((row) => [textOrEmpty(row.vorl_id), settingsFromRow(row)]));
  }

  saveSettings(
    vorlId: string,
    { enabled, sensitivity, digestHour, quietHours }: InboxSettingsRecord,
    at: string,
  ): void {
    // The day of the last summary isn't among these columns, so changing the settings doesn't make
    // the vorl forget that it was sent. Quiet hours that are off are stored as two nulls, which
    // `settingsFromRow` reads back as null.
    this.#db.run(
      `INSERT INTO inbox_settings (vorl_id, enabled, sensitivity, digest_hour, quiet_start, quiet_end, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET enabled = excluded.enabled, sensitivity = excluded.sensitivity,
         digest_hour = excluded.digest_hour, quiet_start = excluded.quiet_start, quiet_end = excluded.quiet_end,
         updated_at = excluded.updated_at`,
      vorlId,
      Number(enabled),
      sensitivity,
      digestHour,
      quietHours?.start ?? null,
      quietHours?.end ?? null,
      at,
    );
  }

  /**
   * Null both when there is no settings row and when no day was stored in it.
   */
  digestDay(vorlId: string): string | null {
    return textOrNull(
      this.#db.get('SELECT last_digest_day FROM inbox_settings WHERE vorl_id = ?', vorlId)?.last_digest_day,
    );
  }

  setDigestDay(vorlId: string, day: string): void {
    // Updates only: for a vorl without a settings row nothing is written, and `digestDay` still
    // gives null.
    this.#db.run('UPDATE inbox_settings SET last_digest_day = ? WHERE vorl_id = ?', day, vorlId);
  }

  // Sources

  ensureSource(
    vorlId: string,
    { id, kind, label }: Pick<InboxSource, 'id' | 'kind' | 'label'>,
    at: string,
  ): void {
    // May be repeated for a source that is already there: only its kind and label are refreshed,
    // while the owner's on or off, the time it was created and the results of its checks stay.
    this.#db.run(
      `INSERT INTO inbox_sources (vorl_id, source_id, kind, label, created_at) VALUES (?, ?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET kind = excluded.kind, label = excluded.label`,
      vorlId,
      id,
      kind,
      label,
      at,
    );
  }

  getSource(vorlId: string, sourceId: string): InboxSourceState | null {
    const row = this.#db.get(
      'SELECT * FROM inbox_sources WHERE vorl_id = ? AND source_id = ?',
      vorlId,
      sourceId,
    );
    return recordOrNull(row, sourceFromRow);
  }

  setSourceEnabled(vorlId: string, sourceId: string, enabled: boolean): void {
    this.#db.run(
      'UPDATE inbox_sources SET enabled = ? WHERE vorl_id = ? AND source_id = ?',
      Number(enabled),
      vorlId,
      sourceId,
    );
  }

  saveCheck(vorlId: string, sourceId: string, { at, error, failures, nextPollAt }: CheckOutcome): void {
    const isOk = error === null;
    // A failed check binds null for `last_ok_at`, and coalesce then keeps the time of the last
    // good one. The max lets `first_sync_done` go from 0 to 1 at the first success and keeps it
    // there through later failures.
    this.#db.run(
      `UPDATE inbox_sources SET last_checked_at = ?, last_ok_at = coalesce(?, last_ok_at),
         first_sync_done = max(first_sync_done, ?), error = ?, failures = ?, next_poll_at = ?
       WHERE vorl_id = ? AND source_id = ?`,
      at,
      isOk ? at : null,
      Number(isOk),
      error,
      failures,
      nextPollAt,
      vorlId,
      sourceId,
    );
  }

  // Messages

  getItem(vorlId: string, id: string): InboxRecord | null {
    // The vorl is part of the condition, so the id of another vorl's message gives null as well.
    return this.#items(vorlId, 'id = ?', id)[0] ?? null;
  }

  hasItem(vorlId: string, sourceId: string, itemId: string): boolean {
    // An item id counts only within its source: the same id from two sources means two messages.
    return this.#items(vorlId, 'source_id = ? AND item_id = ?', sourceId, itemId).length > 0;
  }

  insertItem(item: InboxRecord): void {
    // Taken in the order of `ALL_COLUMNS`, as the placeholders are. Booleans are stored as 0 or 1,
    // and other values go in as they are.
    const values = ALL_COLUMNS.map(([field]) => item[field]);
    this.#db.run(INSERT_ITEM, ...values.map((value) => (typeof value === 'boolean' ? Number(value) : value)));
  }

  /** With `undecided`, what was worked out during a wait loses to what the owner chose meanwhile. */
  updateItem({ vorlId, id }: InboxRecord, change: Partial<Judgement>, { undecided = false } = {}): void {
    // The row is read afresh, because the record passed in may have been loaded before a wait;
    // only its two ids are used. A message purged meanwhile is left alone without an error.
    const stored = this.getItem(vorlId, id);
    if (!stored || (undecided && (stored.status !== 'new' || stored.decidedBy))) return;
    // Fields left out of the change keep their stored value, but one that is present as undefined
    // would replace it.
    const changed = { ...stored, ...change };
    const fields = Object.keys(ITEM_COLUMNS) as (keyof Judgement)[];
    this.#db.run(UPDATE_ITEM, ...fields.map((field) => changed[field]), id);
  }

  recent(vorlId: string, limit: number): InboxRecord[] {
    // `#items` puts an AND before this text, so TRUE stands in where there is no further
    // condition.
    return this.#items(vorlId, `TRUE ORDER BY ${NEWEST_FIRST} LIMIT ?`, limit);
  }

  /** What waits for the brain. */
  undecided(vorlId: string, limit: number, maxAttempts: number): InboxRecord[] {
    // With `maxAttempts` at 3, a message is offered after 0, 1 or 2 useless answers and no longer
    // after the third. Newest come first, so under a tight limit the older ones wait.
    return this.#items(
      vorlId,
      `status = 'new' AND importance = 1 AND decided_by IS NULL AND attempts < ? ORDER BY ${NEWEST_FIRST} LIMIT ?`,
      maxAttempts,
      limit,
    );
  }

  /** What waits for a card, the most important first. */
  pendingFlags(vorlId: string): InboxRecord[] {
    // All of importance 3 come before those of 2, and the newest lead within each.
    return this.#items(vorlId, `${WAITING} AND importance >= 2 ORDER BY importance DESC, ${NEWEST_FIRST}`);
  }

  /** How many messages of one first look are on a card or wait for one. */
  firstLookAdmitted({
    vorlId,
    sourceId,
    firstSeenAt,
  }: Pick<InboxRecord, 'vorlId' | 'sourceId' | 'firstSeenAt'>): number {
    // Messages of one poll share `first_seen_at`, so together with the source it singles out one
    // look. Skipped and muted messages take up no room in the count. The values are bound in the
    // order of the text: the time, then the source.
    return this.#count(
      `inbox_items WHERE vorl_id = ? AND first_seen_at = ? AND source_id = ? AND first_look = 1
       AND (status = 'flagged' OR (status = 'new' AND importance >= 2))`,
      vorlId,
      firstSeenAt,
      sourceId,
    );
  }

  /** The vorl's cards and summaries, oldest first. */
  recentFlags(vorlId: string, since: string): Message<'flag'>[] {
    // The comparison is strict, so a card made exactly at `since` is left out. These rows come
    // from the general messages table and therefore have a mapping of their own.
    const sql = `SELECT * FROM messages WHERE vorl_id = ? AND ${IS_CARD} AND kind = 'flag' AND created_at > ?
      ORDER BY created_at, id`;
    return this.#db.all(sql, vorlId, since).map(messageFromRow<'flag'>);
  }

  stale(vorlId: string, before: string): InboxRecord[] {
    // The plus keeps SQLite from walking through all old messages by their time.
    return this.#items(vorlId, `${WAITING} AND +received_at < ?`, before);
  }

  /** What no summary has counted yet. */
  uncounted(vorlId: string): InboxRecord[] {
    // Messages with the status `new` or `seen` are not counted. Once the day is written to
    // `digested`, a message drops out of this list.
    return this.#items(
      vorlId,
      `unread = 1 AND digested IS NULL AND status IN ('flagged', 'skipped', 'muted') ORDER BY ${NEWEST_FIRST}`,
    );
  }

  waitingFrom(vorlId: string, senderKey: string): InboxRecord[] {
    // Importance plays no part, so messages that still wait for the brain are found along with
    // those that wait for a card.
    return this.#items(vorlId, `${WAITING} AND sender_key = ?`, senderKey);
  }

  /** For every vorl. */
  purge(before: string): void {
    // Goes by when the inbox found a message, not by when it was received: an old message found
    // lately stays.
    this.#db.run('DELETE FROM inbox_items WHERE first_seen_at < ?', before);
  }

  // Senders

  getSender(vorlId: string, key: string): InboxSender | null {
    return recordOrNull(
      this.#db.get('SELECT * FROM inbox_senders WHERE vorl_id = ? AND key = ?', vorlId, key),
      senderFromRow,
    );
  }

  hasWrittenBefore(vorlId: string, key: string, before: string): boolean {
    // `saveSender` sets `created_at` only when it first stores a sender, so this asks whether they
    // were already known before that time.
    return (
      this.#count('inbox_senders WHERE vorl_id = ? AND key = ? AND created_at < ?', vorlId, key, before) > 0
    );
  }

  /** The stored sender, or one that nothing is known about yet. */
  senderOrNew(vorlId: string, key: string, name: string): InboxSender {
    // A new sender is only built in memory, with a score of 0.5, and has no row until `saveSender`
    // is called.
    return this.getSender(vorlId, key) ?? { vorlId, key, name, ...DEFAULT_SENDER_FACTS };
  }

  saveSender({ vorlId, key, name, score, opens, replies, muted, vip }: InboxSender, at: string): void {
    // Score and counts are replaced, not added to, so the caller must pass the whole sender as it
    // should be. The time is bound twice, but on a conflict only `updated_at` takes it.
    this.#db.run(
      `INSERT INTO inbox_senders (vorl_id, key, name, score, opens, replies, muted, vip, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET name = excluded.name, score = excluded.score, opens = excluded.opens,
         replies = excluded.replies, muted = excluded.muted, vip = excluded.vip, updated_at = excluded.updated_at`,
      vorlId,
      key,
      name,
      score,
      opens,
      replies,
      Number(muted),
      Number(vip),
      at,
      at,
    );
  }

  /** Those changed last come first. */
  listSenders(vorlId: string, which: 'vip' | 'muted', limit = 100): InboxSender[] {
    // A column name can't be bound as a value, so `which` is put into the text; its type allows
    // just these two columns.
    const sql = `SELECT * FROM inbox_senders WHERE vorl_id = ? AND ${which} = 1 ORDER BY updated_at DESC LIMIT ?`;
    return this.#db.all(sql, vorlId, limit).map(senderFromRow);
  }

  countSpecial(vorlId: string): number {
    // One condition with OR, so a row counts once whichever marks it has.
    return this.#count('inbox_senders WHERE vorl_id = ? AND (vip = 1 OR muted = 1)', vorlId);
  }

  /** For every vorl. Those whom the owner marked or answered stay. */
  pruneSenders(before: string): void {
    // Being opened isn't enough to stay: a sender with 12 opens and no replies goes once the last
    // change is older than `before`.
    this.#db.run(
      'DELETE FROM inbox_senders WHERE updated_at < ? AND vip = 0 AND muted = 0 AND replies = 0',
      before,
    );
  }

  /** What was picked up about one sender, or about all. Those whom the owner marked stay. */
  forgetSenders(vorlId: string, key: string | null = null): void {
    // Without a key, coalesce compares the column with itself and so matches all of the vorl's
    // senders. Unlike in `pruneSenders`, having been answered doesn't keep a sender here.
    this.#db.run(
      'DELETE FROM inbox_senders WHERE vorl_id = ? AND vip = 0 AND muted = 0 AND key = coalesce(?, key)',
      vorlId,
      key,
    );
  }

  /**
   * `where` becomes part of the SQL, so it must be made of fixed text, with values passed in
   * `args` in the order of their question marks. It may end in ORDER BY and LIMIT. An OR at its
   * top level needs brackets: AND binds tighter, and the part after a bare OR would reach other
   * vorls' messages.
   */
  #items(vorlId: string, where: string, ...args: SqlValue[]): InboxRecord[] {
    return this.#db
      .all(`SELECT * FROM inbox_items WHERE vorl_id = ? AND ${where}`, vorlId, ...args)
      .map(itemFromRow);
  }

  /**
   * `rows` is a table with its conditions, again fixed text. Nothing is added to it, so the caller
   * has to name the vorl itself.
   */
  #count(rows: string, ...args: SqlValue[]): number {
    return Number(this.#db.get(`SELECT count(*) AS count FROM ${rows}`, ...args)?.count);
  }
}

/**
 * What is missing or no number becomes 0, and the rest is held between 0 and `most`: for
 * importance, 7 reads as 3 and null as 0.
 */
function numberUpTo(most: number, value: SqlValue | undefined): number {
  return clamp(Number(value) || 0, 0, most);
}

/**
 * Quiet hours need both times, or there are none. The digest hour is tested for null first,
 * because Number(null) is 0 and would pass for midnight. An unknown sensitivity reads as
 * `important`.
 */
function settingsFromRow(row: Row): InboxSettingsRecord {
  const [start, end] = [textOrEmpty(row.quiet_start), textOrEmpty(row.quiet_end)];
  return {
    enabled: flag(row.enabled),
    quietHours: start && end ? { start, end } : null,
    digestHour: row.digest_hour === null ? null : Number(row.digest_hour),
    sensitivity: row.sensitivity === 'urgent' ? 'urgent' : 'important',
  };
}

function sourceFromRow(row: Row): InboxSourceState {
  return {
    label: textOrEmpty(row.label),
    enabled: flag(row.enabled),
    lastCheckedAt: textOrNull(row.last_checked_at),
    lastOkAt: textOrNull(row.last_ok_at),
    error: textOrNull(row.error),
    failures: Number(row.failures) || 0,
    nextPollAt: textOrNull(row.next_poll_at),
  };
}

/**
 * The counterpart of `insertItem`. Card, decider, decision time and summary day stay null when
 * unset, since the conditions above test for null and an empty text would not match.
 */
function itemFromRow(row: Row): InboxRecord {
  return {
    id: textOrEmpty(row.id),
    vorlId: textOrEmpty(row.vorl_id),
    sourceId: textOrEmpty(row.source_id),
    itemId: textOrEmpty(row.item_id),
    sourceKind: textOrEmpty(row.source_kind),
    firstSeenAt: textOrEmpty(row.first_seen_at),
    fromName: textOrEmpty(row.from_name),
    fromAddress: textOrEmpty(row.from_address),
    senderKey: textOrEmpty(row.sender_key),
    subject: textOrEmpty(row.subject),
    snippet: textOrEmpty(row.snippet),
    receivedAt: textOrEmpty(row.received_at),
    unread: flag(row.unread),
    automated: flag(row.automated),
    threadKey: textOrNull(row.thread_key),
    replied: flag(row.replied),
    status: textOrEmpty(row.status),
    importance: numberUpTo(3, row.importance),
    reason: textOrEmpty(row.reason),
    oneLine: textOrEmpty(row.one_line),
    action: textOrEmpty(row.action),
    flagMessageId: textOrNull(row.flag_message_id),
    decidedBy: textOrNull(row.decided_by),
    decidedAt: textOrNull(row.decided_at),
    attempts: Number(row.attempts) || 0,
    firstLook: flag(row.first_look),
    digested: textOrNull(row.digested),
  };
}

/**
 * A missing score reads as 0, not as the 0.5 of a new sender. The time of creation isn't carried
 * along, which is why `hasWrittenBefore` asks the table.
 */
function senderFromRow(row: Row): InboxSender {
  return {
    vorlId: textOrEmpty(row.vorl_id),
    key: textOrEmpty(row.key),
    name: textOrEmpty(row.name),
    score: numberUpTo(1, row.score),
    opens: Number(row.opens) || 0,
    replies: Number(row.replies) || 0,
    muted: flag(row.muted),
    vip: flag(row.vip),
  };
}
