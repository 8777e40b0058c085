import type { SyncClient } from '../../core/devices/sync/client.ts';
import { onDatabaseChange } from '../../core/foundation/platform/phone/sqlite.ts';

const AFTER_CHANGE_MS = 3000;
const EVERY_MS = 30_000;

/** Keeps a paired phone in step with its computer for as long as the worker lives. Answers how to sync at once. */
export function phoneSyncScheduler(client: SyncClient): () => Promise<void> {
  let isSyncing = false;
  let soon: ReturnType<typeof setTimeout> | undefined;

  async function sync(): Promise<void> {
    clearTimeout(soon);
    soon = undefined;
    if (isSyncing || !client.status().paired) return;
    isSyncing = true;
    // Away from home the computer is out of reach all day; the settings say when it last answered.
    await client.syncNow().catch(() => undefined);
    isSyncing = false;
  }

  onDatabaseChange(() => {
    // A sync writes too, and would call for the next one without end.
    if (!isSyncing) soon ??= setTimeout(sync, AFTER_CHANGE_MS);
  });
  setInterval(sync, EVERY_MS);
  return sync;
}
