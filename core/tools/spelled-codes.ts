// A page can ask for a code piece by piece, each in a box of its own or on a key of its own.

import type { Store } from '../foundation/storage/store.ts';
import { domainOf } from '../foundation/text/text.ts';
import type { JsonObject, Task } from '../foundation/vocabulary/records.ts';
import { readLately } from './what-was-read.ts';

const LONGEST_PIECE = 3;
/** Fewer characters than this say nothing of a code. */
const TELLING = 4;
const MOST_KEPT = 200;

/** The last short pieces that each project gave each site. */
const given = new Map<string, string>();

/**
 * Whether what a project types on a page, or the digits that it clicks, go on with a code that was read in private and that
 * the site doesn't know.
 */
export function spellsCode(
  store: Store,
  task: Task | null,
  page: string,
  { text, target }: JsonObject,
): boolean {
  const piece = String(text ?? (/^\d+$/.test(String(target)) ? target : '')).trim();
  if (piece === '' || piece.length > LONGEST_PIECE) return false;
  const site = domainOf(page);
  const key = `${task?.id} ${site}`;
  const pieces = ((given.get(key) ?? '') + piece.toLowerCase()).slice(-TELLING);
  if (given.size >= MOST_KEPT) given.clear();
  given.set(key, pieces);
  return (
    pieces.length === TELLING &&
    readLately(store, task).some(
      ({ isPrivate, hosts, codes }) =>
        isPrivate && !hosts.includes(site) && codes.some((code) => code.includes(pieces)),
    )
  );
}
