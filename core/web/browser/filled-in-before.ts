// What a project has filled in and pressed on a site: who gets something may stand there alone, a page before the button that
// sends it.

import { ROW_KEYS } from '../../foundation/storage/row-keys.ts';
import { quoted } from '../../foundation/text/quoted.ts';
import { siteOf } from '../../foundation/text/sites.ts';
import { collapseSpaces, truncate } from '../../foundation/text/text.ts';
import { addedText, lostText } from '../../tools/lost-text.ts';
import type { DescribeContext } from '../../tools/tool.ts';
import { isBareSum, isSum } from './click-effects.ts';

const MOST_KEPT = 100;
const LONGEST = 300;
const MOST_PRESSED = 20;

/** Stands behind what was chosen. */
export const TICKED = ': ticked';

interface FilledIn {
  site: string;
  /** "Deliver to: Sam Rivers", or a button's name */
  words: string;
  isPressed: boolean;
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

/** Or what was pressed there, the newest first. */
export const filledInBefore = (context: DescribeContext, address: string, wasPressed = false): string[] =>
  allFilledIn(context).flatMap(({ site, words, isPressed }) =>
    site === siteOf(address) && isPressed === wasPressed ? words : [],
  );

/** The way there, for pages that show whom something goes to in a picture, by a colour, or not at all. */
export function pressedBefore(context: DescribeContext, address: string): string {
  const names = [...new Set(filledInBefore(context, address, true))].slice(0, MOST_PRESSED).map(quoted);
  return names.length > 0 ? `\n\nPressed on the way here: ${names.reverse().join(', ')}` : '';
}

/** Whether a sum was typed or chosen there: whatever button comes then may be the one that pays it. */
export const gaveSum = (context: DescribeContext, address: string): boolean =>
  allFilledIn(context).some(
    ({ site, words, isPressed }) =>
      site === siteOf(address) &&
      (isPressed || words.endsWith(TICKED) ? isBareSum(words.replace(TICKED, '')) : isSum(words)),
  );

/** A form as it will be sent with that text in a field: first what is new in it, if some of the old one stays, and what of that goes. */
export function withText(form: string, field: string, held: string, text: string): string {
  const inOne = (parts: string) => collapseSpaces(parts).replace(/ (?=[,;])/g, '');
  const [come = '', gone = ''] = [addedText, lostText].map((of) => inOne(of({ was: held, now: text })));
  const isNew = come === inOne(text);
  const changes = [!isNew && come && `new: “${come}”`, gone && `in place of “${gone}”`].filter(Boolean);
  const now = `${field}${changes.length > 0 ? ` (${changes.join(', ')})` : ''}: ${text}`;
  const lines = `\n${form}\n`;
  const old = `\n${field}: ${held}\n`;
  const isThere = lines.includes(old);
  return lines
    .replace(isThere ? old : /(?<=\n)(?=Elsewhere on the page:\n)|$/, () =>
      isThere ? `\n${now}\n` : `${now}\n`,
    )
    .trim();
}

/** What stands in the fields of a page, and below it what no longer does. */
export function withEarlier(now: string, before: string[]): string {
  const gone = [...new Set(before)].filter((words) => !now.split('\n').includes(words));
  return gone.length > 0 ? [now && `${now}\n`, 'Filled in there before:', ...gone].join('\n').trim() : now;
}

const allFilledIn = (context: DescribeContext): FilledIn[] =>
  context.services.store.getKvList(keyOf(context));

/** A project and its helpers share what they do. */
const keyOf = ({ task }: DescribeContext): string => ROW_KEYS.filledIn + (task?.parentId ?? task?.id);
