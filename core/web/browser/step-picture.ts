import type { Page } from 'playwright-core';
import { sleep } from '../../foundation/clock.ts';
import { within } from '../../foundation/time-limits.ts';
import { look, type PageElement } from './looks.ts';
import { PAGES } from './tab.ts';

const SHOT_MS = 3000;
const SCROLLED_MS = 1000;
const ORIGIN = { x: 0, y: 0 };
/** How much of a page's top stands above where something is bought on it */
const TOP = 450;
const { width: WIDE, height: HIGH } = PAGES.viewport;

/**
 * A page as its owner would see it, with a mark around what would be pressed or filled in, as an SVG: whoever writes on a page can
 * make its words read as if that were somebody else's row or chat. What something costs mostly stands on top, so that is shown, too, if
 * it `pays`. Undefined where the page shows nothing soon.
 */
export async function pictureOfStep(
  page: Page,
  element: PageElement,
  pays: boolean,
): Promise<string | undefined> {
  if (pays && (await look<boolean>(page.mainFrame(), toTop))) await sleep(SCROLLED_MS);
  const above = pays && (await shotOf(page));
  // Many pages show something else for a moment once they are scrolled.
  const { hasMoved } = await element.evaluate(partAround);
  if (hasMoved) await sleep(SCROLLED_MS);
  const { part, at } = await element.evaluate(partAround);
  const frame = element.ownerFrame();
  const isInFrame = frame !== page.mainFrame();
  const { x: left, y: top } = (isInFrame && (await (await frame.frameElement()).boundingBox())) || ORIGIN;
  const [x, y] = [left + part.x, top + part.y];
  const shot = await shotOf(page);
  if (!shot) return undefined;
  const { width, height } = part;
  const mark = `x="${left + at.x - 4}" y="${top + at.y - 4}" width="${at.width + 8}" height="${at.height + 8}"`;
  const isApart = hasMoved || y > 0;
  const room = above && isApart ? Math.round((TOP * width) / WIDE) : 0;
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${room + height}" viewBox="0 0 ${width} ${room + height}">` +
    (room ? `<svg width="${width}" height="${room}" viewBox="0 0 ${WIDE} ${TOP}">${above}</svg>` : '') +
    `<svg y="${room}" width="${width}" height="${height}" viewBox="${x} ${y} ${width} ${height}">${shot}` +
    `<rect ${mark} rx="6" fill="none" stroke="#e5484d" stroke-width="4"/></svg></svg>`
  );
}

/** What is in view. The library's own way to take a picture runs scripts that the page hears. */
async function shotOf(page: Page): Promise<string | undefined> {
  const session = await page.context().newCDPSession(page);
  const taken = session.send('Page.captureScreenshot', { format: 'jpeg', quality: 60 });
  const shot = await within(SHOT_MS, taken).finally(() => session.detach());
  return shot && `<image width="${WIDE}" height="${HIGH}" href="data:image/jpeg;base64,${shot.data}"/>`;
}

/** Runs in the page. */
function toTop(): boolean {
  const hasMoved = scrollY > 0;
  scrollTo({ top: 0, behavior: 'instant' });
  return hasMoved;
}

/** Runs in the page: where it stands, and the list, form or chat around it, with what is written above that. */
function partAround(element: Element) {
  const { top: before } = element.getBoundingClientRect();
  element.scrollIntoView({ block: 'center', behavior: 'instant' });
  const hasMoved = element.getBoundingClientRect().top !== before;
  const isLarge = (each: Element) => each.clientWidth >= 480 && each.clientHeight >= 250;
  let around: Element | null = element;
  while (around && !isLarge(around)) around = around.parentElement;
  const { left, top, right, bottom } = (around ?? document.documentElement).getBoundingClientRect();
  // With room for the mark
  const [x, y] = [Math.max(0, left - 12), Math.max(0, top - 200)];
  const [width, height] = [Math.min(innerWidth, right + 12) - x, Math.min(innerHeight, bottom + 12) - y];
  const part = { x, y, width, height };
  return { hasMoved, part, at: element.getBoundingClientRect().toJSON() as DOMRect };
}
