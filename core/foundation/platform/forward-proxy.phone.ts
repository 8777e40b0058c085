/*
 * Rejects any attempt to open a forward proxy on a phone.
 */
import type * as computer from './forward-proxy.computer.ts';

export const openForwardProxy: typeof computer.openForwardProxy = async () => {
  throw new Error("Other programs can't be let onto the network on the phone.");
};
