// SQLite uses an index over one of these only for a query that spells it out in the same way.

export const IS_CARD = "kind <> 'text'";

export const CARD_STATUS = "iif(json_valid(data_json), json_extract(data_json, '$.status'), NULL)";

/** An owner's message that may still wait for its answer. */
export const MAYBE_PENDING = `role = 'owner' AND instr(data_json, '"pending":true') > 0`;

/**
 * What keeps a database of years as quick as a new one. Indexes change no data, so they are made when the
 * database is opened and don't count towards its version, which other devices compare with their own.
 */
export const INDEXES = `
  CREATE INDEX IF NOT EXISTS messages_cards ON messages (vorl_id, kind, created_at) WHERE ${IS_CARD};
  CREATE INDEX IF NOT EXISTS messages_cards_by_status ON messages (vorl_id, kind, ${CARD_STATUS}, created_at)
    WHERE ${IS_CARD};
  CREATE INDEX IF NOT EXISTS messages_by_task ON messages (vorl_id, task_id, created_at) WHERE task_id IS NOT NULL;
  CREATE INDEX IF NOT EXISTS messages_by_author ON messages (author_id) WHERE author_id IS NOT NULL;
  CREATE INDEX IF NOT EXISTS messages_of_owner ON messages (vorl_id, created_at, kind) WHERE role = 'owner';
  CREATE INDEX IF NOT EXISTS messages_pending ON messages (vorl_id, created_at) WHERE ${MAYBE_PENDING};
  CREATE INDEX IF NOT EXISTS tasks_by_vorl_and_status ON tasks (vorl_id, status, created_at);
  CREATE INDEX IF NOT EXISTS tasks_by_origin ON tasks (vorl_id, origin, created_at);
  CREATE INDEX IF NOT EXISTS approvals_by_time ON approvals (vorl_id, created_at);
  CREATE INDEX IF NOT EXISTS approvals_by_status ON approvals (vorl_id, status, created_at);
  CREATE INDEX IF NOT EXISTS approvals_by_task ON approvals (task_id, created_at);
  CREATE INDEX IF NOT EXISTS inbox_items_by_arrival ON inbox_items (vorl_id, received_at, id);
  CREATE INDEX IF NOT EXISTS inbox_items_waiting ON inbox_items (vorl_id, status, importance, received_at, id);
  CREATE INDEX IF NOT EXISTS notes_by_time ON notes (vorl_id, kind, updated_at);
`;
