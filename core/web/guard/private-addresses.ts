// What is said and refused where an address leads into a private network.

import { isPrivateHostname } from '../../foundation/text/private-hosts.ts';
import { domainOf } from '../../foundation/text/text.ts';
import { siteShown } from '../../tools/great-sites.ts';
import type { DescribeContext, PartialDescription } from '../../tools/tool.ts';

export class PrivateAddressError extends Error {
  override readonly name = 'PrivateAddressError';
  override readonly message = 'Private network addresses are not allowed.';
}

export function refusePrivateHost(host: string): void {
  if (isPrivateHostname(host)) throw new PrivateAddressError();
}

/** How tools describe opening a page: nobody is asked about one that no yes would open, and people overlook the end of a long host. */
export const describePage =
  (verb: string) =>
  ({ url }: { url: string }, { services: { config } }: DescribeContext): PartialDescription => {
    const { hostname, username } = new URL(url);
    if (username) throw new Error(`Write the address of ${hostname} without what stands before the “@”.`);
    if (!config.allowPrivateNetwork) refusePrivateHost(hostname);
    const site = siteShown(url);
    return site === domainOf(url) ? {} : { summary: `${verb} ${site}: ${url}` };
  };
