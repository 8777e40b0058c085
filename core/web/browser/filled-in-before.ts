// What a project has filled in on a site: who gets something may stand there alone, a page before the button that sends it.

import { ROW_KEYS } from '../../foundation/storage/row-keys.ts';
import { siteOf } from '../../foundation/text/sites.ts';
import { collapseSpaces, truncate } from '../../foundation/text/text.ts';
import type { DescribeContext } from '../../tools/tool.ts';

const MOST_KEPT = 100;
const LONGEST = 300;

interface FilledIn {
  site: string;
  /** "Deliver to: Sam Rivers" */
  words: string;
}

export function noteFilledIn(context: DescribeContext, address: string, words: string): void {
  const filledIn = { site: siteOf(address), words: truncate(collapseSpaces(words), LONGEST) };
  const { store } = context.services;
  store.setKvJson(keyOf(context), [filledIn, ...allFilledIn(context)].slice(0, MOST_KEPT));
}

/** The newest first. */
export const filledInBefore = (context: DescribeContext, address: string): string[] =>
  allFilledIn(context).flatMap(({ site, words }) => (site === siteOf(address) ? words : []));

/** What stands in the fields of a page, and below it what no longer does. */
export function withEarlier(now: string, before: string[]): string {
  const gone = [...new Set(before)].filter((words) => !now.split('\n').includes(words));
  return gone.length > 0 ? [now && `${now}\n`, 'Filled in there before:', ...gone].join('\n').trim() : now;
}

const allFilledIn = (context: DescribeContext): FilledIn[] =>
  context.services.store.getKvList(keyOf(context));

/** A project and its helpers share what they do. */
const keyOf = ({ task }: DescribeContext): string => ROW_KEYS.filledIn + (task?.parentId ?? task?.id);
