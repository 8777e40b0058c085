// A page in the vorl's browser as a brain reads it, and the things on it by their names.

import type { Frame, Page, Request } from 'playwright-core';
import { z } from 'zod';
import { sleep } from '../../foundation/clock.ts';
import { partOfPage } from '../../foundation/text/excerpt.ts';
import { withoutCodes } from '../../foundation/text/left-out-codes.ts';
import { redact } from '../../foundation/text/sensitive-data.ts';
import { siteOf } from '../../foundation/text/sites.ts';
import { collapseSpaces, truncate, truncateMiddle, wordsOf } from '../../foundation/text/text.ts';
import { within } from '../../foundation/time-limits.ts';
import { listed, look, type PageElement } from './looks.ts';
import { CONTROLS, FILLED_IN, READ_PAGE } from './page-scripts.ts';
import { hasLogins } from './tab.ts';

const LONGEST_TEXT = 12_000;
const LONGEST_LIST = 2500;
/** Of other sites, all in all: what follows a cut in a long answer still has to begin with whose it is. */
const LONGEST_FRAMES = 6000;
const IN_FRAME = 'Another site shows this in a frame there:';
const MOST_FRAMES = 8;
const FRAME_MS = 5000;
const GLANCE_MS = 300;
const LOAD_MS = { withText: 8000, withoutText: 20_000 };
const REQUESTS_MS = 4000;
const NEW_TAB_MS = 20_000;

const LISTS = {
  field: 'Fields',
  password: 'Password fields',
  choice: 'Boxes to tick',
  button: 'Buttons',
  link: 'Links',
};
type ControlKind = keyof typeof LISTS;

/** The words beside a thing, if others have its name. */
const row = z.string().max(60).optional();

/** A page can answer anything, even to a script of ours. */
const frameSchema = z.object({
  title: z.string(),
  text: z.string(),
  isLoading: z.boolean(),
  controls: z.array(
    z.object({
      kind: z.string(),
      name: z.string(),
      row,
      held: z.string().default(''),
      chosen: z.boolean(),
      options: z.array(z.string()),
    }),
  ),
});
type Control = z.output<typeof frameSchema>['controls'][number];

/**
 * Address, title, text, the names of what can be used, and what stands in fields: who adds to a text has to write all of it. What
 * other sites show in frames, such as adverts, are pages of their own: nobody should take their words for the page's.
 */
export async function readOpenPage(page: Page, blanked: (text: string) => string): Promise<string[]> {
  const read = async (frame: Frame) => {
    const { controls, ...told } = frameSchema.parse(await look(frame, READ_PAGE));
    const site = siteIn(frame);
    return { ...told, site, controls: controls.map((control) => ({ ...control, site })) };
  };
  // A page that moves on by itself takes the script with it: the second try reads where it went.
  const main = await read(page.mainFrame()).catch(() => settled(page).then(() => read(page.mainFrame())));
  const frames = [main, ...(await inInnerFrames(page, read))];

  // Blanked first: half a secret is found no more.
  const cut = (text: string, longest: number) => truncate(blanked(text), longest);
  const controls = toldApart(frames.flatMap((frame) => frame.controls));
  const heldOn = (site: string) => {
    const filled = controls.filter((control) => control.held && control.site === site);
    const lines = filled.map(({ called, held }) => {
      const line = `${called}: ${held}`;
      // What is left out would be saved so.
      const isSecret = [blanked, withoutCodes, redact].some((without) => without(line) !== line);
      return isSecret ? `${called}: (not shown, since it may be secret)` : line.replaceAll('\n', '\n  ');
    });
    return lines.length > 0
      ? [truncateMiddle(`What stands in the fields:\n${lines.join('\n')}`, LONGEST_TEXT)]
      : [];
  };
  const listsOf = (site: string) => [
    ...heldOn(site),
    ...Object.entries(LISTS).flatMap(([kind, heading]) => {
      const listed = controls.filter((control) => control.kind === kind && control.site === site);
      // What a long list repeats in each row is cut first.
      const names = [...listed.filter(({ apart }) => !apart), ...listed.filter(({ apart }) => apart)].map(
        inWords,
      );
      return names.length > 0 ? `${heading}: ${cut(names.join(' | '), LONGEST_LIST)}` : [];
    }),
  ];
  const loading = main.isLoading && 'This page is still loading. browser_read shows what has come since.';
  const [[, own = []] = [], ...others] = Map.groupBy(frames, ({ site }) => site);
  const textOf = (some: typeof frames) => some.map(({ text }) => text.trim()).join('\n\n');
  const parts = [
    cut(page.url(), 2000),
    cut(main.title, 300),
    loading,
    partOfPage(blanked(textOf(own)), LONGEST_TEXT),
  ];
  return [
    [...parts, ...listsOf(main.site)].filter(Boolean).join('\n\n'),
    ...others.map(([site, some]) =>
      cut(
        [`${IN_FRAME}\nhttps://${site}/`, textOf(some), ...listsOf(site)].join('\n\n'),
        LONGEST_FRAMES / others.length,
      ),
    ),
  ];
}

/** A frame without an address was written by the page in which it stands. */
function siteIn(frame: Frame): string {
  const parent = frame.parentFrame();
  return siteOf(frame.url()) || (parent ? siteIn(parent) : '');
}

function inWords({ called, chosen, options }: Control & { called: string }): string {
  if (options.length > 0) return `${called} (one of: ${options.join(', ')})`;
  return chosen ? `${called} (ticked)` : called;
}

/** Calls each thing on a page by a name that no other has: "Delete (Test album)", or at worst "Delete (2 of 3)" */
function toldApart<Named extends { kind: string; name: string; row?: string | undefined }>(
  controls: Named[],
): (Named & { called: string; apart: string })[] {
  const isField = ({ kind }: Named) => kind === 'field' || kind === 'password';
  const keyOf = (control: Named) => `${isField(control)} ${control.name} ${control.row}`.toLowerCase();
  const alike = Map.groupBy(controls, keyOf);
  return controls.map((control) => {
    const same = alike.get(keyOf(control)) ?? [];
    const place = same.length > 1 && `${same.indexOf(control) + 1} of ${same.length}`;
    const words = [control.row, place].filter(Boolean).join(', ');
    const apart = words && ` (${words})`;
    return { ...control, apart, called: control.name + apart };
  });
}

const namedSchema = z.object({
  kind: z.string(),
  name: z.string(),
  row,
  /** All that it is called, in full: a button with a price on it can be labelled "Buy". */
  names: z.array(z.string()),
  href: z.string().catch(''),
  role: z.string().catch(''),
  /** What stands in a field. */
  held: z.string().catch(''),
});

export interface NamedControl extends z.output<typeof namedSchema> {
  element: PageElement;
  /** What follows its name where others have it, too: " (Test album)" */
  apart: string;
}

export async function clickable(page: Page, name: string): Promise<NamedControl> {
  const found = await controlNamed(page, ['button', 'link', 'choice'], name);
  if (!found) throw new Error(`The page has no link or button named “${name}”. browser_read lists them.`);
  return found;
}

/** A box is a field, too, if it is to be ticked. */
export async function fieldNamed(page: Page, name: string, text: string): Promise<NamedControl> {
  const box = text === 'ticked' && (await controlNamed(page, ['choice'], name));
  const found = box || (await controlNamed(page, ['field', 'password'], name));
  if (!found && (await controlNamed(page, ['choice'], name)))
    throw new Error(`“${name}” is a box. Its text can only be “ticked”; to untick it, click it.`);
  if (!found) throw new Error(`The page has no field named “${name}”. browser_read lists them.`);
  return found;
}

/** The one with just that name, else the one whose name holds it. */
async function controlNamed(
  page: Page,
  kinds: ControlKind[],
  written: string,
): Promise<NamedControl | undefined> {
  const lookIn = async (frame: Frame) => {
    const controls = await listed(frame, CONTROLS);
    return controls
      .map(({ told, element }) => ({ ...namedSchema.parse(told), element }))
      .filter(({ kind }) => (kinds as string[]).includes(kind));
  };
  const found = toldApart([await lookIn(page.mainFrame()), ...(await inInnerFrames(page, lookIn))].flat());
  const name = collapseSpaces(written).toLowerCase();
  const fits = [
    found.filter(({ called }) => called.toLowerCase() === name),
    found.filter((each) => each.name.toLowerCase() === name),
    found.filter(({ called }) => called.toLowerCase().includes(name)),
    // A long list is cut, so a brain may know only what the page's text says of a row.
    found.filter((each) => isOfRow(name, each)),
  ];
  const [named, another] = fits.find(({ length }) => length > 0) ?? [];
  if (another)
    throw new Error(
      `“${written}” fits more than one thing on the page. Take the whole name of the one that you mean, as browser_read lists ` +
        'it, or add words of its row in brackets.',
    );
  return named;
}

/** "delete (album)" for "Delete (Test album)" */
function isOfRow(written: string, { name, apart }: { name: string; apart: string }): boolean {
  const start = `${name.toLowerCase()} (`;
  const row = wordsOf(apart);
  return (
    apart !== '' &&
    written.startsWith(start) &&
    wordsOf(written.slice(start.length)).every((word) => row.includes(word))
  );
}

/** The sites on which an element stands: the page's, and that of its frame. */
export function sitesUnder(page: Page, element: PageElement): string {
  return [page.url(), element.ownerFrame().url()].map((address) => URL.parse(address)?.origin).join(' ');
}

/** Runs in the page. Each button of a form can send it elsewhere. Past a field that is itself called "action". */
export function addressesOfForm(field: Node): string[] {
  const { form } = field as HTMLInputElement;
  if (!form) return [];
  const buttons = [...(form.getRootNode() as ParentNode).querySelectorAll<HTMLButtonElement>('[formaction]')];
  const action = Element.prototype.getAttribute.call(form, 'action');
  return [action, ...buttons.flatMap((each) => (each.form === form ? each.getAttribute('formaction') : []))]
    .map((address) => URL.parse(address || document.URL, document.baseURI)?.href ?? '')
    .filter(Boolean);
}

/** Stands on many pages of somebody who is signed in, in whichever way. */
export const SIGNS_OUT =
  /(?<!\p{L})(?:(?:sign|log) ?out|abmelden|ausloggen|(?:se )?déconn(?:exion|ecter)|cerrar sesión|terminar sessão|uitloggen|disconnetti)(?!\p{L})/iu;

const placeSchema = z.object({ url: z.string(), signsOut: z.boolean() });
/** A document, whether it lets somebody sign out, and whether the vorl's logins are there. */
export type Place = z.output<typeof placeSchema> & { hasLogins: boolean };

/** The page, and the frame in which an element stands. */
export async function placesAround(page: Page, element: PageElement): Promise<Place[]> {
  const frames = new Set([page.mainFrame(), element.ownerFrame()]);
  const read = async (frame: Frame) => ({
    ...placeSchema.parse(await look(frame, placeIn, SIGNS_OUT.source)),
    hasLogins: hasLogins(page),
  });
  return Promise.all([...frames].map(read));
}

/** Runs in the page. The way out often waits in a menu that is closed, and its address is the same in all languages. */
function placeIn(_: Document, signsOut: string): z.output<typeof placeSchema> {
  const isWayOut = new RegExp(signsOut, 'iu');
  const ways = [...document.querySelectorAll('a, button, form, [role=button], [role=menuitem]')];
  const names = ways.flatMap((way) => [way.getAttribute('aria-label') ?? '', way.textContent.trim()]);
  const addresses = ways.map((way) => way.getAttribute('href') ?? way.getAttribute('action') ?? '');
  return {
    url: document.URL,
    signsOut:
      names.some((name) => name.length < 40 && isWayOut.test(name)) ||
      addresses.some((address) => /[/=](?:log|sign)[-_]?(?:out|off)(?![a-z-])/i.test(address)),
  };
}

/** What the owner is shown before a button is pressed: what its form holds, and what else stands in fields there. */
export async function filledIn(page: Page, button: PageElement): Promise<string> {
  const read = async (frame: Frame) =>
    frame === button.ownerFrame() ? [] : z.array(z.string()).parse(await look(frame, FILLED_IN));
  const [own, ...others] = z.array(z.string()).parse(await button.evaluate(FILLED_IN));
  const frames = [await read(page.mainFrame()), ...(await inInnerFrames(page, read))];
  const elsewhere = [...others, ...frames.flat()].filter(Boolean).join('\n');
  return own && elsewhere ? `${own}\nElsewhere on the page:\n${elsewhere}` : own || elsewhere;
}

const linesSchema = z.object({
  says: z.array(z.string()),
  alsoSays: z.array(z.string()),
  /** How many of these stand in the same chat, and come first. */
  inChat: z.number(),
});

/**
 * What a page says, line by line, from a button outwards: who gets something often stands beside its form, and what that costs
 * in a frame. `isFixed` holds the whole page to what it `says`, but for other sites' frames, else only the button's window, or
 * its form and the heading above it.
 */
export async function saidAround(
  page: Page,
  element: PageElement,
  isFixed: boolean,
): Promise<z.output<typeof linesSchema>> {
  const read = async (frame: Frame) => {
    if (frame === element.ownerFrame()) return undefined;
    const { says, alsoSays } = linesSchema.parse(
      await look(frame, `(${wordsShown})(document.body ?? document.documentElement, ${isFixed})`),
    );
    const site = siteIn(frame);
    if (site === siteOf(page.url())) return { says, alsoSays };
    return { says: [], alsoSays: [`In a frame of ${site}:`, ...says, ...alsoSays] };
  };
  const beside = linesSchema.parse(await element.evaluate(wordsShown, isFixed));
  const frames = isFixed ? await inInnerFrames(page, read) : [];
  const said = [beside, await read(page.mainFrame()), ...frames].filter((part) => part !== undefined);
  return {
    says: said.flatMap(({ says }) => says),
    alsoSays: said.flatMap(({ alsoSays }) => alsoSays),
    inChat: beside.inChat,
  };
}

/** Frames come and go, and some never load: those that don't answer soon are left out. */
export async function inInnerFrames<Answer>(
  page: Page,
  ask: (frame: Frame) => Promise<Answer | undefined>,
): Promise<Answer[]> {
  const frames = page.frames().slice(1, MOST_FRAMES + 1);
  const answers = await Promise.all(
    frames.map((frame) => within(FRAME_MS, ask(frame)).catch(() => undefined)),
  );
  return answers.filter((answer) => answer !== undefined);
}

/** Lets a page load what it wants to. Many never fall quiet, or wait for a script forever; they are read as they are. */
export async function settled(page: Page): Promise<void> {
  await readable(page);
  await within(2500, Promise.allSettled([page.waitForLoadState('networkidle')]));
}

/** Waits until a page has been built, or for a while has had some text. */
export async function readable(page: Page): Promise<void> {
  const end = Date.now() + LOAD_MS.withText + LOAD_MS.withoutText;
  // Asked of the page itself: one whose script leads elsewhere at once never says that it is built.
  const build = async () => {
    while (Date.now() < end && (await look(page.mainFrame(), "document.readyState === 'loading'")))
      await sleep(GLANCE_MS / 3);
  };
  const built = Promise.allSettled([build()]);
  const isBuilt = await within(LOAD_MS.withText, built);
  if (!isBuilt && !(await within(GLANCE_MS, hasText(page)))) await within(LOAD_MS.withoutText, built);
}

const hasText = (page: Page): Promise<boolean> =>
  look<boolean>(page.mainFrame(), 'Boolean(document.body?.innerText.trim())').catch(() => false);

/** Does something on a page, and waits a while for the requests and the new tabs that it set off. */
export async function act(page: Page, action: () => Promise<unknown>): Promise<void> {
  const requests = new Set<Request>();
  const begun = (request: Request) => requests.add(request);
  const ended = (request: Request) => requests.delete(request);
  let tabsToCome = 0;
  const arrived = () => tabsToCome--;
  // The library tells of a new tab only once its site has answered.
  const session = await page.context().newCDPSession(page);
  await session.on('Page.windowOpen', () => tabsToCome++).send('Page.enable');
  page.on('request', begun).on('requestfinished', ended).on('requestfailed', ended).on('popup', arrived);
  try {
    await action();
    for (let waited = 0; waited < NEW_TAB_MS; waited += GLANCE_MS) {
      await sleep(GLANCE_MS);
      if (tabsToCome <= 0 && (requests.size === 0 || waited > REQUESTS_MS)) break;
    }
  } finally {
    page
      .off('request', begun)
      .off('requestfinished', ended)
      .off('requestfailed', ended)
      .off('popup', arrived);
    // It is gone already when the page closed itself.
    await session.detach().catch(() => {});
  }
}

/** Runs in the page. Words at one height are one line: "Total" and "9 euros" often stand in boxes of their own. */
function wordsShown(element: Element, isFixed: boolean): z.output<typeof linesSchema> {
  const own = element.closest('[role=dialog], [role=alertdialog], dialog, form');
  const isWindow = own?.matches('form') === false;
  const heading = [...document.querySelectorAll('h1, h2, [role=heading]')].findLast(
    (each) =>
      each.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING && each.checkVisibility(),
  );
  const outwards: (Node | null)[] = [];
  for (let each: Node | null = element; each; each = each.parentNode ?? (each as ShadowRoot).host ?? null) {
    outwards.unshift(each);
    // A chat is as high as the page, and others stand beside it.
    const isChat = (each as Element).clientHeight > innerHeight / 2 && !outwards.includes(null);
    if (isChat && !isFixed) outwards.unshift(null);
  }
  // What the button belongs to comes first. A null ends what has to stay as it is, and another the chat.
  const others = isFixed ? [] : [null, isWindow ? undefined : heading];
  const waiting: (Node | null | undefined)[] = [...outwards, ...others, own ?? element];
  const ends: number[] = [];
  const seen = new Set<Node>();
  const later = new Set<Node>();
  const lines: string[] = [];
  const range = document.createRange();
  // Nobody reads all the terms in a small box, and they could take up all the room.
  const isLong = (each: Element) =>
    isFixed &&
    each.scrollHeight > 2 * each.clientHeight &&
    getComputedStyle(each).overflowY !== 'visible' &&
    !each.contains(element);
  let above: DOMRect | undefined;
  for (let room = 30_000; waiting.length > 0 && room > 0; ) {
    const node = waiting.pop();
    if (node === null) {
      ends.push(lines.length);
      above = undefined;
    }
    if (!node || seen.has(node)) continue;
    if (node instanceof Element && !later.has(node) && isLong(node)) {
      later.add(node);
      waiting.unshift(node);
      continue;
    }
    seen.add(node);
    if (node instanceof Element) {
      // What is in fields is told beside it.
      if (node.matches('select, textarea, script, style, [contenteditable=true]')) continue;
      const slotted = node instanceof HTMLSlotElement ? node.assignedNodes() : [];
      const inside = node.shadowRoot?.childNodes ?? (slotted.length > 0 ? slotted : node.childNodes);
      waiting.push(...[...inside].reverse());
    }
    // A picture may be all that tells who somebody is. But it can show another price than it is called.
    const alt = node instanceof HTMLImageElement ? node.alt : '';
    const picture = /\d/.test(alt) ? `[picture: ${alt.replace(/[[\]]/g, '')}]` : alt;
    const written = node instanceof Text ? node.data : picture;
    const text = written.replace(/\s+/g, ' ').trim();
    if (!text || !node.parentElement?.checkVisibility({ visibilityProperty: true, opacityProperty: true }))
      continue;
    // Menus are the same on each page, but small print with a price can be called one.
    if (node.parentElement.closest('nav') && !/[\p{Sc}\d]/u.test(text)) continue;
    range.selectNode(node);
    const boxes = [...range.getClientRects()];
    const [first] = boxes;
    if (!first) continue;
    const isBeside = above && first.top < above.bottom - 2 && first.bottom > above.top + 2;
    lines.push(isBeside ? `${lines.pop()} ${text}` : text);
    above = boxes.at(-1);
    room -= text.length;
  }
  if (waiting.length > 0) lines.push('… and more');
  const [fixed = lines.length, chat = lines.length] = ends;
  return { says: lines.slice(0, fixed), alsoSays: lines.slice(fixed), inChat: chat - fixed };
}
