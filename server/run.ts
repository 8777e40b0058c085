// Kelvo on a computer: the API and the page, until it is told to stop.

import { fileURLToPath } from 'node:url';
import { isCardsAddress } from '#platform/network';
import { createApp } from '../api/app.ts';
import { sleep } from '../core/foundation/clock.ts';
import { consoleLogger as log } from '../core/foundation/logger.ts';
import { VERSION } from '../core/foundation/version.ts';
import { restoreCloud } from '../core/models/cloud/cloud-setup.ts';
import { noticeCopy } from '../core/runtime/devices/copied-folder.ts';
import { loadConfig } from '../core/runtime/start-up/config.ts';
import { createRuntime } from '../core/runtime/start-up/create-runtime.ts';
import { restoreClaudeKey } from './claude-key.ts';
import { claimDataFolder, closeToOthers, haveHome, markStart } from './data-folder.ts';
import { listen, namesOf, serverAddress } from './listen.ts';
import { restoreLocalBrain } from './local-brain.ts';
import { servePage } from './page.ts';
import { computerName, PhoneListener } from './phone-listener.ts';
import { slackFor } from './slack.ts';

const PAGE = fileURLToPath(new URL('../build/page', import.meta.url));
const PATIENCE_MS = 10_000;
/** Where developers see the page as they change it. */
const [livePage] = process.argv.slice(2);

try {
  await start();
} catch (error) {
  // What the owner can mend is told in a sentence; anything else is a fault of ours, and its place helps.
  const isSentence = error instanceof Error && error.constructor === Error;
  console.error(isSentence ? error.message : error);
  process.exit(1);
}

async function start(): Promise<void> {
  const { KELVO_HOST, KELVO_DATA_DIR } = process.env;
  const config = loadConfig({
    ...process.env,
    // Empty, the one would open Kelvo to every network, the other put its files wherever it was started.
    KELVO_HOST: KELVO_HOST || undefined,
    KELVO_DATA_DIR: KELVO_DATA_DIR || undefined,
  });
  haveHome(config.dataDir);
  const runtime = await createRuntime({ config, log, deviceName: computerName, appVersion: VERSION });
  const phones = new PhoneListener(runtime);
  const slack = await slackFor(config, runtime);
  const app = createApp(runtime, {
    apiToken: config.apiToken,
    allowedHosts: namesOf(config),
    isOwnAddress: isCardsAddress,
    sync: phones,
    slack,
    // Before the start: what waited for an answer gets it from the brain that the owner chose.
    modelSetup: restoreLocalBrain(config.model, runtime),
    claude: await restoreClaudeKey(config, runtime),
    cloud: await restoreCloud({ runtime, env: process.env, log }),
  });
  if (!livePage) servePage(app, PAGE);

  // Before anything is answered: a second start must leave the first one's messages alone.
  const server = await listen(app, config);
  claimDataFolder(config.dataDir);
  markStart(config.dataDir, (last, next) => noticeCopy(runtime.store, last, next, log));
  closeToOthers(config, log);
  slack?.start();
  runtime.lifecycle.start();
  await phones.listenIfPaired();
  console.log(`Kelvo is ready. Open ${livePage ?? serverAddress(server)}`);
  const isPrivate = config.apiToken || ['127.0.0.1', '::1', 'localhost'].includes(config.host);
  if (!isPrivate)
    log.warn('Everyone in your network can talk to your vorls. KELVO_API_TOKEN would keep them out.');

  let isStopping = false;
  const stop = async () => {
    // Ctrl+C reaches us twice: from the terminal, and from the npm script.
    if (isStopping) return;
    isStopping = true;
    server.close();
    server.closeAllConnections();
    phones.close();
    await Promise.race([Promise.all([runtime.lifecycle.stop(), slack?.stop()]), sleep(PATIENCE_MS)]);
    runtime.store.close();
    process.exit();
  };
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, stop);
}
