// Everything here answers at once, in Node and in a phone's worker alike.

import { gcm } from '@noble/ciphers/aes.js';
import { equalBytes } from '@noble/ciphers/utils.js';
import { hkdf } from '@noble/hashes/hkdf.js';
import { sha256 as hashBytes } from '@noble/hashes/sha2.js';
import { bytesToHex, concatBytes, randomBytes, utf8ToBytes } from '@noble/hashes/utils.js';

/** `equalBytes` takes equally long wherever the two differ; hash texts before comparing them. */
export { bytesToHex, concatBytes, equalBytes, randomBytes, utf8ToBytes };

/** A random whole number from `from` up to, but not including, `below`. */
export function randomWhole(from: number, below: number): number {
  const span = below - from;
  const evenlyDivided = 2 ** 32 - (2 ** 32 % span);
  let drawn: number;
  do drawn = crypto.getRandomValues(new Uint32Array(1))[0] as number;
  while (drawn >= evenlyDivided);
  return from + (drawn % span);
}

export function sha256(data: string | Uint8Array): Uint8Array<ArrayBuffer> {
  return hashBytes(typeof data === 'string' ? utf8ToBytes(data) : data);
}

export function sha256Hex(data: string | Uint8Array): string {
  return bytesToHex(sha256(data));
}

/** HKDF-SHA256 without a salt. */
export function expandKey(secret: Uint8Array, info: Uint8Array, length: number): Uint8Array {
  return hkdf(hashBytes, secret, undefined, info, length);
}

export interface Encrypted {
  /** 12 random bytes, new for each encryption. */
  iv: Uint8Array;
  /** 16 bytes that prove key, content and context on opening. */
  tag: Uint8Array;
  ciphertext: Uint8Array;
}

const TAG_LENGTH = 16;

/** AES-256-GCM; what was encrypted with a `context` opens only with the same one. */
export function encrypt(key: Uint8Array, plain: Uint8Array, context?: Uint8Array): Encrypted {
  const iv = randomBytes(12);
  const sealed = gcm(key, iv, context).encrypt(plain);
  return { iv, tag: sealed.subarray(-TAG_LENGTH), ciphertext: sealed.subarray(0, -TAG_LENGTH) };
}

/** Throws when the key, the context or a single byte is not the one that was encrypted. */
export function decrypt(
  key: Uint8Array,
  { iv, tag, ciphertext }: Encrypted,
  context?: Uint8Array,
): Uint8Array<ArrayBuffer> {
  // The cipher also takes shorter tags, which are easier to forge.
  if (tag.length !== TAG_LENGTH) throw new Error('The authentication tag has the wrong length.');
  return gcm(key, iv, context).decrypt(concatBytes(ciphertext, tag));
}

export function toBase64(bytes: Uint8Array): string {
  let binary = '';
  // A call takes only so many arguments, so long contents go in pieces.
  for (let at = 0; at < bytes.length; at += 0x8000)
    binary += String.fromCharCode(...bytes.subarray(at, at + 0x8000));
  return btoa(binary);
}

/** Throws for text that is not base64. */
export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let at = 0; at < binary.length; at++) bytes[at] = binary.charCodeAt(at);
  return bytes;
}
