// What a page lists, such as the ingredients of a recipe, goes onto the owner's list after one yes, and not after twelve.

import type { Store } from '../foundation/storage/store.ts';
import { stableStringify, wordsOf } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import { allowedIn } from './chosen-sites.ts';
import { callOn } from './done-before.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import { type Change, hasOrdered } from './spoken-of.ts';
import { type Read, readLately } from './what-was-read.ts';

const LONGEST_ITEM = 40;
/** It could lead somebody there, or have them call. */
const LEADS_OUT = /[@/\\:]|\.\p{L}|\d{5}/u;

export const LISTED =
  'Others may see what I put there. If you allow it, I add the rest out of the same page, too.';

/**
 * Why the owner is asked about a new entry that stands on a page which anybody can read; null if they have allowed another one from
 * there, and undefined for all else. It is short, and the only thing in which the two calls differ.
 */
export function whyListedMatters(
  store: Store,
  turn: OwnersTurn,
  input: JsonObject,
  { tool, description }: Change,
): string | null | undefined {
  const { isNew, says = '' } = description.owners ?? {};
  if (!turn.task || !hasOrdered(store, turn) || !isNew || says.length > LONGEST_ITEM || LEADS_OUT.test(says))
    return undefined;
  const isPublic = ({ author, isPrivate }: Read) => author === 'page' && !isPrivate;
  const pages = readLately(store, turn.task)
    .filter(isPublic)
    .map(({ words }) => new Set(words.split(' ')));
  const stands = (text: string) => (page: Set<string>) => wordsOf(text).every((word) => page.has(word));
  const sources = wordsOf(says).length > 0 ? pages.filter(stands(says)) : [];
  if (sources.length === 0) return undefined;
  const allowed = allowedIn(store, turn).filter((card) => card.tool === tool.name);
  const isNext = allowed.some((card) => {
    const before = callOn(store, card);
    const [text, ...more] = before ? textsChanged(before.input, input) : [];
    return text !== undefined && more.length === 0 && sources.some(stands(text));
  });
  return isNext ? null : LISTED;
}

/** What other texts an earlier call had. */
function textsChanged(before: JsonObject, now: JsonObject): string[] {
  const fields = [...new Set([...Object.keys(before), ...Object.keys(now)])];
  return fields
    .filter((field) => stableStringify(before[field]) !== stableStringify(now[field]))
    .map((field) => String(before[field]));
}
