/*
 * Keeps `FOR_PROGRAM` available to importers on a phone, while opening the proxy itself rejects.
 */
import type * as computer from '../computer/forward-proxy.ts';

export const FOR_PROGRAM: typeof computer.FOR_PROGRAM = 'x-kelvo-program';
export const openForwardProxy: typeof computer.openForwardProxy = async () => {
  throw new Error("Other programs can't be let onto the network on the phone.");
};
