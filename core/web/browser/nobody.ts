// Where no site can know for whom a vorl presses something, nobody agrees to anything.

import type { Store } from '../../foundation/storage/store.ts';
import { codesIn, DATES } from '../../foundation/text/codes.ts';
import { isPrivateHostname } from '../../foundation/text/private-hosts.ts';
import { domainOf, wordsOf } from '../../foundation/text/text.ts';
import { knowsPrivate } from '../../tools/knows-private.ts';
import { isFrontPage } from '../../tools/made-up-addresses.ts';
import { saidFor } from '../../tools/policy/owners-say.ts';
import type { DescribeContext } from '../../tools/tool.ts';
import { linksIn, plainAddress } from '../../tools/web-links.ts';
import { readLately } from '../../tools/what-was-read.ts';
import { toldThere } from './filled-in-before.ts';

/**
 * Whether a site knows the owner without an account: its form has their name, it was told the number of their parcel a page ago or
 * by its address, or the page is behind a link that they or a letter had, as many a booking is. A device at home obeys everybody.
 */
export function isSomebody(context: DescribeContext, page: string, typed: string): boolean {
  const { store } = context.services;
  const { sent, waiting } = toldThere(context, page);
  const { now } = saidFor(store, { ownerMessage: null, ...context });
  const letters = readLately(store, context.task).filter(({ author }) => author === 'letter');
  const given = [
    ...now.flatMap(({ text }) => linksIn(text)),
    ...letters.flatMap(({ links }) => links.written),
  ];
  const isBehind = (link: string) => !isFrontPage(link) && page.startsWith(link.replace(/\?.*/s, ''));
  return (
    isPrivateHostname(domainOf(page)) ||
    sent.some((text) => tellsWho(store, text)) ||
    [...waiting, typed].some((text) => namesOwner(store, text)) ||
    given.map(plainAddress).some(isBehind) ||
    (knowsPrivate(store, context) && codesIn(page.replace(/^\w+:\/\/[^/]*/, '').toLowerCase()).length > 0)
  );
}

/** Whether somebody could be found by what is filled in: a number of theirs, too, however it is written, but not "2 adults" */
export function tellsWho(store: Store, text: string): boolean {
  const plain = text.replace(DATES, ' ').trim();
  return namesOwner(store, text) || (/\d/.test(plain) && !/^\d{1,3}(?: \p{L}{3,})?$/u.test(plain));
}

function namesOwner(store: Store, text: string): boolean {
  const names = store.listOwners().flatMap(({ displayName }) => wordsOf(displayName));
  return text.includes('@') || wordsOf(text).some((word) => names.includes(word));
}
