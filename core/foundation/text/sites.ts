import { getDomain } from 'tldts';
import { escapeRegExp } from './text.ts';

/** What one owner holds of the host in a web address: "shop.co.uk" of "www.shop.co.uk", but all of "ana.github.io". */
export function siteOf(address: string): string {
  const host = URL.parse(address)?.hostname ?? '';
  return getDomain(host, { allowPrivateDomains: true }) ?? host;
}

export const siteOfHost = (host: string): string => siteOf(`https://${host}`);

/** "xn--gmal-nza.com" for "gmaıl.com", which reads like another. */
export const plainDomain = (domain: string): string =>
  /^[\w.-]*$/.test(domain)
    ? domain
    : (URL.parse(`https://${domain.replace(LOST, inNumbers)}`)?.hostname ?? domain);
/** Signs that an address loses, or takes for others: with them, it would become somebody else's. */
const LOST = /\P{ASCII}/gu;
const inNumbers = (sign: string): string =>
  /\p{Default_Ignorable_Code_Point}/u.test(sign) || sign.normalize('NFKC') !== sign
    ? `-u${sign.codePointAt(0)?.toString(16)}-`
    : sign;

/** A mail address as any text may hold it. Where one place knows fewer signs than another, a stranger can hide behind those. */
export const MAIL_ADDRESS =
  '(?!\')[^\\s@<>"(),;:\\[\\]\\\\]{1,64}@(?:[\\p{L}\\p{M}\\p{N}-]+\\.)+[\\p{L}\\p{M}\\p{N}-]+';

/** Whether a text names that host, and not one that merely ends or begins so: "skyhop.example" isn't "kyhop.example". */
export const namesHost = (text: string, host: string): boolean =>
  new RegExp(`(?<![\\w.-])(?:www\\.)?${escapeRegExp(host.replace(/^www\./, ''))}(?![\\w-]|\\.\\w)`, 'i').test(
    text,
  );
