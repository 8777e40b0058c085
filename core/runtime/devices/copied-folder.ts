import { SIGN_IN_KEYS } from '../../devices/account/account-service.ts';
import { DEVICE_ID } from '../../devices/sync/journal.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { RAN_HERE } from '../standing/routines.ts';

/** What tells the database's file from every copy of it. */
const FILE = 'sync.file';

/**
 * Two computers may run from one data folder that was copied, or one from a backup that is older than what its other
 * devices heard from it. Under one name, neither would be told of what was said under it elsewhere: so whatever runs
 * from another file than before takes a name of its own, and its owner signs in to the account again.
 */
export function noticeCopy(store: Store, file: string | null, log: Logger): void {
  const before = store.getKv(FILE);
  if (!file || file === before || store.db.isNewer) return;
  store.transaction(() => {
    store.setKv(FILE, file);
    if (before) takeAnotherName(store);
  });
  if (before) log.info('This data folder is a copy, so this computer counts as another of your devices.');
}

function takeAnotherName(store: Store): void {
  // What the journal leaves open was done under the old name.
  store.db.run(
    'UPDATE sync_log SET by = ifnull(by, ?), n = ifnull(n, seq) WHERE by IS NULL OR n IS NULL',
    store.getKv(DEVICE_ID),
  );
  // The other one has the head start with the routines.
  const ranHere = store.listKv(RAN_HERE).map(({ key }) => key);
  for (const key of [DEVICE_ID, ...SIGN_IN_KEYS, ...ranHere]) store.deleteKv(key);
}
