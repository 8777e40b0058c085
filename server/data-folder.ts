import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

/** As long as an ending server may take to finish. */
const PATIENCE_MS = 10_000;

/** Held until this process ends, in whatever way: two servers over the same data would both answer each message. */
let claim: DatabaseSync;

export function claimDataFolder(folder: string): void {
  claim = new DatabaseSync(join(folder, 'kelvo.lock'), { timeout: PATIENCE_MS });
  try {
    claim.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE');
  } catch (cause) {
    throw new Error(`Another Kelvo works with the folder ${folder}. Close it first.`, { cause });
  }
}
