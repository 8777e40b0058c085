import { lookup } from 'node:dns';
import { BlockList, isIP, isIPv6, type LookupFunction } from 'node:net';
import { networkInterfaces } from 'node:os';
import { fetchThrough } from './fetch-through.ts';

/** Refuses a connection to a numeric address by throwing. */
export type AddressCheck = (address: string, port: number) => void;

/**
 * A fetch whose connections go only to addresses that pass the check. It is made where the connection is: a name looked
 * up before could lead elsewhere a moment later.
 */
export function checkedFetch(check: AddressCheck): typeof fetch {
  return fetchThrough({
    async connect(target, done) {
      try {
        const { buildConnector } = await import('undici');
        const port = Number(target.port) || (target.protocol === 'https:' ? 443 : 80);
        buildConnector({ lookup: checkedLookup(target.hostname, port, check) })(target, done);
      } catch (error) {
        done(error as Error, null);
      }
    },
  });
}

/**
 * Looks a name up once, and lets the connection go on only when all that it leads to passes the check. A host that is a
 * number is never looked up, so it is checked at once.
 */
export function checkedLookup(host: string, port: number, check: AddressCheck): LookupFunction {
  if (isIP(host)) check(host, port);
  return (hostname, options, callback) => {
    lookup(hostname, { ...options, all: true }, (error, found) => {
      try {
        if (error) throw error;
        for (const { address } of found) check(address, port);
      } catch (refusal) {
        return callback(refusal as Error, '');
      }
      const [first] = found;
      return options.all ? callback(null, found) : callback(null, first?.address ?? '', first?.family);
    });
  };
}

/** Where a name leads at this moment; nowhere when it can't be looked up. */
export function addressesOf(hostname: string): Promise<string[]> {
  return new Promise((resolve) => {
    lookup(hostname, { all: true }, (error, found) =>
      resolve(error ? [] : found.map(({ address }) => address)),
    );
  });
}

/** A port belongs to the process, whichever of its parts asks. */
const ownPorts = new Set<number>();

/** Tells `leadsToKelvo` where Kelvo's API listens. */
export function noteOwnPort(port: number): void {
  ownPorts.add(port);
}

/** Whether a connection to this numeric address would arrive at Kelvo's own API. */
export function leadsToKelvo(address: string, port: number): boolean {
  return ownPorts.has(port) && isOwnAddress(address);
}

/** Whether this computer has that address at the moment. Never so for a name. */
export function isOwnAddress(address: string): boolean {
  return isIP(address) > 0 && thisComputer().check(address, familyOf(address));
}

/** Whether a browser may call this computer so. It takes "0.0.0.0" for no safe place, and doesn't tell there who led to a page. */
export const isCardsAddress = (address: string): boolean =>
  Object.values(networkInterfaces()).some((card) => card?.some((own) => own.address === address));

/** Whether it is this computer or, with an IPv6 address, which is public in every house, one beside it. */
export function isAtHome(address: string): boolean {
  const list = thisComputer();
  for (const own of Object.values(networkInterfaces()).flatMap((each = []) => each))
    if (own.family === 'IPv6' && !own.internal) list.addSubnet(own.address, HOUSE_BITS, 'ipv6');
  return isIP(address) > 0 && list.check(address, familyOf(address));
}

/** What a house gets at least, for all its networks. */
const HOUSE_BITS = 56;

/** Made anew each time, since networks come and go. The list also knows IPv4 addresses that are written as IPv6. */
function thisComputer(): BlockList {
  const list = new BlockList();
  list.addSubnet('0.0.0.0', 8);
  list.addSubnet('127.0.0.0', 8);
  list.addSubnet('::', 127, 'ipv6');
  for (const { address } of Object.values(networkInterfaces()).flatMap((each = []) => each))
    list.addAddress(address, familyOf(address));
  return list;
}

function familyOf(address: string): 'ipv4' | 'ipv6' {
  return isIPv6(address) ? 'ipv6' : 'ipv4';
}
