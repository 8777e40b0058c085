// What a text that goes into an app adds to the one that stood there, and which lines of that it would take along.

import type { Store } from '../foundation/storage/store.ts';
import { wordsOf } from '../foundation/text/text.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import { saidFor } from './policy/owners-say.ts';
import { SMALL_WORDS } from './policy/routine-words.ts';
import type { ReplacedText } from './tool.ts';

/**
 * Whether a line would be gone, changed or moved that the owner didn't speak of: many an app takes a note whole, and a brain that
 * was told to add to it sends only the new line, or one account in the place of another.
 */
export function losesText(store: Store, turn: OwnersTurn, replaced: ReplacedText): boolean {
  if (replaced.was === null || IS_CUT.test(replaced.was)) return true;
  const said = saidFor(store, turn).now.flatMap(({ text, offer }) => wordsOf(`${text}\n${offer}`));
  return comparedLines(replaced).gone.some((line) =>
    wordsOf(line).some((word) => !SMALL_WORDS.has(word) && !said.includes(word)),
  );
}
const IS_CUT = /… \[\d+ characters omitted\] …/;

/** Lines that stand where they stood, and one to which something was added there, are neither. */
export function comparedLines({ was, now }: ReplacedText): { gone: string[]; added: string[] } {
  const lines = linesOf(now);
  const added = [...lines];
  let next = 0;
  const gone = linesOf(was ?? '').filter((line) => {
    const stands = lines.indexOf(line, next);
    const at = stands < 0 && lines[next]?.startsWith(line) ? next : stands;
    if (at < 0) return true;
    added[at] = lines[at]?.slice(line.length) ?? '';
    next = at + 1;
    return false;
  });
  return { gone, added: added.filter(Boolean) };
}

const linesOf = (text: string): string[] => text.split(/\s*\n\s*/).filter(Boolean);
