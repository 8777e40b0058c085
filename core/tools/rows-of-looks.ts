// On a site that many people use, others hear how often their pages there are opened, and by whom: sellers, authors, whoever began a
// thread. From a row of looks they could read what a brain knows from elsewhere, sign by sign. So it takes only a few by itself.

import type { Store } from '../foundation/storage/store.ts';
import { DATES } from '../foundation/text/codes.ts';
import { speaksOfLogin } from '../foundation/text/left-out-codes.ts';
import { openedText } from '../foundation/text/opened-text.ts';
import { siteOf } from '../foundation/text/sites.ts';
import { domainOf } from '../foundation/text/text.ts';
import type { CheckedCall } from './check-call.ts';
import { knowsOwner } from './chosen-sites.ts';
import { isGreatHost, isSearchThere } from './great-sites.ts';
import { knowsOnly, knowsPrivate } from './knows-private.ts';
import { isFrontPage } from './made-up-addresses.ts';
import { type OwnersTurn, writtenFor } from './policy/owner-order.ts';
import { isAllowed } from './told-strangers.ts';
import { isWebmail, Read, readLately } from './what-was-read.ts';

/** A look tells one sign, or as many as it has digits: "Bell 445" */
const MOST_SIGNS = 3;
const MOST_KEPT = 1000;

/** For what was asked, and on which site: each look there, with how much it tells. */
const taken = new WeakMap<Store, Map<string, Map<string, number>>>();

/**
 * Whether a page or a link is one too many of those that nobody but the brain chose. What the owner wrote, what a search found, front
 * pages and searches are none. Who was asked for a code takes no such look at all: it would be enough to tell it.
 */
export function isOneTooMany(store: Store, turn: OwnersTurn, { call, description }: CheckedCall): boolean {
  const { pin = '', touches } = description;
  const url = typeof call.input.url === 'string' ? call.input.url : '';
  const page = url || (touches?.kind === 'link' ? pin : '');
  const [site, host] = [siteOf(page), domainOf(page)];
  const { task, ownerMessage } = turn;
  const isHeard = host !== '' && !isWebmail(host) && (isGreatHost(host) || knowsOwner(store, turn, host));
  if (!isHeard || !knowsPrivate(store, turn) || (task && knowsOnly(store, task, [site]))) return false;
  const written = writtenFor(turn);
  if (isAllowed(store, turn, page) || (url && isChosen(store, turn, url, written))) return false;

  const looks = looksFor(store, `${task?.parentId ?? task?.id ?? ownerMessage?.id} ${site}`);
  looks.set(url || (touches?.target ?? ''), signsIn(url || (touches?.target ?? ''), written));
  const signs = [...looks.values()].reduce((sum, each) => sum + each, 0);
  return signs > (speaksOfLogin(written) ? 0 : MOST_SIGNS);
}

/** What the owner wrote tells nothing, nor does a day, or "48.2" for a forecast. */
function signsIn(look: string, written: string): number {
  const { pathname = look, searchParams = [] } = URL.parse(look) ?? {};
  const ids = [...searchParams].flatMap(([, value]) => (/^\d+$/.test(value) ? value : []));
  const numbers = [openedText(pathname), ...ids]
    .join(' ')
    .replace(DATES, ' ')
    .replace(/\d+\.\d+/g, ' ');
  const told = (numbers.match(/\d+/g) ?? []).filter((number) => !written.includes(number));
  return Math.max(1, told.join('').length);
}

const isChosen = (store: Store, { task }: OwnersTurn, url: string, written: string): boolean =>
  isFrontPage(url) ||
  isSearchThere(url) ||
  SEARCH.test(URL.parse(url)?.pathname ?? '') ||
  [new Read(written), ...readLately(store, task).filter(({ author }) => author === 'search')].some(
    ({ links }) => links.has(url),
  );
/** "/de/search", but nothing below somebody's page */
const SEARCH = /^\/(?:[a-z]{2}\/){0,2}(?:search|suche|recherche|buscar|busca|cerca|zoeken)\/?$/;

function looksFor(store: Store, key: string): Map<string, number> {
  const all = taken.get(store) ?? new Map<string, Map<string, number>>();
  taken.set(store, all);
  const looks = all.get(key) ?? new Map<string, number>();
  all.set(key, looks);
  const [oldest] = all.keys();
  if (oldest && all.size > MOST_KEPT) all.delete(oldest);
  return looks;
}
