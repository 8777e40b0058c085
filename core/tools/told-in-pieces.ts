// A page can ask for a code or a password piece by piece, each in a field or on a key of its own.

import type { Store } from '../foundation/storage/store.ts';
import { codesIn, codesToldIn } from '../foundation/text/codes.ts';
import { domainOf } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import { isWanted } from './chosen-sites.ts';
import { lately } from './owners-texts.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import { codesAnswered } from './told-in-private.ts';
import { readLately } from './what-was-read.ts';

/** In characters. So many in a row tell of a code; shorter texts and numbers can be pieces of one. */
const TELLING = 4;
const MOST_KEPT = 200;

/** The last pieces that each project gave each site. */
const given = new Map<string, string>();

/** Whether what is typed or clicked now makes a code with the pieces before it, and the site doesn't know that. */
export function tellsInPieces(
  store: Store,
  turn: OwnersTurn,
  page: string,
  { text, target }: JsonObject,
): boolean {
  const piece = String(text ?? (/^\d+$/.test(String(target)) ? target : '')).trim();
  if (piece === '' || (piece.length >= TELLING && /\D/.test(piece))) return false;
  const site = domainOf(page);
  const key = `${turn.task?.id} ${site}`;
  const pieces = `${given.get(key) ?? ''}${piece}`.slice(-TELLING).toLowerCase();
  if (given.size >= MOST_KEPT) given.clear();
  given.set(key, pieces);
  if (pieces.length < TELLING) return false;
  const read = readLately(store, turn.task)
    .filter(({ isPrivate, hosts }) => isPrivate && !hosts.includes(site))
    .flatMap(({ codes }) => codes);
  const told = isWanted(store, turn, site) ? [] : lately(store, turn).flatMap(codesToldIn);
  const answered = codesAnswered(store).flatMap((answer) => codesIn(`Code: ${answer}`));
  return [...read, ...told, ...answered].some((code) => code.includes(pieces));
}
