import { SIGN_IN_KEYS } from '../../devices/account/account-service.ts';
import { DEVICE_ID } from '../../devices/sync/journal.ts';
import type { Logger } from '../../foundation/logger.ts';
import { ROW_KEYS } from '../../foundation/storage/row-keys.ts';
import type { Store } from '../../foundation/storage/store.ts';

/** The marks of the last two starts: one of them is in the folder, whenever the last start was cut off. */
const STARTS = 'sync.starts';

/**
 * Two computers may run from one data folder that was copied, or one from a backup that is older than what its other
 * devices heard from it. Under one name, neither would be told of what was said under it elsewhere: so whoever doesn't
 * find the mark of their own last start takes a name of their own, and the owner signs in to the account again.
 * `last` is the mark that was found, and `next` the one that will stand there from now on.
 */
export function noticeCopy(store: Store, last: string | null, next: string, log: Logger): void {
  const known = store.getKv(STARTS)?.split(' ');
  const isCopy = known !== undefined && !known.includes(last ?? '');
  store.transaction(() => {
    store.setKv(STARTS, `${last} ${next}`);
    if (isCopy) takeAnotherName(store);
  });
  // Even if the power fails now: a mark that is found but not known would count as a copy's.
  store.db.raw.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  if (isCopy)
    log.info('This data folder comes from a copy, so this computer counts as another of your devices.');
}

function takeAnotherName(store: Store): void {
  // What the journal leaves open was done under the old name.
  store.db.run(
    'UPDATE sync_log SET by = ifnull(by, ?), n = ifnull(n, seq) WHERE by IS NULL OR n IS NULL',
    store.getKv(DEVICE_ID),
  );
  // The other one has the head start with the routines.
  const ranHere = store.listKv(ROW_KEYS.ranHere).map(({ key }) => key);
  for (const key of [DEVICE_ID, ...SIGN_IN_KEYS, ...ranHere]) store.deleteKv(key);
}
