// Who adds a line to a text writes all of it again. A brain can't give back just what stood there: some signs it never sees, and
// others are taken out of what it writes.

import type { Store } from '../../foundation/storage/store.ts';
import { endingOf } from '../../foundation/text/file-names.ts';
import { SAVED_SECRET } from '../../foundation/text/sensitive-data.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';
import { withoutHiding } from '../../models/hidden-signs.ts';
import { BY_A_VORL, readLately } from '../../tools/what-was-read.ts';
import { toldOf } from '../file-text.ts';

/** The file of that kind which a brain has read and gives back with nothing put in or left out, sign by sign as it was. */
export const copiedFile = (store: Store, task: Task | null, name: string, written: string) =>
  readLately(store, task)
    .flatMap(({ author, text: told }) => {
      const file = author === 'file' && !told.startsWith(BY_A_VORL) && toldOf(told);
      return file && endingOf(file.name) === endingOf(name) ? file : [];
    })
    .find(({ text }) => asItStood(text, written) === text);

/**
 * What a brain wrote in the place of `was`: each line that it left alone is as it stood, with all that parts it from the next, and with a
 * password that the brain couldn't read.
 */
export function asItStood(was: string, written: string): string {
  // The first of equal ones is taken first.
  const own = Map.groupBy(linesOf(was).reverse(), ({ line }) => asRead(line));
  const each = [...own].reverse();
  let secrets = 0;
  const ownLike = (line: string) => {
    const [start = '', rest, more] = line.split(SAVED_SECRET);
    if (rest === undefined || more !== undefined || ++secrets > MOST_SECRETS) return;
    const isLike = (key: string) =>
      key.length > start.length + rest.length && key.startsWith(start) && key.endsWith(rest);
    return each.find(([key, lines]) => lines.length > 0 && isLike(key))?.[1].pop();
  };
  const [end = '\n'] = /\r\n/.exec(was) ?? LINE_END.exec(was) ?? [];
  const lines = linesOf(written);
  const stood = lines.map(({ line }) => own.get(asRead(line))?.pop() ?? ownLike(asRead(line)));
  const text = lines
    .map(({ line, gap }, at) => {
      const gaps = [stood[at]?.gap, stood[at + 1]?.above];
      const same = gaps.find((one) => one !== undefined && height(one) === height(gap));
      return (stood[at]?.line ?? line) + (same ?? gap.replace(EACH_END, end));
    })
    .join('');
  return ENDS_LINE.test(was) && !ENDS_LINE.test(text) ? text + end : text;
}

const MOST_SECRETS = 50;
const LINE_END = /\r\n|[\r\n]/;
const EACH_END = /\r\n|[\r\n]/g;
const ENDS_LINE = /[\r\n]$/;

interface Line {
  line: string;
  /** Its end, and the empty lines below it */
  gap: string;
  above: string;
}

/** The first one is none: there could be empty ones above all others. */
function linesOf(text: string): Line[] {
  let last: Line = { line: '', gap: '', above: '' };
  const lines = [last];
  for (const [, line = '', end = ''] of text.matchAll(/([^\r\n]*)(\r\n|[\r\n]|$)/g)) {
    if (!line.trim()) last.gap += line + end;
    else {
      last = { line, gap: end, above: last.gap };
      lines.push(last);
    }
  }
  return lines;
}

/** No brain writes more than two empty lines. */
const height = (gap: string): number => Math.min(3, gap.match(EACH_END)?.length ?? 0);

/** One of Kelvo's tags is read with another bracket. */
const asRead = (line: string): string => withoutHiding(line.normalize()).replaceAll('‹', '<').trimEnd();
