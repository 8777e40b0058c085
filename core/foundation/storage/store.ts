import { listIn, recordIn } from '../text/json.ts';
import type {
  Activity,
  Approval,
  Document,
  DocumentItem,
  Feedback,
  FolderAccess,
  FolderGrant,
  Message,
  MessageKind,
  Note,
  Plugin,
  Routine,
  Rule,
  SecretRecord,
  Task,
  TaskOrigin,
  TaskStatus,
  Trigger,
  UsageRow,
  UsageSummaryRow,
} from '../vocabulary/records.ts';
import { ChatStore } from './chat-store.ts';
import { searchNoteRows } from './note-search.ts';
import {
  activityFromRow,
  approvalFromRow,
  documentFromRow,
  documentItemFromRow,
  feedbackFromRow,
  folderGrantFromRow,
  noteFromRow,
  pluginFromRow,
  recordOrNull,
  routineFromRow,
  ruleFromRow,
  secretFromRow,
  taskFromRow,
  toJsonText,
  triggerFromRow,
} from './row-mapping.ts';

/** Everything Kelvo keeps: people and chats (`ChatStore`), and here their work, rules, memory and settings. */
export class Store extends ChatStore {
  // Projects

  insertTask(task: Task): void {
    this.db.run(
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
  }

  /** What asked for the project, and how it runs, never changes. */
  updateTask(task: Task): void {
    this.db.run(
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
  }

  getTask(id: string): Task | null {
    return recordOrNull(this.db.get('SELECT * FROM tasks WHERE id = ?', id), taskFromRow);
  }

  /** The vorl's projects, newest first; only those in one of the statuses, if any are given. */
  listTasks(
    vorlId: string,
    { statuses = [], limit = 200 }: { statuses?: TaskStatus[]; limit?: number } = {},
  ): Task[] {
    const rows =
      statuses.length > 0
        ? this.db.all(
            `SELECT tasks.* FROM (SELECT DISTINCT value FROM json_each(?)) AS wanted
             CROSS JOIN tasks ON vorl_id = ? AND status = wanted.value
             ORDER BY created_at DESC, tasks.id DESC LIMIT ?`,
            toJsonText(statuses),
            vorlId,
            limit,
          )
        : this.db.all(
            'SELECT * FROM tasks WHERE vorl_id = ? ORDER BY created_at DESC, id DESC LIMIT ?',
            vorlId,
            limit,
          );
    return rows.map(taskFromRow);
  }

  /** Every vorl's projects in one of the statuses, oldest first. */
  tasksWithStatus(statuses: TaskStatus[]): Task[] {
    return this.db
      .all(
        'SELECT * FROM tasks WHERE status IN (SELECT value FROM json_each(?)) ORDER BY created_at, id',
        toJsonText(statuses),
      )
      .map(taskFromRow);
  }

  lastTaskWithOrigin(vorlId: string, origin: TaskOrigin): Task | null {
    const newest = this.db.get(
      'SELECT * FROM tasks WHERE vorl_id = ? AND origin = ? ORDER BY created_at DESC, id DESC LIMIT 1',
      vorlId,
      origin,
    );
    return recordOrNull(newest, taskFromRow);
  }

  /** The project's cards of a kind, oldest first. */
  cardsOfTask(taskId: string, kind: MessageKind): Message[] {
    const task = this.db.get<{ vorl_id: string }>('SELECT vorl_id FROM tasks WHERE id = ?', taskId);
    return task ? this.findMessages(task.vorl_id, { kind, taskId }) : [];
  }

  // Documents

  /** A document saved again keeps its vorl, its project and the time it was made. */
  saveDocument(document: Document): void {
    this.db.run(
      `INSERT INTO documents (id, vorl_id, task_id, title, summary, body, sources_json, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (id) DO UPDATE SET title = excluded.title, summary = excluded.summary, body = excluded.body,
         sources_json = excluded.sources_json, updated_at = excluded.updated_at`,
      document.id,
      document.vorlId,
      document.taskId,
      document.title,
      document.summary,
      document.body,
      toJsonText(document.sources),
      document.createdAt,
      document.updatedAt,
    );
  }

  getDocument(id: string): Document | null {
    return recordOrNull(this.db.get('SELECT * FROM documents WHERE id = ?', id), documentFromRow);
  }

  getDocumentForTask(taskId: string): Document | null {
    const newest = this.db.get(
      'SELECT * FROM documents WHERE task_id = ? ORDER BY updated_at DESC, id DESC LIMIT 1',
      taskId,
    );
    return recordOrNull(newest, documentFromRow);
  }

  /** The latest first. */
  /** The same without the bodies. */
  listDocumentItems(vorlId: string, limit = 200): DocumentItem[] {
    return this.db
      .all(
        `SELECT id, vorl_id, task_id, title, summary, length(body) AS characters, created_at, updated_at
         FROM documents WHERE vorl_id = ? ORDER BY updated_at DESC, id DESC LIMIT ?`,
        vorlId,
        limit,
      )
      .map(documentItemFromRow);
  }

  hasDocuments(vorlId: string): boolean {
    return this.db.get('SELECT 1 FROM documents WHERE vorl_id = ? LIMIT 1', vorlId) !== undefined;
  }

  deleteDocument(id: string): void {
    this.db.run('DELETE FROM documents WHERE id = ?', id);
  }

  // Activity

  insertActivity(activity: Activity): void {
    this.db.run(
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
  }

  /** The beginning of a project's log, or the end of a vorl's; both oldest first. */
  listActivity({
    taskId,
    vorlId,
    limit = 200,
  }: {
    taskId?: string;
    vorlId?: string;
    limit?: number;
  }): Activity[] {
    if (taskId) {
      return this.db
        .all('SELECT * FROM activity WHERE task_id = ? ORDER BY created_at, id LIMIT ?', taskId, limit)
        .map(activityFromRow);
    }
    return this.db
      .all(
        'SELECT * FROM activity WHERE vorl_id = ? ORDER BY created_at DESC, id DESC LIMIT ?',
        vorlId ?? null,
        limit,
      )
      .map(activityFromRow)
      .reverse();
  }

  /** What the project last did. */
  lastActivity(taskId: string): Activity | null {
    const newest = this.db.get(
      `SELECT * FROM activity WHERE task_id = ? AND type IN ('tool', 'progress')
       ORDER BY created_at DESC, id DESC LIMIT 1`,
      taskId,
    );
    return recordOrNull(newest, activityFromRow);
  }

  // Approvals

  insertApproval(approval: Approval): void {
    this.db.run(
      `INSERT INTO approvals (id, vorl_id, task_id, call_id, tool, app, effect, kind, summary, details, reason,
         source, status, note, created_at, decided_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      approval.id,
      approval.vorlId,
      approval.taskId,
      approval.callId,
      approval.tool,
      approval.app,
      approval.effect,
      approval.kind,
      approval.summary,
      approval.details,
      approval.reason,
      approval.source,
      approval.status,
      approval.note,
      approval.createdAt,
      approval.decidedAt,
    );
  }

  /** Records the decision; what was asked never changes. */
  updateApproval(approval: Approval): void {
    this.db.run(
      'UPDATE approvals SET status = ?, note = ?, decided_at = ? WHERE id = ?',
      approval.status,
      approval.note,
      approval.decidedAt,
      approval.id,
    );
  }

  getApproval(id: string): Approval | null {
    return recordOrNull(this.db.get('SELECT * FROM approvals WHERE id = ?', id), approvalFromRow);
  }

  /** Newest first: all that are in the status, or the last 200 of any. */
  listApprovals(vorlId: string, status?: string): Approval[] {
    const rows = status
      ? this.db.all(
          'SELECT * FROM approvals WHERE vorl_id = ? AND status = ? ORDER BY created_at DESC',
          vorlId,
          status,
        )
      : this.db.all('SELECT * FROM approvals WHERE vorl_id = ? ORDER BY created_at DESC LIMIT 200', vorlId);
    return rows.map(approvalFromRow);
  }

  approvalsForTask(taskId: string): Approval[] {
    return this.db
      .all('SELECT * FROM approvals WHERE task_id = ? ORDER BY created_at', taskId)
      .map(approvalFromRow);
  }

  // Rules

  insertRule(rule: Rule): void {
    this.db.run(
      `INSERT INTO rules (id, vorl_id, effect, app, tool, level, note, created_at, match_json)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      rule.id,
      rule.vorlId,
      rule.effect,
      rule.app,
      rule.tool,
      rule.level,
      rule.note,
      rule.createdAt,
      rule.match && toJsonText(rule.match),
    );
  }

  updateRule(rule: Rule): void {
    this.db.run(
      'UPDATE rules SET effect = ?, app = ?, tool = ?, level = ?, note = ?, match_json = ? WHERE id = ?',
      rule.effect,
      rule.app,
      rule.tool,
      rule.level,
      rule.note,
      rule.match && toJsonText(rule.match),
      rule.id,
    );
  }

  getRule(id: string): Rule | null {
    return recordOrNull(this.db.get('SELECT * FROM rules WHERE id = ?', id), ruleFromRow);
  }

  deleteRule(id: string): void {
    this.db.run('DELETE FROM rules WHERE id = ?', id);
  }

  listRules(vorlId: string): Rule[] {
    return this.db.all('SELECT * FROM rules WHERE vorl_id = ? ORDER BY created_at', vorlId).map(ruleFromRow);
  }

  // Routines

  insertRoutine(routine: Routine): void {
    this.db.run(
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
  }

  updateRoutine(routine: Routine): void {
    this.db.run(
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
  }

  getRoutine(id: string): Routine | null {
    return recordOrNull(this.db.get('SELECT * FROM routines WHERE id = ?', id), routineFromRow);
  }

  deleteRoutine(id: string): void {
    this.db.run('DELETE FROM routines WHERE id = ?', id);
  }

  listRoutines(vorlId: string): Routine[] {
    return this.db
      .all('SELECT * FROM routines WHERE vorl_id = ? ORDER BY created_at', vorlId)
      .map(routineFromRow);
  }

  /** Every vorl's routines whose time has come, the longest overdue first. */
  dueRoutines(now: string): Routine[] {
    return this.db
      .all("SELECT * FROM routines WHERE status = 'active' AND next_run_at <= ? ORDER BY next_run_at", now)
      .map(routineFromRow);
  }

  // Triggers

  insertTrigger(trigger: Trigger): void {
    this.db.run(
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
  }

  /** The secret never changes. */
  updateTrigger(trigger: Trigger): void {
    this.db.run(
      'UPDATE triggers SET title = ?, instructions = ?, status = ?, last_fired_at = ? WHERE id = ?',
      trigger.title,
      trigger.instructions,
      trigger.status,
      trigger.lastFiredAt,
      trigger.id,
    );
  }

  getTrigger(id: string): Trigger | null {
    return recordOrNull(this.db.get('SELECT * FROM triggers WHERE id = ?', id), triggerFromRow);
  }

  deleteTrigger(id: string): void {
    this.db.run('DELETE FROM triggers WHERE id = ?', id);
  }

  listTriggers(vorlId: string): Trigger[] {
    return this.db
      .all('SELECT * FROM triggers WHERE vorl_id = ? ORDER BY created_at', vorlId)
      .map(triggerFromRow);
  }

  // Notes

  insertNote(note: Note): void {
    this.transaction(() => {
      this.db.run(
        `INSERT INTO notes (id, vorl_id, kind, content, source, created_at, updated_at)
         VALUES (?, ?, ?, ?, ?, ?, ?)`,
        note.id,
        note.vorlId,
        note.kind,
        note.content,
        note.source,
        note.createdAt,
        note.updatedAt,
      );
      this.indexNote(note.id);
    });
  }

  updateNote(note: Note): void {
    this.transaction(() => {
      this.db.run(
        'UPDATE notes SET kind = ?, content = ?, updated_at = ? WHERE id = ?',
        note.kind,
        note.content,
        note.updatedAt,
        note.id,
      );
      this.indexNote(note.id);
    });
  }

  deleteNote(id: string): void {
    this.transaction(() => {
      this.db.run('DELETE FROM notes WHERE id = ?', id);
      this.indexNote(id);
    });
  }

  /** Makes the note's words findable as they are stored now; whoever writes `notes` by its own SQL calls this. */
  indexNote(id: string): void {
    this.transaction(() => {
      this.db.run('DELETE FROM notes_fts WHERE note_id = ?', id);
      this.db.run(
        `INSERT INTO notes_fts (content, note_id, vorl_id)
         SELECT content, id, vorl_id FROM notes WHERE id = ?`,
        id,
      );
    });
  }

  getNote(id: string): Note | null {
    return recordOrNull(this.db.get('SELECT * FROM notes WHERE id = ?', id), noteFromRow);
  }

  /** The latest first. */
  listNotes(vorlId: string, kind?: string, limit = -1): Note[] {
    const rows = kind
      ? this.db.all(
          'SELECT * FROM notes WHERE vorl_id = ? AND kind = ? ORDER BY updated_at DESC LIMIT ?',
          vorlId,
          kind,
          limit,
        )
      : this.db.all('SELECT * FROM notes WHERE vorl_id = ? ORDER BY updated_at DESC LIMIT ?', vorlId, limit);
    return rows.map(noteFromRow);
  }

  /** Whether the vorl has noted anything about its owner; lessons are about its own work. */
  hasNotes(vorlId: string): boolean {
    return (
      this.db.get("SELECT 1 FROM notes WHERE vorl_id = ? AND kind <> 'lesson' LIMIT 1", vorlId) !== undefined
    );
  }

  /** The vorl's notes that match a full-text query, best first. */
  searchNotes(vorlId: string, query: string, n: number): Note[] {
    if (!query.trim()) return [];
    return searchNoteRows(this.db, vorlId, query, n).map(noteFromRow);
  }

  // Feedback

  insertFeedback(feedback: Feedback): void {
    this.db.run(
      `INSERT INTO feedback (id, vorl_id, message_id, task_id, rating, comment, processed, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      feedback.id,
      feedback.vorlId,
      feedback.messageId,
      feedback.taskId,
      feedback.rating,
      feedback.comment,
      Number(feedback.processed),
      feedback.createdAt,
    );
  }

  markFeedbackProcessed(id: string): void {
    this.db.run('UPDATE feedback SET processed = 1 WHERE id = ?', id);
  }

  /** What learning has still to take in from every vorl's feedback, oldest first. */
  unprocessedFeedback(limit = 10): Feedback[] {
    return this.db
      .all('SELECT * FROM feedback WHERE processed = 0 ORDER BY created_at LIMIT ?', limit)
      .map(feedbackFromRow);
  }

  /** Newest first. */
  listFeedback(vorlId: string): Feedback[] {
    return this.db
      .all('SELECT * FROM feedback WHERE vorl_id = ? ORDER BY created_at DESC', vorlId)
      .map(feedbackFromRow);
  }

  // Secrets, sealed: only the Vault calls these

  insertSecret(secret: SecretRecord): void {
    this.db.run(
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
  }

  getSecret(id: string): SecretRecord | null {
    return recordOrNull(this.db.get('SELECT * FROM secrets WHERE id = ?', id), secretFromRow);
  }

  getSecretByName(vorlId: string, name: string): SecretRecord | null {
    const row = this.db.get('SELECT * FROM secrets WHERE vorl_id = ? AND name = ?', vorlId, name);
    return recordOrNull(row, secretFromRow);
  }

  listSecrets(vorlId: string): SecretRecord[] {
    return this.db
      .all('SELECT * FROM secrets WHERE vorl_id = ? ORDER BY created_at', vorlId)
      .map(secretFromRow);
  }

  deleteSecret(id: string): void {
    this.db.run('DELETE FROM secrets WHERE id = ?', id);
  }

  // Apps

  insertPlugin(plugin: Plugin): void {
    this.db.run(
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
  }

  /** The name and where the app came from never change. */
  updatePlugin(plugin: Plugin): void {
    this.db.run(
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
  }

  getPlugin(id: string): Plugin | null {
    return recordOrNull(this.db.get('SELECT * FROM plugins WHERE id = ?', id), pluginFromRow);
  }

  listPlugins(vorlId: string): Plugin[] {
    return this.db
      .all('SELECT * FROM plugins WHERE vorl_id = ? ORDER BY created_at, id', vorlId)
      .map(pluginFromRow);
  }

  deletePlugin(id: string): void {
    this.db.run('DELETE FROM plugins WHERE id = ?', id);
  }

  // Shared folders

  insertFolderGrant(grant: FolderGrant): void {
    this.db.run(
      'INSERT INTO folder_grants (id, vorl_id, path, label, access, created_at) VALUES (?, ?, ?, ?, ?, ?)',
      grant.id,
      grant.vorlId,
      grant.path,
      grant.label,
      grant.access,
      grant.createdAt,
    );
  }

  getFolderGrant(id: string): FolderGrant | null {
    return recordOrNull(this.db.get('SELECT * FROM folder_grants WHERE id = ?', id), folderGrantFromRow);
  }

  listFolderGrants(vorlId: string): FolderGrant[] {
    return this.db
      .all('SELECT * FROM folder_grants WHERE vorl_id = ? ORDER BY created_at, id', vorlId)
      .map(folderGrantFromRow);
  }

  setFolderAccess(id: string, access: FolderAccess): void {
    this.db.run('UPDATE folder_grants SET access = ? WHERE id = ?', access, id);
  }

  deleteFolderGrant(id: string): void {
    this.db.run('DELETE FROM folder_grants WHERE id = ?', id);
  }

  // What brains cost

  insertUsage(row: UsageRow): void {
    this.db.run(
      `INSERT INTO usage (id, vorl_id, task_id, job, provider, model, input_tokens, output_tokens, cost_usd,
         created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      row.id,
      row.vorlId,
      row.taskId,
      row.job,
      row.provider,
      row.model,
      row.inputTokens,
      row.outputTokens,
      row.costUsd,
      row.createdAt,
    );
  }

  /** In US dollars. */
  spendSince(since: string): number {
    const sum = this.db.get<{ usd: number }>(
      'SELECT total(cost_usd) AS usd FROM usage WHERE created_at >= ?',
      since,
    );
    return sum?.usd ?? 0;
  }

  /** By model, the costliest first. */
  usageSummary(since: string): UsageSummaryRow[] {
    return this.db
      .all<UsageSummaryRow>(
        `SELECT provider, model, count(*) AS calls, sum(input_tokens) AS inputTokens,
           sum(output_tokens) AS outputTokens, sum(cost_usd) AS costUsd
         FROM usage WHERE created_at >= ? GROUP BY provider, model ORDER BY costUsd DESC`,
        since,
      )
      .map((row) => ({ ...row }));
  }

  // Small settings by key

  getKv(key: string): string | null {
    return this.db.get<{ value: string }>('SELECT value FROM kv WHERE key = ?', key)?.value ?? null;
  }

  /** Those whose keys begin so. */
  listKv(prefix: string): { key: string; value: string }[] {
    return this.db.all(
      'SELECT key, value FROM kv WHERE key >= ? AND key < ? ORDER BY key',
      prefix,
      `${prefix}\u{10ffff}`,
    );
  }

  setKv(key: string, value: string): void {
    this.db.run(
      'INSERT INTO kv (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value',
      key,
      value,
    );
  }

  /** The object that `setKvJson` kept; an empty one when there is none. */
  getKvRecord(key: string): Record<string, unknown> {
    return recordIn(this.getKv(key) ?? '{}');
  }

  /** The list that `setKvJson` kept; an empty one when there is none. */
  getKvList<Item>(key: string): Item[] {
    return listIn(this.getKv(key) ?? '[]') as Item[];
  }

  setKvJson(key: string, value: object): void {
    this.setKv(key, JSON.stringify(value));
  }

  deleteKv(key: string): void {
    this.db.run('DELETE FROM kv WHERE key = ?', key);
  }
}
