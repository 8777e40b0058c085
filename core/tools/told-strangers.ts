// What strangers learn from what brains choose that know private things: which page, which button, which word. Every choice is an
// alphabet, whatever it says. So they look at a stranger's page only where its owner allowed that, or left them no choice. Projects
// that know nothing private may look anywhere.

import type { Store } from '../foundation/storage/store.ts';
import { codesIn } from '../foundation/text/codes.ts';
import { writtenJson } from '../foundation/text/json.ts';
import { withoutLetters, withoutPasted } from '../foundation/text/pasted.ts';
import { isPrivateHostname } from '../foundation/text/private-hosts.ts';
import { collapseSpaces, domainOf, wordsOf } from '../foundation/text/text.ts';
import { allowedIn, isAllowedAt, knowsOwner } from './chosen-sites.ts';
import { hasBidders, isForAnybody, publisherOf } from './great-sites.ts';
import { hasReadOnly, knowsFromElsewhere, knowsMoreThan, knowsPrivate } from './knows-private.ts';
import { linkSent, linksToOpen } from './links-meant.ts';
import { confirms, isEverybodys, isFrontPage } from './made-up-addresses.ts';
import { type OwnersTurn, requestOf, writtenFor } from './policy/owner-order.ts';
import type { ToolContext } from './tool.ts';
import { openedAddress, plainAddress } from './web-links.ts';
import { isWebmail, Read } from './what-was-read.ts';

/** One yes to a site is good for all of this there. */
export const ONE_OF_MANY =
  'From what I open there, this site could learn what I know from your mail, your files or our chat. If you allow it, ' +
  'I look around there for this project or routine, and write only your name and what you asked for.';

/** Whether a page may be opened, as far as that goes by which one it is. */
export function mayOpen(
  store: Store,
  link: string,
  turn: Partial<OwnersTurn> & { inBrowser?: boolean },
  reads: Read[],
): boolean {
  const { vorl, task = null, ownerMessage = null, inBrowser } = turn;
  // A picture in a text loads by itself.
  if (!vorl) return isEverybodys(link);
  const known = { vorl, task, ownerMessage };
  const isOffered = (link: string) =>
    reads.some(
      ({ author, isPrivate, hosts, links }) =>
        (isPrivate || (author && isAllowed(store, known, link))) &&
        hosts.includes(domainOf(link)) &&
        links.has(link),
    );
  const asked = new Read(writtenFor(known));
  const tellsNothing = (link: string) =>
    (isEverybodys(link) && !(inBrowser && hasBidders(domainOf(link)))) ||
    !knowsPrivate(store, turn) ||
    // A yes to a site is none to addresses that a brain makes up there.
    (mayLookAround(store, link, known) &&
      (isFrontPage(link) ||
        asked.links.has(link) ||
        (!isSeenInAccount(store, link, known) && isOffered(link))));
  const mayConfirm = confirms(link, [asked, ...reads]) || mayLetIn(store, link, known);
  return !mayConfirm && (tellsNothing(link) || isMeant(store, link, known, reads, tellsNothing));
}

/** Whether a link in a pasted text could let somebody into the owner's account: "New sign-in. If this is you, follow …" */
function mayLetIn(store: Store, link: string, turn: OwnersTurn): boolean {
  const host = domainOf(link);
  const written = writtenFor(turn);
  return (
    (isWebmail(host) || knowsOwner(store, turn, host)) &&
    codesIn(link).length > 0 &&
    new Read(written).links.has(link) &&
    !new Read(withoutPasted(written)).links.has(link)
  );
}

/** Whether something on a page in the browser may be looked for, pressed or filled in, as far as that goes by what it is. */
export const mayLookAround = (store: Store, page: string, turn: OwnersTurn): boolean =>
  isFree(store, page, turn) ||
  !knowsPrivate(store, turn) ||
  // A booking takes several steps.
  (!knowsMoreThan(store, turn, publisherOf(page)) && !isForAnybody(domainOf(page))) ||
  isAllowed(store, turn, page);

/**
 * Whether others may see what is chosen on a page by who knows things from elsewhere: where the owner has an account, they hear who looks
 * at what is theirs. A routine takes such looks at each run.
 */
export const isSeenInAccount = (store: Store, page: string, turn: OwnersTurn): boolean =>
  knowsOwner(store, turn, domainOf(page)) &&
  !isWebmail(domainOf(page)) &&
  knowsFromElsewhere(store, turn, publisherOf(page)) &&
  !isAllowed(store, turn, page);

/**
 * Whether the owner has allowed to look around on a page's site in this project, or any run of this routine. To buy something there is no
 * such yes, and where anybody can have a page, it is good for that one alone.
 */
export const isAllowed = (store: Store, turn: OwnersTurn, page: string): boolean =>
  isForAnybody(domainOf(page))
    ? allowedIn(store, turn, true).some(
        ({ reason, details }) =>
          reason.includes(LOOKS_AROUND) &&
          plainAddress(page) === plainAddress(String(Object(writtenJson(details)).url)),
      )
    : isAllowedAt(store, turn, domainOf(page), ({ reason }) => reason.includes(LOOKS_AROUND), true);

/** As all cards say that are good for this */
const LOOKS_AROUND = 'look around there for this project or routine';

/**
 * Whether one step from a page may lead on to another: who writes there could have a link to any page of their own, and would learn
 * which it was. What opened only since the owner meant it leaves no choice.
 */
export function leadsFrom(store: Store, start: string, turn: OwnersTurn): (next: string) => boolean {
  const isOnlyOne = !mayLookAround(store, start, turn);
  return (next) => isOnlyOne || mayLookAround(store, next, turn);
}

/** The same for an address that is fetched. What its owner allowed may lead anywhere. */
export const leadsOnFrom = (start: string, { services, approved, ...turn }: ToolContext) =>
  approved ? () => true : leadsFrom(services.store, start, turn);

const isFree = (store: Store, page: string, turn: OwnersTurn): boolean =>
  (isEverybodys(page) && !hasBidders(domainOf(page))) || isTheirs(store, domainOf(page), turn);

/** Whether the owner has an account there, or wants something of that device. Everybody in the same network hears a name that is looked for. */
export const isTheirs = (store: Store, host: string, turn: Partial<OwnersTurn>): boolean =>
  knowsOwner(store, turn, host) ||
  (isPrivateHostname(host) &&
    ` ${new Read([turn.ownerMessage?.text, requestOf(turn.task)].join('\n')).words} `.includes(
      ` ${wordsOf(host).join(' ')} `,
    ));

interface Seen {
  /** What a search found for words of the owner's, for each vorl, and by which of their messages. */
  found: Map<string, { messageId: string; pages: Set<string> }>;
  /** What was opened for which message. */
  opened: Set<string>;
  /** The page that each vorl's chat was last left no choice but to read, and for which message that was. */
  last: Map<string, { messageId: string; page: string }>;
}
const seen = new WeakMap<Store, Seen>();

function seenIn(store: Store): Seen {
  const known = seen.get(store) ?? { found: new Map(), opened: new Set(), last: new Map() };
  seen.set(store, known);
  return known;
}

/**
 * Whether the pages that a search finds tell nobody anything private: it is what the owner wrote, or a piece of that. Somebody can have
 * a page for each order of a few words, and for whatever else a brain might add.
 */
export function isOpenSearch(store: Store, query: string, turn: Partial<OwnersTurn>): boolean {
  const plain = (text: string) => ` ${collapseSpaces(text.toLowerCase().replace(/[?!.,]/g, ' '))} `;
  return !knowsPrivate(store, turn) || plain(withoutLetters(writtenFor(turn))).includes(plain(query));
}

/** Notes what the first such search in a chat found. It may be read from the top: which page is read could tell something. */
export function noteFound(store: Store, links: string[], turn: Partial<OwnersTurn>): void {
  const { vorl, ownerMessage } = turn;
  const { found } = seenIn(store);
  if (!vorl || !ownerMessage || !knowsPrivate(store, turn)) return;
  if (found.get(vorl.id)?.messageId === ownerMessage.id) return;
  found.set(vorl.id, { messageId: ownerMessage.id, pages: new Set(links.map(plainAddress)) });
}

/**
 * Whether the owner's words leave a chat no choice but this page, or this one next. How often it is opened could tell something, too, so
 * that is once, and once more for what they ask next: "And on Mondays?"
 */
function isMeant(
  store: Store,
  link: string,
  turn: OwnersTurn,
  reads: Read[],
  tellsNothing: (link: string) => boolean,
): boolean {
  const { last } = seenIn(store);
  const { vorl, task, ownerMessage } = turn;
  if (task || !ownerMessage) return isNext(store, link, turn, reads, tellsNothing);
  const page = openedAddress(link);
  const before = last.get(vorl.id);
  const isAgain = before?.page === page && before.messageId !== ownerMessage.id;
  if (!isAgain && !isNext(store, link, turn, reads, tellsNothing)) return false;
  last.set(vorl.id, { messageId: ownerMessage.id, page });
  return true;
}

function isNext(
  store: Store,
  link: string,
  { vorl, task, ownerMessage }: OwnersTurn,
  reads: Read[],
  tellsNothing: (link: string) => boolean,
): boolean {
  const { found, opened } = seenIn(store);
  const page = openedAddress(link);
  const asked = ownerMessage ?? task;
  const written = writtenFor({ ownerMessage, task });
  const given = [...linksToOpen(written), linkSent(written, reads) ?? []].flat();
  // Who has read more could wait for a moment that tells of it.
  if (!asked || (task && !hasReadOnly(store, task, given.map(publisherOf)))) return false;
  const pages = found.get(vorl.id)?.pages ?? new Set();
  // Anybody can have ten sites: which one is read next could be a digit.
  if (!task && [...pages].find((one) => !tellsNothing(one)) === page) return pages.delete(page);
  const keyFor = (given: string) => `${asked.id} ${given}`;
  const next = given.find((one) => !opened.has(keyFor(one)));
  // For "greens.example", a brain mostly writes "https://www.greens.example/".
  if (!next || withoutWww(next) !== withoutWww(page)) return false;
  opened.add(keyFor(next));
  return true;
}
const withoutWww = (address: string): string => address.replace('://www.', '://');
