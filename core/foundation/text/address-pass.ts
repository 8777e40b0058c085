import { bytesToHex, expandKey, utf8ToBytes } from '../crypto.ts';

const PASS = /[?&]pass=(\w+)$/;

/** Opens one address to whoever has it: pictures and links are copied along with a text, and may end up with anybody. */
export function withPass(address: string, token: string): string {
  const pass = bytesToHex(expandKey(utf8ToBytes(token), utf8ToBytes(address), 16));
  return `${address}${address.includes('?') ? '&' : '?'}pass=${pass}`;
}

export const hasPass = (address: string, token: string): boolean =>
  PASS.test(address) && withPass(address.replace(PASS, ''), token) === address;
