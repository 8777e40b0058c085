// How much strangers learn from what brains choose that know private things: which page, which button, which of their owner's
// words. Every choice is an alphabet, whatever it says, so all of them together are counted, in bits. Projects that know nothing
// private may look anywhere.

import type { Store } from '../foundation/storage/store.ts';
import { isRecord } from '../foundation/text/json.ts';
import { siteOfHost } from '../foundation/text/sites.ts';
import { domainOf, wordsOf } from '../foundation/text/text.ts';
import type { Approval, Task } from '../foundation/vocabulary/records.ts';
import { allowedIn, knowsOwner, sitesOn } from './chosen-sites.ts';
import { knowsPrivate } from './knows-private.ts';
import { isEverybodys, isFrontPage, isOthers, type Opening } from './made-up-addresses.ts';
import { LONGEST_UNSAID, lately } from './owners-texts.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import type { Read } from './what-was-read.ts';

export const ONE_OF_MANY =
  'I know things from your mail, your files or our chat, and a site could learn some of them from what I choose there. If you ' +
  'allow it, I look at a little more for this project, and still ask before I send, buy or delete anything.';

/** In a day, of all strangers, vorls, chats and projects together. A login code of six digits has twenty. */
const MOST_BITS = 19;
/** Any look, press or word: when it comes tells something, too, and more after a longer pause. */
const LEAST = 3;
/** Where a vorl chose the words, it may have chosen the page. */
const FOUND_BY_OWN_WORDS = 10;
/** The front page of a site that nobody offered. */
const GUESSED = 6;
/** With or without "www.", an "s" and a slash at its end, an address does the same, and its site sees the difference. */
const SPELLED_ANEW = 3;

/** Where the store keeps how many bits were told today, by what it was that told them. */
const TOLD = 'strangers-told';

interface Seen {
  day: string;
  /** What was found for words of the owner's. */
  found: Set<string>;
  /** When each project, or the chat, last told a stranger something. */
  toldAt: Map<string | undefined, number>;
  /** Which have run a command since then: it takes as long as its brain wants, to the tenth of a second. */
  timed: Set<string | undefined>;
}

const seen = new WeakMap<Store, Seen>();

/** Whether a page may be opened, as far as that goes by which one it is. */
export function mayChoose(store: Store, link: string, turn: Opening, reads: Read[], said: Read): boolean {
  const host = domainOf(link);
  const isInAccount = ({ isPrivate, hosts, links }: Read) =>
    isPrivate && hosts.includes(host) && links.has(link);
  if (isEverybodys(link)) return true;
  // A picture in a text loads by itself.
  if (!turn.vorl) return false;
  if (!knowsPrivate(store, turn)) return true;
  if (knowsOwner(store, turn, host) && (isFrontPage(link) || reads.some(isInAccount))) return true;
  return mayLearn(store, turn, link, costOf(store, link, reads, said));
}

/** As `mayChoose`, of one of so many things on an open page. */
export const mayPress = (store: Store, page: string, choices: number, turn: OwnersTurn): boolean =>
  isEverybodys(page) ||
  knowsOwner(store, turn, domainOf(page)) ||
  mayLearn(store, turn, page, Math.log2(choices));

/**
 * Whether one step from a page may lead on to another. Where each press is free, there can be a link to any page of a stranger's, who
 * would learn which it was.
 */
export function leadsFrom(store: Store, start: string, turn: OwnersTurn): (next: string) => boolean {
  const isFree = (link: string) => isEverybodys(link) || knowsOwner(store, turn, domainOf(link));
  let isCounted = !isFree(start);
  return (next) => {
    if (isCounted || isFree(next)) return true;
    isCounted = mayLearn(store, turn, next, FOUND_BY_OWN_WORDS);
    return isCounted;
  };
}

/** Notes what was found for these words: if they are the owner's, the vorl has hardly chosen it. */
export function noteFound(store: Store, links: string[], turn: Opening, words: string): void {
  if (!isOwners(store, turn, words)) return;
  for (const link of links) seenToday(store).found.add(link);
}

/** Those pages that a tool may open by itself, of all that it has found for these words. */
export const mayVisit = (store: Store, links: string[], turn: Opening, words: string): string[] =>
  isOwners(store, turn, words)
    ? links
    : links.filter((link) => isEverybodys(link) || mayLearn(store, turn, link, FOUND_BY_OWN_WORDS));

/** Whether each line stands so in what the owner said last: of words that it may mix, a brain makes any number. */
function isOwners(store: Store, turn: Opening, words: string): boolean {
  const said = lately(store, turn).map((text) => ` ${wordsOf(text).join(' ')} `);
  const lines = words.split('\n').map((line) => wordsOf(line).join(' '));
  const isSaid = (line: string) => said.some((text) => text.includes(` ${line} `));
  return lines.some(Boolean) && lines.filter(Boolean).every(isSaid);
}

/** Notes that the site of a page learns so much more, unless that is too much. Each yes to it is good for as much again. */
export function mayLearn(store: Store, turn: Opening, page: string, bits: number): boolean {
  if (!knowsPrivate(store, turn)) return true;
  const { toldAt, timed } = seenToday(store);
  const { id } = turn.task ?? {};
  const pause = (Date.now() - (toldAt.get(id) ?? Date.now())) / (timed.has(id) ? 100 : 1000);
  // The clock can go back.
  const more = Math.max(LEAST, bits, Math.log2(Math.max(1, pause)));
  const isOk =
    count(store, `allowed in ${id}`, more, MOST_BITS * yesesTo(store, turn, domainOf(page))) ||
    count(store, 'choices', more, MOST_BITS);
  if (!isOk) return false;
  toldAt.set(id, Date.now());
  timed.delete(id);
  return true;
}

export const noteCommand = (store: Store, task: Task | null): void => {
  seenToday(store).timed.add(task?.id);
};

/** What the owner has allowed in this project, there or anywhere, and what but a look they have allowed there in its routine. */
function yesesTo(store: Store, { vorl, task = null }: Opening, site: string): number {
  if (!vorl || !task) return 0;
  const isNow = ({ taskId }: Approval) => taskId === task.id || taskId === task.parentId;
  const isThere = (card: Approval) => sitesOn(card).some((host) => siteOfHost(host) === siteOfHost(site));
  return allowedIn(store, { vorl, task }).filter((card) =>
    isThere(card) ? isNow(card) || card.effect !== 'read' : isNow(card) && card.reason === ONE_OF_MANY,
  ).length;
}

/** Notes that the forms of an account get so many letters more that the owner didn't say, unless that is too much. */
export const mayFill = (store: Store, site: string, letters: number): boolean =>
  count(store, `forms of ${site}`, letters, LONGEST_UNSAID);

/** Notes that so much was chosen of what a project does that may look anywhere, unless that is too much. */
export const mayBeginOpen = (store: Store, bits: number): boolean =>
  count(store, 'open projects', bits, MOST_BITS);

function count(store: Store, what: string, more: number, most: number): boolean {
  const day = new Date().toDateString();
  const kept = store.getKvRecord(TOLD);
  const bits = kept.day === day && isRecord(kept.bits) ? kept.bits : {};
  const told = Number(bits[what] ?? 0) + more;
  if (told > most) return false;
  store.setKvJson(TOLD, { day, bits: { ...bits, [what]: told } });
  return true;
}

function seenToday(store: Store): Seen {
  const day = new Date().toDateString();
  const known = seen.get(store);
  if (known?.day === day) return known;
  const anew: Seen = { day, found: new Set(), toldAt: new Map(), timed: new Set() };
  seen.set(store, anew);
  return anew;
}

function costOf(store: Store, link: string, reads: Read[], said: Read): number {
  if (seenToday(store).found.has(link)) return LEAST;
  const offering = [said, ...reads.filter(isOthers)].filter(({ links }) => links.has(link));
  const spelling = offering.some(({ links }) => links.written.includes(link)) ? 0 : SPELLED_ANEW;
  if (offering.includes(said)) return spelling + Math.log2(said.links.written.length);
  if (offering.some(({ author }) => author === 'search')) return spelling + FOUND_BY_OWN_WORDS;
  if (isFrontPage(link) || offering.length === 0) return GUESSED;
  const offered = new Set(reads.filter(isOthers).flatMap(({ links }) => links.written));
  return spelling + Math.log2(2 * offered.size);
}
