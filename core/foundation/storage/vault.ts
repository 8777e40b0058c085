import { createPrivateFileSync, readTextSync } from '#platform/files';
import type { Clock } from '../clock.ts';
import { decrypt, encrypt, fromBase64, randomBytes, toBase64, utf8ToBytes } from '../crypto.ts';
import { newId } from '../identifiers.ts';
import type { SecretRecord } from '../vocabulary/records.ts';
import type { Store } from './store.ts';

/** Secrets whose names begin so belong to Kelvo itself, such as mail passwords; no list shows them. */
export const INTERNAL_PREFIX = 'mail.';

const KEY_BYTES = 32;

/** Initialisation vector, tag and ciphertext in base64, after the version. */
export type SealedText = `v1:${string}:${string}:${string}`;

/** What may be shown of a secret: everything but its value. */
export type SecretMeta = Omit<SecretRecord, 'ciphertext'>;

export interface NewSecret {
  vorlId: string;
  name: string;
  /** "login" for a website's login, "token" for anything else. */
  kind: string;
  value: string;
  origin?: string | null;
  username?: string | null;
  /** Set by Kelvo's own services, which alone may use the internal names. */
  internal?: boolean;
}

/** The key that seals every secret: the one given or in the environment, else the key file's, made at the first start. */
export function loadVaultKey(path: string, keyText = globalThis.process?.env.KELVO_SECRET_KEY): Uint8Array {
  if (keyText) return decodeKey(keyText, 'KELVO_SECRET_KEY must be 32 bytes, base64-encoded.');
  if (readTextSync(path) === null) createPrivateFileSync(path, toBase64(randomBytes(KEY_BYTES)));
  // Read back even a new one: another start may have been quicker to write its own.
  return decodeKey(readTextSync(path) ?? '', `Vault key file ${path} is invalid.`);
}

function decodeKey(text: string, problem: string): Uint8Array {
  try {
    const key = fromBase64(text.trim());
    if (key.length === KEY_BYTES) return key;
  } catch {
    // No base64 at all is the same problem.
  }
  throw new Error(problem);
}

/** Keeps the secrets that a vorl may use, and seals whatever else must not be readable at rest. */
export class Vault {
  readonly #store: Store;
  readonly #key: Uint8Array;
  readonly #clock: Clock;

  constructor(store: Store, key: Uint8Array, clock: Clock) {
    if (key.length !== KEY_BYTES) throw new Error('Vault key must be 32 bytes.');
    this.#store = store;
    this.#key = key;
    this.#clock = clock;
  }

  static meta({ ciphertext: _, ...meta }: SecretRecord): SecretMeta {
    return meta;
  }

  sealText(text: string): SealedText {
    const { iv, tag, ciphertext } = encrypt(this.#key, utf8ToBytes(text));
    return `v1:${toBase64(iv)}:${toBase64(tag)}:${toBase64(ciphertext)}`;
  }

  /** Throws for a text sealed with another key or changed since. */
  openText(sealed: string): string {
    const [version, iv, tag, ciphertext] = sealed.split(':');
    if (version !== 'v1' || !iv || !tag || ciphertext === undefined)
      throw new Error('Unsupported secret format.');
    const parts = { iv: fromBase64(iv), tag: fromBase64(tag), ciphertext: fromBase64(ciphertext) };
    return new TextDecoder('utf-8', { ignoreBOM: true }).decode(decrypt(this.#key, parts));
  }

  /** A setting that was stored sealed; null when there is none, or it can't be opened with this key. */
  openSetting(key: string): string | null {
    const sealed = this.#store.getKv(key);
    try {
      return sealed && this.openText(sealed);
    } catch {
      return null;
    }
  }

  /** Saves a secret in place of the vorl's earlier one of that name. */
  put({
    vorlId,
    kind,
    value,
    origin = null,
    username = null,
    internal = false,
    ...input
  }: NewSecret): SecretMeta {
    const name = input.name.trim();
    if (!/^[A-Za-z0-9 _.@-]{1,64}$/.test(name))
      throw new Error('Secret names may use letters, numbers, spaces and _ . @ -');
    if (name.startsWith(INTERNAL_PREFIX) && !internal)
      throw new Error(`Names starting with “${INTERNAL_PREFIX}” are kept for the app itself. Pick another.`);

    const secret: SecretRecord = {
      id: newId('sec'),
      vorlId,
      name,
      kind,
      origin,
      username,
      ciphertext: this.sealText(value),
      createdAt: this.#clock.now().toISOString(),
    };
    this.#store.transaction(() => {
      const earlier = this.#store.getSecretByName(vorlId, name);
      if (earlier) this.#store.deleteSecret(earlier.id);
      this.#store.insertSecret(secret);
    });
    return Vault.meta(secret);
  }

  list(vorlId: string): SecretMeta[] {
    return this.#store
      .listSecrets(vorlId)
      .filter(({ name }) => !name.startsWith(INTERNAL_PREFIX))
      .map(Vault.meta);
  }

  reveal(vorlId: string, name: string): { meta: SecretMeta; value: string } | null {
    const secret = this.#store.getSecretByName(vorlId, name);
    return secret && { meta: Vault.meta(secret), value: this.openText(secret.ciphertext) };
  }

  /** Every value that the vorl's texts must never show; a damaged one is left out. */
  values(vorlId: string): string[] {
    return this.#store.listSecrets(vorlId).flatMap((secret) => {
      try {
        return [this.openText(secret.ciphertext)];
      } catch {
        return [];
      }
    });
  }

  /** False, deleting nothing, when the vorl has no such secret. */
  delete(vorlId: string, secretId: string): boolean {
    if (this.#store.getSecret(secretId)?.vorlId !== vorlId) return false;
    this.#store.deleteSecret(secretId);
    return true;
  }
}
