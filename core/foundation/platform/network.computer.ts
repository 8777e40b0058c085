import { lookup } from 'node:dns';
import type { LookupFunction } from 'node:net';
import { Agent, fetch as fetchWith } from 'undici';

/** Refuses an address by throwing. */
export type AddressCheck = (address: string) => void;

/**
 * A fetch whose connections go only to addresses that pass the check. It is made where the connection is: a name looked
 * up before could lead elsewhere a moment later. An address written as a number isn't looked up, and so not checked.
 */
export function checkedFetch(check: AddressCheck): typeof fetch {
  const dispatcher = new Agent({ connect: { lookup: checkedLookup(check) } });
  return ((url: string, init?: object) => fetchWith(url, { ...init, dispatcher })) as unknown as typeof fetch;
}

function checkedLookup(check: AddressCheck): LookupFunction {
  return (hostname, options, callback) => {
    lookup(hostname, { ...options, all: true }, (error, found) => {
      try {
        if (error) throw error;
        for (const { address } of found) check(address);
      } catch (refusal) {
        return callback(refusal as Error, '');
      }
      const [first] = found;
      return options.all ? callback(null, found) : callback(null, first?.address ?? '', first?.family);
    });
  };
}
