// Builds Kelvo on a computer, as its settings say.

import { resolvePath } from '#platform/files';
import { isAdministrator } from '#platform/system';
import { AttachmentStore } from '../../files/attachments.ts';
import { systemClock } from '../../foundation/clock.ts';
import { type Logger, silentLogger } from '../../foundation/logger.ts';
import { vorlFolder } from '../../foundation/paths.ts';
import { openStore, type Store } from '../../foundation/storage/store.ts';
import { loadVaultKey } from '../../foundation/storage/vault.ts';
import { localeFor } from '../../foundation/vocabulary/region.ts';
import { ModelGate } from '../../models/gate.ts';
import { ModelRouter, SAVED_BUDGET } from '../../models/router.ts';
import { BrowserPool } from '../../web/browser/browser-pool.ts';
import type { Computer } from '../../web/computers/computer.ts';
import { DockerComputer } from '../../web/computers/docker-computer.ts';
import { FencedShell } from '../../web/computers/fenced-shell.ts';
import { LocalComputer } from '../../web/computers/local-computer.ts';
import { timezoneOrUtc } from '../people/owners.ts';
import { buildRuntime, type VorlRuntime } from '../runtime.ts';
import { numberOr, type ServerConfig } from './config.ts';
import { createProviders } from './providers.ts';

export interface CreateRuntimeOptions {
  config: ServerConfig;
  log?: Logger;
  deviceName?: () => string;
  appVersion?: string;
}

/** Opens what the data folder holds and builds the runtime over it, not started yet. */
export async function createRuntime({
  config,
  log = silentLogger,
  deviceName,
  appVersion,
}: CreateRuntimeOptions): Promise<VorlRuntime> {
  // First, so that a damaged key is found before anything on the disk changes.
  const vaultKey = loadVaultKey(resolvePath(config.dataDir, 'vault.key'));
  const store = openStore(resolvePath(config.dataDir, 'kelvo.db'));
  // The fence is tried while the brain's library loads.
  const computers = computerFactory(config, log);
  const { parallel, reserved } = config.model;
  const router = new ModelRouter({
    ...(await createProviders(config, log)),
    monthlyBudgetUsd: numberOr(store.getKv(SAVED_BUDGET) ?? '', config.monthlyBudgetUsd),
    store,
    clock: systemClock,
    gate: parallel > 0 ? new ModelGate({ slots: parallel, reserved }) : null,
  });
  return buildRuntime({
    store,
    router,
    vaultKey,
    config: config.runtime,
    deviceName,
    appVersion,
    account: { url: config.accountsUrl },
    familyRelay: config.familyRelay,
    attachments: new AttachmentStore({ store, dataDir: config.dataDir }),
    computerFactory: await computers,
    browser: browserPool(config, store, log),
    log,
  });
}

function browserPool(
  { browser, dataDir, runtime }: ServerConfig,
  store: Store,
  log: Logger,
): BrowserPool | undefined {
  if (!browser.enabled) return undefined;
  const pool = new BrowserPool({
    ...browser,
    dataDir,
    allowPrivateNetwork: runtime.allowPrivateNetwork,
    home: () => {
      const [owner] = store.listOwners();
      const locale = owner?.locale ?? (owner?.country ? localeFor(owner.country) : undefined);
      return { locale, timezoneId: timezoneOrUtc(owner?.timezone) };
    },
    log,
  });
  if (!pool.available) {
    log.warn(
      "No browser found, so vorls can't browse. Run `npx playwright-core install chromium`, or set " +
        'KELVO_BROWSER_PATH instead.',
    );
  }
  return pool;
}

/** What makes a vorl's own computer: a container, or a folder with its commands fenced in. */
async function computerFactory(
  { computer: { kind, user, ...container }, dataDir, runtime }: ServerConfig,
  log: Logger,
): Promise<(vorlId: string) => Computer> {
  if (kind === 'docker') return (vorlId) => new DockerComputer({ vorlId, ...container });

  if (user && !isAdministrator) log.warn('KELVO_COMPUTER_USER needs the server to run as root; ignoring it.');
  const shell = new FencedShell({
    hidden: dataDir,
    allowPrivateNetwork: runtime.allowPrivateNetwork ?? false,
    user: (isAdministrator && user) || undefined,
    log,
  });
  // Now, so that an owner without a fence hears of it before a vorl runs anything.
  await shell.tryFence();
  return (vorlId) => new LocalComputer(resolvePath(vorlFolder(dataDir, vorlId), 'workspace'), shell);
}
