/*
 * Stores reminders in one table and turns its rows back into the objects that the rest works with.
 * Reads share one SELECT whose aliases match the field names, and most pass through
 * reminderFromRow. The schedule and the chosen vorl share a single JSON column, written by
 * scheduleJson and taken apart on reading. Times are ISO strings in UTC, so the database can sort
 * and compare them as text.
 */
import type { Database } from '../../../foundation/storage/database.ts';
import type { FamilyReminder, ReminderSchedule } from '../relay/messages.ts';

/**
 * A row as selected: schedule is still JSON text here, with the vorlId inside it.
 */
type ReminderRow = Omit<FamilyReminder, 'schedule' | 'vorlId'> & { linkId: string; schedule: string };

const REMINDERS = `SELECT id, link_id AS linkId, text, schedule_json AS schedule, status, next_run_at AS nextRunAt,
  last_run_at AS lastRunAt, from_name AS fromName, created_at AS createdAt, updated_at AS updatedAt
  FROM family_reminders`;

/** Both devices keep a link's reminders: the guardian's to change them, the child's to say them while alone. */
export class ReminderRows {
  readonly #db: Database;

  constructor(db: Database) {
    this.#db = db;
  }

  /** Oldest first. */
  of(linkId: string): FamilyReminder[] {
    // Reminders created in the same millisecond keep the order in which they were inserted,
    // through rowid.
    const rows = this.#db.all<ReminderRow>(
      `${REMINDERS} WHERE link_id = ? ORDER BY created_at, rowid`,
      linkId,
    );
    return rows.map(reminderFromRow);
  }

  get(linkId: string, id: string): FamilyReminder | undefined {
    const row = this.#db.get<ReminderRow>(`${REMINDERS} WHERE link_id = ? AND id = ?`, linkId, id);
    return row && reminderFromRow(row);
  }

  /**
   * Looks by id alone, for a caller that knows the reminder but not its link.
   */
  linkOf(id: string): string | undefined {
    return this.#db.get<ReminderRow>(`${REMINDERS} WHERE id = ?`, id)?.linkId;
  }

  /** Those that this device should have said by now, earliest first. */
  due(now: Date): { linkId: string; reminder: FamilyReminder }[] {
    // A null next_run_at matches no comparison, so done and paused reminders stay out on that
    // ground as well.
    const rows = this.#db.all<ReminderRow>(
      `${REMINDERS} WHERE status = 'active' AND next_run_at <= ?
       AND link_id IN (SELECT id FROM family_links WHERE role = 'child' AND key != '') ORDER BY next_run_at`,
      now.toISOString(),
    );
    return rows.map((row) => ({ linkId: row.linkId, reminder: reminderFromRow(row) }));
  }

  /**
   * Inserts, or overwrites the row that has this id. On a conflict link_id and created_at keep
   * their first values, which leaves the order of the list unchanged.
   */
  save(linkId: string, reminder: FamilyReminder): void {
    const { id, text, nextRunAt, lastRunAt, status, fromName, createdAt, updatedAt } = reminder;
    this.#db.run(
      `INSERT INTO family_reminders
         (id, link_id, text, schedule_json, next_run_at, last_run_at, status, from_name, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (id) DO UPDATE SET text = excluded.text, schedule_json = excluded.schedule_json,
         next_run_at = excluded.next_run_at, last_run_at = excluded.last_run_at, status = excluded.status,
         from_name = excluded.from_name, updated_at = excluded.updated_at`,
      ...[
        id,
        linkId,
        text,
        scheduleJson(reminder),
        nextRunAt,
        lastRunAt,
        status,
        fromName,
        createdAt,
        updatedAt,
      ],
    );
  }

  delete(linkId: string, id: string): void {
    this.#db.run('DELETE FROM family_reminders WHERE link_id = ? AND id = ?', linkId, id);
  }
}

/** When it is said, and by whom. */
export const scheduleJson = ({ schedule, vorlId }: FamilyReminder): string =>
  JSON.stringify({ ...schedule, vorlId: vorlId || undefined });

/**
 * JSON.parse keeps the order of keys and scheduleJson puts vorlId last, so a row read back gives
 * the same string again. replaceChildReminders needs that to see that a schedule is unchanged.
 */
function reminderFromRow({ linkId: _, schedule: stored, ...reminder }: ReminderRow): FamilyReminder {
  const { vorlId, ...schedule } = JSON.parse(stored);
  return { ...reminder, ...(vorlId && { vorlId }), schedule: schedule as ReminderSchedule };
}
