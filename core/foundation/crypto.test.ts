/*
 * Checks the crypto helpers by round trips, by tampering with sealed data, and against a known
 * hash.
 */
import { expect, test } from 'vitest';
import { decrypt, encrypt, fromBase64, randomBytes, randomWhole, sha256Hex, toBase64 } from './crypto.ts';

const bytes = (text: string) => new TextEncoder().encode(text);

test('what is encrypted opens only with the same key, context and bytes', () => {
  const key = randomBytes(32);
  const sealed = encrypt(key, bytes('hello'), bytes('row'));
  expect(new TextDecoder().decode(decrypt(key, sealed, bytes('row')))).toBe('hello');

  // Flips one bit in a copy, so that the other checks still use the intact ciphertext.
  const changed = sealed.ciphertext.with(0, (sealed.ciphertext[0] ?? 0) ^ 1);
  expect(() => decrypt(randomBytes(32), sealed, bytes('row'))).toThrow();
  expect(() => decrypt(key, sealed, bytes('other'))).toThrow();
  expect(() => decrypt(key, { ...sealed, ciphertext: changed }, bytes('row'))).toThrow();
  // Cut to 8 bytes, the tag is refused for its length before the cipher runs.
  expect(() => decrypt(key, { ...sealed, tag: sealed.tag.subarray(0, 8) }, bytes('row'))).toThrow();
});

test('base64 carries long contents of any bytes', () => {
  // Longer than three pieces of 32,768 bytes, and no multiple of three, so that joins and padding
  // are both covered.
  const contents = Uint8Array.from({ length: 100_001 }, (_, at) => at % 256);
  expect(toBase64(contents)).toBe(Buffer.from(contents).toString('base64'));
  expect(fromBase64(toBase64(contents))).toEqual(contents);
});

test('hashes and draws', () => {
  expect(sha256Hex('abc')).toBe('ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad');
  // With 200 draws from three values, missing one is practically impossible.
  const drawn = new Set(Array.from({ length: 200 }, () => randomWhole(5, 8)));
  expect([...drawn].sort()).toEqual([5, 6, 7]);
});
