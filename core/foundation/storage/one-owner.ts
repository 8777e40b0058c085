import type { Database } from './database.ts';

/** Their rows name in their ids whose they are and what for, so of two alike one stays. */
const EARNED = ['entitlements', 'activity_days', 'sparkles'];

/**
 * Devices that each welcomed their owner before they met bring two owners together who are one person. The first keeps
 * all that belongs to the others. Every device comes to the same end by itself, so only the moved rows travel.
 */
export function keepOneOwner(db: Database): void {
  const kept = db.get<{ id: string }>('SELECT id FROM owners ORDER BY created_at, id LIMIT 1')?.id;
  if (!kept) return;
  const owned = ['vorls', 'chat_groups', ...EARNED].map((table) => `SELECT owner_id AS id FROM ${table}`);
  const others = db.all<{ id: string }>(
    `SELECT id FROM (SELECT id FROM owners UNION ${owned.join(' UNION ')}) WHERE id <> ?`,
    kept,
  );
  for (const { id } of others) db.transaction(() => give(db, id, kept));
}

/** Damaged ones count as none: they would keep the whole database from opening. */
const prefsOf = (owner: string) => `iif(json_valid(${owner}.prefs_json), ${owner}.prefs_json, '{}')`;

function give(db: Database, from: string, to: string): void {
  for (const table of ['vorls', 'chat_groups'])
    db.run(`UPDATE ${table} SET owner_id = ? WHERE owner_id = ?`, to, from);
  for (const table of EARNED) {
    db.run(
      `UPDATE OR IGNORE ${table} SET owner_id = ?, id = replace(id, ?, ?) WHERE owner_id = ?`,
      ...[to, from, to, from],
    );
    db.run(`DELETE FROM ${table} WHERE owner_id = ?`, from);
  }
  db.run(
    `UPDATE owners SET country = ifnull(owners.country, other.country), currency = ifnull(owners.currency, other.currency),
       locale = ifnull(owners.locale, other.locale),
       prefs_json = json_patch(${prefsOf('other')}, ${prefsOf('owners')})
     FROM (SELECT * FROM owners WHERE id = ?) AS other WHERE owners.id = ?`,
    from,
    to,
  );
  db.run('DELETE FROM owners WHERE id = ?', from);
  db.run("DELETE FROM sync_log WHERE tbl = 'owners' AND row_id = ?", from);
}
