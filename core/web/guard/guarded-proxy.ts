// The one way onto the network for the programs that work for a vorl: its commands and its browser.

import { type ForwardProxy, type ForwardProxyOptions, openForwardProxy } from '#platform/forward-proxy';
import { refusalOf } from './address-guard.ts';

export interface GuardedProxyOptions {
  allowPrivateNetwork: boolean;
  /** A unix socket to listen on, in place of a free port of 127.0.0.1. */
  socketPath?: string;
  /** Why it doesn't lead to a site; null for an open one. */
  whyClosed?(site: string): string | null;
  programFor?: ForwardProxyOptions['programFor'];
  /** Hears why a connection was refused: of a tunnel's refusal, most programs tell only the number. */
  onRefusal?(sentence: string): void;
}

/**
 * A forward proxy that never leads to Kelvo's own API, and into private networks only where that is allowed. It answers
 * a refusal with 403 and a site that can't be reached with 502, both with the header "x-kelvo-proxy".
 */
export function openGuardedProxy({
  allowPrivateNetwork,
  socketPath,
  whyClosed,
  programFor,
  onRefusal,
}: GuardedProxyOptions): Promise<ForwardProxy> {
  const told = (refusal: string | null = null) => {
    if (refusal) onRefusal?.(refusal);
    return refusal;
  };
  return openForwardProxy({
    socketPath,
    programFor,
    whyClosed: whyClosed && ((site) => told(whyClosed(site))),
    refusalFor: (address, port) => told(refusalOf(address, port, allowPrivateNetwork)?.message),
  });
}
