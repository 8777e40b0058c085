import { lookup } from 'node:dns';
import type { LookupFunction } from 'node:net';
import { fetchThrough } from './fetch-through.computer.ts';

/** Refuses an address by throwing. */
export type AddressCheck = (address: string) => void;

/**
 * A fetch whose connections go only to addresses that pass the check. It is made where the connection is: a name looked
 * up before could lead elsewhere a moment later. An address written as a number isn't looked up, and so not checked.
 */
export function checkedFetch(check: AddressCheck): typeof fetch {
  return fetchThrough({ connect: { lookup: checkedLookup(check) } });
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
