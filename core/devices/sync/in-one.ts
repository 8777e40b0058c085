import type { Row } from '../../foundation/storage/database.ts';
import type { SyncedTable } from '../../foundation/storage/schema/sync-triggers.ts';
import { recordIn } from '../../foundation/text/json.ts';
import { FINISHED_STATUSES } from '../../foundation/vocabulary/project-statuses.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';

/**
 * What holds of a row that two devices have changed, neither knowing of the other: the later edit. But the device where a
 * project or a routine runs edits it at each step, and takes back by that nothing which the owner decided elsewhere.
 */
export function inOne(table: SyncedTable, later: Row, earlier: Row): Row {
  // Read is read, and a device that knew of fewer messages takes nothing back.
  if (table === 'read_marks') return text(earlier.updated_at) > text(later.updated_at) ? earlier : later;
  if (table === 'vorls') return partByPart(later, earlier);
  if (table === 'tasks') return hasEnded(earlier) && !hasEnded(later) ? earlier : later;
  // An older Kelvo doesn't tell when something was decided.
  if (table !== 'routines' || !('decided_at' in later && 'decided_at' in earlier)) return later;
  const decided = text(earlier.decided_at) > text(later.decided_at) ? earlier : later;
  const isSameTime = earlier.schedule_json === later.schedule_json && earlier.timezone === later.timezone;
  const ran = isSameTime && progressOf(earlier) > progressOf(later) ? earlier : later;
  if (decided === ran || !isSameTime) return decided;
  const { next_run_at = null, last_run_at = null } = ran;
  const { status = null } = isDone(ran) ? ran : decided;
  return { ...decided, next_run_at, last_run_at, status };
}

/** "Pause" outlasts the new name that another device gives a little later. An older Kelvo doesn't tell when each was edited. */
function partByPart(later: Row, earlier: Row): Row {
  if (!('edited_json' in later && 'edited_json' in earlier)) return later;
  const [edited, before] = [later, earlier].map((row) => recordIn(text(row.edited_json))) as [Row, Row];
  const kept = Object.keys(before).filter((part) => text(before[part]) > text(edited[part]));
  if (kept.length === 0) return later;
  const partsOf = (row: Row) => Object.fromEntries(kept.map((part) => [part, row[part] ?? null]));
  return { ...later, ...partsOf(earlier), edited_json: JSON.stringify({ ...edited, ...partsOf(before) }) };
}

const text = (value: unknown) => String(value ?? '');

const hasEnded = ({ status }: Row) => FINISHED_STATUSES.has(status as Task['status']);

const isDone = ({ status }: Row) => status === 'completed';

/** Each run sets the time of the next, if there is one. */
const progressOf = (routine: Row) =>
  [Number(isDone(routine)), text(routine.next_run_at), text(routine.last_run_at)].join(' ');
