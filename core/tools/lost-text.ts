// What a text that goes into an app adds to the one that stood there, and what it would take along.

import type { Store } from '../foundation/storage/store.ts';
import { changesOf } from '../foundation/text/changed-lines.ts';
import { wordsOf } from '../foundation/text/text.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import { saidFor } from './policy/owners-say.ts';
import { SMALL_WORDS } from './policy/routine-words.ts';
import type { ReplacedText } from './tool.ts';

/**
 * Whether something would be gone, changed or moved that the owner didn't speak of: many an app takes a note whole, and a brain that
 * was told to add to it sends only the new line, or one account in the place of another.
 */
export function losesText(store: Store, turn: OwnersTurn, { was, now }: ReplacedText): boolean {
  if (was === null || IS_CUT.test(was)) return true;
  const said = saidFor(store, turn).now.flatMap(({ text, offer }) => wordsOf(`${text}\n${offer}`));
  return wordsOf(lostText({ was, now })).some((word) => !SMALL_WORDS.has(word) && !said.includes(word));
}
const IS_CUT = /… \[\d+ characters omitted\] …/;

export const lostText = ({ was, now }: Pick<ReplacedText, 'was' | 'now'>): string =>
  changesOf(partsOf(was ?? ''), partsOf(now)).gone.join('\n');

export const addedText = ({ was, now }: Pick<ReplacedText, 'was' | 'now'>): string =>
  changesOf(partsOf(was ?? ''), partsOf(now)).come.join('\n');

/** Lines, sentences, and the things in "Milk, bread" */
const partsOf = (text: string): string[] =>
  text
    .split(/\n|(?<=[.!?]) |(?=[,;] )/)
    .map((part) => part.trim())
    .filter(Boolean);
