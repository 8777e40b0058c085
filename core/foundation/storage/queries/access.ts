/*
 * Reads and writes the tables `secrets`, `plugins` and `folder_grants` through one `Database`.
 * Records go in as bound values and come out through the row mappers. The methods share no state
 * but `db`, and each runs a single statement, so a caller who needs several to hold together wraps
 * them in `db.transaction`. While the database counts as full, the writes throw `DiskFull` and the
 * reads go on.
 */
import type { FolderAccess, FolderGrant, Plugin, SecretRecord } from '../../vocabulary/records.ts';
import type { Database } from '../database.ts';
import {
  folderGrantFromRow,
  pluginFromRow,
  recordOrNull,
  secretFromRow,
  toJsonText,
} from '../row-mapping.ts';

/** What the owner has given a vorl: secrets (sealed, so only the Vault calls those), apps and shared folders. */
export function accessQueries(db: Database) {
  // None of these methods uses `this`, so they also work when they are spread into another object.
  return {
    insertSecret(secret: SecretRecord): void {
      // The values are bound by position and must follow the column list: two texts that swap
      // places would be stored without an error.
      db.run(
        `INSERT INTO secrets (id, vorl_id, name, kind, origin, username, ciphertext, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
        secret.id,
        secret.vorlId,
        secret.name,
        secret.kind,
        secret.origin,
        secret.username,
        secret.ciphertext,
        secret.createdAt,
      );
    },

    getSecret(id: string): SecretRecord | null {
      return recordOrNull(db.get('SELECT * FROM secrets WHERE id = ?', id), secretFromRow);
    },

    getSecretByName(vorlId: string, name: string): SecretRecord | null {
      // The name is looked up within one vorl, so another vorl's secret of the same name isn't
      // found here.
      const row = db.get('SELECT * FROM secrets WHERE vorl_id = ? AND name = ?', vorlId, name);
      return recordOrNull(row, secretFromRow);
    },

    listSecrets(vorlId: string): SecretRecord[] {
      return db.all('SELECT * FROM secrets WHERE vorl_id = ? ORDER BY created_at', vorlId).map(secretFromRow);
    },

    deleteSecret(id: string): void {
      db.run('DELETE FROM secrets WHERE id = ?', id);
    },

    insertPlugin(plugin: Plugin): void {
      // `enabled` is turned into 1 or 0, because `bound` throws a `TypeError` on a boolean.
      db.run(
        `INSERT INTO plugins (id, vorl_id, name, title, description, source, root, servers_json, skills_json,
         effects_json, enabled, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
        plugin.id,
        plugin.vorlId,
        plugin.name,
        plugin.title,
        plugin.description,
        plugin.source,
        plugin.root,
        toJsonText(plugin.servers),
        toJsonText(plugin.skills),
        toJsonText(plugin.effects),
        Number(plugin.enabled),
        plugin.createdAt,
      );
    },

    /** The name and where the app came from never change. */
    updatePlugin(plugin: Plugin): void {
      // `vorl_id` and `created_at` aren't written either, so a change to them in the record is not
      // stored. The id is bound last, for the WHERE.
      db.run(
        `UPDATE plugins SET title = ?, description = ?, servers_json = ?, skills_json = ?, effects_json = ?,
         enabled = ?
       WHERE id = ?`,
        plugin.title,
        plugin.description,
        toJsonText(plugin.servers),
        toJsonText(plugin.skills),
        toJsonText(plugin.effects),
        Number(plugin.enabled),
        plugin.id,
      );
    },

    getPlugin(id: string): Plugin | null {
      return recordOrNull(db.get('SELECT * FROM plugins WHERE id = ?', id), pluginFromRow);
    },

    listPlugins(vorlId: string): Plugin[] {
      // The id settles the order of two made at the same moment, so the list comes out the same
      // each time.
      return db
        .all('SELECT * FROM plugins WHERE vorl_id = ? ORDER BY created_at, id', vorlId)
        .map(pluginFromRow);
    },

    deletePlugin(id: string): void {
      db.run('DELETE FROM plugins WHERE id = ?', id);
    },

    insertFolderGrant(grant: FolderGrant): void {
      db.run(
        'INSERT INTO folder_grants (id, vorl_id, path, label, access, created_at) VALUES (?, ?, ?, ?, ?, ?)',
        grant.id,
        grant.vorlId,
        grant.path,
        grant.label,
        grant.access,
        grant.createdAt,
      );
    },

    getFolderGrant(id: string): FolderGrant | null {
      return recordOrNull(db.get('SELECT * FROM folder_grants WHERE id = ?', id), folderGrantFromRow);
    },

    listFolderGrants(vorlId: string): FolderGrant[] {
      return db
        .all('SELECT * FROM folder_grants WHERE vorl_id = ? ORDER BY created_at, id', vorlId)
        .map(folderGrantFromRow);
    },

    setFolderAccess(id: string, access: FolderAccess): void {
      // The SQL takes the access first and the id second, the reverse of this method's parameters.
      db.run('UPDATE folder_grants SET access = ? WHERE id = ?', access, id);
    },

    deleteFolderGrant(id: string): void {
      db.run('DELETE FROM folder_grants WHERE id = ?', id);
    },
  };
}
