// Who adds a line to a text writes all of it again. A brain can't give back just what stood there: some signs it never sees, and
// others are taken out of what it writes.

import type { Store } from '../../foundation/storage/store.ts';
import { endingOf } from '../../foundation/text/file-names.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';
import { withoutHiding } from '../../models/hidden-signs.ts';
import { BY_A_VORL, readLately } from '../../tools/what-was-read.ts';
import { toldOf } from '../file-text.ts';

/** The owner's text of that kind which a brain has read and gives back whole, as for a copy; undefined for anything else. */
export function readWhole(
  store: Store,
  task: Task | null,
  name: string,
  written: string,
): string | undefined {
  const files = readLately(store, task).flatMap(({ author, text }) =>
    author === 'file' && !text.startsWith(BY_A_VORL) ? (toldOf(text) ?? []) : [],
  );
  return files.find(
    (file) => endingOf(file.name) === endingOf(name) && asItStood(file.text, written) === file.text,
  )?.text;
}

/** What a brain wrote in the place of `was`: each line that it left alone is as it stood, with all that parts it from the next. */
export function asItStood(was: string, written: string): string {
  const own = Map.groupBy(linesOf(was), ({ line }) => asRead(line));
  const [end = '\n'] = /\r\n/.exec(was) ?? LINE_END.exec(was) ?? [];
  const text = linesOf(written)
    .map(({ line, gap }) => {
      const stood = own.get(asRead(line))?.shift();
      const isSameGap = stood && height(stood.gap) === height(gap);
      return (stood?.line ?? line) + (isSameGap ? stood.gap : gap.replace(EACH_END, end));
    })
    .join('');
  return ENDS_LINE.test(was) && !ENDS_LINE.test(text) ? text + end : text;
}

const LINE_END = /\r\n|[\r\n]/;
const EACH_END = /\r\n|[\r\n]/g;
const ENDS_LINE = /[\r\n]$/;

/** Each with its end, and the empty lines below it. The first one is none: there could be empty ones above all others. */
function linesOf(text: string): { line: string; gap: string }[] {
  let last = { line: '', gap: '' };
  const lines = [last];
  for (const [, line = '', end = ''] of text.matchAll(/([^\r\n]*)(\r\n|[\r\n]|$)/g)) {
    if (!line.trim()) last.gap += line + end;
    else {
      last = { line, gap: end };
      lines.push(last);
    }
  }
  return lines;
}

/** No brain writes more than two empty lines. */
const height = (gap: string): number => Math.min(3, gap.match(EACH_END)?.length ?? 0);

/** One of Kelvo's tags is read with another bracket. */
const asRead = (line: string): string => withoutHiding(line.normalize()).replaceAll('‹', '<').trimEnd();
