import { renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

/** As long as an ending server may take to finish. */
const PATIENCE_MS = 10_000;

/** Held until this process ends, in whatever way: two servers over the same data would both answer each message. */
let claim: DatabaseSync;

export function claimDataFolder(folder: string): void {
  claim = new DatabaseSync(join(folder, 'kelvo.lock'));
  claim.exec('PRAGMA journal_mode = MEMORY');
  if (isFree()) return;
  console.log(`Waiting for another Kelvo that works with the folder ${folder}…`);
  claim.exec(`PRAGMA busy_timeout = ${PATIENCE_MS}`);
  if (!isFree()) throw new Error("It doesn't end. Close it, or choose another folder with KELVO_DATA_DIR.");
}

function isFree(): boolean {
  try {
    claim.exec('BEGIN EXCLUSIVE');
    return true;
  } catch {
    return false;
  }
}

/**
 * Puts a new file in the place of the last start's. Its birth is a mark that no copy of the folder has, and none of its
 * backups, even one that is written over it. `remember` is told the last one's mark and the new one's before that.
 */
export function markStart(folder: string, remember: (last: string | null, next: string) => void): void {
  const file = join(folder, 'kelvo.start');
  const next = `${file}.next`;
  rmSync(next, { force: true });
  writeFileSync(next, '');
  const mark = birthOf(next);
  if (mark) remember(birthOf(file), mark);
  renameSync(next, file);
}

/** Null for a missing file, and where the file system can't tell. */
function birthOf(path: string): string | null {
  const stats = statSync(path, { bigint: true, throwIfNoEntry: false });
  // On Linux no copy keeps the time of birth, but some file systems number their files anew each time; elsewhere it is
  // the other way round.
  const birth = process.platform === 'linux' ? stats?.birthtimeNs : stats?.ino;
  return birth ? String(birth) : null;
}
