/*
 * Holds the SQL that builds the database step by step, where each script relies on the tables the
 * ones before it made. The trigger text from sync-triggers.ts is put in when this module loads, so
 * a change to what it gives for a table changes old scripts as well. Some scripts also move data,
 * and their inner order matters: version 20 copies the 'read.' keys of kv before it deletes them,
 * turning 'read.abc' into 'abc', and version 22 makes its trigger first, then sets state_json to
 * itself so that the trigger fires for links already there.
 */
import { FIRST_SYNCED_TABLES, LATER_THAN_KNOWN, syncTriggersSql } from './sync-triggers.ts';

/**
 * What each version of Kelvo added to the database, in order. Databases out there have run these scripts:
 * never change one, add the next at the end.
 */
export const SCHEMA_SCRIPTS: readonly string[] = [
  // 1: people and vorls, chats, projects, policy, memory
  `
  CREATE TABLE owners (
    id TEXT PRIMARY KEY,
    handle TEXT NOT NULL UNIQUE,
    display_name TEXT NOT NULL,
    timezone TEXT NOT NULL,
    created_at TEXT NOT NULL
  );

  CREATE TABLE vorls (
    id TEXT PRIMARY KEY,
    owner_id TEXT NOT NULL REFERENCES owners(id),
    name TEXT NOT NULL,
    handle TEXT NOT NULL UNIQUE,
    look_json TEXT NOT NULL,
    tone TEXT NOT NULL,
    instructions TEXT NOT NULL,
    responsibilities_json TEXT NOT NULL,
    bio TEXT NOT NULL,
    status TEXT NOT NULL,
    proactive_json TEXT NOT NULL,
    boost INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
  );

  -- vorl_id is the chat: a vorl's id, or a group's.
  CREATE TABLE messages (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    role TEXT NOT NULL,
    kind TEXT NOT NULL,
    text TEXT NOT NULL,
    data_json TEXT NOT NULL,
    channel TEXT NOT NULL,
    task_id TEXT,
    created_at TEXT NOT NULL
  );
  CREATE INDEX messages_by_vorl ON messages (vorl_id, created_at);

  CREATE TABLE tasks (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    parent_id TEXT,
    title TEXT NOT NULL,
    goal TEXT NOT NULL,
    origin TEXT NOT NULL,
    origin_ref TEXT,
    owner_request TEXT,
    mode TEXT NOT NULL,
    status TEXT NOT NULL,
    waiting_json TEXT,
    result TEXT,
    error TEXT,
    steps INTEGER NOT NULL DEFAULT 0,
    denials INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL,
    started_at TEXT,
    updated_at TEXT NOT NULL,
    completed_at TEXT
  );
  CREATE INDEX tasks_by_vorl ON tasks (vorl_id, created_at);
  CREATE INDEX tasks_by_status ON tasks (status);

  CREATE TABLE sessions (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    task_id TEXT,
    kind TEXT NOT NULL,
    system TEXT NOT NULL,
    tools_json TEXT NOT NULL,
    epoch INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL
  );
  CREATE INDEX sessions_by_task ON sessions (task_id);
  CREATE INDEX sessions_by_vorl ON sessions (vorl_id, kind);

  CREATE TABLE transcripts (
    session_id TEXT NOT NULL,
    epoch INTEGER NOT NULL,
    seq INTEGER NOT NULL,
    message_json TEXT NOT NULL,
    created_at TEXT NOT NULL,
    PRIMARY KEY (session_id, epoch, seq)
  );

  CREATE TABLE activity (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    task_id TEXT,
    type TEXT NOT NULL,
    summary TEXT NOT NULL,
    data_json TEXT NOT NULL,
    created_at TEXT NOT NULL
  );
  CREATE INDEX activity_by_vorl ON activity (vorl_id, created_at);
  CREATE INDEX activity_by_task ON activity (task_id, created_at);

  CREATE TABLE approvals (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    task_id TEXT NOT NULL,
    call_id TEXT NOT NULL,
    tool TEXT NOT NULL,
    app TEXT NOT NULL,
    effect TEXT NOT NULL,
    kind TEXT NOT NULL,
    summary TEXT NOT NULL,
    details TEXT NOT NULL,
    reason TEXT NOT NULL,
    source TEXT NOT NULL,
    status TEXT NOT NULL,
    note TEXT,
    created_at TEXT NOT NULL,
    decided_at TEXT
  );
  CREATE INDEX approvals_by_vorl ON approvals (vorl_id, status);

  CREATE TABLE rules (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    effect TEXT,
    app TEXT,
    tool TEXT,
    level TEXT NOT NULL,
    note TEXT NOT NULL,
    created_at TEXT NOT NULL
  );
  CREATE INDEX rules_by_vorl ON rules (vorl_id);

  CREATE TABLE routines (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    title TEXT NOT NULL,
    instructions TEXT NOT NULL,
    owner_request TEXT,
    schedule_json TEXT NOT NULL,
    timezone TEXT NOT NULL,
    status TEXT NOT NULL,
    notify INTEGER NOT NULL DEFAULT 1,
    next_run_at TEXT,
    last_run_at TEXT,
    created_at TEXT NOT NULL
  );
  CREATE INDEX routines_due ON routines (status, next_run_at);

  CREATE TABLE triggers (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    title TEXT NOT NULL,
    instructions TEXT NOT NULL,
    secret TEXT NOT NULL,
    status TEXT NOT NULL,
    last_fired_at TEXT,
    created_at TEXT NOT NULL
  );

  CREATE TABLE notes (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    kind TEXT NOT NULL,
    content TEXT NOT NULL,
    source TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
  );
  CREATE INDEX notes_by_vorl ON notes (vorl_id, kind);
  CREATE VIRTUAL TABLE notes_fts USING fts5(content, note_id UNINDEXED, vorl_id UNINDEXED);

  CREATE TABLE feedback (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    message_id TEXT,
    task_id TEXT,
    rating INTEGER NOT NULL,
    comment TEXT NOT NULL,
    processed INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL
  );

  CREATE TABLE secrets (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    name TEXT NOT NULL,
    kind TEXT NOT NULL,
    origin TEXT,
    username TEXT,
    ciphertext TEXT NOT NULL,
    created_at TEXT NOT NULL,
    UNIQUE (vorl_id, name)
  );

  CREATE TABLE usage (
    id TEXT PRIMARY KEY,
    vorl_id TEXT,
    task_id TEXT,
    job TEXT NOT NULL,
    provider TEXT NOT NULL,
    model TEXT NOT NULL,
    input_tokens INTEGER NOT NULL,
    output_tokens INTEGER NOT NULL,
    cost_usd REAL NOT NULL,
    created_at TEXT NOT NULL
  );
  CREATE INDEX usage_by_time ON usage (created_at);

  CREATE TABLE kv (
    key TEXT PRIMARY KEY,
    value TEXT NOT NULL
  );
  `,

  // 2: apps
  `
  CREATE TABLE plugins (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    name TEXT NOT NULL,
    title TEXT NOT NULL,
    description TEXT NOT NULL,
    source TEXT NOT NULL,
    root TEXT,
    servers_json TEXT NOT NULL,
    skills_json TEXT NOT NULL,
    effects_json TEXT NOT NULL,
    enabled INTEGER NOT NULL DEFAULT 1,
    created_at TEXT NOT NULL,
    UNIQUE (vorl_id, name)
  );
  `,

  // 3: voices
  `
  ALTER TABLE vorls ADD COLUMN voice TEXT NOT NULL DEFAULT '';
  `,

  // 4: chats can be searched
  `
  CREATE VIRTUAL TABLE messages_fts USING fts5(
    text, content = 'messages', content_rowid = 'rowid', tokenize = 'porter unicode61'
  );
  -- Searching one chat skips what lies in between of others: quickest with few segments of small pages.
  INSERT INTO messages_fts (messages_fts, rank) VALUES ('automerge', 2), ('pgsz', 500);
  CREATE TRIGGER messages_fts_insert AFTER INSERT ON messages BEGIN
    INSERT INTO messages_fts (rowid, text) VALUES (new.rowid, new.text);
  END;
  CREATE TRIGGER messages_fts_delete AFTER DELETE ON messages BEGIN
    INSERT INTO messages_fts (messages_fts, rowid, text) VALUES ('delete', old.rowid, old.text);
  END;
  CREATE TRIGGER messages_fts_update AFTER UPDATE OF text ON messages BEGIN
    INSERT INTO messages_fts (messages_fts, rowid, text) VALUES ('delete', old.rowid, old.text);
    INSERT INTO messages_fts (rowid, text) VALUES (new.rowid, new.text);
  END;
  INSERT INTO messages_fts (messages_fts) VALUES ('rebuild');
  `,

  // 5: an owner's devices keep in step
  `
  CREATE TABLE sync_state (
    key TEXT PRIMARY KEY,
    value TEXT NOT NULL
  );
  INSERT INTO sync_state (key, value) VALUES ('enabled', '0'), ('applying', '0');

  CREATE TABLE sync_log (
    seq INTEGER PRIMARY KEY AUTOINCREMENT,
    tbl TEXT NOT NULL,
    row_id TEXT NOT NULL,
    op TEXT NOT NULL,
    at TEXT NOT NULL,
    origin TEXT,
    by TEXT,
    n INTEGER
  );
  CREATE INDEX sync_log_row ON sync_log (tbl, row_id);

  CREATE TABLE sync_peers (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    role TEXT NOT NULL,
    key TEXT NOT NULL,
    hosts_json TEXT NOT NULL,
    pull_seq INTEGER NOT NULL DEFAULT 0,
    push_seq INTEGER NOT NULL DEFAULT 0,
    paired_at TEXT NOT NULL,
    last_sync_at TEXT
  );
  ${syncTriggersSql(FIRST_SYNCED_TABLES)}
  `,

  // 6: where the owner lives
  `
  ALTER TABLE owners ADD COLUMN country TEXT;
  ALTER TABLE owners ADD COLUMN currency TEXT;
  ALTER TABLE owners ADD COLUMN locale TEXT;
  `,

  // 7: preferences, and things to wear
  `
  ALTER TABLE owners ADD COLUMN prefs_json TEXT NOT NULL DEFAULT '{}';

  CREATE TABLE entitlements (
    id TEXT PRIMARY KEY,
    owner_id TEXT NOT NULL REFERENCES owners(id) ON DELETE CASCADE,
    item_id TEXT NOT NULL,
    source TEXT NOT NULL,
    ref TEXT,
    created_at TEXT NOT NULL
  );
  CREATE INDEX entitlements_owner ON entitlements (owner_id);
  ${syncTriggersSql(['entitlements'])}
  `,

  // 8: play
  `
  CREATE TABLE activity_days (
    id TEXT PRIMARY KEY,
    owner_id TEXT NOT NULL REFERENCES owners(id) ON DELETE CASCADE,
    day TEXT NOT NULL,
    messages INTEGER NOT NULL DEFAULT 1,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
  );
  CREATE INDEX activity_days_owner ON activity_days (owner_id, day);

  CREATE TABLE sparkles (
    id TEXT PRIMARY KEY,
    owner_id TEXT NOT NULL REFERENCES owners(id) ON DELETE CASCADE,
    kind TEXT NOT NULL,
    amount INTEGER NOT NULL,
    ref TEXT,
    day TEXT NOT NULL,
    created_at TEXT NOT NULL
  );
  CREATE INDEX sparkles_owner ON sparkles (owner_id, created_at);
  ${syncTriggersSql(['activity_days', 'sparkles'])}
  `,

  // 9: family links
  `
  CREATE TABLE family_links (
    id TEXT PRIMARY KEY,
    role TEXT NOT NULL,
    peer_name TEXT NOT NULL,
    key TEXT NOT NULL,
    invite TEXT,
    invite_expires_at TEXT,
    box_in TEXT NOT NULL DEFAULT '',
    box_out TEXT NOT NULL DEFAULT '',
    cursor INTEGER NOT NULL DEFAULT 0,
    last_seen_at TEXT,
    state_json TEXT NOT NULL DEFAULT '{}',
    created_at TEXT NOT NULL
  );

  CREATE TABLE family_reminders (
    id TEXT PRIMARY KEY,
    link_id TEXT NOT NULL REFERENCES family_links(id) ON DELETE CASCADE,
    text TEXT NOT NULL,
    schedule_json TEXT NOT NULL,
    next_run_at TEXT,
    last_run_at TEXT,
    status TEXT NOT NULL,
    from_name TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
  );
  CREATE INDEX family_reminders_due ON family_reminders (status, next_run_at);
  `,

  // 10: shared folders
  `
  CREATE TABLE folder_grants (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    path TEXT NOT NULL,
    label TEXT NOT NULL,
    access TEXT NOT NULL,
    created_at TEXT NOT NULL,
    UNIQUE (vorl_id, label),
    UNIQUE (vorl_id, path)
  );
  `,

  // 11: the inbox
  `
  CREATE TABLE IF NOT EXISTS inbox_settings (
    vorl_id TEXT PRIMARY KEY,
    enabled INTEGER NOT NULL DEFAULT 0,
    sensitivity TEXT NOT NULL DEFAULT 'important',
    digest_hour INTEGER,
    quiet_start TEXT,
    quiet_end TEXT,
    last_digest_day TEXT,
    updated_at TEXT NOT NULL
  );

  CREATE TABLE IF NOT EXISTS inbox_sources (
    vorl_id TEXT NOT NULL,
    source_id TEXT NOT NULL,
    kind TEXT NOT NULL,
    label TEXT NOT NULL,
    enabled INTEGER NOT NULL DEFAULT 1,
    first_sync_done INTEGER NOT NULL DEFAULT 0,
    last_checked_at TEXT,
    last_ok_at TEXT,
    error TEXT,
    failures INTEGER NOT NULL DEFAULT 0,
    next_poll_at TEXT,
    created_at TEXT NOT NULL,
    PRIMARY KEY (vorl_id, source_id)
  );

  CREATE TABLE IF NOT EXISTS inbox_items (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    source_id TEXT NOT NULL,
    item_id TEXT NOT NULL,
    source_kind TEXT NOT NULL,
    first_seen_at TEXT NOT NULL,
    from_name TEXT NOT NULL,
    from_address TEXT NOT NULL DEFAULT '',
    sender_key TEXT NOT NULL,
    subject TEXT NOT NULL DEFAULT '',
    snippet TEXT NOT NULL DEFAULT '',
    received_at TEXT NOT NULL,
    unread INTEGER NOT NULL DEFAULT 1,
    automated INTEGER NOT NULL DEFAULT 0,
    thread_key TEXT,
    replied INTEGER NOT NULL DEFAULT 0,
    status TEXT NOT NULL,
    importance INTEGER NOT NULL DEFAULT 0,
    reason TEXT NOT NULL DEFAULT '',
    one_line TEXT NOT NULL DEFAULT '',
    action TEXT NOT NULL DEFAULT 'read',
    flag_message_id TEXT,
    decided_by TEXT,
    decided_at TEXT,
    attempts INTEGER NOT NULL DEFAULT 0,
    first_look INTEGER NOT NULL DEFAULT 0,
    digested TEXT,
    UNIQUE (vorl_id, source_id, item_id)
  );
  CREATE INDEX IF NOT EXISTS inbox_items_by_status ON inbox_items (vorl_id, status, importance);
  CREATE INDEX IF NOT EXISTS inbox_items_by_time ON inbox_items (vorl_id, first_seen_at);

  CREATE TABLE IF NOT EXISTS inbox_senders (
    vorl_id TEXT NOT NULL,
    key TEXT NOT NULL,
    name TEXT NOT NULL DEFAULT '',
    score REAL NOT NULL DEFAULT 0.5,
    opens INTEGER NOT NULL DEFAULT 0,
    replies INTEGER NOT NULL DEFAULT 0,
    muted INTEGER NOT NULL DEFAULT 0,
    vip INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    PRIMARY KEY (vorl_id, key)
  );
  `,

  // 12: vorls learn
  `
  ALTER TABLE notes ADD COLUMN meta_json TEXT;

  CREATE TABLE outcomes (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    task_id TEXT NOT NULL UNIQUE,
    title TEXT NOT NULL,
    goal TEXT NOT NULL,
    request TEXT NOT NULL DEFAULT '',
    origin TEXT NOT NULL,
    status TEXT NOT NULL,
    steps INTEGER NOT NULL DEFAULT 0,
    tool_errors INTEGER NOT NULL DEFAULT 0,
    duration_ms INTEGER NOT NULL DEFAULT 0,
    reflected INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL
  );
  CREATE INDEX outcomes_by_vorl ON outcomes (vorl_id, reflected, created_at);

  CREATE TABLE learning_signals (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    kind TEXT NOT NULL,
    task_id TEXT,
    message_id TEXT,
    strong INTEGER NOT NULL DEFAULT 0,
    used INTEGER NOT NULL DEFAULT 0,
    data_json TEXT NOT NULL,
    created_at TEXT NOT NULL
  );
  CREATE INDEX learning_signals_by_vorl ON learning_signals (vorl_id, used, created_at);
  CREATE INDEX learning_signals_by_task ON learning_signals (task_id);

  CREATE TABLE learning_state (
    vorl_id TEXT PRIMARY KEY,
    reflected_at TEXT,
    retry_at TEXT,
    junk INTEGER NOT NULL DEFAULT 0,
    forgot_seen_at TEXT
  );

  CREATE TABLE learning_switch (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL UNIQUE,
    enabled INTEGER NOT NULL DEFAULT 1,
    forgot_at TEXT,
    updated_at TEXT NOT NULL
  );

  CREATE TABLE lesson_tombstones (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    hash TEXT NOT NULL,
    words_json TEXT NOT NULL,
    created_at TEXT NOT NULL,
    UNIQUE (vorl_id, hash)
  );

  CREATE TABLE sender_importance (
    vorl_id TEXT NOT NULL,
    address TEXT NOT NULL,
    score REAL NOT NULL,
    signals INTEGER NOT NULL DEFAULT 0,
    note TEXT,
    updated_at TEXT NOT NULL,
    PRIMARY KEY (vorl_id, address)
  );

  CREATE TABLE learning_offers (
    vorl_id TEXT NOT NULL,
    kind TEXT NOT NULL,
    key TEXT NOT NULL,
    state TEXT NOT NULL,
    asks INTEGER NOT NULL DEFAULT 1,
    tries INTEGER NOT NULL DEFAULT 0,
    message_id TEXT,
    asked_at TEXT NOT NULL,
    answered_at TEXT,
    PRIMARY KEY (vorl_id, kind, key)
  );
  ${syncTriggersSql(['learning_switch', 'lesson_tombstones'])}
  `,

  // 13: mail
  `
  ALTER TABLE rules ADD COLUMN match_json TEXT;

  CREATE TABLE mail_accounts (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    address TEXT NOT NULL,
    label TEXT NOT NULL,
    provider TEXT NOT NULL,
    imap_host TEXT NOT NULL,
    imap_port INTEGER NOT NULL,
    imap_secure INTEGER NOT NULL,
    smtp_host TEXT NOT NULL,
    smtp_port INTEGER NOT NULL,
    smtp_secure INTEGER NOT NULL,
    username TEXT NOT NULL,
    secret_name TEXT NOT NULL,
    display_name TEXT NOT NULL,
    created_at TEXT NOT NULL,
    last_checked_at TEXT,
    status TEXT NOT NULL,
    error TEXT,
    UNIQUE (vorl_id, address)
  );
  CREATE INDEX mail_accounts_by_vorl ON mail_accounts (vorl_id);

  CREATE TABLE mail_cursors (
    account_id TEXT NOT NULL,
    vorl_id TEXT NOT NULL,
    folder TEXT NOT NULL,
    uid_validity INTEGER NOT NULL,
    last_uid INTEGER NOT NULL,
    checked_at TEXT NOT NULL,
    PRIMARY KEY (account_id, folder)
  );

  CREATE TABLE mail_sent (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    account_id TEXT NOT NULL,
    call_key TEXT NOT NULL UNIQUE,
    status TEXT NOT NULL,
    recipients_json TEXT NOT NULL,
    at TEXT NOT NULL
  );
  CREATE INDEX mail_sent_by_account ON mail_sent (account_id, at);
  `,

  // 14: group chats
  `
  CREATE TABLE IF NOT EXISTS chat_groups (
    id TEXT PRIMARY KEY,
    owner_id TEXT NOT NULL REFERENCES owners(id) ON DELETE CASCADE,
    name TEXT NOT NULL DEFAULT '',
    reply_mode TEXT NOT NULL DEFAULT 'all',
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS chat_groups_by_owner ON chat_groups (owner_id);

  CREATE TABLE IF NOT EXISTS chat_group_members (
    id TEXT PRIMARY KEY,
    group_id TEXT NOT NULL,
    vorl_id TEXT NOT NULL,
    position INTEGER NOT NULL,
    joined_at TEXT NOT NULL,
    created_at TEXT NOT NULL,
    UNIQUE (group_id, vorl_id)
  );
  CREATE INDEX IF NOT EXISTS chat_group_members_by_vorl ON chat_group_members (vorl_id);

  ALTER TABLE messages ADD COLUMN author_id TEXT;
  ALTER TABLE sessions ADD COLUMN group_id TEXT;
  ALTER TABLE sessions ADD COLUMN seen_to TEXT;
  CREATE INDEX sessions_by_group ON sessions (group_id, vorl_id);
  ${syncTriggersSql(['chat_groups', 'chat_group_members'])}
  `,

  // 15: files in chats
  `
  CREATE TABLE IF NOT EXISTS attachments (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    message_id TEXT,
    name TEXT NOT NULL,
    type TEXT NOT NULL,
    bytes INTEGER NOT NULL,
    sha256 TEXT NOT NULL,
    source TEXT NOT NULL,
    created_at TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS attachments_by_vorl ON attachments (vorl_id, created_at);
  CREATE INDEX IF NOT EXISTS attachments_by_message ON attachments (message_id);
  `,

  // 16: finished work
  `
  CREATE TABLE IF NOT EXISTS documents (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    task_id TEXT,
    title TEXT NOT NULL,
    summary TEXT NOT NULL DEFAULT '',
    body TEXT NOT NULL,
    sources_json TEXT NOT NULL DEFAULT '[]',
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS documents_by_vorl ON documents (vorl_id, updated_at);
  CREATE INDEX IF NOT EXISTS documents_by_task ON documents (task_id);
  ${syncTriggersSql(['documents'])}
  `,

  // 17: mail that vorls wait for
  `
  CREATE TABLE mail_watches (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    account_id TEXT NOT NULL,
    kind TEXT NOT NULL,
    message_id TEXT,
    thread_key TEXT,
    address TEXT NOT NULL DEFAULT '',
    subject TEXT NOT NULL DEFAULT '',
    note TEXT NOT NULL DEFAULT '',
    card_id TEXT,
    status TEXT NOT NULL,
    created_at TEXT NOT NULL,
    expires_at TEXT NOT NULL,
    checked_at TEXT,
    heard_at TEXT,
    heard_json TEXT
  );
  CREATE INDEX mail_watches_by_vorl ON mail_watches (vorl_id, status);
  CREATE INDEX mail_watches_by_account ON mail_watches (account_id, status);
  `,

  // 18: mail through the browser
  `
  ALTER TABLE mail_accounts ADD COLUMN auth TEXT NOT NULL DEFAULT 'password';
  `,

  // 19: new mail is looked at before a backlog
  `
  ALTER TABLE mail_cursors ADD COLUMN gap_after INTEGER;
  ALTER TABLE mail_cursors ADD COLUMN gap_before INTEGER;
  `,

  // 20: what is read on one device is read on all
  `
  CREATE TABLE read_marks (
    -- The chat's, as is vorl_id.
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    -- The time of the last message that was read, not of the reading: so it is the same wherever that was.
    updated_at TEXT NOT NULL
  );
  ${syncTriggersSql(['read_marks'])}
  INSERT INTO read_marks SELECT substr(key, 6), substr(key, 6), value FROM kv WHERE key GLOB 'read.*';
  DELETE FROM kv WHERE key GLOB 'read.*';
  `,

  // 21: whoever edits a row knows what was done to it before
  `
  ${LATER_THAN_KNOWN}
  `,

  // 22: a guardian's limits hold on each of the child's devices
  `
  CREATE TABLE family_limits (
    -- The link's
    id TEXT PRIMARY KEY,
    peer_name TEXT NOT NULL,
    state_json TEXT NOT NULL,
    created_at TEXT NOT NULL,
    -- When the guardian was last heard from
    updated_at TEXT NOT NULL
  );
  ${syncTriggersSql(['family_limits'])}
  CREATE TRIGGER family_limits_travel AFTER UPDATE OF state_json, last_seen_at ON family_links
  WHEN new.role = 'child' AND new.state_json != '{}'
  BEGIN
    INSERT OR REPLACE INTO family_limits
    VALUES (new.id, new.peer_name, new.state_json, new.created_at, ifnull(new.last_seen_at, new.created_at));
  END;
  UPDATE family_links SET state_json = state_json;
  `,

  // 23: who wrote the accounts, numbers and addresses that vorls have told
  `
  CREATE TABLE payee_sources (
    id TEXT PRIMARY KEY,
    vorl_id TEXT NOT NULL,
    -- How it ends: not everybody writes a number's country.
    ending TEXT NOT NULL,
    written TEXT NOT NULL,
    origin TEXT NOT NULL,
    author TEXT NOT NULL,
    is_private INTEGER NOT NULL,
    created_at TEXT NOT NULL
  );
  CREATE INDEX payee_sources_by_ending ON payee_sources (ending);
  ${syncTriggersSql(['payee_sources'])}
  `,
  // 24: a routine's runs take back nothing that its owner decided on another device
  `
  ALTER TABLE routines ADD COLUMN decided_at TEXT;
  CREATE TRIGGER routines_decided
  AFTER UPDATE OF title, instructions, schedule_json, timezone, status, notify ON routines
  WHEN new.decided_at IS old.decided_at AND new.status != 'completed'
    AND (new.title, new.instructions, new.schedule_json, new.timezone, new.status, new.notify)
      IS NOT (old.title, old.instructions, old.schedule_json, old.timezone, old.status, old.notify)
  BEGIN
    UPDATE routines SET decided_at = max(
      strftime('%Y-%m-%dT%H:%M:%fZ', 'now'),
      strftime('%Y-%m-%dT%H:%M:%fZ', ifnull(old.decided_at, old.created_at), '+0.001 seconds')
    ) WHERE id = new.id;
  END;
  `,

  // 25: when each part of a vorl was edited last
  `
  ALTER TABLE vorls ADD COLUMN edited_json TEXT NOT NULL DEFAULT '{}';
  `,
];

/**
 * The version is the number of scripts, so it rises by itself when one is added at the end: 25
 * scripts make version 25, and the script at index 24 leads there from 24. Because a database
 * stores only this number, not which scripts it ran, taking one out, joining two or changing their
 * order would make stored numbers stand for other tables than the database has. The indexes in
 * indexes.ts aren't counted, so adding one there leaves the version as it is.
 */
export const SCHEMA_VERSION = SCHEMA_SCRIPTS.length;
