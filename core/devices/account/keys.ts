// The password never leaves the device. It gives one key by which the service knows its owner, and another that wraps
// the data key, which seals all that the account holds. The recovery key does both a second time.

import { randomBytes, utf8ToBytes } from '../../foundation/crypto.ts';
import { normalizeEmail } from '../../foundation/text/passwords.ts';
import { KEY_LABELS } from '../key-labels.ts';
import { deriveKey, KEY_BYTES, openBox, sealBox, toBase64url } from '../sealed-box.ts';
import { AccountProblem } from './problem.ts';

const KDF_ITERATIONS = 600_000;

const RECOVERY_BYTES = 16;
const RECOVERY_LETTERS = 26;
/** Crockford's base32: no letter in it is mistaken for another. */
const ALPHABET = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';

export interface AccountKeys {
  /** What the service checks. */
  auth: string;
  /** Wraps the data key, and stays on the device. */
  enc: Uint8Array;
}

export async function passwordKeys(
  password: string,
  email: string,
  iterations = KDF_ITERATIONS,
): Promise<AccountKeys> {
  const master = await masterKey(password, email, iterations);
  return {
    auth: toBase64url(deriveKey(master, KEY_LABELS.accountAuth)),
    enc: deriveKey(master, KEY_LABELS.accountEnc),
  };
}

/** Slow on purpose, so the platform works it out beside our thread. */
async function masterKey(password: string, email: string, iterations: number): Promise<Uint8Array> {
  const { subtle } = crypto;
  const typed = utf8ToBytes(password.normalize('NFKC'));
  const secret = await subtle.importKey('raw', typed, 'PBKDF2', false, ['deriveBits']);
  const salt = utf8ToBytes(`${KEY_LABELS.accountSalt}|${normalizeEmail(email)}`);
  const rounds = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations };
  return new Uint8Array(await subtle.deriveBits(rounds, secret, KEY_BYTES * 8));
}

export function recoveryKeys(bytes: Uint8Array): AccountKeys {
  return {
    auth: toBase64url(deriveKey(bytes, KEY_LABELS.recoveryAuth)),
    enc: deriveKey(bytes, KEY_LABELS.recoveryEnc),
  };
}

export function newRecoveryKey(): { text: string; bytes: Uint8Array } {
  const bytes = randomBytes(RECOVERY_BYTES);
  const bits = [...bytes].map((byte) => inBits(byte, 8)).join('');
  const letters = piecesOf(bits, 5).map((five) => ALPHABET[Number.parseInt(five.padEnd(5, '0'), 2)]);
  return { text: piecesOf(letters.join(''), 4).join('-'), bytes };
}

/** Forgives what goes wrong in copying by hand. */
export function parseRecoveryKey(text: string): Uint8Array {
  const letters = text.toUpperCase().replace(/[\s-]/g, '').replaceAll('O', '0').replace(/[IL]/g, '1');
  if (letters.length !== RECOVERY_LETTERS)
    throw new AccountProblem('invalid', "That isn't a recovery key: it has 26 letters and numbers.");
  const values = [...letters].map((letter) => ALPHABET.indexOf(letter));
  if (values.includes(-1)) throw new AccountProblem('invalid', "That isn't a recovery key.");
  const bits = values.map((value) => inBits(value, 5)).join('');
  return Uint8Array.from(piecesOf(bits, 8).slice(0, RECOVERY_BYTES), (eight) => Number.parseInt(eight, 2));
}

const inBits = (value: number, width: number) => value.toString(2).padStart(width, '0');

const piecesOf = (text: string, length: number) => text.match(new RegExp(`.{1,${length}}`, 'g')) ?? [];

export const wrapDataKey = ({ enc }: AccountKeys, dataKey: Uint8Array) =>
  sealBox(enc, dataKey, KEY_LABELS.dataKey);

/** Null when these aren't the keys that wrapped it. */
export function unwrapDataKey({ enc }: AccountKeys, wrapped: string): Uint8Array | null {
  try {
    return openBox(enc, wrapped, KEY_LABELS.dataKey);
  } catch {
    return null;
  }
}

export const rowsKey = (dataKey: Uint8Array) => deriveKey(dataKey, KEY_LABELS.rows);

export const accountVaultKey = (dataKey: Uint8Array) => deriveKey(dataKey, KEY_LABELS.accountVault);
