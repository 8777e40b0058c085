// Whether a text that goes into an app would take much of another with it.

import type { Store } from '../foundation/storage/store.ts';
import { wordsOf } from '../foundation/text/text.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import { saidFor } from './policy/owners-say.ts';
import type { ReplacedText } from './tool.ts';

/**
 * Whether most of a text would be gone that the owner didn't speak of: many an app takes a note whole, and a brain that was told
 * to add to it sends only the new line. For that, one number is as good as another.
 */
export function losesText(store: Store, turn: OwnersTurn, { was, now }: ReplacedText): boolean {
  if (was === null || IS_CUT.test(was)) return true;
  const said = wordsOf(
    saidFor(store, turn)
      .now.map(({ text, offer }) => `${text}\n${offer}`)
      .join('\n'),
  );
  const left = wordsOf(now).map(plain);
  const rest = wordsOf(was)
    .map(plain)
    .filter((word) => !said.includes(word));
  const counts = new Map<string, number>();
  for (const word of left) counts.set(word, (counts.get(word) ?? 0) + 1);
  const lost = rest.filter((word) => {
    const count = counts.get(word) ?? 0;
    counts.set(word, count - 1);
    return count <= 0;
  });
  return lost.length > 0 && (lost.length === rest.length || lost.length > Math.max(1, rest.length / 4));
}

const plain = (word: string): string => word.replace(/^\d+$/, '0');
const IS_CUT = /… \[\d+ characters omitted\] …/;
