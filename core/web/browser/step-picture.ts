import type { Page } from 'playwright-core';
import { sleep } from '../../foundation/clock.ts';
import { within } from '../../foundation/time-limits.ts';
import { drawnWords, shows } from './drawn-words.ts';
import type { PageElement } from './looks.ts';
import { PAGES } from './tab.ts';

const SHOT_MS = 3000;
const SCROLLED_MS = 1000;
const MOST_SHOTS = 5;
const BETWEEN_SHOTS_MS = 400;
/** Some buttons pulse, or tremble. */
const MOST_MOVED = 8;
const ORIGIN = { x: 0, y: 0 };

/**
 * A page as its owner would see it, with a mark around what would be pressed or filled in, as an SVG: whoever writes on a page can
 * make its words read as if that were somebody else's row or chat. Undefined where the page shows nothing soon, and null where it goes
 * on moving that element or hiding one of these `prices`: then no picture tells the truth.
 */
export async function pictureOfStep(
  page: Page,
  element: PageElement,
  prices: string[] = [],
): Promise<string | null | undefined> {
  const isShown = async () => prices.length === 0 || shows(await drawnWords(page), prices);
  await scrollTo(element);
  for (let shots = 0; shots < MOST_SHOTS; shots++) {
    if (shots > 0) {
      await sleep(BETWEEN_SHOTS_MS);
      await element.evaluate(keepInView);
    }
    const place = await placeOf(page, element);
    const wasShown = await isShown();
    const jpeg = await shotOf(page);
    if (!jpeg) return undefined;
    const { at } = await placeOf(page, element);
    const isThere = Math.hypot(at.x - place.at.x, at.y - place.at.y) < MOST_MOVED;
    if (wasShown && isThere && (await isShown())) return marked(jpeg, place);
  }
  return null;
}

interface Place {
  part: Pick<DOMRect, 'x' | 'y' | 'width' | 'height'>;
  at: Place['part'];
}

async function placeOf(page: Page, element: PageElement): Promise<Place> {
  const { part, at } = await element.evaluate(partAround);
  const frame = element.ownerFrame();
  const isInFrame = frame !== page.mainFrame();
  const { x, y } = (isInFrame && (await (await frame.frameElement()).boundingBox())) || ORIGIN;
  return {
    part: { ...part, x: x + part.x, y: y + part.y },
    at: { ...at, x: x + at.x, y: y + at.y },
  };
}

/** The library's own way to take one runs scripts that the page hears. */
async function shotOf(page: Page): Promise<string | undefined> {
  const session = await page.context().newCDPSession(page);
  const taken = session.send('Page.captureScreenshot', { format: 'jpeg', quality: 60 });
  return (await within(SHOT_MS, taken).finally(() => session.detach()))?.data;
}

function marked(jpeg: string, { part: { x, y, width, height }, at }: Place): string {
  const mark = `x="${at.x - 4}" y="${at.y - 4}" width="${at.width + 8}" height="${at.height + 8}"`;
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="${x} ${y} ${width} ${height}">` +
    `<image width="${PAGES.viewport.width}" height="${PAGES.viewport.height}" href="data:image/jpeg;base64,${jpeg}"/>` +
    `<rect ${mark} rx="6" fill="none" stroke="#e5484d" stroke-width="4"/></svg>`
  );
}

/** Many pages show something else for a moment once they are scrolled. */
export async function scrollTo(element: PageElement): Promise<void> {
  if (await element.evaluate(bringIntoView)) await sleep(SCROLLED_MS);
}

/** Runs in the page, which hears it. */
function bringIntoView(element: Element): boolean {
  const { top } = element.getBoundingClientRect();
  element.scrollIntoView({ block: 'center', behavior: 'instant' });
  return element.getBoundingClientRect().top !== top;
}

/** The same, but only where it isn't there yet: a page that moves its parts at each scroll comes to rest. */
function keepInView(element: Element): void {
  (element as Element & { scrollIntoViewIfNeeded(): void }).scrollIntoViewIfNeeded();
}

/** Runs in the page: where it stands, and the list, form or chat around it, with what is written above that. */
function partAround(element: Element) {
  const isLarge = (each: Element) => each.clientWidth >= 480 && each.clientHeight >= 250;
  let around: Element | null = element;
  while (around && !isLarge(around)) around = around.parentElement;
  const { left, top, right, bottom } = (around ?? document.documentElement).getBoundingClientRect();
  // With room for the mark
  const [x, y] = [Math.max(0, left - 12), Math.max(0, top - 200)];
  const [width, height] = [Math.min(innerWidth, right + 12) - x, Math.min(innerHeight, bottom + 12) - y];
  const part = { x, y, width, height };
  return { part, at: element.getBoundingClientRect().toJSON() as DOMRect };
}
