// Whatever goes from one device to another travels in a box that only they can open, and only where it belongs.

import {
  concatBytes,
  decrypt,
  encrypt,
  expandKey,
  fromBase64,
  sha256,
  toBase64,
  utf8ToBytes,
} from '../foundation/crypto.ts';
import { KEY_LABELS, type KeyLabel } from './key-labels.ts';

export const KEY_BYTES = 32;

// A box is the initialisation vector, then the tag, then the ciphertext.
const TAG_AT = 12;
const CIPHERTEXT_AT = 28;

export function toBase64url(bytes: Uint8Array): string {
  return toBase64(bytes).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
}

/** Throws for any character outside the alphabet: a box that was spelt anew would pass for a new one. */
export function fromBase64url(text: string): Uint8Array<ArrayBuffer> {
  if (/[^\w-]/.test(text)) throw new Error("That isn't base64url.");
  return fromBase64(text.replaceAll('-', '+').replaceAll('_', '/'));
}

/** The same key on every device that knows the secret, and another one for each label. */
export function deriveKey(secret: Uint8Array, label: KeyLabel, length = KEY_BYTES): Uint8Array {
  return expandKey(secret, utf8ToBytes(label), length);
}

/** The box opens only with the same key and the same context, which it doesn't hold. */
export function sealBox(key: Uint8Array, plain: string | Uint8Array, context: string): string {
  const bytes = typeof plain === 'string' ? utf8ToBytes(plain) : plain;
  const { iv, tag, ciphertext } = encrypt(key, bytes, utf8ToBytes(context));
  return toBase64url(concatBytes(iv, tag, ciphertext));
}

/** Throws for another key, another context, or a box that was changed. */
export function openBox(key: Uint8Array, box: string, context: string): Uint8Array {
  const bytes = fromBase64url(box);
  if (bytes.length < CIPHERTEXT_AT) throw new Error('That message is too short to be genuine.');
  const parts = {
    iv: bytes.subarray(0, TAG_AT),
    tag: bytes.subarray(TAG_AT, CIPHERTEXT_AT),
    ciphertext: bytes.subarray(CIPHERTEXT_AT),
  };
  return decrypt(key, parts, utf8ToBytes(context));
}

export function sealJson(key: Uint8Array, content: unknown, context: string): string {
  return sealBox(key, JSON.stringify(content), context);
}

/** The object in a box; null when the box doesn't open or holds anything else. */
export function openJson<Content = Record<string, unknown>>(
  key: Uint8Array,
  box: string,
  context: string,
): Content | null {
  try {
    const content = JSON.parse(new TextDecoder().decode(openBox(key, box, context)));
    return typeof content === 'object' && !Array.isArray(content) ? content : null;
  } catch {
    return null;
  }
}

/** Names a pairing secret in the clear without giving it away. */
export function pairingTag(secret: Uint8Array): string {
  return toBase64url(sha256(concatBytes(utf8ToBytes(KEY_LABELS.pairingTag), secret)).subarray(0, 9));
}

export const pairingKey = (secret: Uint8Array) => deriveKey(secret, KEY_LABELS.pairingKey);

export const syncKey = (deviceKey: Uint8Array) => deriveKey(deviceKey, KEY_LABELS.syncKey);
