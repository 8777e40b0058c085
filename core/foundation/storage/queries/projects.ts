/*
 * Stores projects in `tasks` and the log of their work in `activity`. A helper is a task as well,
 * tied to the project it works for by `parent_id`. Lists of statuses travel as one JSON text that
 * `json_each` unpacks in the query, so the SQL is the same for any number of them. Where a limit
 * should keep the newest rows, the query sorts downwards by time and then id.
 */
import type { TaskOrigin, TaskStatus } from '../../vocabulary/project-statuses.ts';
import type { Activity, Task } from '../../vocabulary/records.ts';
import type { Database } from '../database.ts';
import { activityFromRow, recordOrNull, taskFromRow, toJsonText } from '../row-mapping.ts';

/** Projects, and the log of what they did. */
export function projectQueries(db: Database) {
  return {
    insertTask(task: Task): void {
      db.run(
        `INSERT INTO tasks (id, vorl_id, parent_id, title, goal, origin, origin_ref, owner_request, mode, status,
         waiting_json, result, error, steps, denials, created_at, started_at, updated_at, completed_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
        task.id,
        task.vorlId,
        task.parentId,
        task.title,
        task.goal,
        task.origin,
        task.originRef,
        task.ownerRequest,
        task.mode,
        task.status,
        task.waiting && toJsonText(task.waiting),
        task.result,
        task.error,
        task.steps,
        task.denials,
        task.createdAt,
        task.startedAt,
        task.updatedAt,
        task.completedAt,
      );
    },

    /** What asked for the project, and how it runs, never changes. */
    updateTask(task: Task): void {
      // Every column named here is overwritten, so the caller hands in the whole task. A null
      // `waiting` goes in as NULL and clears what the project waited for.
      db.run(
        `UPDATE tasks SET title = ?, goal = ?, status = ?, waiting_json = ?, result = ?, error = ?, steps = ?,
         denials = ?, started_at = ?, updated_at = ?, completed_at = ?
       WHERE id = ?`,
        task.title,
        task.goal,
        task.status,
        task.waiting && toJsonText(task.waiting),
        task.result,
        task.error,
        task.steps,
        task.denials,
        task.startedAt,
        task.updatedAt,
        task.completedAt,
        task.id,
      );
    },

    getTask(id: string): Task | null {
      return recordOrNull(db.get('SELECT * FROM tasks WHERE id = ?', id), taskFromRow);
    },

    /** The project that a helper works for, or the project itself. */
    mainProjectOf<Given extends Task | null>(task: Given): Task | Given {
      // Goes up one step only; a parent's own parent isn't looked for. Null, a task without a
      // parent and one whose parent is no longer stored all come back as given.
      const parent = task?.parentId && db.get('SELECT * FROM tasks WHERE id = ?', task.parentId);
      return parent ? taskFromRow(parent) : task;
    },

    /** The vorl's projects, newest first; only those in one of the statuses, if any are given. */
    listTasks(
      vorlId: string,
      { statuses = [], limit = 200 }: { statuses?: TaskStatus[]; limit?: number } = {},
    ): Task[] {
      // An empty list means no filter. DISTINCT matters because of the join: a status given twice
      // would otherwise return each of its projects twice. CROSS JOIN makes SQLite go through the
      // wanted statuses first and look up the vorl's tasks for each.
      const rows =
        statuses.length > 0
          ? db.all(
              `SELECT tasks.* FROM (SELECT DISTINCT value FROM json_each(?)) AS wanted
             CROSS JOIN tasks ON vorl_id = ? AND status = wanted.value
             ORDER BY created_at DESC, tasks.id DESC LIMIT ?`,
              toJsonText(statuses),
              vorlId,
              limit,
            )
          : db.all(
              'SELECT * FROM tasks WHERE vorl_id = ? ORDER BY created_at DESC, id DESC LIMIT ?',
              vorlId,
              limit,
            );
      return rows.map(taskFromRow);
    },

    /** Every vorl's projects in one of the statuses, oldest first. */
    tasksWithStatus(statuses: TaskStatus[]): Task[] {
      // An empty list finds nothing here, while `listTasks` takes it as no filter. IN tests each
      // row once, so a repeated status does no harm.
      return db
        .all(
          'SELECT * FROM tasks WHERE status IN (SELECT value FROM json_each(?)) ORDER BY created_at, id',
          toJsonText(statuses),
        )
        .map(taskFromRow);
    },

    lastTaskWithOrigin(vorlId: string, origin: TaskOrigin): Task | null {
      // Finished projects count too: the status isn't looked at.
      const newest = db.get(
        'SELECT * FROM tasks WHERE vorl_id = ? AND origin = ? ORDER BY created_at DESC, id DESC LIMIT 1',
        vorlId,
        origin,
      );
      return recordOrNull(newest, taskFromRow);
    },

    insertActivity(activity: Activity): void {
      db.run(
        `INSERT INTO activity (id, vorl_id, task_id, type, summary, data_json, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
        activity.id,
        activity.vorlId,
        activity.taskId,
        activity.type,
        activity.summary,
        toJsonText(activity.data),
        activity.createdAt,
      );
    },

    /** The beginning of a project's log, or the end of a vorl's; both oldest first. */
    listActivity({
      taskId,
      vorlId,
      since = '',
      limit = 200,
    }: {
      taskId?: string;
      vorlId?: string;
      /** Only a vorl's can begin later than at the start. */
      since?: string;
      limit?: number;
    }): Activity[] {
      // A task id wins over a vorl id, and `since` is then ignored. With 300 entries and a limit
      // of 200, a project's log gives entries 1 to 200, and a vorl's gives 101 to 300.
      if (taskId) {
        return db
          .all('SELECT * FROM activity WHERE task_id = ? ORDER BY created_at, id LIMIT ?', taskId, limit)
          .map(activityFromRow);
      }
      // Sorted downwards so that the limit keeps the latest entries, then reversed to read oldest
      // first. An empty `since` sorts before every time and so sets no bound. Without either id,
      // NULL is compared, which matches no row, and the list is empty.
      return db
        .all(
          `SELECT * FROM activity WHERE vorl_id = ? AND created_at >= ?
           ORDER BY created_at DESC, id DESC LIMIT ?`,
          vorlId ?? null,
          since,
          limit,
        )
        .map(activityFromRow)
        .reverse();
    },

    /** What the project last did. */
    lastActivity(taskId: string): Activity | null {
      // Entries of other types are passed over, even if they are newer.
      const newest = db.get(
        `SELECT * FROM activity WHERE task_id = ? AND type IN ('tool', 'progress')
       ORDER BY created_at DESC, id DESC LIMIT 1`,
        taskId,
      );
      return recordOrNull(newest, activityFromRow);
    },
  };
}
