// What a project has filled in and pressed on a site: who gets something may stand there alone, a page before the button that
// sends it.

import { ROW_KEYS } from '../../foundation/storage/row-keys.ts';
import { siteOf } from '../../foundation/text/sites.ts';
import { collapseSpaces, truncate } from '../../foundation/text/text.ts';
import type { DescribeContext } from '../../tools/tool.ts';
import { isBareSum, isSum } from './click-effects.ts';

const MOST_KEPT = 100;
const LONGEST = 300;
const MOST_PRESSED = 5;

interface FilledIn {
  site: string;
  /** "Deliver to: Sam Rivers", or a button's name */
  words: string;
  isPressed?: boolean;
}

export function noteFilledIn(
  context: DescribeContext,
  address: string,
  words: string,
  isPressed = false,
): void {
  const filledIn = { site: siteOf(address), words: truncate(collapseSpaces(words), LONGEST), isPressed };
  const { store } = context.services;
  store.setKvJson(keyOf(context), [filledIn, ...allFilledIn(context)].slice(0, MOST_KEPT));
}

/** The newest first. */
export const filledInBefore = (context: DescribeContext, address: string): string[] =>
  allFilledIn(context).flatMap(({ site, words, isPressed }) =>
    site === siteOf(address) && !isPressed ? words : [],
  );

/** The way to a payment, for pages that show whom it goes to in a picture, or not at all. */
export function pressedBefore(context: DescribeContext, address: string): string {
  const pressed = allFilledIn(context).filter((each) => each.isPressed && each.site === siteOf(address));
  const names = pressed.slice(0, MOST_PRESSED).map(({ words }) => `“${words}”`);
  return names.length > 0 ? `\n\nPressed on the way here: ${names.reverse().join(', ')}` : '';
}

/** Whether a sum was typed or chosen there: whatever button comes then may be the one that pays it. */
export const gaveSum = (context: DescribeContext, address: string): boolean =>
  allFilledIn(context).some(
    ({ site, words, isPressed }) => site === siteOf(address) && (isPressed ? isBareSum(words) : isSum(words)),
  );

/** What stands in the fields of a page, and below it what no longer does. */
export function withEarlier(now: string, before: string[]): string {
  const gone = [...new Set(before)].filter((words) => !now.split('\n').includes(words));
  return gone.length > 0 ? [now && `${now}\n`, 'Filled in there before:', ...gone].join('\n').trim() : now;
}

const allFilledIn = (context: DescribeContext): FilledIn[] =>
  context.services.store.getKvList(keyOf(context));

/** A project and its helpers share what they do. */
const keyOf = ({ task }: DescribeContext): string => ROW_KEYS.filledIn + (task?.parentId ?? task?.id);
