// Where no site can know for whom a vorl presses something, nobody agrees to anything.

import type { Store } from '../../foundation/storage/store.ts';
import { DATES } from '../../foundation/text/codes.ts';
import { isPrivateHostname } from '../../foundation/text/private-hosts.ts';
import { domainOf, wordsOf } from '../../foundation/text/text.ts';
import { knowsPrivate } from '../../tools/knows-private.ts';
import type { DescribeContext } from '../../tools/tool.ts';
import { filledInBefore } from './filled-in-before.ts';

/**
 * Whether a site may know the owner without an account. A project that knows anything of theirs can have come by a link or a number out
 * of a letter, and a page may keep that to itself. Any other tells them what it filled in: who gives a taxi an address has one at the door.
 * A device at home obeys everybody.
 */
export function isSomebody(context: DescribeContext, page: string, typed: string, settles = false): boolean {
  const { store } = context.services;
  return (
    isPrivateHostname(domainOf(page)) ||
    knowsPrivate(store, context) ||
    filledIn(context, page, typed).some(
      (text) => tellsWho(store, text) || (settles && ANYBODY.test(text.replace(DATES, ' '))),
    )
  );
}

/** Whoever settles something does it for what was filled in: a firm called "Tulip", or room 214 */
const ANYBODY = /\p{L}{3}|\d{3}/u;

/** Whether a site was told there who the owner is, and not only a number or what to look for. */
export const hasNamedOwner = (context: DescribeContext, page: string, typed: string): boolean =>
  filledIn(context, page, typed).some((text) => namesOwner(context.services.store, text));

/** What was typed and chosen on that site, and what will be. */
export const filledIn = (context: DescribeContext, page: string, typed = ''): string[] => [
  ...filledInBefore(context, page).map(valueIn),
  typed,
];

/** "2" of "People: 2" */
const valueIn = (words: string): string => words.replace(/^.*?: /s, '');

/** Whether somebody could be found by what is filled in: a number of theirs, too, however it is written, but not "2 adults" */
export function tellsWho(store: Store, text: string): boolean {
  const plain = text.replace(DATES, ' ').trim();
  return namesOwner(store, text) || (/\d/.test(plain) && !/^\d{1,3}(?: \p{L}{3,})?$/u.test(plain));
}

function namesOwner(store: Store, text: string): boolean {
  const names = store.listOwners().flatMap(({ displayName }) => wordsOf(displayName));
  return text.includes('@') || wordsOf(text).some((word) => names.includes(word));
}
