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
