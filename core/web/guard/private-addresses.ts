// What is said and refused where an address leads into a private network.

import { isPrivateHostname } from '../../foundation/text/private-hosts.ts';
import type { DescribeContext, PartialDescription } from '../../tools/tool.ts';

export class PrivateAddressError extends Error {
  override readonly name = 'PrivateAddressError';
  override readonly message = 'Private network addresses are not allowed.';
}

export function refusePrivateHost(host: string): void {
  if (isPrivateHostname(host)) throw new PrivateAddressError();
}

/** How tools describe opening a page: nobody is asked about one that no yes would open. */
export function describePage(
  { url }: { url: string },
  { services: { config } }: DescribeContext,
): PartialDescription {
  if (!config.allowPrivateNetwork) refusePrivateHost(new URL(url).hostname);
  return {};
}
