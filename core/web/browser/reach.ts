import type { Store } from '../../foundation/storage/store.ts';
import { siteOf } from '../../foundation/text/sites.ts';
import { usesLogin } from '../../tools/made-up-addresses.ts';
import type { OwnersTurn } from '../../tools/policy/owner-order.ts';
import { NotedSites } from './sign-in/noted-sites.ts';
import { pathOf } from './sign-in/sign-in-address.ts';
import type { Reach } from './tab.ts';

/**
 * Where a page that opens with the vorl's login may lead with it: within its site, which answers for all of its hosts, through the
 * pages of others that signed the owner in there, and wherever else a login would be used. What a payment led to outside may lead
 * back to its site, as banks do. Null for an address that opens without a login.
 */
export function reachFrom(address: string, store: Store, turn: OwnersTurn): Reach {
  if (!usesLogin(store, address, turn)) return null;
  const sites = new Set([siteOf(address)]);
  const noted = new NotedSites(store).of(turn.vorl.id).find(({ site }) => sites.has(site));
  return {
    mayOpen(next) {
      // Whoever is in the same network would get the login.
      if (address.startsWith('https:') && !next.startsWith('https:')) return false;
      if (sites.has(siteOf(next)) || noted?.through.includes(pathOf(next))) return true;
      const isWanted = usesLogin(store, next, turn);
      if (isWanted) sites.add(siteOf(next));
      return isWanted;
    },
    mayReturn: (next) => sites.has(siteOf(next)),
  };
}
