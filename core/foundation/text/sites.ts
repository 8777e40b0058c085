import { getDomain } from 'tldts';

/** What one owner holds of the host in a web address: "shop.co.uk" of "www.shop.co.uk", but all of "ana.github.io". */
export function siteOf(address: string): string {
  const host = URL.parse(address)?.hostname ?? '';
  return getDomain(host, { allowPrivateDomains: true }) ?? host;
}

export const siteOfHost = (host: string): string => siteOf(`https://${host}`);
