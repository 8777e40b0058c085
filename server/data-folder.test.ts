/*
 * Starts Kelvo several times over real folders and compares the device ids. A start reads the mark
 * of the file `kelvo.start` and hands it to `noticeCopy` together with the store, so what counts
 * is whether database and file still belong together.
 */
import { cpSync, mkdtempSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { silentLogger } from '../core/foundation/logger.ts';
import { openStore } from '../core/foundation/storage/store.ts';
import { noticeCopy } from '../core/runtime/devices/copied-folder.ts';
import { aDevice } from '../tests/fixtures/devices.ts';
import { markStart } from './data-folder.ts';

/** Starts Kelvo there, and answers which device it is to the others. */
function startIn(folder: string): string {
  const store = openStore(join(folder, 'kelvo.db'));
  markStart(folder, (last, next) => noticeCopy(store, last, next, silentLogger));
  const id = aDevice({ store }).runtime.sync.deviceId();
  // Closed before the folder is copied or moved, so that no open database is in the way.
  store.close();
  return id;
}

const copy = (from: string, to: string) => cpSync(from, to, { recursive: true });

test.each<[string, boolean, (folder: string, backup: string) => string]>([
  ['one that was started again', true, (folder) => folder],
  [
    'one that was moved',
    true,
    (folder, backup) => {
      // The backup goes first, because a folder can't be renamed onto one that has files in it.
      // Renaming keeps the files themselves, and so their marks.
      rmSync(backup, { recursive: true });
      renameSync(folder, backup);
      return backup;
    },
  ],
  ['a copy', false, (_, backup) => backup],
  [
    'a backup that was written over it',
    false,
    (folder, backup) => {
      copy(backup, folder);
      return folder;
    },
  ],
  [
    'a database that was put back alone',
    false,
    (folder, backup) => {
      // The database comes from the first start, but `kelvo.start` from the second.
      copy(join(backup, 'kelvo.db'), join(folder, 'kelvo.db'));
      return folder;
    },
  ],
])('a data folder is the same device, unless it is a copy: %s', (_, isSame, happens) => {
  const folder = mkdtempSync(join(tmpdir(), 'kelvo-data-'));
  const backup = `${folder}-backup`;
  const first = startIn(folder);
  copy(folder, backup);
  // This second start replaces `kelvo.start`, so the backup's database is one start behind from
  // here on.
  expect(startIn(folder)).toBe(first);
  expect(startIn(happens(folder, backup)) === first).toBe(isSame);
  for (const each of [folder, backup]) rmSync(each, { recursive: true, force: true });
});
