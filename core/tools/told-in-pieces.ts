// A page can ask for a code or a password piece by piece, each in a field, on a key or at an address of its own.

import type { Store } from '../foundation/storage/store.ts';
import { domainOf } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import { carriesPrivate } from './private-words.ts';
import { readLately } from './what-was-read.ts';

/** In characters. So many in a row tell of a code, and shorter texts are pieces of one. */
const TELLING = 4;
const LONGEST_KEPT = 500;
const MOST_KEPT = 200;

/** What each project last told each site, pieces and whole words apart. */
const given = new Map<string, string>();

/**
 * Whether what a site is told now makes something private with what it was told before, and it doesn't know that: what is
 * typed there, the digits that are clicked, and how its addresses end.
 */
export function tellsInPieces(
  store: Store,
  turn: OwnersTurn,
  page: string,
  { text, target, url }: JsonObject,
): boolean {
  const clicked = /^\d+$/.test(String(target)) ? target : '';
  const told = String(text ?? url ?? clicked)
    .replace(/^https?:.*[/=?&#](?=.)/i, '')
    .trim();
  if (told === '') return false;
  const isPiece = told.length < TELLING;
  const key = `${isPiece} ${turn.task?.id} ${domainOf(page)}`;
  const all = [given.get(key), told].join(isPiece ? '' : ' ').slice(-LONGEST_KEPT);
  const isTold = (words: string) => carriesPrivate(store, { words }, { ...turn, page });
  // A whole link was judged already, and may hold what stands beside it in a mail.
  if (url !== undefined && !isPiece && isTold(told)) return false;
  const isPrivate = isPiece
    ? isInCode(store, turn, page, all.slice(-TELLING).toLowerCase())
    : given.has(key) && isTold(all);
  if (given.size >= MOST_KEPT) given.clear();
  if (isPiece || !isPrivate) given.set(key, all);
  return isPrivate;
}

function isInCode(store: Store, { task }: OwnersTurn, page: string, pieces: string): boolean {
  if (pieces.length < TELLING) return false;
  const strange = readLately(store, task).filter(
    ({ isPrivate, hosts }) => isPrivate && !hosts.includes(domainOf(page)),
  );
  return strange.some(({ codes }) => codes.some((code) => code.includes(pieces)));
}
