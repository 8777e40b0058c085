// Where a connection that is made for a vorl may go: the same for its fetches, its browser and its commands.

import { isAtHome, leadsToKelvo } from '#platform/network';
import { isPrivateHostname } from '../../foundation/text/private-hosts.ts';
import { PrivateAddressError } from './private-addresses.ts';

/** Never to Kelvo's own API, and into private networks only where that is allowed. Null for a number that passes. */
export function refusalOf(address: string, port: number, allowPrivateNetwork: boolean): Error | null {
  if (!allowPrivateNetwork && (isPrivateHostname(address) || isAtHome(address)))
    return new PrivateAddressError();
  return leadsToKelvo(address, port)
    ? new Error("A vorl's tools and programs can't speak to Kelvo itself.")
    : null;
}
