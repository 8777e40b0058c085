/*
 * Keeps approvals and rules in two tables and turns their rows back into records. An approval is
 * inserted whole, and later only its status, note and time of decision change. A rule can be
 * rewritten or deleted. Nothing here matches a rule against a request; these methods only store
 * and list both.
 */
import type { Approval, Rule } from '../../vocabulary/records.ts';
import type { Database } from '../database.ts';
import { approvalFromRow, recordOrNull, ruleFromRow, toJsonText } from '../row-mapping.ts';

/** What a vorl has asked to do, and the rules that spare it the asking. */
export function policyQueries(db: Database) {
  return {
    insertApproval(approval: Approval): void {
      db.run(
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
    },

    /** Records the decision; what was asked never changes. */
    updateApproval(approval: Approval): void {
      // The row is found by its id alone, whatever its status, so a later call replaces an earlier
      // decision and its note.
      db.run(
        'UPDATE approvals SET status = ?, note = ?, decided_at = ? WHERE id = ?',
        approval.status,
        approval.note,
        approval.decidedAt,
        approval.id,
      );
    },

    getApproval(id: string): Approval | null {
      return recordOrNull(db.get('SELECT * FROM approvals WHERE id = ?', id), approvalFromRow);
    },

    /** Newest first: all that are in the status, or the last 200 of any. */
    listApprovals(vorlId: string, status?: string): Approval[] {
      // Only the list without a status is cut off. Of 250 approvals with 230 in one status, asking
      // for that status gives all 230, and asking without one gives the newest 200.
      const rows = status
        ? db.all(
            'SELECT * FROM approvals WHERE vorl_id = ? AND status = ? ORDER BY created_at DESC',
            vorlId,
            status,
          )
        : db.all('SELECT * FROM approvals WHERE vorl_id = ? ORDER BY created_at DESC LIMIT 200', vorlId);
      return rows.map(approvalFromRow);
    },

    // Oldest first and without a limit, unlike `listApprovals`.
    approvalsForTask(taskId: string): Approval[] {
      return db
        .all('SELECT * FROM approvals WHERE task_id = ? ORDER BY created_at', taskId)
        .map(approvalFromRow);
    },

    insertRule(rule: Rule): void {
      // A null `match` is passed on as it is and stored as NULL, not as JSON text.
      db.run(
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
    },

    // The vorl and the creation time stay. `match` is written each time, so a rule handed in with
    // a null one loses what was stored.
    updateRule(rule: Rule): void {
      db.run(
        'UPDATE rules SET effect = ?, app = ?, tool = ?, level = ?, note = ?, match_json = ? WHERE id = ?',
        rule.effect,
        rule.app,
        rule.tool,
        rule.level,
        rule.note,
        rule.match && toJsonText(rule.match),
        rule.id,
      );
    },

    getRule(id: string): Rule | null {
      return recordOrNull(db.get('SELECT * FROM rules WHERE id = ?', id), ruleFromRow);
    },

    deleteRule(id: string): void {
      db.run('DELETE FROM rules WHERE id = ?', id);
    },

    // Oldest first and without a limit, so that no rule of the vorl is left out.
    listRules(vorlId: string): Rule[] {
      return db.all('SELECT * FROM rules WHERE vorl_id = ? ORDER BY created_at', vorlId).map(ruleFromRow);
    },
  };
}
