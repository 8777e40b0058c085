/*
 * Keeps what projects hand in as rows of the `documents` table, using the database that it is
 * given and no state of its own. Reading one document turns its whole row into a record. The list
 * takes a lighter row that carries the body's length instead of the body, so a long list stays
 * small.
 */
import type { Document, DocumentItem } from '../../vocabulary/records.ts';
import type { Database } from '../database.ts';
import { documentFromRow, documentItemFromRow, recordOrNull, toJsonText } from '../row-mapping.ts';

/** What projects hand in. */
export function documentQueries(db: Database) {
  return {
    /** A document saved again keeps its vorl, its project and the time it was made. */
    saveDocument(document: Document): void {
      // On a conflict only the columns after DO UPDATE SET change. A new column that later saves
      // should alter has to stand there as well as in the insert.
      db.run(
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
    },

    getDocument(id: string): Document | null {
      return recordOrNull(db.get('SELECT * FROM documents WHERE id = ?', id), documentFromRow);
    },

    getDocumentForTask(taskId: string): Document | null {
      // A project can have several documents: the one updated last wins, and at equal times the
      // one with the greater id.
      const newest = db.get(
        'SELECT * FROM documents WHERE task_id = ? ORDER BY updated_at DESC, id DESC LIMIT 1',
        taskId,
      );
      return recordOrNull(newest, documentFromRow);
    },

    /** Without their bodies, the latest first. */
    listDocumentItems(vorlId: string, limit = 200): DocumentItem[] {
      return db
        .all(
          `SELECT id, vorl_id, task_id, title, summary, length(body) AS characters, created_at, updated_at
         FROM documents WHERE vorl_id = ? ORDER BY updated_at DESC, id DESC LIMIT ?`,
          vorlId,
          limit,
        )
        .map(documentItemFromRow);
    },

    hasDocuments(vorlId: string): boolean {
      // Looks for one row and stops there, however many documents the vorl has.
      return db.get('SELECT 1 FROM documents WHERE vorl_id = ? LIMIT 1', vorlId) !== undefined;
    },

    deleteDocument(id: string): void {
      db.run('DELETE FROM documents WHERE id = ?', id);
    },
  };
}
