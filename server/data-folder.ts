// The folder with all that Kelvo keeps. One server works with it, and no other user of the computer reads it.

import { chmodSync, existsSync, mkdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { Logger } from '../core/foundation/logger.ts';
import { errorMessage } from '../core/foundation/text/text.ts';
import type { ServerConfig } from '../core/runtime/start-up/config.ts';

/** As long as an ending server may take to finish. */
const PATIENCE_MS = 10_000;

/** Held until this process ends, in whatever way: two servers over the same data would both answer each message. */
let claim: DatabaseSync;

export function claimDataFolder(folder: string): void {
  claim = new DatabaseSync(join(folder, 'kelvo.lock'));
  if (isFree()) return;
  console.log(`Waiting for another Kelvo that works with the folder ${folder}…`);
  claim.exec(`PRAGMA busy_timeout = ${PATIENCE_MS}`);
  if (isFree()) return;
  throw new Error('The other Kelvo still runs. Close it, or choose another folder with KELVO_DATA_DIR.');
}

function isFree(): boolean {
  try {
    claim.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE');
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

const FILES = ['kelvo.db', 'kelvo.db-wal', 'kelvo.db-shm', 'kelvo.lock', 'kelvo.start', 'vault.key'];

/** Also one that was made before. Commands that run as a user of their own still find the way to their workspace. */
export function closeToOthers({ dataDir, computer }: ServerConfig, log: Logger): void {
  const way = computer.user ? 0o711 : 0o700;
  try {
    for (const [name, mode] of [
      ['attachments', 0o700],
      ['vorls', way],
    ] as const) {
      mkdirSync(join(dataDir, name), { recursive: true });
      chmodSync(join(dataDir, name), mode);
    }
    for (const file of FILES.map((name) => join(dataDir, name))) if (existsSync(file)) chmodSync(file, 0o600);
    chmodSync(dataDir, way);
  } catch (error) {
    log.warn(`Other users of this computer may be able to read ${dataDir}.`, { error: errorMessage(error) });
  }
}

/** Some containers run a program without a home, and our libraries would fail when they ask for it. */
export function haveHome(folder: string): void {
  try {
    homedir();
  } catch {
    process.env.HOME = folder;
  }
}
