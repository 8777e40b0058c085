import type { SyncedTable } from '../../foundation/storage/schema/sync-triggers.ts';
import { counted } from '../../foundation/text/text.ts';
import type { ChangedRows } from '../sync/changes.ts';

/** Nobody decides these: they come of reading along and of being there. */
const COME_BY_THEMSELVES: ReadonlySet<SyncedTable> = new Set(['read_marks', 'activity_days', 'sparkles']);

const NAMES: Partial<Record<SyncedTable, string>> = {
  vorls: 'vorl',
  chat_groups: 'group',
  messages: 'message',
  notes: 'note',
  rules: 'rule',
  routines: 'routine',
  tasks: 'project',
  documents: 'document',
};

/** "1 vorl deleted, 2 rules added or changed"; "" where nothing was. */
export function inWords(changed: ChangedRows[]): string {
  const decided = changed.filter(({ t }) => !COME_BY_THEMSELVES.has(t));
  const named = decided.flatMap(({ t, op, rows }) => {
    const name = NAMES[t];
    return name ? [`${counted(rows, name)} ${op === 'del' ? 'deleted' : 'added or changed'}`] : [];
  });
  return named.join(', ') || (decided.length > 0 ? 'settings changed' : '');
}
