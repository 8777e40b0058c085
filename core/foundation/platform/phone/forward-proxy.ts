import type * as computer from '../computer/forward-proxy.ts';

export const openForwardProxy: typeof computer.openForwardProxy = async () => {
  throw new Error("Other programs can't be let onto the network on the phone.");
};
