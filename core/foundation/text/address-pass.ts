import { bytesToHex, equalBytes, expandKey, utf8ToBytes } from '../crypto.ts';

/** What the page makes its passes with, once it has shown its access token. */
export const LINK_KEY_HEADER = 'x-link-key';

const PASS = /[?&]pass=(\w+)$/;

/** Opens one address to whoever has it: pictures and links are copied along with a text, and may end up with anybody. */
export function withPass(address: string, key: string): string {
  const pass = bytesToHex(expandKey(utf8ToBytes(key), utf8ToBytes(address), 16));
  return `${address}${address.includes('?') ? '&' : '?'}pass=${pass}`;
}

export const hasPass = (address: string, key: string): boolean =>
  PASS.test(address) &&
  equalBytes(utf8ToBytes(withPass(address.replace(PASS, ''), key)), utf8ToBytes(address));
