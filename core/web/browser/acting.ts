// What a project does on an open page: clicking, and filling in fields.

import type { ElementHandle, Page } from 'playwright-core';
import { collapseSpaces, domainOf, errorMessage, truncate } from '../../foundation/text/text.ts';
import { strictestEffect } from '../../foundation/vocabulary/effects.ts';
import { PageTrouble } from './browser-trouble.ts';
import { agrees, effectOfClick, effectOfYes, givesAccess, invites, replies } from './click-effects.ts';
import { Dialogs } from './dialogs.ts';
import { valueFor } from './field-values.ts';
import { act, controlNamed, filledIn, type NamedControl } from './page-reading.ts';

const CLICK_MS = 10_000;
const FILL_MS = 5000;
const LONGEST_QUESTION = 400;

/**
 * What a click on that name presses, what it does to others with a Yes to what the page then asks, and what stands in the
 * fields that it would send.
 */
export async function weighClick(page: Page, written: string, agreeTo = '') {
  const { element, kind, names, href, role } = await clickable(page, written);
  const isButton = kind === 'button' || role === 'switch';
  // To choose "Pay by card" pays nothing yet.
  const weigh = (name: string) => (kind === 'choice' && !isButton ? 'modify' : effectOfClick(name, isButton));
  const isElsewhere = !['', domainOf(page.url())].includes(domainOf(href));
  const link = isElsewhere ? `${names.join(' ')} ${href}` : '';
  const pages = [page.url(), (await element.ownerFrame())?.url() ?? ''];
  const isDoor =
    (isElsewhere || (isButton && role !== 'tab')) && pages.some((address) => givesAccess(address, link));
  const people = await element.evaluate(addressesAround);
  const question = isButton && names.some(agrees) ? await questionAround(element) : '';
  const isInvitation = isButton && people !== '' && names.some(invites);
  const isReply = isButton && names.some(replies) && (await element.evaluate(isAnythingWritten));
  const effect = strictestEffect(
    ...names.map(weigh),
    effectOfYes(agreeTo),
    effectOfYes(question),
    isDoor || isInvitation || isReply ? 'communicate' : 'modify',
  );
  const name = names.find((each) => weigh(each) === effect) ?? written;
  if (effect === 'modify') return { name, effect, details: null };
  const details = [question, await filledIn(page), people && `Addresses: ${people}`]
    .filter(Boolean)
    .join('\n');
  return { name, effect, details };
}

async function clickable(page: Page, name: string): Promise<NamedControl> {
  const found = await controlNamed(page, ['button', 'link', 'choice'], name);
  if (!found) throw new Error(`The page has no link or button named “${name}”. browser_read lists them.`);
  return found;
}

/** Runs in the page. Once chosen, whom a mail goes to stands beside its fields, often behind a name. */
function addressesAround(element: Element): string {
  const around = element.closest('[role=dialog], form');
  const typed = [...(around?.querySelectorAll('input') ?? [])].map(({ value }) => value);
  const found =
    [around?.innerHTML, ...typed]
      .join(' ')
      .match(/(?<![\w.%+-])[\w.%+-]{1,64}@[\w-]{1,63}(?:\.[\w-]{2,63}){1,5}/g) ?? [];
  return [...new Set(found)].slice(0, 50).join(', ');
}

/** Runs in the page. */
function isAnythingWritten({ ownerDocument }: Element): boolean {
  const texts =
    ownerDocument?.querySelectorAll<HTMLTextAreaElement>('textarea, [contenteditable=true]') ?? [];
  return [...texts].some(({ value, textContent }) => (value ?? textContent).trim() !== '');
}

/** What a button answers: all that a small window says before it asks, elsewhere the last question alone. */
async function questionAround(element: ElementHandle): Promise<string> {
  const text = await element.evaluate(wordsAround, LONGEST_QUESTION);
  return collapseSpaces(text.replace(/[^?]*$/, ''));
}

/** Runs in the page. */
function wordsAround(element: Node, longest: number): string {
  let words = '';
  for (let around = element.parentElement; around; around = around.parentElement) {
    // biome-ignore lint/performance/useDomNodeTextContent: what is hidden asks nothing.
    const { innerText } = around;
    if (innerText.length > longest) break;
    words = innerText;
    if (around.matches('[role=dialog], [role=alertdialog], dialog')) return words;
  }
  return words.match(/[^.!?\n]+\?/g)?.at(-1) ?? '';
}

/** A question that the page asks then is answered with Yes if it is `agreeTo`. */
export async function click(page: Page, name: string, agreeTo = ''): Promise<void> {
  const { element: control } = await clickable(page, name);
  const press = () => act(page, () => control.click({ timeout: CLICK_MS }));
  try {
    await (Dialogs.of(page)?.agreeingTo(agreeTo, press) ?? press());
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

/** Answers with what the field then holds, unless it is the text as it was given. */
export async function fillIn(page: Page, name: string, text: string): Promise<string> {
  const field = (await controlNamed(page, ['field', 'password'], name))?.element as
    | ElementHandle<HTMLInputElement & HTMLSelectElement>
    | undefined;
  if (!field) throw new Error(`The page has no field named “${name}”. browser_read lists them.`);
  const { type, autocomplete, readOnly, options } = await field.evaluate((element) => ({
    type: element.type ?? '',
    autocomplete: element.getAttribute('autocomplete') ?? '',
    readOnly: element.readOnly === true,
    options: [...(element.options ?? [])].map(({ label }) => label),
  }));
  if (/password/i.test(type + autocomplete))
    throw new Error('That is a password field. Use browser_login, or browser_handoff to have them sign in.');
  if (readOnly)
    throw new Error(`“${name}” takes no typing. Click it, and choose from what the page then shows.`);

  const soon = { timeout: FILL_MS };
  if (options.length > 0) {
    const label = options.find((option) => plain(option) === plain(text));
    if (label === undefined) throw new Error(`“${name}” has no such choice. browser_read lists them.`);
    await act(page, () => field.selectOption({ label }, soon));
    return '';
  }
  const value = valueFor(type, text);
  await act(page, () =>
    field.fill(value, soon).catch((error) => {
      if (!/malformed/i.test(errorMessage(error))) throw error;
    }),
  );
  // The page may have moved on by then.
  const held = await field.inputValue().catch(() => field.innerText().catch(() => text));
  if (held === '' && text.trim() !== '') throw new Error(`“${name}” didn't take that, and is empty now.`);
  return held.trim() === text.trim() ? '' : `“${name}” now holds: ${collapseSpaces(held)}`;
}

function plain(text: string): string {
  return collapseSpaces(text).toLowerCase();
}

/** The words of what lies over an element; null when nothing does. */
async function whatCovers(element: ElementHandle): Promise<string | null> {
  const cover = (await element.evaluateHandle(coverOf)).asElement();
  if (cover) return cover.innerText();
  const frame = await element.ownerFrame();
  return frame?.parentFrame() ? whatCovers(await frame.frameElement()) : null;
}

/** Runs in the page. */
function coverOf(element: Element): Element | null {
  element.scrollIntoView({ block: 'center', inline: 'center' });
  const { x, y, width, height } = element.getBoundingClientRect();
  let cover = element.ownerDocument.elementFromPoint(x + width / 2, y + height / 2);
  if (!cover || cover.contains(element) || element.contains(cover)) return null;
  while (cover.parentElement && !cover.parentElement.contains(element)) cover = cover.parentElement;
  return cover;
}
