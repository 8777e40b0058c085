/*
 * Checks `sealBox` and `deriveKey` against Node's own HKDF and AES-256-GCM, and checks that
 * `openBox` refuses a box when its key, context, spelling or length is off. One key and one box,
 * made once at the top, serve both tests.
 */
import { createDecipheriv, hkdfSync } from 'node:crypto';
import { expect, test } from 'vitest';
import { KEY_LABELS } from './key-labels.ts';
import { deriveKey, openBox, sealBox } from './sealed-box.ts';

const secret = new Uint8Array(24).fill(7);
const key = deriveKey(secret, KEY_LABELS.syncKey);
const box = sealBox(key, 'Olá, Pip', 'here');

test('keys and boxes are what any other library makes of the same standards', () => {
  expect(key).toEqual(new Uint8Array(hkdfSync('sha256', secret, '', KEY_LABELS.syncKey, 32)));
  const bytes = Buffer.from(box, 'base64url');
  const opener = createDecipheriv('aes-256-gcm', key, bytes.subarray(0, 12));
  opener.setAAD(Buffer.from('here')).setAuthTag(bytes.subarray(12, 28));
  expect(Buffer.concat([opener.update(bytes.subarray(28)), opener.final()]).toString()).toBe('Olá, Pip');
  expect(sealBox(key, 'Olá, Pip', 'here')).not.toBe(box);
});

// The text takes 9 bytes, so the box has 37. Letter 40 falls in the ciphertext, and 36 letters
// give 27 bytes, one fewer than vector and tag need.
test.each([
  ['another key', deriveKey(secret, KEY_LABELS.pairingKey), box, 'here'],
  ['another context', key, box, 'there'],
  ['a changed letter', key, box.slice(0, 40) + (box[40] === 'A' ? 'B' : 'A') + box.slice(41), 'here'],
  ['a blank that a decoder would skip', key, ` ${box}`, 'here'],
  ['too few bytes', key, box.slice(0, 36), 'here'],
])("a box doesn't open with %s", (_, key, box, context) => {
  expect(() => openBox(key, box, context)).toThrow();
});
