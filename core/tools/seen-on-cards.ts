// What an owner has seen on a card, and allowed: a place in an app, and what a page lists, such as the ingredients of a recipe. They go onto
// a list after one yes, and not after twelve.

import type { Store } from '../foundation/storage/store.ts';
import { areShort, partsPasted } from '../foundation/text/pasted.ts';
import { wordsOf } from '../foundation/text/text.ts';
import type { Approval } from '../foundation/vocabulary/records.ts';
import type { Change } from './check-call.ts';
import { allowedIn } from './chosen-sites.ts';
import { payeesIn } from './payees.ts';
import { type OwnersTurn, passedOn, writtenFor } from './policy/owner-order.ts';
import { hasOrdered, keepsSense } from './spoken-of.ts';
import type { ToolDescription } from './tool.ts';
import { readLately } from './what-was-read.ts';

type Work = Pick<OwnersTurn, 'vorl' | 'task'>;

export const LISTED = 'Others may see what I put there. If you allow it, I add the rest of that list, too.';
const ALSO = 'Also in that list: ';
/** Lines one below the other, or "1 pumpkin, 2 onions, ginger." */
export const LISTS = /^- .*(?:\n+- .*)*|^.*,.*$/gm;

/**
 * What else stands in the same list, as the card for that entry shows it: on a page that anybody can read, or in what the owner pasted or was
 * just told.
 */
export function listAround(store: Store, { vorl, task }: Work, entry: string): string[] {
  if (payeesIn(entry).length > 0) return [];
  const pages = readLately(store, task).filter(({ author, isPrivate }) => author === 'page' && !isPrivate);
  const found = [
    ...pages.flatMap(({ text }) => text.match(LISTS) ?? []),
    ...(passedOn(store, { vorl, task, ownerMessage: null }).match(LISTS) ?? []),
    ...partsPasted(writtenFor({ task })).filter((part) => part.split('\n').every((line) => areShort([line]))),
  ];
  const lists = found.map((list) => list.split(/\n+|[,;.] /));
  const around = lists.find((list) => list.some(holding(entry))) ?? [];
  // Beside eggs, "eggs and milk" shows the milk.
  const isOther = (item: string) =>
    wordsOf(item).join(' ') !== wordsOf(entry).join(' ') && !item.includes('?');
  return around.filter(isOther).map((item) => ALSO + item.replace(/^- /, ''));
}

/** Why the owner is asked about an entry that stands in such a list; null if they have seen it on the card of another, and undefined for all else. */
export function whyListedMatters(
  store: Store,
  turn: OwnersTurn,
  { tool, description }: Change,
): string | null | undefined {
  const { isNew, places = [], says = '' } = description.owners ?? {};
  if (!isNew || !hasOrdered(store, turn) || listAround(store, turn, says).length === 0) return undefined;
  const isShown = allowedIn(store, turn).some(
    (card) =>
      card.tool === tool.name &&
      places.every(({ key, name }) => shows(description, key, card, name)) &&
      card.details.split('\n').some((line) => line.startsWith(ALSO) && holding(says)(line)),
  );
  return isShown ? null : LISTED;
}

const holding = (entry: string) => {
  const words = ` ${wordsOf(entry).join(' ')} `;
  return (line: string): boolean =>
    words.trim() !== '' && ` ${wordsOf(line).join(' ')} `.includes(words) && keepsSense(entry, line);
};

/** Whether a card shows that something goes there: "list_id: 5f2b (“Choir”)", or "path: Bank/Loan.md" for that folder */
export const shows = ({ app, effect }: ToolDescription, key: string, card: Approval, name: string): boolean =>
  card.app === app &&
  card.effect === effect &&
  card.details.split('\n').some((line) => {
    const rest = line.slice(key.length);
    const isThere = /^(?: \(|$)/.test(rest) || (/[\\/]$/.test(key) && !/[\\/]/.test(rest));
    return line.startsWith(key) && isThere && line.includes(name);
  });
