import { utf8ToBytes } from '../../foundation/crypto.ts';
import { PAIRING_CODE_PREFIX } from '../../foundation/text/key-forms.ts';
import { fromBase64url, toBase64url } from '../sealed-box.ts';
import { SyncProblem } from './protocol.ts';

/** What a computer shows to a phone. The names are short, since each letter makes the QR code finer. */
export interface PairingCode {
  v: 1;
  /** The computer's addresses, each as host and port. */
  a: string[];
  /** The secret, in base64url. */
  s: string;
  /** The computer's name. */
  n?: string;
  /** When the code runs out. */
  x: string;
}

export function encodePairingCode(code: PairingCode): string {
  return PAIRING_CODE_PREFIX + toBase64url(utf8ToBytes(JSON.stringify(code)));
}

/** Whether it has run out is for the computer to say. */
export function parsePairingCode(text: string): PairingCode {
  const code = decode(text.trim());
  if (code) return code;
  throw new SyncProblem(
    'failed',
    "That isn't a code from Kelvo Vorls. Show the code on your computer and scan it again.",
  );
}

function decode(text: string): PairingCode | null {
  if (!text.startsWith(PAIRING_CODE_PREFIX)) return null;
  try {
    const code = JSON.parse(new TextDecoder().decode(fromBase64url(text.slice(PAIRING_CODE_PREFIX.length))));
    const hasSecret = typeof code.s === 'string' && fromBase64url(code.s).length > 0;
    return code.v === 1 && Array.isArray(code.a) && hasSecret && typeof code.x === 'string' ? code : null;
  } catch {
    return null;
  }
}
