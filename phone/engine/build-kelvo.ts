// Builds Kelvo on a phone, and starts it.

import type { Hono } from 'hono';
import { createApp } from '../../api/app.ts';
import type { HttpRequester } from '../../core/devices/http-text.ts';
import { SyncClient } from '../../core/devices/sync/client.ts';
import { systemClock as clock } from '../../core/foundation/clock.ts';
import { fromBase64 } from '../../core/foundation/crypto.ts';
import { consoleLogger as log } from '../../core/foundation/logger.ts';
import type { Store } from '../../core/foundation/storage/store.ts';
import { restoreCloud } from '../../core/models/cloud/cloud-setup.ts';
import { ModelRouter, SAVED_BUDGET } from '../../core/models/router.ts';
import { buildRuntime } from '../../core/runtime/runtime.ts';
import { numberOr } from '../../core/runtime/start-up/config.ts';
import type { ToolName } from '../../core/tools/tool-names.ts';
import { APP_VERSION, FAMILY_RELAY } from '../app-settings.ts';
import type { EngineStart } from '../messages.ts';
import type { AskPhone, HostLink } from './asks.ts';
import { setUpBrain } from './choose-brain.ts';
import { openPhoneStore } from './open-store.ts';
import type { SnapshotSaver } from './snapshot-saver.ts';
import { phoneSyncScheduler } from './sync-scheduler.ts';
import { fetchThroughPhone } from './web-fetch.ts';

/** The preview has no copies and no computer. */
export interface PhoneKelvo {
  app: Hono;
  saver?: SnapshotSaver;
  syncNow?: () => Promise<void>;
}

/**
 * Where a database may still carry the vault key; `takeVaultKey` empties it.
 */
const LEGACY_KEY = 'phone.vaultKey';

export async function buildKelvo(
  start: EngineStart,
  hasStorage: boolean,
  host: HostLink,
): Promise<PhoneKelvo> {
  // The order below follows what each step needs: the vault key and the chosen brain are both
  // looked up in the store, and the runtime takes all three.
  const { askPhone } = host;
  const { store, saver } = await openPhoneStore(start, hasStorage, host);
  const vaultKey = await takeVaultKey(store, askPhone);
  host.stage('asking the phone about its brain');
  const { provider, modelSetup } = await setUpBrain(start, store, host);

  host.stage('starting your vorls');
  const monthlyBudgetUsd = numberOr(store.getKv(SAVED_BUDGET) ?? '', 0);
  const kind = start.platform === 'ios' ? 'iPhone' : 'Android phone';
  // A function, because `runtime` is only declared below: calling it before `buildRuntime` has
  // returned would throw. On an iPhone, a device id ending in 7f3a gives "iPhone (7f3a)".
  const deviceName = (): string => `${kind} (${runtime.sync.deviceId().slice(-4)})`;
  // The time limit travels inside the question, for the phone's side to apply; `askPhone` gets
  // none of its own here.
  const http: HttpRequester = (url, { headers, body, timeoutMs }) =>
    askPhone('net.lan', { url, headers, body, timeoutMs });
  const runtime = buildRuntime({
    store,
    router: new ModelRouter({ local: provider, monthlyBudgetUsd, store, clock }),
    vaultKey,
    config: { dataDir: '/data' },
    withoutTools: [
      'run_command',
      'read_file',
      'write_file',
      'list_files',
      'earlier_files',
    ] satisfies ToolName[],
    background: false,
    deviceFetch: fetchThroughPhone(askPhone),
    familyRelay: FAMILY_RELAY,
    familyHttp: http,
    deviceName,
    appVersion: APP_VERSION,
    log,
  });
  // Before the start: what waited for an answer gets it from the brain that the owner chose.
  const cloud = start.demo ? undefined : await restoreCloud({ runtime, log });
  // Shares the runtime's own sync state and device name. The preview gets no client, and so no
  // scheduler either.
  const phoneSync = start.demo ? undefined : new SyncClient({ sync: runtime.sync, name: deviceName, http });
  const app = createApp(runtime, { modelSetup, cloud, phoneSync });
  // From this call on the scheduler listens for database changes, so those that the start below
  // makes count too.
  const syncNow = phoneSync && phoneSyncScheduler(phoneSync);
  runtime.lifecycle.start();
  // Not waited for, so a computer that is slow or out of reach doesn't hold up the start.
  void syncNow?.();
  return { app, saver, syncNow };
}

/** A key that the database carries sealed its secrets: it moves to the phone's keeping, and so out of the copies. */
async function takeVaultKey(store: Store, askPhone: AskPhone): Promise<Uint8Array> {
  const legacy = store.getKv(LEGACY_KEY);
  // Asked even when there is no old key, since the answer is the key to use in either case. A
  // refusal or ten seconds of silence ends the start here.
  const key = await askPhone('keys.vault', { legacy }, { timeoutMs: 10_000 });
  // Only after the phone has answered. Deleted earlier, the key could be lost with a failed
  // question, and what it sealed with it; this way the next start finds it again.
  if (legacy) store.deleteKv(LEGACY_KEY);
  return fromBase64(key);
}
