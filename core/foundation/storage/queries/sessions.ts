import type { SessionRecord, TranscriptEntry } from '../../vocabulary/records.ts';
import type { Database } from '../database.ts';
import { parseJsonOr, recordOrNull, sessionFromRow, toJsonText } from '../row-mapping.ts';

/** Sessions and their transcripts: what a brain sees of a chat, a project or its seat in a group. */
export function sessionQueries(db: Database) {
  return {
    insertSession(session: SessionRecord): void {
      db.run(
        `INSERT INTO sessions (id, vorl_id, task_id, kind, system, tools_json, epoch, created_at, group_id, seen_to)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
        session.id,
        session.vorlId,
        session.taskId,
        session.kind,
        session.system,
        toJsonText(session.tools),
        session.epoch,
        session.createdAt,
        session.groupId ?? null,
        session.seenTo ?? null,
      );
    },

    updateSessionFrame(session: SessionRecord): void {
      db.run(
        'UPDATE sessions SET system = ?, tools_json = ?, epoch = ? WHERE id = ?',
        session.system,
        toJsonText(session.tools),
        session.epoch,
        session.id,
      );
    },

    getSessionForTask(taskId: string): SessionRecord | null {
      return recordOrNull(db.get('SELECT * FROM sessions WHERE task_id = ?', taskId), sessionFromRow);
    },

    getConversationSession(vorlId: string): SessionRecord | null {
      const newest = db.get(
        `SELECT * FROM sessions WHERE vorl_id = ? AND kind = 'conversation' ORDER BY created_at DESC LIMIT 1`,
        vorlId,
      );
      return recordOrNull(newest, sessionFromRow);
    },

    getGroupSession(groupId: string, vorlId: string): SessionRecord | null {
      const newest = db.get(
        `SELECT * FROM sessions WHERE group_id = ? AND vorl_id = ? AND kind = 'group'
       ORDER BY created_at DESC LIMIT 1`,
        groupId,
        vorlId,
      );
      return recordOrNull(newest, sessionFromRow);
    },

    /** Notes up to where the chat has been read, as `chatCursor` writes it. */
    setSessionSeen(sessionId: string, seenTo: string): void {
      db.run('UPDATE sessions SET seen_to = ? WHERE id = ?', seenTo, sessionId);
    },

    appendTranscript(sessionId: string, epoch: number, entries: TranscriptEntry[], createdAt: string): void {
      db.transaction(() => {
        const stored = db.count(
          'SELECT ifnull(max(seq) + 1, 0) AS n FROM transcripts WHERE session_id = ? AND epoch = ?',
          sessionId,
          epoch,
        );
        for (const [index, entry] of entries.entries()) {
          db.run(
            `INSERT INTO transcripts (session_id, epoch, seq, message_json, created_at) VALUES (?, ?, ?, ?, ?)`,
            sessionId,
            epoch,
            stored + index,
            toJsonText(entry),
            createdAt,
          );
        }
      });
    },

    /** All that a project's brain saw and did, also what was summed up since. */
    getTaskTranscript(taskId: string): TranscriptEntry[] {
      const session = this.getSessionForTask(taskId);
      if (!session) return [];
      return Array.from({ length: session.epoch + 1 }, (_, epoch) =>
        this.getTranscript(session.id, epoch),
      ).flat();
    },

    /**
     * What a vorl's brains were told or read last, newest first: in its chat, in its newest projects and in the given ones.
     * Without what they wrote themselves, and what they were told that quotes nothing.
     */
    readLately(
      vorlId: string,
      taskIds: string[],
      most: { projects: number; entries: number },
    ): TranscriptEntry[] {
      const sessions = db.all<{ id: string }>(
        `SELECT id FROM sessions WHERE vorl_id = ? AND kind <> 'task'
         UNION SELECT id FROM sessions WHERE task_id IN (SELECT value FROM json_each(?))
         UNION SELECT sessions.id FROM sessions JOIN
           (SELECT id FROM tasks WHERE vorl_id = ? ORDER BY created_at DESC LIMIT ?) AS newest ON task_id = newest.id`,
        vorlId,
        JSON.stringify(taskIds),
        vorlId,
        most.projects,
      );
      const entries = sessions.flatMap(({ id }) =>
        db.all<{ message_json: string; created_at: string }>(
          `SELECT message_json, created_at FROM transcripts
             WHERE session_id = ? AND iif(json_valid(message_json), message_json ->> 'role', 'assistant') <> 'assistant'
               AND (message_json ->> 'role' = 'tool_results' OR instr(message_json, '</') > 0)
             ORDER BY epoch DESC, seq DESC LIMIT ?`,
          id,
          most.entries,
        ),
      );
      return entries
        .toSorted((a, b) => b.created_at.localeCompare(a.created_at))
        .map((row) => JSON.parse(row.message_json));
    },

    /** What a brain wrote in the first of the last steps in which a text stood, or to get the answer that had it, as JSON. */
    writtenBefore(text: string): string | undefined {
      return db.get<{ message_json: string }>(
        `SELECT step.message_json FROM transcripts AS step JOIN
           (SELECT * FROM (SELECT rowid AS at, * FROM transcripts ORDER BY rowid DESC LIMIT 2000)
            WHERE instr(lower(message_json), lower(?)) > 0 ORDER BY at LIMIT 1) AS first USING (session_id, epoch)
         WHERE step.seq IN (first.seq, first.seq - 1) AND step.message_json ->> 'role' = 'assistant'
         ORDER BY step.seq DESC`,
        text,
      )?.message_json;
    },

    getTranscript(sessionId: string, epoch: number): TranscriptEntry[] {
      return db
        .all<{ message_json: string }>(
          'SELECT message_json FROM transcripts WHERE session_id = ? AND epoch = ? ORDER BY seq',
          sessionId,
          epoch,
        )
        .map((row) => parseJsonOr<TranscriptEntry | null>(row.message_json, null))
        .filter((entry) => entry !== null);
    },
  };
}
