// Which cloud service the owner uses, read anew from the settings each time: several readers of one store agree.

import type { Store } from '../../foundation/storage/store.ts';
import type { Vault } from '../../foundation/storage/vault.ts';

/** The hosted service, or OpenAI with the owner's own key. */
export type CloudService = 'vorls' | 'own';

export interface CloudAccess {
  service: CloudService;
  secret: string;
}

export interface CloudEnvironment {
  KELVO_CLOUD_URL?: string;
  KELVO_OPENAI_URL?: string;
  KELVO_CLOUD_OWN_KEY?: string;
  OPENAI_API_KEY?: string;
}

const SECRET_KEYS = { vorls: 'settings.cloudCode', own: 'settings.openaiKey' };
const SERVICE = 'settings.cloudService';
const MODEL = 'settings.cloudModel';
const SWITCH_KEYS = { brain: 'settings.cloudBrain', voice: 'settings.cloudVoice' };

type CloudSwitch = keyof typeof SWITCH_KEYS;

export class CloudChoice {
  readonly allowsOwnKey: boolean;
  /** An own key that the installation brings; it wins over a saved one. */
  readonly environmentKey: string | null;
  readonly #store: Store;
  readonly #vault: Vault;

  constructor({ store, vault }: { store: Store; vault: Vault }, env: CloudEnvironment) {
    this.#store = store;
    this.#vault = vault;
    this.allowsOwnKey = env.KELVO_CLOUD_OWN_KEY === '1';
    this.environmentKey = (this.allowsOwnKey && env.OPENAI_API_KEY?.trim()) || null;
  }

  service(): CloudService | null {
    const hasOwnKey = this.environmentKey || (this.allowsOwnKey && this.#store.getKv(SECRET_KEYS.own));
    if (hasOwnKey && this.#store.getKv(SERVICE) === 'own') return 'own';
    if (this.#store.getKv(SECRET_KEYS.vorls)) return 'vorls';
    return hasOwnKey ? 'own' : null;
  }

  /** The service in use with its secret; null too when the secret can't be opened. */
  access(): CloudAccess | null {
    const service = this.service();
    const secret = service && this.secretOf(service);
    return service && secret ? { service, secret } : null;
  }

  secretOf(service: CloudService): string | null {
    if (service === 'own' && this.environmentKey) return this.environmentKey;
    return this.#vault.openSetting(SECRET_KEYS[service]);
  }

  keep({ service, secret }: CloudAccess): void {
    this.#store.transaction(() => {
      this.#store.setKv(SECRET_KEYS[service], this.#vault.sealText(secret));
      this.#store.setKv(SERVICE, service);
    });
  }

  /** Forgets the secret in use and switches everything off. */
  forget(): void {
    this.#store.transaction(() => {
      this.#store.deleteKv(SECRET_KEYS[this.service() ?? 'own']);
      this.#store.deleteKv(SERVICE);
      this.turn('brain', false);
      this.turn('voice', false);
    });
  }

  /** The model of the own key; the hosted service picks its own. */
  model(): string | null {
    return this.#store.getKv(MODEL);
  }

  setModel(model: string): void {
    this.#store.setKv(MODEL, model);
  }

  isOn(what: CloudSwitch): boolean {
    return this.#store.getKv(SWITCH_KEYS[what]) === '1';
  }

  turn(what: CloudSwitch, on: boolean): void {
    this.#store.setKv(SWITCH_KEYS[what], on ? '1' : '0');
  }
}
