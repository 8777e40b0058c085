import type { Feedback, Note } from '../../vocabulary/records.ts';
import type { Database } from '../database.ts';
import { feedbackFromRow, noteFromRow, recordOrNull } from '../row-mapping.ts';
import { searchNoteRows } from '../search/note-search.ts';

/** What a vorl has noted, and the feedback that it learns from. */
export function memoryQueries(db: Database) {
  return {
    insertNote(note: Note): void {
      db.transaction(() => {
        db.run(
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
    },

    updateNote(note: Note): void {
      db.transaction(() => {
        db.run(
          'UPDATE notes SET kind = ?, content = ?, source = ?, updated_at = ? WHERE id = ?',
          note.kind,
          note.content,
          note.source,
          note.updatedAt,
          note.id,
        );
        this.indexNote(note.id);
      });
    },

    deleteNote(id: string): void {
      db.transaction(() => {
        db.run('DELETE FROM notes WHERE id = ?', id);
        this.indexNote(id);
      });
    },

    /** Makes the note's words findable as they are stored now; whoever writes `notes` by its own SQL calls this. */
    indexNote(id: string): void {
      db.transaction(() => {
        db.run('DELETE FROM notes_fts WHERE note_id = ?', id);
        db.run(
          `INSERT INTO notes_fts (content, note_id, vorl_id)
         SELECT content, id, vorl_id FROM notes WHERE id = ?`,
          id,
        );
      });
    },

    getNote(id: string): Note | null {
      return recordOrNull(db.get('SELECT * FROM notes WHERE id = ?', id), noteFromRow);
    },

    /** The latest first. */
    listNotes(vorlId: string, kind?: string, limit = -1): Note[] {
      const rows = kind
        ? db.all(
            'SELECT * FROM notes WHERE vorl_id = ? AND kind = ? ORDER BY updated_at DESC LIMIT ?',
            vorlId,
            kind,
            limit,
          )
        : db.all('SELECT * FROM notes WHERE vorl_id = ? ORDER BY updated_at DESC LIMIT ?', vorlId, limit);
      return rows.map(noteFromRow);
    },

    /** Whether the vorl has noted anything about its owner; lessons are about its own work. */
    hasNotes(vorlId: string): boolean {
      return (
        db.get("SELECT 1 FROM notes WHERE vorl_id = ? AND kind <> 'lesson' LIMIT 1", vorlId) !== undefined
      );
    },

    /** The vorl's notes that match a full-text query, best first. */
    searchNotes(vorlId: string, query: string, n: number): Note[] {
      if (!query.trim()) return [];
      return searchNoteRows(db, vorlId, query, n).map(noteFromRow);
    },

    insertFeedback(feedback: Feedback): void {
      db.run(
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
    },

    markFeedbackProcessed(id: string): void {
      db.run('UPDATE feedback SET processed = 1 WHERE id = ?', id);
    },

    /** What learning has still to take in from every vorl's feedback, oldest first. */
    unprocessedFeedback(limit = 10): Feedback[] {
      return db
        .all('SELECT * FROM feedback WHERE processed = 0 ORDER BY created_at LIMIT ?', limit)
        .map(feedbackFromRow);
    },

    /** Newest first. */
    listFeedback(vorlId: string): Feedback[] {
      return db
        .all('SELECT * FROM feedback WHERE vorl_id = ? ORDER BY created_at DESC', vorlId)
        .map(feedbackFromRow);
    },
  };
}
