// The cloud brain: its key is tested before it is kept, and its provider before the router gets it.

import type { Clock } from '../../foundation/clock.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import type { EventBus } from '../../foundation/events.ts';
import { type Logger, silentLogger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { Vault } from '../../foundation/storage/vault.ts';
import { CLOUD_CODE_PREFIX, isCloudCode, isOpenAIKey } from '../../foundation/text/key-forms.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { ModelProvider } from '../model.ts';
import { chatModels, isKnownPrice, priceOf, suggestedModel, type TokenPrice } from '../prices.ts';
import type { ModelRouter } from '../router.ts';
import { type CloudAccess, CloudChoice, type CloudService } from './cloud-choice.ts';
import { CloudServices, type CloudServicesOptions, HOSTED_MODEL } from './cloud-service.ts';
import { HostedRefusal, MANAGED_DEVICE, NEEDS_CODE } from './cloud-trouble.ts';
import { CloudVoice } from './cloud-voice.ts';

export interface CloudSetupOptions extends CloudServicesOptions {
  runtime: {
    store: Store;
    vault: Vault;
    router: ModelRouter;
    clock: Clock;
    bus: EventBus;
    family: { managed(): boolean };
  };
  log?: Logger;
}

export interface CloudState {
  service: CloudService | null;
  /** Why there is no cloud brain to turn on here, in a sentence. */
  missing: string | null;
  /** Whether this installation takes an own OpenAI key. */
  ownKey: boolean;
  source: 'saved' | 'environment' | null;
  enabled: boolean;
  /** Of the own key, like the price. */
  model: string | null;
  voice: boolean;
  price: (TokenPrice & { known: boolean }) | null;
}

export interface CloudChange {
  enabled?: boolean;
  model?: string;
  voice?: boolean;
}

/** What gets the owner back into the hosted account on another device, or why there is nothing. */
export type AccountKey = { key: string } | { none: string };

export const createCloudSetup = (options: CloudSetupOptions): CloudSetup => new CloudSetup(options);

/** The setup, with the brain that was on back on the router. Call it before the runtime starts. */
export async function restoreCloud(options: CloudSetupOptions): Promise<CloudSetup> {
  const setup = createCloudSetup(options);
  await setup.restore();
  return setup;
}

export class CloudSetup {
  readonly voice: CloudVoice;
  readonly #choice: CloudChoice;
  readonly #services: CloudServices;
  readonly #runtime: CloudSetupOptions['runtime'];
  readonly #log: Logger;

  constructor({ runtime, log = silentLogger, ...options }: CloudSetupOptions) {
    const { store, clock, router, bus } = runtime;
    this.#runtime = runtime;
    this.#log = log;
    this.#choice = new CloudChoice(runtime, options.env ?? {});
    this.#services = new CloudServices(options);
    this.voice = new CloudVoice({ store, clock, router, choice: this.#choice, services: this.#services });

    // A guardian's word holds at once, not from the next start.
    bus.subscribe((event) => {
      const isPolicy = event.type === 'owner.updated' && event.what === 'policy';
      if (isPolicy && runtime.family.managed()) router.setCloud(null);
    });
  }

  state(): CloudState {
    const choice = this.#choice;
    const service = choice.service();
    const model = service === 'own' ? choice.model() : null;
    return {
      service,
      missing: service || choice.allowsOwnKey ? null : this.#services.missing('vorls'),
      ownKey: choice.allowsOwnKey,
      source: service && (service === 'own' && choice.environmentKey ? 'environment' : 'saved'),
      enabled: this.#isEnabled(),
      model,
      voice: service !== null && choice.isOn('voice'),
      price: model ? { ...priceOf(model), known: isKnownPrice(model) } : null,
    };
  }

  /** The chat models that the own key may use. */
  async models(): Promise<string[]> {
    const access = this.#choice.access();
    return access?.service === 'own' ? chatModels(await this.#services.listModels(access, 10_000)) : [];
  }

  /** Keeps a hosted code or an own key that its service takes, and answers the chat models of an own key. */
  async saveKey(text: string): Promise<string[]> {
    const secret = text.trim();
    if (isOpenAIKey(secret)) return this.#saveOwnKey({ service: 'own', secret });
    if (!isCloudCode(secret)) {
      throw new RuntimeError(
        `That doesn't look like a Vedid Iruze code. It starts with “${CLOUD_CODE_PREFIX}” and has no spaces.`,
      );
    }
    const access: CloudAccess = { service: 'vorls', secret };
    const provider = await this.#services.testedHosted(access);
    this.#choice.keep(access);
    if (this.#isEnabled()) this.#runtime.router.setCloud(provider);
    return [];
  }

  removeKey(): void {
    this.#choice.forget();
    this.#runtime.router.setCloud(null);
  }

  async update({ enabled, model, voice }: CloudChange): Promise<void> {
    const choice = this.#choice;
    if (voice) this.#requireAccess();
    if (voice !== undefined) choice.turn('voice', voice);

    const ownModel = choice.service() === 'own' ? model : undefined;
    if (enabled ?? (ownModel && this.#isEnabled())) return this.#turnOn(ownModel);
    if (ownModel) choice.setModel(ownModel);
    if (enabled === false) this.#thinkWith(null);
  }

  showKey(): Promise<AccountKey> {
    return this.#fetchRestoreKey('/key', {});
  }

  /** The key before it no longer works. */
  newKey(): Promise<AccountKey> {
    return this.#fetchRestoreKey('/key/rotate', { method: 'POST', body: {} });
  }

  /** Brings the hosted account to this device, by its code or its account key. */
  async useKey(text: string): Promise<void> {
    this.#requireUnmanaged();
    const key = text.trim();
    if (isCloudCode(key)) return void (await this.saveKey(key));

    const request = { method: 'POST', body: { key }, secret: key, timeoutMs: 20_000 };
    const { code } = await this.#services.cloudRequest('/restore', request);
    const access: CloudAccess = { service: 'vorls', secret: typeof code === 'string' ? code.trim() : '' };
    if (!isCloudCode(access.secret))
      throw new RuntimeError("Vedid Iruze didn't send an account. Try again soon.");
    const provider = await this.#services.provider(access);
    this.#choice.keep(access);
    this.#choice.turn('voice', true);
    this.#thinkWith(provider);
  }

  /** Asks no service, so that a start without a network keeps the owner's choice. */
  async restore(): Promise<void> {
    if (this.#runtime.family.managed() || !this.#choice.isOn('brain')) return;
    try {
      const access = this.#requireAccess();
      const model = access.service === 'own' ? this.#choice.model() : HOSTED_MODEL;
      if (!model) throw new Error('no model saved');
      this.#runtime.router.setCloud(await this.#services.provider(access, model));
    } catch (error) {
      this.#log.warn("Couldn't open what was saved for the cloud brain, so it's off.", {
        error: errorMessage(error),
      });
      this.#choice.turn('brain', false);
    }
  }

  async #saveOwnKey(access: CloudAccess): Promise<string[]> {
    const choice = this.#choice;
    if (!choice.allowsOwnKey) {
      throw new RuntimeError(
        `That's an OpenAI key. Vedid Iruze uses an account code of its own, which starts with “${CLOUD_CODE_PREFIX}”.`,
      );
    }
    if (choice.environmentKey)
      throw new RuntimeError('A key is already set where Kelvo runs (OPENAI_API_KEY).');
    const models = chatModels(await this.#services.listModels(access));
    if (!models.length)
      throw new RuntimeError(
        "That key works, but it can't use any chat model yet. Check your OpenAI account.",
      );

    const model = choice.model();
    const provider = model && (await this.#services.provider(access, model));
    choice.keep(access);
    // Without a model the service before would go on answering, under this one's name.
    if (this.#isEnabled()) this.#thinkWith(provider || null);
    return models;
  }

  async #turnOn(wantedModel?: string): Promise<void> {
    const access = this.#requireAccess();
    this.#requireUnmanaged();
    const provider =
      access.service === 'own'
        ? await this.#testedOwn(access, wantedModel)
        : await this.#services.testedHosted(access);

    // The test takes its time: meanwhile the key may have been removed, or a guardian may have come.
    if (this.#requireAccess().secret !== access.secret) return this.#turnOn(wantedModel);
    this.#requireUnmanaged();
    if (access.service === 'own') this.#choice.setModel(provider.model);
    this.#thinkWith(provider);
  }

  async #testedOwn(access: CloudAccess, wantedModel?: string): Promise<ModelProvider> {
    if (this.#runtime.router.monthlyBudgetUsd <= 0)
      throw new RuntimeError("Set a monthly budget first, so it can't spend more than you choose.");
    const model = wantedModel ?? this.#choice.model() ?? suggestedModel(await this.models());
    if (!model) throw new RuntimeError('Pick a model first.');
    return this.#services.testedOwn(access, model);
  }

  async #fetchRestoreKey(path: string, request: { method?: string; body?: object }): Promise<AccountKey> {
    const code = this.#choice.secretOf('vorls');
    if (!code) return { none: NEEDS_CODE };
    try {
      const { key } = await this.#services.cloudRequest(path, { ...request, code });
      if (typeof key === 'string' && key) return { key };
    } catch (error) {
      if (error instanceof HostedRefusal && error.code === 'vorls_no_key') return { none: error.message };
      throw error;
    }
    throw new RuntimeError("Vedid Iruze didn't send a key. Try again soon.");
  }

  #thinkWith(provider: ModelProvider | null): void {
    this.#choice.turn('brain', provider !== null);
    this.#runtime.router.setCloud(provider);
  }

  #isEnabled(): boolean {
    return this.#choice.isOn('brain') && this.#runtime.router.cloud !== null;
  }

  #requireAccess(): CloudAccess {
    const access = this.#choice.access();
    if (!access) throw new RuntimeError(NEEDS_CODE);
    return access;
  }

  #requireUnmanaged(): void {
    if (this.#runtime.family.managed()) throw new RuntimeError(MANAGED_DEVICE);
  }
}
