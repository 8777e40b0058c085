import { listIn, recordIn } from '../../text/json.ts';
import type { Database } from '../database.ts';

/** Small settings, cursors and marks, by key. */
export function settingQueries(db: Database) {
  return {
    getKv(key: string): string | null {
      return db.get<{ value: string }>('SELECT value FROM kv WHERE key = ?', key)?.value ?? null;
    },

    /** Those whose keys begin so. */
    listKv(prefix: string): { key: string; value: string }[] {
      return db.all(
        'SELECT key, value FROM kv WHERE key >= ? AND key < ? ORDER BY key',
        prefix,
        `${prefix}\u{10ffff}`,
      );
    },

    setKv(key: string, value: string): void {
      db.run(
        'INSERT INTO kv (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value',
        key,
        value,
      );
    },

    /** The object that `setKvJson` kept; an empty one when there is none. */
    getKvRecord(key: string): Record<string, unknown> {
      return recordIn(this.getKv(key) ?? '{}');
    },

    /** The list that `setKvJson` kept; an empty one when there is none. */
    getKvList<Item>(key: string): Item[] {
      return listIn(this.getKv(key) ?? '[]') as Item[];
    },

    setKvJson(key: string, value: object): void {
      this.setKv(key, JSON.stringify(value));
    },

    deleteKv(key: string): void {
      db.run('DELETE FROM kv WHERE key = ?', key);
    },
  };
}
