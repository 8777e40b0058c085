// Builds Kelvo on a computer, as its settings say.

import { resolvePath } from '#platform/files';
import { isAdministrator } from '#platform/system';
import { AttachmentStore } from '../files/attachments.ts';
import { systemClock } from '../foundation/clock.ts';
import { type Logger, silentLogger } from '../foundation/logger.ts';
import { Store } from '../foundation/storage/store.ts';
import { loadVaultKey } from '../foundation/storage/vault.ts';
import { errorMessage, firstChars } from '../foundation/text/text.ts';
import { vorlFolder } from '../foundation/vorl-folder.ts';
import { ModelGate } from '../models/gate.ts';
import { OllamaManager } from '../models/local/ollama.ts';
import type { ModelProvider } from '../models/model.ts';
import { ModelRouter } from '../models/router.ts';
import { ScriptedProvider } from '../models/scripted-provider.ts';
import { BrowserPool } from '../web/browser/browser-pool.ts';
import type { Computer } from '../web/computers/computer.ts';
import { DockerComputer } from '../web/computers/docker-computer.ts';
import { FencedShell } from '../web/computers/fenced-shell.ts';
import { LocalComputer } from '../web/computers/local-computer.ts';
import { type ModelConfig, numberOr, type ServerConfig } from './config.ts';
import { DEFAULT_LOCAL_MODEL } from './constants.ts';
import { VorlRuntime } from './runtime.ts';

/**
 * Spread straight into the options of ModelRouter, so the two names have to match what the router
 * expects. boost is null when there is no second brain.
 */
export interface Providers {
  local: ModelProvider;
  boost: ModelProvider | null;
}

export interface CreateRuntimeOptions {
  config: ServerConfig;
  log?: Logger;
  deviceName?: () => string;
}

/** Opens what the data folder holds and builds the runtime over it, not started yet. */
export async function createRuntime({
  config,
  log = silentLogger,
  deviceName,
}: CreateRuntimeOptions): Promise<VorlRuntime> {
  // First, so that a damaged key is found before anything on the disk changes.
  const vaultKey = loadVaultKey(resolvePath(config.dataDir, 'vault.key'));
  // Opened after the vault key was read and before the router, which gets the store itself and a
  // budget that is read from it.
  const store = new Store(resolvePath(config.dataDir, 'kelvo.db'));
  // The fence is tried while the brain's library loads.
  const computers = computerFactory(config, log);
  const { parallel, reserved } = config.model;
  // A monthly budget kept in the store is tried before the one from the settings. With parallel at
  // 0 or below there is no gate at all, so calls to the brain aren't held to a number of slots.
  const router = new ModelRouter({
    ...(await createProviders(config, log)),
    monthlyBudgetUsd: numberOr(store.getKv('settings.monthlyBudgetUsd') ?? '', config.monthlyBudgetUsd),
    store,
    clock: systemClock,
    gate: parallel > 0 ? new ModelGate({ slots: parallel, reserved }) : null,
  });
  return new VorlRuntime({
    store,
    router,
    vaultKey,
    config: config.runtime,
    deviceName,
    account: { url: config.accountsUrl },
    familyRelay: config.familyRelay,
    attachments: new AttachmentStore({ store, dataDir: config.dataDir }),
    computerFactory: await computers,
    browser: browserPool(config, log),
    log,
  });
}

function browserPool({ browser, dataDir, runtime }: ServerConfig, log: Logger): BrowserPool | undefined {
  // With browsing turned off there is no pool, and the runtime is given undefined.
  if (!browser.enabled) return undefined;
  const pool = new BrowserPool({
    ...browser,
    dataDir,
    allowPrivateNetwork: runtime.allowPrivateNetwork,
    log,
  });
  // A missing browser only leads to a warning. The pool is still returned, so the runtime starts
  // and everything but browsing can go on.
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
  // Returns before any fence is made or tried, since commands in a container don't go through
  // FencedShell.
  if (kind === 'docker') return (vorlId) => new DockerComputer({ vorlId, ...container });

  if (user && !isAdministrator) log.warn('KELVO_COMPUTER_USER needs the server to run as root; ignoring it.');
  // One shell serves the computers of all vorls, and they differ only in their workspace folder.
  // The user is passed on only when the server runs as administrator, otherwise it is undefined,
  // as the warning above says.
  const shell = new FencedShell({
    hidden: dataDir,
    allowPrivateNetwork: runtime.allowPrivateNetwork ?? false,
    user: (isAdministrator && user) || undefined,
    log,
  });
  // Now, so that an owner without a fence hears of it before a vorl runs anything.
  await shell.tryFence();
  return (vorlId) => {
    // Looked up on each call and not when the factory is made. An id without a folder throws here,
    // before a workspace path could be built from it.
    const folder = vorlFolder(dataDir, vorlId);
    if (!folder) throw new Error(`"${vorlId}" is no vorl's id.`);
    return new LocalComputer(resolvePath(folder, 'workspace'), shell);
  };
}

/**
 * With Anthropic as the main provider, Claude takes the local place with the main model but the
 * boost key, and there is no separate boost. Otherwise boost exists only if it has a key.
 */
export async function createProviders({ model, boost }: ServerConfig, log: Logger): Promise<Providers> {
  if (model.provider === 'anthropic') {
    return { local: await claudeProvider(model.model, boost.apiKey), boost: null };
  }
  return {
    local: model.provider === 'demo' ? demoProvider() : await chatCompletions(model, log),
    boost: boost.apiKey ? await claudeProvider(boost.model, boost.apiKey) : null,
  };
}

/** Stands in for a brain until there is one: it only says how to get it. */
export function demoProvider(): ModelProvider {
  return new ScriptedProvider({
    id: 'demo',
    model: 'demo',
    // A request with a schema gets the fixed verdict as JSON, whatever the schema asks for. Any
    // other gets the demo reply and an echo of the last user turn: “hello” adds (You said:
    // “hello”), and longer texts are cut to their first 200 characters.
    handler: ({ jsonSchema, transcript }) => {
      if (jsonSchema) return { text: JSON.stringify(DEMO_VERDICT) };
      const heard = transcript.findLast(({ role }) => role === 'user');
      // An entry of the transcript may have no text, so that is checked before it is read. Without
      // one, the reply stands alone.
      const words = heard && 'text' in heard ? `\n\n(You said: “${firstChars(heard.text, 200)}”)` : '';
      return { text: DEMO_REPLY + words };
    },
  });
}

const DEMO_REPLY =
  "I'm running in demo mode, so I can't really think yet. To bring me to life for free, install Ollama and run " +
  `\`ollama pull ${DEFAULT_LOCAL_MODEL}\`, then restart Kelvo with KELVO_MODEL_PROVIDER=ollama.`;

/**
 * The verdict is “ask”, so that with no brain to judge an action the question goes to the owner
 * instead of being allowed.
 */
const DEMO_VERDICT = {
  risk: 'medium',
  authorization: 'unknown',
  verdict: 'ask',
  reason: 'Demo mode asks for everything.',
  notes: [],
};

// The libraries that speak to brains take longer to load than all else, so only the one in use is loaded.

export async function claudeProvider(model: string, apiKey: string | null): Promise<ModelProvider> {
  // Imported inside the function, so the library loads on the first call. An import at the top of
  // the file would load it at every start, even for a local brain.
  const { AnthropicProvider } = await import('../models/anthropic-provider.ts');
  return new AnthropicProvider({ model, apiKey });
}

async function chatCompletions(config: ModelConfig, log: Logger): Promise<ModelProvider> {
  const { OpenAICompatibleProvider } = await import('../models/openai/openai-provider.ts');
  const { provider, model, baseURL, apiKey, pricePerMTokIn, pricePerMTokOut } = config;
  // A price above 0 for either direction makes the brain a paid one: 0 in and 0.5 out is paid, 0
  // and 0 is free. The spread comes last, so an option of the same name from there would win.
  return new OpenAICompatibleProvider({
    id: provider,
    baseURL,
    model,
    apiKey,
    paid: pricePerMTokIn > 0 || pricePerMTokOut > 0,
    pricePerMTokIn,
    pricePerMTokOut,
    ...(provider === 'ollama' ? ollamaOptions(config, log) : compatibleOptions(config)),
  });
}

function compatibleOptions({ vision, reasoningParam, noThinkPiece }: ModelConfig) {
  return { vision, reasoningParam, noThinkPiece };
}

function ollamaOptions({ baseURL, contextLength, keepAlive }: ModelConfig, log: Logger) {
  // Without a context length there is nothing to prepare, so no OllamaManager is made and
  // prepareModel is left out.
  if (contextLength <= 0) return { keepAlive };
  const ollama = new OllamaManager(baseURL);
  const prepareModel = async (model: string) => {
    try {
      return await ollama.withContext(model, contextLength);
    } catch (error) {
      // Logged and then thrown again: the log tells the owner what it means for the chat, and the
      // caller still learns that the model isn't prepared.
      log.warn(
        `Couldn't give the brain its longer memory (${errorMessage(error)}). It may forget the chat until this ` +
          "works; it's tried again on the next message.",
      );
      throw error;
    }
  };
  return { keepAlive, contextLength, prepareModel };
}
