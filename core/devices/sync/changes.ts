import type { Row } from '../../foundation/storage/database.ts';
import { SYNCED_TABLES, type SyncedTable } from '../../foundation/storage/schema/sync-triggers.ts';

/** Names one edit on every device that holds it. */
export interface Stamp {
  /** When it happened, by the clock of that device. */
  at: string;
  /** The device where it happened. */
  by: string;
  /** Its number in that device's journal. */
  n: number;
}

/** What happened to one row, as it travels. */
export interface SyncChange extends Stamp {
  t: SyncedTable;
  id: string;
  op: 'put' | 'del';
  /** With a put: the whole row as it is stored. */
  row?: Row;
}

/** A piece of the journal, and the place to read on from. */
export interface ChangePage {
  changes: SyncChange[];
  next: number;
  more: boolean;
}

/** What happened to how many rows of a table. */
export interface ChangedRows extends Pick<SyncChange, 't' | 'op'> {
  rows: number;
}

/** How many changes went each way. */
export interface Moved {
  sent: number;
  received: number;
}

export function isSyncedTable(name: unknown): name is SyncedTable {
  return SYNCED_TABLES.includes(name as SyncedTable);
}

/** Of two edits of a row, every device keeps the same one. */
export function newerChange(a: Stamp, b: Stamp): boolean {
  if (a.at !== b.at) return a.at > b.at;
  return a.by === b.by ? a.n > b.n : a.by > b.by;
}

/** The changes that make sense, parents before children. What tells no time is dated `now`. */
export function inOrderOfApplying(arrived: readonly unknown[], now: string): SyncChange[] {
  return (arrived as (SyncChange | null)[])
    .filter(makesSense)
    .map(({ at, by, n, ...change }) => ({
      ...change,
      at: ISO_TIME.test(at) ? at : now,
      by: typeof by === 'string' ? by : '',
      n: Number.isFinite(n) ? n : 0,
    }))
    .sort((a, b) => SYNCED_TABLES.indexOf(a.t) - SYNCED_TABLES.indexOf(b.t));
}

const ISO_TIME = /^\d{4}-[01]\d-[0-3]\dT[0-2]\d:[0-5]\d:[0-5]\d\.\d{3}Z$/;

function makesSense(change: SyncChange | null): change is SyncChange {
  if (!change || !isSyncedTable(change.t) || typeof change.id !== 'string' || !change.id) return false;
  return change.op === 'put' || change.op === 'del';
}
