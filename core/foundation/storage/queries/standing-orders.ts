/*
 * Stores routines and triggers and reads them back through the one `db` handle that these methods
 * share. Writers bind a record's fields by position, so the values must keep the order of the
 * columns in the SQL. A schedule goes in as JSON text and `notify` as 0 or 1, and the row mappers
 * turn rows back into records. Updates match by id alone and change nothing when no row has it.
 */
import type { Routine, Trigger } from '../../vocabulary/records.ts';
import type { Database } from '../database.ts';
import { recordOrNull, routineFromRow, toJsonText, triggerFromRow } from '../row-mapping.ts';

/** Routines and triggers. */
export function standingOrderQueries(db: Database) {
  return {
    insertRoutine(routine: Routine): void {
      db.run(
        `INSERT INTO routines (id, vorl_id, title, instructions, owner_request, schedule_json, timezone, status,
         notify, next_run_at, last_run_at, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
        routine.id,
        routine.vorlId,
        routine.title,
        routine.instructions,
        routine.ownerRequest,
        toJsonText(routine.schedule),
        routine.timezone,
        routine.status,
        Number(routine.notify),
        routine.nextRunAt,
        routine.lastRunAt,
        routine.createdAt,
      );
    },

    // Overwrites all the listed columns, so the caller must pass a whole record and not just the
    // changed fields. `vorl_id` and `created_at` aren't among them and stay as inserted.
    updateRoutine(routine: Routine): void {
      db.run(
        `UPDATE routines SET title = ?, instructions = ?, owner_request = ?, schedule_json = ?, timezone = ?,
         status = ?, notify = ?, next_run_at = ?, last_run_at = ?
       WHERE id = ?`,
        routine.title,
        routine.instructions,
        routine.ownerRequest,
        toJsonText(routine.schedule),
        routine.timezone,
        routine.status,
        Number(routine.notify),
        routine.nextRunAt,
        routine.lastRunAt,
        routine.id,
      );
    },

    getRoutine(id: string): Routine | null {
      return recordOrNull(db.get('SELECT * FROM routines WHERE id = ?', id), routineFromRow);
    },

    /** With the note of when it last ran on this device. */
    deleteRoutine(id: string): void {
      // Both rows go or neither does. The key has to be spelled as `ROW_KEYS.ranHere` plus the id,
      // so routine `r1` has its note under `ran:r1`.
      db.transaction(() => {
        db.run('DELETE FROM routines WHERE id = ?', id);
        db.run('DELETE FROM kv WHERE key = ?', `ran:${id}`);
      });
    },

    listRoutines(vorlId: string): Routine[] {
      return db
        .all('SELECT * FROM routines WHERE vorl_id = ? ORDER BY created_at', vorlId)
        .map(routineFromRow);
    },

    /** Every vorl's routines whose time has come, the longest overdue first. */
    dueRoutines(now: string): Routine[] {
      // Times are compared as text, so `now` must have the format of the stored ones. A routine
      // due exactly at `now` counts, and one whose `next_run_at` is null doesn't, since a
      // comparison with NULL isn't true in SQL.
      return db
        .all("SELECT * FROM routines WHERE status = 'active' AND next_run_at <= ? ORDER BY next_run_at", now)
        .map(routineFromRow);
    },

    insertTrigger(trigger: Trigger): void {
      db.run(
        `INSERT INTO triggers (id, vorl_id, title, instructions, secret, status, last_fired_at, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
        trigger.id,
        trigger.vorlId,
        trigger.title,
        trigger.instructions,
        trigger.secret,
        trigger.status,
        trigger.lastFiredAt,
        trigger.createdAt,
      );
    },

    /** The secret never changes. */
    updateTrigger(trigger: Trigger): void {
      // `last_fired_at` is taken from the record as it is, so an outdated copy puts an older time
      // back.
      db.run(
        'UPDATE triggers SET title = ?, instructions = ?, status = ?, last_fired_at = ? WHERE id = ?',
        trigger.title,
        trigger.instructions,
        trigger.status,
        trigger.lastFiredAt,
        trigger.id,
      );
    },

    getTrigger(id: string): Trigger | null {
      return recordOrNull(db.get('SELECT * FROM triggers WHERE id = ?', id), triggerFromRow);
    },

    deleteTrigger(id: string): void {
      db.run('DELETE FROM triggers WHERE id = ?', id);
    },

    listTriggers(vorlId: string): Trigger[] {
      return db
        .all('SELECT * FROM triggers WHERE vorl_id = ? ORDER BY created_at', vorlId)
        .map(triggerFromRow);
    },
  };
}
