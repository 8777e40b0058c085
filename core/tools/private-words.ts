// Keeps what was read in private from those who don't know it: codes, and links that reset or confirm something.

import type { Store } from '../foundation/storage/store.ts';
import { codesHeldBy } from '../foundation/text/codes.ts';
import { isRecord } from '../foundation/text/json.ts';
import { writtenBy } from '../foundation/text/pasted.ts';
import { domainOf } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import { knowsPrivate } from './knows-private.ts';
import { isFound, sitesOf, tellsSite } from './made-up-addresses.ts';
import { toldOfThemselves } from './owners-texts.ts';
import { type OwnersTurn, requestOf, typedFor, wasTold } from './policy/owner-order.ts';
import { addressesIn } from './policy/owner-words.ts';
import { ownWordsOf } from './policy/requests.ts';
import { codesAnswered, confidedBy, toldInPrivate } from './told-in-private.ts';
import { mayOpen } from './told-strangers.ts';
import { isLink, linksMadeOf } from './web-links.ts';
import { Read, readLately } from './what-was-read.ts';

const OWNER_MESSAGES = 30;

/** On which way something leaves. */
export interface Way extends Partial<OwnersTurn> {
  /** An address is opened at once, and not only shown to somebody who may. */
  isOpened?: boolean;
  /** There, a page's scripts run, too. */
  inBrowser?: boolean;
  /** The people or the app that get it; else the site of the page, or those of its links. */
  to?: string[];
  page?: string;
  /** What the owner was just told, and wants passed on. */
  shown?: string;
  /** What people are written to for, or an app changed: no address that the owner wrote elsewhere counts. */
  order?: string;
}

/** As `carriedBy`, for who only has to know whether. */
export const carriesPrivate = (store: Store, input: JsonObject, way?: Way): boolean =>
  carriedBy(store, input, way) !== null;

/**
 * What others would learn that they don't know: a code that was read in private, what an address tells its site, or which of many
 * was chosen. What the owner wrote themselves may go unless they confided it.
 */
export function carriedBy(
  store: Store,
  input: JsonObject,
  way: Way = {},
): 'code' | 'address' | 'choice' | null {
  const { shown, ownerMessage, task, vorl, order } = way;
  // Who knows nothing private may look anywhere, and would learn something from where it may not.
  if (way.isOpened && !knowsPrivate(store, way)) return null;
  const reads = readLately(store, task);
  const confided = confidedBy(store, vorl);
  const answers = codesAnswered(store);
  const openly = ownerTexts(store).filter((text) => !confided.includes(text));
  const said = [shown, ownerMessage?.text, requestOf(task), ...openly]
    .filter((text) => !answers.includes(text ?? ''))
    .join('\n');

  const texts = textsIn(input);
  // Who opens an address may be told what stands in it; who gets a letter with it, may not.
  const isKnownLink = (text: string) => order === undefined && isLink(text) && isFound(text, reads);
  const unknown = texts.filter((text) => !isKnownLink(text));
  const told = [...confided, ...answers.map((answer) => `Code: ${answer}`)];
  const kept = [...reads.filter(({ isPrivate }) => isPrivate), ...toldInPrivate(store, told, reads)];
  // What is spread over several fields or addresses is read as one text.
  const carried = codesHeldBy(unknown.join(' '), codesOf(kept));
  const known = codesOf(kept.filter(knownTo(way, unknown.filter(isLink))));
  if (codesHeldBy([said, ...known].join(' '), carried).length < carried.length) return 'code';

  const links = [...new Set(texts.flatMap((text) => (isLink(text) ? [text] : linksMadeOf(text))))];
  const owners = new Read(said);
  if (way.isOpened) return links.every((link) => mayOpen(store, link, way, reads)) ? null : 'choice';
  return links.some((link) => tellsSite(store, link, way, reads, owners)) ? 'address' : null;
}

/** Whether those who get it know a text. */
function knownTo({ to, page }: Way, links: string[]): (read: Read) => boolean {
  const sites = to ?? (page || links.length === 0 ? [domainOf(page ?? '')] : links.flatMap(sitesOf));
  return ({ hosts }) => sites.every((site) => hosts.includes(site));
}

/** What names a server besides web addresses, which hears of it: "ana@host", "@ana:host", "\\host\file", "s3://host/file" */
const AT_SERVER =
  /(?<![^\s"'<>(),;:=])(?:@?[^\s"'<>(),;:=@]+@[^\s"'<>(),;]{0,300}\w|@[^\s@:]+:[\w.-]*\w|(?!https?:)(?:[a-z][\w+.-]*:)?(?<!https?:)[\\/]{2}[^\s"'<>]+)/gi;
export const serversIn = (text: string): string[] => text.match(AT_SERVER) ?? [];

/** Whether somebody's address stands there that the owner never wrote: an app may invite them, or send mail on to them. */
export function namesStranger(store: Store, input: JsonObject, way: Way, find = addressesIn): boolean {
  const said = saidByOwner(store, way, find);
  const isTold = (address: string) =>
    address.includes('@') && !way.shown?.includes(address) && wasTold(store, address, way.task?.createdAt);
  return find(textsIn(input).join('\n')).some((address) => !said.has(address) || isTold(address));
}

/**
 * Whether an app would ask somebody else's server for what neither the owner wrote nor a letter came from. Windows also signs in to
 * each whose files it looks at.
 */
export function asksStranger(store: Store, turn: OwnersTurn, names: string[]): boolean {
  const senders = readLately(store, turn.task).map(({ author, text }) =>
    author === 'letter' ? text.split('\n', 2).join('\n') : '',
  );
  const asked = names.filter((name) => !senders.some((sender) => sender.includes(name)));
  const isHeard = knowsPrivate(store, turn) || asked.some((name) => /^[\\/]/.test(name));
  return isHeard && namesStranger(store, { asked }, turn, serversIn);
}

/** All that `find` finds in the owner's own words. */
export function saidByOwner(store: Store, way: Way, find: (text: string) => string[]): Set<string> {
  const { order, shown, ownerMessage, task } = way;
  const words = order === undefined ? [ownerMessage?.text, typedFor(task), ...ownerTexts(store)] : [order];
  const told = words.map((text) => ownWordsOf(text ?? '').replace(/https?:\S+/g, '\n$&\n'));
  return new Set(find([shown, ...told, ...toldOfThemselves(store)].join('\n')));
}

/** Whom an app could let in or tell all that happens: a field with nothing but a link may be where it sends that. */
export const addressesInApps = (text: string): string[] => [
  ...addressesIn(text),
  ...(text.match(/^(?:https?|wss?):\/\/\S+$/gim) ?? []),
];

/** What they wrote lately, with what they pasted. */
export const ownerTexts = (store: Store): string[] =>
  store.listVorls().flatMap(({ id }) => store.recentOwnerTexts(id, OWNER_MESSAGES, writtenBy));

const codesOf = (reads: Read[]): string[] => [...new Set(reads.flatMap(({ codes }) => codes))];

/** All that a call says, its fields' names last. */
export function textsIn(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap(textsIn);
  // An app takes any names for its fields.
  if (isRecord(value)) return [...Object.values(value).flatMap(textsIn), ...Object.keys(value)];
  return typeof value === 'string' || typeof value === 'number' ? [String(value)] : [];
}
