/*
 * Records the tokens and cost of brain calls and adds them up from a given time on. That time is
 * compared as text and is itself included, so it must have the format of `created_at`.
 */
import type { UsageRow, UsageSummaryRow } from '../../vocabulary/records.ts';
import type { Database } from '../database.ts';

/** What brains cost. */
export function usageQueries(db: Database) {
  return {
    insertUsage(row: UsageRow): void {
      db.run(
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
    },

    /** In US dollars. */
    spendSince(since: string): number {
      // SQLite's `total` gives 0 where `sum` would give null, so a span without rows costs 0.
      const sum = db.get<{ usd: number }>(
        'SELECT total(cost_usd) AS usd FROM usage WHERE created_at >= ?',
        since,
      );
      return sum?.usd ?? 0;
    },

    /** By model, the costliest first. */
    usageSummary(since: string): UsageSummaryRow[] {
      // The same model at two providers makes two rows.
      return db
        .all<UsageSummaryRow>(
          `SELECT provider, model, count(*) AS calls, sum(input_tokens) AS inputTokens,
           sum(output_tokens) AS outputTokens, sum(cost_usd) AS costUsd
         FROM usage WHERE created_at >= ? GROUP BY provider, model ORDER BY costUsd DESC`,
          since,
        )
        .map((row) => ({ ...row }));
    },
  };
}
