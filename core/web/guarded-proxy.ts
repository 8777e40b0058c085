// The one way onto the network for the programs that work for a vorl: its commands and its browser.

import { type ForwardProxy, openForwardProxy } from '#platform/forward-proxy';
import { leadsToKelvo } from '#platform/network';
import { isPrivateHostname, PrivateAddressError } from './private-addresses.ts';

export interface GuardedProxyOptions {
  allowPrivateNetwork: boolean;
  /** A unix socket to listen on, in place of a free port of 127.0.0.1. */
  socketPath?: string;
  /** Hears why a connection was refused: of a tunnel's refusal, most programs tell only the number. */
  onRefusal?(sentence: string): void;
}

const NOT_TO_KELVO = "A vorl's own programs can't speak to Kelvo itself.";

/**
 * A forward proxy that never leads to Kelvo's own API, and into private networks only where that is allowed. It answers
 * a refusal with 403 and a site that can't be reached with 502, both with the header "x-kelvo-proxy".
 */
export function openGuardedProxy({
  allowPrivateNetwork,
  socketPath,
  onRefusal,
}: GuardedProxyOptions): Promise<ForwardProxy> {
  return openForwardProxy({
    socketPath,
    refusalFor(address, port) {
      const refusal = refusalFor(address, port, allowPrivateNetwork);
      if (refusal) onRefusal?.(refusal);
      return refusal;
    },
  });
}

function refusalFor(address: string, port: number, allowPrivateNetwork: boolean): string | null {
  if (!allowPrivateNetwork && isPrivateHostname(address)) return new PrivateAddressError().message;
  return leadsToKelvo(address, port) ? NOT_TO_KELVO : null;
}
