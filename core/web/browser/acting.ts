// What a project does on an open page: clicking, and filling in fields.

import type { ElementHandle, Page } from 'playwright-core';
import { collapseSpaces, errorMessage, truncate } from '../../foundation/text/text.ts';
import { PageTrouble } from './browser-trouble.ts';
import { Dialogs } from './dialogs.ts';
import { valueFor } from './field-values.ts';
import { look, type PageElement } from './looks.ts';
import { act, clickable, fieldNamed, sitesUnder } from './page-reading.ts';
import { OFFERED } from './page-scripts.ts';

/** What is to stand in a field. */
export interface Entry {
  target: string;
  text: string;
}

const CLICK_MS = 10_000;
const FILL_MS = 5000;

/**
 * Gives the whole name of what it pressed. A question that the page asks then is answered with Yes if it is `agreeTo`.
 * `judgedOn` is what `sitesUnder` told when the step was judged. Of a link that `isFollowed`, only its address counts.
 */
export async function click(
  page: Page,
  name: string,
  agreeTo = '',
  judgedOn?: string,
  isFollowed = false,
): Promise<string> {
  const { element: control, kind, name: called, apart, role } = await clickable(page, name);
  await refuseElsewhere(page, control, judgedOn);
  // A tab needs them to show its part of the page.
  const leadsAway = kind === 'link' && role !== 'tab';
  const press = () =>
    act(page, async () => {
      if (isFollowed && leadsAway) return control.evaluate(follow);
      return (await control.evaluate(pressAround)) || control.locator.click({ timeout: CLICK_MS });
    });
  try {
    await (Dialogs.of(page)?.agreeingTo(agreeTo, press) ?? press());
    return called + apart;
  } catch (error) {
    const cover = await whatCovers(control).catch(() => null);
    if (cover === null && /timeout/i.test(errorMessage(error)))
      throw new Error(`“${name}” can't be clicked just now: it is switched off, or doesn't stand still.`);
    if (cover === null) throw error;
    throw new PageTrouble(
      `“${name}” can't be clicked: something lies over it. Close or answer that first. It says:`,
      truncate(collapseSpaces(cover), 500) || '(nothing)',
    );
  }
}

/** Answers with what the field then holds, unless it is the text as it was given. The last one is followed by its button. */
export async function fillIn(
  page: Page,
  name: string,
  text: string,
  judgedOn?: string,
  isLast = false,
): Promise<string> {
  const { element, kind } = await fieldNamed(page, name, text);
  await refuseElsewhere(page, element, judgedOn);
  const { value, isList } = await entryFor(element, name, text);
  const field = element.locator;
  const soon = { timeout: FILL_MS };
  if (kind === 'choice') {
    await act(page, () => field.check(soon));
    return '';
  }
  if (isList) {
    await act(page, () => field.selectOption({ label: value }, soon));
    return '';
  }
  const offered = await look<number>(page.mainFrame(), OFFERED);
  await act(page, () =>
    field.fill(value, soon).catch((error) => {
      if (!/malformed/i.test(errorMessage(error))) throw error;
    }),
  );
  // Many pages complete or count what is filled in only once its field is left. What they offer for it would go then.
  if (isLast || (await look<number>(page.mainFrame(), OFFERED)) <= offered)
    await act(page, () => field.blur(soon).catch(() => {}));
  // The page may have moved on by then.
  const held = await field.inputValue().catch(() => field.innerText().catch(() => text));
  if (held === '' && text.trim() !== '') throw new Error(`“${name}” didn't take that, and is empty now.`);
  return held.trim() === text.trim() ? '' : `“${collapseSpaces(name)}” now holds: ${collapseSpaces(held)}`;
}

/** The text as a field or a list takes it. Fails where it doesn't, which should be known before anybody is asked. */
export async function entryFor(
  element: PageElement,
  name: string,
  text: string,
): Promise<{ value: string; isList: boolean }> {
  const { type, autocomplete, readOnly, options } = await element.evaluate(aboutField);
  if (/password/i.test(type + autocomplete))
    throw new Error('That is a password field. Use browser_login, or browser_handoff to have them sign in.');
  if (readOnly)
    throw new Error(`“${name}” takes no typing. Click it, and choose from what the page then shows.`);
  if (options.length === 0) return { value: valueFor(type, text), isList: false };
  const [fit, ...others] = options.filter(({ label }) => plain(label) === plain(text));
  if (!fit) throw new Error(`“${name}” has no such choice. browser_read lists them.`);
  if (others.some(({ value }) => value !== fit.value))
    throw new Error(`“${name}” has more than one “${fit.label}”, so only they can choose there.`);
  return { value: fit.label, isList: true };
}

/** While a step was judged, a page can have led on to a site where the same name does something else. */
async function refuseElsewhere(page: Page, element: PageElement, judgedOn?: string): Promise<void> {
  if (judgedOn !== undefined && judgedOn !== sitesUnder(page, element))
    throw new Error('The page has led on to another site by itself. Look at it again with browser_read.');
}

function plain(text: string): string {
  return collapseSpaces(text).toLowerCase();
}

/** The words of what lies over an element; null when nothing does. */
async function whatCovers(element: PageElement | ElementHandle<Element>): Promise<string | null> {
  const words = await (element as PageElement).evaluate(coverOf);
  const frame = await element.ownerFrame();
  return words === null && frame?.parentFrame()
    ? whatCovers((await frame.frameElement()) as ElementHandle<Element>)
    : words;
}

/** Runs in the page, and past its scripts: they could do more than to open the link. */
function follow(element: Element): void {
  const { href, target, ownerDocument } = element as HTMLAnchorElement;
  const frame = ownerDocument.defaultView;
  (target === '' || target === '_self' ? frame : frame?.top)?.location.assign(href);
}

/** Runs in the page. In the middle of a row, a click would press the button there, which may only come with the mouse. */
function pressAround(element: Element): boolean {
  const others =
    'a, button, input, select, textarea, [onclick], [tabindex], [role=button], [role=switch], [role=checkbox], [role=menuitem]';
  const holdsOthers =
    element.matches('[role=row], [role=treeitem]') || element.querySelector(others) !== null;
  if (holdsOthers) (element as HTMLElement).click();
  return holdsOthers;
}

/** Runs in the page. */
function coverOf(element: Element): string | null {
  element.scrollIntoView({ block: 'center', inline: 'center' });
  const { x, y, width, height } = element.getBoundingClientRect();
  let cover = element.ownerDocument.elementFromPoint(x + width / 2, y + height / 2);
  if (!cover || cover.contains(element) || element.contains(cover)) return null;
  while (cover.parentElement && !cover.parentElement.contains(element)) cover = cover.parentElement;
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden covers nothing.
  return (cover as HTMLElement).innerText;
}

/** Runs in the page. */
function aboutField(element: Element) {
  const { type = '', readOnly, options } = element as HTMLInputElement & HTMLSelectElement;
  return {
    type,
    autocomplete: element.getAttribute('autocomplete') ?? '',
    readOnly: readOnly === true,
    options: [...(options ?? [])].map(({ label, value }) => ({ label, value })),
  };
}
