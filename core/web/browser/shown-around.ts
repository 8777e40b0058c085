// What a page says around a button or a field, for the card that asks about it.

import type { Page } from 'playwright-core';
import { PRICE } from '../../foundation/text/prices.ts';
import { within } from '../../foundation/time-limits.ts';
import { drawnWords, pricesFrom } from './drawn-words.ts';
import { look, type PageElement } from './looks.ts';
import { act, saidAround } from './page-reading.ts';
import { scrollTo } from './step-picture.ts';
import { standsWith, wordsAround } from './surroundings.ts';

/** What an order comes to stands in one box with its button, or near it. */
export const LONGEST_SUM = 1500;
const SCROLL_MS = 2000;

/** Who writes to somebody does it in a large field, or says there how to be reached. */
export const MESSAGE = 'textarea, [contenteditable]';

/** A bank may say only after a while whose account that is. */
const ALERTS = `[...document.querySelectorAll('[role=alert], [role=alertdialog]')].map((each) => each.innerText).join('')`;

export interface Shown {
  /** What the owner would look at before they press it themselves. */
  pageSays: string[];
  pageAlsoSays: string[];
  /** What stands around a button: in one piece, or where it sends a message, line by line. */
  beside: string[];
  /** Of these lines, the prices of other things, which may change: those in links. */
  otherPrices?: string[];
  /** All that the page shows. Where a button sends a message, others may come at any time. */
  prices?: string[];
}

/** What its owner sees of the page on a card, and what of that has to stay until they say yes. */
export async function shownAround(page: Page, element: PageElement, isPayment = false): Promise<Shown> {
  // Whose request a button accepts, and for how much, may stand anywhere. Beside a message, others come all the time.
  const holdsPage = isPayment || !(await element.evaluate(standsWith, MESSAGE));
  const drawn = await drawnAround(page, element);
  const { says, alsoSays, inChat } = await saidAround(page, element, holdsPage);
  const alerts = isPayment ? await look(page.mainFrame(), ALERTS) : '';
  // "Ana, 2h" is soon "Ana, 3h".
  const chat = alsoSays.slice(0, inChat).map((line) => line.replace(/\d+/g, ''));
  const first = [...drawn.prices, ...drawn.unread];
  const without = (lines: string[], told: string[]) =>
    lines.filter((line) => !told.some((one) => one === line || (PRICE.test(line) && one.includes(line))));
  if (!holdsPage) {
    const told = [...says, ...alsoSays];
    return { pageSays: says, pageAlsoSays: [...alsoSays, ...without(first, told)], beside: chat };
  }
  const own = first.filter((line) => !drawn.others.includes(line));
  return {
    pageSays: [...first, ...without(says, first)],
    pageAlsoSays: alsoSays,
    otherPrices: drawn.others,
    // Nothing may come to these until the yes.
    beside: [[drawn.words, alerts, ...own.toSorted()].join('\n')],
    prices: drawn.prices,
  };
}

/** What the page shows before and after a button came into view: it may load more then, or hide something. */
async function drawnAround(page: Page, button: PageElement) {
  const before = await drawnWords(page);
  await within(
    SCROLL_MS,
    act(page, () => scrollTo(button)),
  );
  const after = await drawnWords(page);
  const place = await button.evaluate(placeOnPage);
  const { words } = await button.evaluate(wordsAround, LONGEST_SUM);
  return {
    words,
    ...pricesFrom(place, [...before.prices, ...after.prices]),
    unread: [...new Set([...before.unread, ...after.unread])],
  };
}

/** Runs in the page. */
function placeOnPage(element: Element) {
  const { x, y, width, height } = element.getBoundingClientRect();
  return { x: x + scrollX + width / 2, y: y + scrollY + height / 2 };
}
