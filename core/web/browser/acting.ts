// What a project does on an open page: clicking, and filling in fields.

import type { ElementHandle, Frame, Page, Request, Route } from 'playwright-core';
import { sleep } from '../../foundation/clock.ts';
import { siteOf } from '../../foundation/text/sites.ts';
import { collapseSpaces, errorMessage, truncate } from '../../foundation/text/text.ts';
import { PageTrouble } from './browser-trouble.ts';
import { Dialogs } from './dialogs.ts';
import { valueFor } from './field-values.ts';
import { look, type PageElement } from './looks.ts';
import { act, clickable, fieldNamed, inInnerFrames, sitesUnder } from './page-reading.ts';
import { OFFERED, TOLD } from './page-scripts.ts';
import type { Step } from './weighing.ts';

const CLICK_MS = 10_000;
const FILL_MS = 5000;
/** Most pages that save by themselves wait until nothing more is chosen. */
const SAVED_MS = 1000;
const SENT_AT_ONCE =
  'That is sent at once, so it was held back, and the page opened anew: what was chosen there is gone. Do it again: they are asked then.';

/**
 * Gives the whole name of what it pressed. A question that the page asks then is answered with Yes if it is `agreeTo`.
 * `judgedOn` is what `sitesUnder` told when the step was judged. Of a link that `isFollowed`, only its address counts.
 */
export async function click(
  page: Page,
  name: string,
  agreeTo = '',
  judgedOn?: string,
  beforeIt = (_name: string, _isTicked: boolean) => {},
  isFollowed = false,
): Promise<string> {
  const { element: control, kind, name: called, apart, role } = await clickable(page, name);
  await refuseElsewhere(page, control, judgedOn);
  beforeIt(called + apart, kind === 'choice' || role === 'option');
  // A tab needs them to show its part of the page.
  const leadsAway = kind === 'link' && role !== 'tab';
  const press = () =>
    act(page, () =>
      isFollowed && leadsAway ? control.evaluate(follow) : control.locator.click({ timeout: CLICK_MS }),
    );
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

interface Hold {
  /** The forms in which something was chosen. */
  forms: Set<number | undefined>;
  /** Whether the last step would have sent something. */
  hasTried: boolean;
  /** While a step is taken, whether that may lead to another page. */
  mayLead: boolean | null;
  end(): Promise<void>;
}
/** Some pages save a while later what is chosen. So a hold lasts as long as its document, or until a yes. */
const holds = new WeakMap<Page, Hold>();

/**
 * Takes a step that nobody was asked for. If its page would send something, that is refused, and the page opened anew, so that nothing
 * is left there that could try again. Unless the step `mayLead` on, so it is with what would open in place of the page: some forms are
 * sent by that.
 */
export async function withoutSending<Result>(
  page: Page,
  take: () => Promise<Result>,
  { form, isChoice, isForBasket, mayLead = false }: Partial<Step> = {},
): Promise<Result> {
  const hold = holds.get(page) ?? (await holdBack(page));
  if (isChoice) hold.forms.add(form);
  await tell(page, 'hush');
  hold.hasTried = false;
  hold.mayLead = mayLead;
  const result = await take().finally(async () => {
    await sleep(SAVED_MS);
    hold.mayLead = null;
  });
  // Many shops keep the basket in the browser.
  if (!(hold.hasTried || isForBasket || (await tell(page, 'wouldWrite')))) return result;
  const address = await startOf(page);
  await leave(page);
  // What doesn't load shows that in its place.
  await page.goto(address, { waitUntil: 'commit' }).catch(() => {});
  throw new SendsAtOnce(SENT_AT_ONCE);
}

/** Where a page, or a link to it, stands. To ask again for "/?add=42" would do again what that did. */
async function startOf(page: Page): Promise<string> {
  const { href } = new URL('/', page.url());
  const ways = [page.url(), await look<string>(page.mainFrame(), 'document.referrer')];
  return ways.find((way) => way.startsWith(href) && !way.includes('?')) ?? href;
}

async function holdBack(page: Page): Promise<Hold> {
  const site = siteOf(page.url());
  const context = page.context();
  const session = await context.newCDPSession(page);
  const end = async () => {
    if (holds.get(page) === hold) holds.delete(page);
    await context.unroute(ALL, decide);
    // It is gone already when the page has closed.
    await session.detach().catch(() => {});
  };
  const hold: Hold = { forms: new Set(), hasTried: false, mayLead: null, end };
  const decide = (route: Route, request: Request) => {
    const frame = frameOf(request);
    const isHeld = frame ? frame.page() === page : hold.mayLead !== null;
    const isOpening = request.isNavigationRequest();
    const leadsOn = isOpening && !frame?.parentFrame() && hold.mayLead === false;
    if (!isHeld || (!leadsOn && /^(?:GET|HEAD|OPTIONS)$/.test(request.method()))) return route.fallback();
    // What goes elsewhere and doesn't tell for whom mostly counts visitors.
    const isTheirs = leadsOn || siteOf(request.url()) === site || 'authorization' in request.headers();
    hold.hasTried ||= isTheirs && request.resourceType() !== 'ping';
    // A page that can't reach its site keeps what was chosen, and sends it once it can.
    return isOpening ? route.abort('aborted') : route.fulfill({ status: 403 });
  };
  // A link to a place on the same page opens no new document.
  session.on('Page.frameNavigated', ({ frame }) => void (frame.parentId ?? end()));
  await session.send('Page.enable');
  await context.route(ALL, decide);
  holds.set(page, hold);
  return hold;
}

/** What opens a new window is asked for before that is there, so only the moment tells whose it is. */
function frameOf(request: Request): Frame | null {
  try {
    return request.frame();
  } catch {
    return null;
  }
}

/** Tells a page's documents that, and answers whether one of them says yes to it. */
export async function tell(page: Page, what: keyof typeof TOLD): Promise<boolean> {
  const say = (frame: Frame) =>
    look(frame, `!dispatchEvent(new Event('${TOLD[what]}', { cancelable: true }))`);
  const answers = await Promise.all([say(page.mainFrame()), inInnerFrames(page, say)]);
  return answers.flat().includes(true);
}

/** Whether something was chosen there unasked that another button saves than that of this form. */
export const choseElsewhere = (page: Page, form?: number): boolean =>
  [...(holds.get(page)?.forms ?? [])].some((chosen) => form === undefined || chosen !== form);

export const letGo = async (page: Page): Promise<void> => holds.get(page)?.end();

/** An address that differs only behind its "#" would lead on within the same document. */
export async function leave(page: Page): Promise<void> {
  if (holds.has(page)) await page.goto('about:blank');
}

const ALL = () => true;
export class SendsAtOnce extends Error {}

/** Answers with what the field then holds, unless it is the text as it was given. The last one is followed by its button. */
export async function fillIn(
  page: Page,
  name: string,
  text: string,
  judgedOn?: string,
  isLast = false,
): Promise<string> {
  const { element } = await fieldNamed(page, name);
  await refuseElsewhere(page, element, judgedOn);
  const { type, autocomplete, readOnly, options } = await element.evaluate(aboutField);
  const field = element.locator;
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
  return held.trim() === text.trim() ? '' : `“${name}” now holds: ${collapseSpaces(held)}`;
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
    options: [...(options ?? [])].map(({ label }) => label),
  };
}
