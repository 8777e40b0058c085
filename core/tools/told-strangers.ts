// What strangers learn from what brains choose that know private things: which page, which button, which word. Every choice is an
// alphabet, whatever it says. So they look at a stranger's page only where its owner allowed that, or left them no choice. Projects
// that know nothing private may look anywhere.

import type { Store } from '../foundation/storage/store.ts';
import { writtenBy } from '../foundation/text/pasted.ts';
import { siteOf, siteOfHost } from '../foundation/text/sites.ts';
import { domainOf, wordsOf } from '../foundation/text/text.ts';
import { knowsOwner, sitesAllowed } from './chosen-sites.ts';
import { knowsPrivate } from './knows-private.ts';
import { linkMeant, linksGiven } from './links-meant.ts';
import { confirms, isEverybodys, isFrontPage, type Opening } from './made-up-addresses.ts';
import { lately } from './owners-texts.ts';
import { type OwnersTurn, requestOf, writtenRequest } from './policy/owner-order.ts';
import { plainAddress } from './web-links.ts';
import type { Read } from './what-was-read.ts';

/** One yes to a site is good for all of this there. */
export const IF_ALLOWED =
  'If you allow it, I look around there for this project and fill in short things that you told me. I still ask before I write more, ' +
  'or send, buy or delete anything.';

export const ONE_OF_MANY = `I know things from your mail, your files or our chat, and this site could learn some of them. ${IF_ALLOWED}`;

/** Whether a page may be opened, as far as that goes by which one it is. */
export function mayOpen(store: Store, link: string, turn: Opening, reads: Read[]): boolean {
  const { vorl, task = null, ownerMessage = null } = turn;
  // A picture in a text loads by itself.
  if (!vorl) return isEverybodys(link);
  const host = domainOf(link);
  const isInAccount = ({ isPrivate, hosts, links }: Read) =>
    isPrivate && hosts.includes(host) && links.has(link);
  const isFree = knowsOwner(store, turn, host)
    ? isFrontPage(link) || reads.some(isInAccount)
    : mayLookAround(store, link, { vorl, task, ownerMessage });
  return (isFree && !confirms(link, reads)) || isMeant(store, link, { vorl, task, ownerMessage }, reads);
}

/** Whether something on a page may be looked for, pressed or filled in, as far as that goes by what it is. */
export const mayLookAround = (store: Store, page: string, turn: OwnersTurn): boolean =>
  isFree(store, page, turn) || !knowsPrivate(store, turn) || isAllowed(store, turn, page);

/** Whether the owner has allowed anything on a page's site in this project. */
export const isAllowed = (store: Store, turn: OwnersTurn, page: string): boolean =>
  sitesAllowed(store, turn).some((site) => siteOfHost(site) === siteOf(page));

/**
 * Whether one step from a page may lead on to another. Where each press is free, there can be a link to any page of a stranger's, who
 * would learn which it was.
 */
export function leadsFrom(store: Store, start: string, turn: OwnersTurn): (next: string) => boolean {
  let isOut = !isFree(store, start, turn);
  return (next) => {
    if (isOut || isFree(store, next, turn)) return true;
    isOut = mayLookAround(store, next, turn);
    return isOut;
  };
}

const isFree = (store: Store, page: string, turn: OwnersTurn): boolean =>
  isEverybodys(page) || knowsOwner(store, turn, domainOf(page));

/** Kept until Kelvo ends. */
interface Seen {
  /** The first page of each site that a search found for words of the owner's. */
  found: Set<string>;
  /** What was opened for each request: how often that happens could tell something, too. */
  opened: Set<string>;
}
const seen = new WeakMap<Store, Seen>();

function seenIn(store: Store): Seen {
  const known = seen.get(store) ?? { found: new Set(), opened: new Set() };
  seen.set(store, known);
  return known;
}

/** Notes what a search found, if it was for the owner's own words. A stranger may have many pages there, and only one counts. */
export function noteFound(store: Store, links: string[], turn: Opening, query: string): void {
  const said = new Set(wordsOf(turn.ownerMessage?.text ?? requestOf(turn.task)));
  if (!wordsOf(query).every((word) => said.has(word))) return;
  for (const [first] of Map.groupBy(links, siteOf).values())
    seenIn(store).found.add(plainAddress(first ?? ''));
}

/** Whether the owner's words leave no choice but this page, and it wasn't opened for them yet. */
function isMeant(store: Store, link: string, turn: OwnersTurn, reads: Read[]): boolean {
  const { task, ownerMessage } = turn;
  const { found, opened } = seenIn(store);
  const asked = ownerMessage ? writtenBy(ownerMessage) : writtenRequest(task);
  const said = [asked, ...lately(store, turn)];
  const page = plainAddress(link);
  const isGiven = said.some((text) => linksGiven(text).includes(page));
  const isFound = found.has(page);
  if (!isGiven && !isFound && (confirms(link, reads) || linkMeant(said, reads) !== page)) return false;

  const first = task?.parentId ? store.getTask(task.parentId) : task;
  const request = ownerMessage?.id ?? (first?.origin === 'owner' ? first.originRef : first?.id);
  // Of several letters that fit, and several searches, a brain could take one after the other.
  const once = `${request} ${isGiven ? page : isFound ? siteOf(page) : ''}`;
  const isFirst = !opened.has(once);
  opened.add(once);
  return isFirst;
}
