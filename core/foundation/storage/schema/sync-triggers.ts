/** The tables whose rows travel between an owner's devices, parents before children. */
export const SYNCED_TABLES = [
  'owners',
  'vorls',
  'chat_groups',
  'chat_group_members',
  'messages',
  'notes',
  'rules',
  'routines',
  'tasks',
  'entitlements',
  'activity_days',
  'sparkles',
  'learning_switch',
  'lesson_tombstones',
  'documents',
  'read_marks',
  'family_limits',
  'payee_sources',
] as const;

export type SyncedTable = (typeof SYNCED_TABLES)[number];

/** The synced tables that were there when syncing came. */
export const FIRST_SYNCED_TABLES: SyncedTable[] = [
  'owners',
  'vorls',
  'messages',
  'notes',
  'rules',
  'routines',
  'tasks',
];

/** Triggers that journal each change of these tables in `sync_log`, while syncing is on. */
export function syncTriggersSql(tables: readonly SyncedTable[]): string {
  return tables
    .flatMap((table) => [
      triggerSql(table, 'insert', 'new', 'put'),
      triggerSql(table, 'update', 'new', 'put'),
      triggerSql(table, 'delete', 'old', 'del'),
    ])
    .join('\n');
}

function triggerSql(table: SyncedTable, change: string, row: 'new' | 'old', op: 'put' | 'del'): string {
  return `
    CREATE TRIGGER sync_${table}_${change} AFTER ${change} ON ${table}
    WHEN (SELECT value FROM sync_state WHERE key = 'enabled') = '1'
      AND (SELECT value FROM sync_state WHERE key = 'applying') = '0'
    BEGIN
      INSERT INTO sync_log (tbl, row_id, op, at)
      VALUES ('${table}', ${row}.id, '${op}', strftime('%Y-%m-%dT%H:%M:%fZ', 'now'));
    END;`;
}

/**
 * An edit made here is dated after the row's last known one. By the clock alone it would lose everywhere else, when this
 * clock is behind or another device's ahead, and the devices would never be the same again.
 */
export const LATER_THAN_KNOWN = `
  CREATE TRIGGER sync_log_later AFTER INSERT ON sync_log
  WHEN new.origin IS NULL AND new.at <= (${lastKnown('at')})
  BEGIN
    UPDATE sync_log SET at = (${lastKnown("strftime('%Y-%m-%dT%H:%M:%fZ', at, '+0.001 seconds')")})
    WHERE seq = new.seq;
  END;`;

function lastKnown(value: string): string {
  return `SELECT ${value} FROM sync_log WHERE tbl = new.tbl AND row_id = new.row_id AND seq < new.seq
    ORDER BY seq DESC LIMIT 1`;
}
