// Where no site can know for whom a vorl presses something, nobody agrees to anything.

import type { Store } from '../../foundation/storage/store.ts';
import { isPrivateHostname } from '../../foundation/text/private-hosts.ts';
import { domainOf, wordsOf } from '../../foundation/text/text.ts';
import { goalOfOpen, knowsPrivate } from '../../tools/knows-private.ts';
import { isFrontPage } from '../../tools/made-up-addresses.ts';
import type { DescribeContext } from '../../tools/tool.ts';
import { linksIn, plainAddress } from '../../tools/web-links.ts';
import { hasToldNothing } from './filled-in-before.ts';

/** Many a booking or contract is open to whoever has its link, and a device at home obeys everybody. */
export function isNobody(context: DescribeContext, page: string): boolean {
  const { services, task } = context;
  if (!task || knowsPrivate(services.store, { task }) || !hasToldNothing(context)) return false;
  const given = linksIn(goalOfOpen(services.store, task) ?? '').map(plainAddress);
  return !isPrivateHostname(domainOf(page)) && given.every(isFrontPage);
}

/** Whether somebody could be found by what is looked for. */
export function tellsWho(store: Store, text: string): boolean {
  const names = store.listOwners().flatMap(({ displayName }) => wordsOf(displayName));
  return /[\d@]/.test(text) || wordsOf(text).some((word) => names.includes(word));
}
