// Opens the phone's database, from a saved copy where its file is gone or damaged, and sees to its further copies.

import { consoleLogger as log } from '../../core/foundation/logger.ts';
import type { SqliteDatabase } from '../../core/foundation/platform/phone/sqlite.ts';
import {
  copyIsIntact,
  IN_MEMORY,
  inspectDatabaseFile,
  onDatabaseChange,
  placeRestoredImage,
} from '../../core/foundation/platform/phone/sqlite.ts';
import { DISK_FULL } from '../../core/foundation/storage/disk-full.ts';
import { openStore, type Store } from '../../core/foundation/storage/store.ts';
import { errorMessage } from '../../core/foundation/text/text.ts';
import type { EngineStart } from '../messages.ts';
import type { HostLink } from './asks.ts';
import { SnapshotSaver } from './snapshot-saver.ts';

const FILE = '/vorls.db';
/** In memory, the copies are all that lasts. */
const COPY_AFTER_MS = { file: 300_000, memory: 3000 };
/** Longer than the page's own limit: the page must know of every copy that didn't arrive. */
const LOAD_LIMIT_MS = 25_000;

const NOTICES = {
  restored:
    "Vorls couldn't read what it had stored on this phone, so your vorls came back from a saved copy. The newest messages may be missing.",
  unreadable:
    "Vorls couldn't read the saved copies of your vorls. They are still on this phone: close the app and open it again to try once more.",
  behind:
    "Vorls couldn't read the latest saved copy of your vorls, so it goes on from an earlier state. The newest messages may be missing.",
  lost: 'What Vorls had stored on this phone is damaged, and there is no sound copy of it. If your vorls are on your computer too, you can bring them over again.',
};

/** `caught up`: from the copy that was known to be the newest state. */
type Restore = 'not tried' | 'no copies' | 'caught up' | 'restored' | 'unreadable' | 'lost';

interface Opened {
  store: Store;
  inMemory: boolean;
  restore: Restore;
}

export async function openPhoneStore(
  start: EngineStart,
  hasStorage: boolean,
  host: HostLink,
): Promise<{ store: Store; saver?: SnapshotSaver }> {
  const { store, inMemory, restore } = await (hasStorage ? openWherePossible : openInMemory)(start, host);
  const hasOwner = () => store.listOwners().length > 0;
  if (store.db.isFull) host.notice(DISK_FULL);
  if (restore === 'restored') host.notice(NOTICES.restored);
  // With an owner, the file has opened; the copies were asked for because they are newer.
  if (restore === 'unreadable' || restore === 'lost') host.notice(NOTICES[hasOwner() ? 'behind' : restore]);
  if (start.demo) return { store };

  let isSaved = true;
  async function save(): Promise<void> {
    // After a restore that failed, an empty database would replace both copies.
    if (!hasOwner()) return;
    const bytes = (store.db.raw as SqliteDatabase).snapshot();
    isSaved = false;
    try {
      await host.askPhone('db.save', { bytes, memory: inMemory });
      isSaved = true;
    } finally {
      // Without a file, nothing that the owner writes now would be there after the next start.
      if (inMemory && !isSaved) store.db.waitUntil(() => isSaved);
    }
  }
  const saver = new SnapshotSaver(save, inMemory ? COPY_AFTER_MS.memory : COPY_AFTER_MS.file);
  onDatabaseChange(() => saver.changed());
  saver.changed();
  // Before anything is written. To the file: until this save, the next start would put the copy over it again. In
  // memory: it tells whether anything can be kept.
  if ((start.copiesAhead || inMemory) && restore !== 'unreadable') await saver.flush();
  return { store, saver };
}

async function openWherePossible(start: EngineStart, host: HostLink): Promise<Opened> {
  try {
    return await openFile(start, host);
  } catch (error) {
    log.warn("the phone's storage wouldn't open; using memory and the saved copies", {
      error: errorMessage(error),
    });
    const opened = await openInMemory(start, host);
    return ['no copies', 'not tried'].includes(opened.restore) ? { ...opened, restore: 'lost' } : opened;
  }
}

async function openFile(start: EngineStart, host: HostLink): Promise<Opened> {
  // Checked through and through: damage that opening doesn't notice would get into both copies.
  const file = inspectDatabaseFile(FILE);
  const restore =
    file === 'missing' || start.copiesAhead ? await restoreCopy(FILE, start, host) : 'not tried';
  if (file === 'damaged' && restore !== 'restored' && restore !== 'caught up')
    throw new Error('Its file is damaged.');
  host.stage('opening the database');
  return { store: openStore(FILE, { waitsForRoom: true }), inMemory: false, restore };
}

async function openInMemory(start: EngineStart, host: HostLink): Promise<Opened> {
  const restore = await restoreCopy(IN_MEMORY, start, host);
  host.stage('opening the database');
  return { store: openStore(IN_MEMORY), inMemory: true, restore };
}

/** Puts the newest sound copy in place. */
async function restoreCopy(
  path: string,
  { demo, copiesAhead }: EngineStart,
  host: HostLink,
): Promise<Restore> {
  if (demo) return 'not tried';
  host.stage('looking for saved copies');
  const images = await host.askPhone('db.load', null, { timeoutMs: LOAD_LIMIT_MS }).catch((error) => {
    log.warn("couldn't read the saved copies", { error: errorMessage(error) });
  });
  if (!images) return 'unreadable';
  if (images.length === 0) return 'no copies';

  const image = images.find(copyIsIntact);
  if (!image) {
    log.warn('the saved copies of the database are damaged');
    return 'lost';
  }
  await placeRestoredImage(path, image);
  log.info(`vorls restored from a saved copy (${image.length} bytes)`);
  return copiesAhead && image === images[0] ? 'caught up' : 'restored';
}
