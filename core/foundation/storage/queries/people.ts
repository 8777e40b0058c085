import type { Owner, Vorl } from '../../vocabulary/records.ts';
import type { Database } from '../database.ts';
import { ownerFromRow, recordOrNull, toJsonText, vorlFromRow } from '../row-mapping.ts';

/** Owners and their vorls. */
export function peopleQueries(db: Database) {
  return {
    insertOwner(owner: Owner): void {
      db.run(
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
    },

    updateOwner(owner: Owner): void {
      db.run(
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
    },

    getOwner(id: string): Owner | null {
      return recordOrNull(db.get('SELECT * FROM owners WHERE id = ?', id), ownerFromRow);
    },

    ownerOfVorl(vorlId: string): Owner | null {
      const row = db.get('SELECT * FROM owners WHERE id = (SELECT owner_id FROM vorls WHERE id = ?)', vorlId);
      return recordOrNull(row, ownerFromRow);
    },

    getOwnerByHandle(handle: string): Owner | null {
      return recordOrNull(db.get('SELECT * FROM owners WHERE handle = ?', handle), ownerFromRow);
    },

    listOwners(): Owner[] {
      return db.all('SELECT * FROM owners ORDER BY created_at').map(ownerFromRow);
    },

    insertVorl(vorl: Vorl): void {
      db.run(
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
    },

    updateVorl(vorl: Vorl): void {
      db.run(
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
    },

    getVorl(id: string): Vorl | null {
      return recordOrNull(db.get('SELECT * FROM vorls WHERE id = ?', id), vorlFromRow);
    },

    getVorlByHandle(handle: string): Vorl | null {
      return recordOrNull(db.get('SELECT * FROM vorls WHERE handle = ?', handle), vorlFromRow);
    },

    /** Without an owner: everybody's. */
    listVorls(ownerId?: string): Vorl[] {
      const rows = ownerId
        ? db.all('SELECT * FROM vorls WHERE owner_id = ? ORDER BY created_at', ownerId)
        : db.all('SELECT * FROM vorls ORDER BY created_at');
      return rows.map(vorlFromRow);
    },
  };
}
