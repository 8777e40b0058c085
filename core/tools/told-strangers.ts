// How much strangers learn from what a vorl chooses: which of their pages it opens, what it presses there, and which of its owner's
// words it fills in. Every choice is an alphabet, whatever it says, so each is counted in bits, by what there was to choose from.

import { getDomain } from 'tldts';
import type { Store } from '../foundation/storage/store.ts';
import { domainOf } from '../foundation/text/text.ts';
import { isAllowedAt, isMeant, knowsOwner, sitesAllowed } from './chosen-sites.ts';
import { isGreatHost } from './great-sites.ts';
import { knowsPrivate } from './knows-private.ts';
import { isEverybodys, isFrontPage, isOthers, type Opening } from './made-up-addresses.ts';
import { LONGEST_UNSAID, unsaidIn } from './owners-texts.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import type { Read } from './what-was-read.ts';

/** A code of six digits has twenty. One stranger's site gets so many in a day, and all of them together in a request. */
const MOST_BITS = { site: 15, together: 19 };
/** A search finds a stranger by the words that the vorl chose. Most that it finds have nothing to do with each other. */
const FOUND_BY_SEARCH = { site: 8, together: 1 };
/** To guess one of the names that somebody could have registered, or a page where the owner has an account. */
const GUESSED = 6;
/** With or without "www.", an "s" and a slash at its end, an address does the same, and its site sees the difference. */
const SPELLED_ANEW = 3;
/** To open the same page again, or the next one in its list, or not. */
const AGAIN_OR_NEXT = 1;
/** A click can be made or left out, and agree to what the page then asks. */
const PRESS = 2;

interface Told {
  day: string;
  /** By who learnt them */
  bits: Map<string, number>;
  /** The last one is at the end. */
  opened: Set<string>;
}

const today = new WeakMap<Store, Told>();

/** Whether a page may be opened, as far as that goes by which one it is. */
export function mayChoose(store: Store, link: string, turn: Opening, reads: Read[], said: Read): boolean {
  const host = domainOf(link);
  const isInAccount = ({ isPrivate, hosts, links }: Read) =>
    isPrivate && hosts.includes(host) && links.has(link);
  if (isEverybodys(link) || (turn.vorl && !knowsPrivate(store, turn))) return true;
  if (knowsOwner(store, turn, host) && (isFrontPage(link) || reads.some(isInAccount))) return true;
  const { opened } = toldToday(store);
  const { bits, together = bits } = costOf(link, reads, said, opened);
  // A picture in a text loads by itself.
  if (!turn.vorl || !mayLearn(store, turn, link, bits, together)) return false;
  opened.delete(link);
  opened.add(link);
  return true;
}

/** As `mayChoose`, of one of so many things on an open page. */
export const mayPress = (store: Store, page: string, choices: number, turn: OwnersTurn): boolean =>
  isEverybodys(page) ||
  knowsOwner(store, turn, domainOf(page)) ||
  mayLearn(store, turn, page, Math.max(PRESS, Math.log2(choices)));

/** Those pages that a tool may open by itself, of all that it has found for these words. */
export const mayVisit = (store: Store, links: string[], turn: Opening, words: string): string[] =>
  links.filter(
    (link) =>
      isOwners(store, turn, words) ||
      isEverybodys(link) ||
      mayLearn(store, turn, link, FOUND_BY_SEARCH.site, 0),
  );

/** Whether the site may see which of so many things on its page was found for these words. */
export const mayShow = (store: Store, page: string, turn: Opening, choices: number, words: string): boolean =>
  isOwners(store, turn, words) || isEverybodys(page) || mayLearn(store, turn, page, Math.log2(choices));

/** Then the vorl has chosen nothing. */
const isOwners = (store: Store, turn: Opening, words: string): boolean =>
  words !== '' && unsaidIn(store, turn, words).length === 0;

/** Notes that the site of a page learns so much more, unless that is too much. One that the owner speaks of may. */
export function mayLearn(store: Store, turn: Opening, page: string, bits: number, together = bits): boolean {
  if (!knowsPrivate(store, turn)) return true;
  const { vorl, task = null, ownerMessage = null } = turn;
  const host = domainOf(page);
  if (vorl) {
    const work = { vorl, task, ownerMessage };
    if (isMeant(store, work, host) || isAllowedAt(store, work, host, () => true)) return true;
  }
  const request = requestBehind(store, turn);
  return count(store, [
    // Many people have pages at such a site, and one asks for them all day.
    { who: siteOf(page), more: isGreatHost(host) ? 0 : bits, most: MOST_BITS.site },
    { who: request, more: together, most: MOST_BITS.together },
  ]);
}

/** Notes that the forms of an account get so many letters more that the owner didn't say, unless that is too much. */
export const mayFill = (store: Store, turn: Opening, site: string, letters: number): boolean =>
  count(store, [
    { who: `${requestBehind(store, turn)} forms of ${site}`, more: letters, most: LONGEST_UNSAID },
  ]);

/**
 * Notes that a project begins which may look anywhere, and that a brain who knows private things has chosen so much of what it
 * reads, unless that is too much.
 */
export const mayBeginOpen = (store: Store, bits: number): boolean =>
  count(store, [{ who: 'open projects', more: bits, most: MOST_BITS.together }]);

function count(store: Store, counts: { who: string; more: number; most: number }[]): boolean {
  const { bits: told } = toldToday(store);
  if (counts.some(({ who, more, most }) => (told.get(who) ?? 0) + more > most)) return false;
  for (const { who, more } of counts) told.set(who, (told.get(who) ?? 0) + more);
  return true;
}

function toldToday(store: Store): Told {
  const day = new Date().toDateString();
  const known = today.get(store);
  if (known?.day === day) return known;
  const told = { day, bits: new Map(), opened: new Set<string>() };
  today.set(store, told);
  return told;
}

/** Once the owner has allowed a look, it counts as another: a project may take as many again. */
function requestBehind(store: Store, { vorl, task = null, ownerMessage }: Opening): string {
  const first = store.getTask(task?.parentId ?? '') ?? task;
  const asked = (first?.origin === 'owner' && first.originRef) || first?.id || ownerMessage?.id;
  const said = vorl && !asked ? store.recentOwnerTexts(vorl.id, 1) : [];
  return `${asked ?? said.join()} ${vorl ? sitesAllowed(store, { vorl, task }).length : 0}`;
}

const siteOf = (link: string): string => getDomain(link) ?? domainOf(link);

function costOf(
  link: string,
  reads: Read[],
  said: Read,
  opened: Set<string>,
): { bits: number; together?: number } {
  const found = [said, ...reads.filter(isOthers)].filter(({ links }) => links.has(link));
  const last = [...opened].at(-1) ?? '';
  // What a search finds, the vorl chose by its words.
  const isNext = ({ author, links: { written } }: Read) =>
    author !== 'search' && written[written.indexOf(last) + 1] === link;
  if (opened.has(link) || found.some(isNext)) return { bits: AGAIN_OR_NEXT };
  const spelling = found.some(({ links }) => links.written.includes(link)) ? 0 : SPELLED_ANEW;
  if (found.includes(said)) return { bits: spelling + Math.log2(said.links.written.length) };
  if (found.some(({ author }) => author === 'search'))
    return { bits: FOUND_BY_SEARCH.site + spelling, together: FOUND_BY_SEARCH.together + spelling };
  if (isFrontPage(link) || found.length === 0) return { bits: GUESSED };

  const offered = reads.filter(isOthers).flatMap(({ links }) => links.written);
  const ofSite = offered.filter((each) => each.includes(siteOf(link)));
  const [bits = 0, together = 0] = [ofSite, offered].map(
    (links) => spelling + Math.log2(2 * new Set(links).size),
  );
  return { bits, together };
}
