/*
 * Stores owners and their vorls, and finds them by id, by handle or through each other. What can
 * be edited of a vorl comes from `partsOf`, from which both the insert and the update build their
 * SQL, so a column added there is written by both. The update also compares these parts with the
 * stored row and stamps the changed ones in `edited_json`.
 */
import { recordIn } from '../../text/json.ts';
import type { Owner, Vorl } from '../../vocabulary/records.ts';
import type { Database, Row } from '../database.ts';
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

    // Overwrites all but the id and the creation time, so the caller hands in the full record;
    // missing prefs are stored as an empty object.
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
      // For an unknown vorl the inner query gives NULL, which equals no id, so no owner is found.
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
      const { id, ownerId, createdAt, updatedAt } = vorl;
      const made = { id, owner_id: ownerId, created_at: createdAt, updated_at: updatedAt };
      const row: Row = { ...partsOf(vorl), ...made };
      const names = Object.keys(row);
      // Arrays in a template string are joined by commas: the names a and b give "a,b" and "?,?".
      // Keys and values of one object come in the same order, so each value meets its column.
      db.run(`INSERT INTO vorls (${names}) VALUES (${names.map(() => '?')})`, ...Object.values(row));
    },

    /** Notes for other devices when each part was edited. */
    updateVorl(vorl: Vorl): void {
      // Parts are compared in the form in which they are stored, JSON as text and `boost` as 0 or
      // 1. A part in another form would count as edited on every update.
      const parts = partsOf(vorl);
      // With no stored row every part counts as changed, but the UPDATE below then matches
      // nothing.
      const before = db.get('SELECT * FROM vorls WHERE id = ?', vorl.id) ?? {};
      const edited = recordIn(String(before.edited_json));
      // By a clock that is behind, too, this is the later edit.
      const now = [vorl.updatedAt, ...Object.values(edited).map((at) => `${at}+`)].sort().at(-1);
      // All parts changed in one call share a stamp. If the update says "10:00" and an older stamp
      // is "12:00", the sorted list ends in "12:00+", which as text comes after "12:00"; an update
      // at "13:00" is used as it is. Unchanged parts keep their old stamps.
      for (const part of Object.keys(parts)) if (parts[part] !== before[part]) edited[part] = now;
      const row: Row = { ...parts, updated_at: vorl.updatedAt, edited_json: toJsonText(edited) };
      const settings = Object.keys(row).map((name) => `${name} = ?`);
      // The id comes last because its placeholder stands after those of the settings.
      db.run(`UPDATE vorls SET ${settings} WHERE id = ?`, ...Object.values(row), vorl.id);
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

/** What an owner can change of a vorl. */
const partsOf = (vorl: Vorl): Row => ({
  name: vorl.name,
  handle: vorl.handle,
  look_json: toJsonText(vorl.look),
  tone: vorl.tone,
  instructions: vorl.instructions,
  responsibilities_json: toJsonText(vorl.responsibilities),
  bio: vorl.bio,
  status: vorl.status,
  proactive_json: toJsonText(vorl.proactive),
  boost: Number(vorl.boost),
  voice: vorl.voice,
});
