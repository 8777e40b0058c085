import type { Database } from '../database.ts';
import { ROW_KEYS } from '../row-keys.ts';
import { IS_CARD } from '../schema/indexes.ts';
import type { GroupQueries } from './groups.ts';

/** What hangs on a vorl and goes with it, in the order in which it goes. */
const TABLES_OF_A_VORL = [
  'sessions',
  'messages',
  'tasks',
  'documents',
  'read_marks',
  'activity',
  'approvals',
  'rules',
  'routines',
  'triggers',
  'notes',
  'feedback',
  'secrets',
  'plugins',
  'folder_grants',
  'inbox_settings',
  'inbox_sources',
  'inbox_items',
  'inbox_senders',
  'outcomes',
  'learning_signals',
  'learning_state',
  'learning_switch',
  'lesson_tombstones',
  'sender_importance',
  'learning_offers',
  'mail_accounts',
  'mail_cursors',
  'mail_sent',
  'mail_watches',
  'attachments',
  'notes_fts',
  'payee_sources',
];

/** What the key-value table holds about a vorl and its rows. */
const KEYS_OF_A_VORL = [
  `SELECT '${ROW_KEYS.relayedLately}' || ?`,
  `SELECT '${ROW_KEYS.signedIn}' || ?`,
  "SELECT 'people.' || ?",
  `SELECT '${ROW_KEYS.filesChanged}' || ?`,
  `SELECT '${ROW_KEYS.runsHere}' || id FROM tasks WHERE vorl_id = ?`,
  `SELECT '${ROW_KEYS.taskClock}' || id FROM tasks WHERE vorl_id = ?`,
  `SELECT '${ROW_KEYS.filledIn}' || id FROM tasks WHERE vorl_id = ?`,
  `SELECT '${ROW_KEYS.triggerPayload}' || id FROM tasks WHERE vorl_id = ?`,
  `SELECT '${ROW_KEYS.openProject}' || id FROM tasks WHERE vorl_id = ?`,
  `SELECT '${ROW_KEYS.approvalPrint}' || id FROM approvals WHERE vorl_id = ?`,
  `SELECT '${ROW_KEYS.approvalPicture}' || id FROM approvals WHERE vorl_id = ?`,
  `SELECT '${ROW_KEYS.ranHere}' || id FROM routines WHERE vorl_id = ?`,
  `SELECT '${ROW_KEYS.answeredMail}' || id FROM mail_watches WHERE vorl_id = ?`,
  `SELECT '${ROW_KEYS.runsHere}' || json_extract(data_json, '$.callId') FROM messages
   WHERE vorl_id = ? AND kind = 'call' AND ${IS_CARD} AND json_valid(data_json)`,
  `SELECT key FROM kv CROSS JOIN messages ON id = replace(key, '${ROW_KEYS.slackPost}', '')
   WHERE key GLOB '${ROW_KEYS.slackPost}*' AND vorl_id = ?`,
  `SELECT key FROM kv CROSS JOIN messages ON id = value
   WHERE key GLOB '${ROW_KEYS.slackThread}*' AND vorl_id = ?`,
];

/** The tables that grow with the years, and which of their rows go with a vorl or a group. */
const HISTORY = [
  ['transcripts', 'session_id IN (SELECT id FROM sessions WHERE vorl_id = ?)'],
  ['transcripts', 'session_id IN (SELECT id FROM sessions WHERE group_id = ?)'],
  ['sessions', 'vorl_id = ? AND NOT EXISTS (SELECT 1 FROM transcripts WHERE session_id = sessions.id)'],
  ['messages', 'author_id = ?'],
  ...['messages', 'tasks', 'documents', 'activity', 'approvals', 'notes', 'notes_fts', 'inbox_items'].map(
    (table) => [table, 'vorl_id = ?'],
  ),
];

const SLICE_ROWS = 1000;

/** Takes a vorl out of every table. */
export function vorlDeletion(db: Database, groups: GroupQueries) {
  return {
    /** Deletes the vorl and all that hangs on it. What its brain calls cost stays in the books. */
    deleteVorlCascade(vorlId: string): void {
      db.transaction(() => {
        db.run(
          'DELETE FROM transcripts WHERE session_id IN (SELECT id FROM sessions WHERE vorl_id = ?)',
          vorlId,
        );
        for (const groupId of groups.groupsOfVorl(vorlId)) {
          groups.removeGroupMember(groupId, vorlId);
          if (groups.listGroupMembers(groupId).length === 0) groups.deleteGroupCascade(groupId);
        }
        db.run('DELETE FROM messages WHERE author_id = ?', vorlId);
        deleteSettingsOf(db, vorlId);
        for (const table of TABLES_OF_A_VORL) db.run(`DELETE FROM ${table} WHERE vorl_id = ?`, vorlId);
        db.run('DELETE FROM vorls WHERE id = ?', vorlId);
      });
    },

    /**
     * Deletes what has piled up in a vorl's or a group's life, a slice at each step, so that little is left for its
     * cascade. It takes no step for one that has little.
     */
    *deleteHistory(id: string): Generator<void> {
      deleteSettingsOf(db, id);
      for (const [table, belongs] of HISTORY) {
        const slice = `SELECT rowid FROM ${table} WHERE ${belongs} LIMIT ${SLICE_ROWS}`;
        while (db.count(`SELECT count(*) AS n FROM (${slice})`, id) === SLICE_ROWS) {
          db.run(`DELETE FROM ${table} WHERE rowid IN (${slice})`, id);
          yield;
        }
      }
    },
  };
}

/** Before the rows by which their keys are found. */
function deleteSettingsOf(db: Database, vorlId: string): void {
  for (const keys of KEYS_OF_A_VORL) db.run(`DELETE FROM kv WHERE key IN (${keys})`, vorlId);
}
