import type { Page } from 'playwright-core';
import { sleep } from '../../foundation/clock.ts';
import { within } from '../../foundation/time-limits.ts';
import type { PageElement } from './looks.ts';
import { PAGES } from './tab.ts';

const SHOT_MS = 3000;
const SCROLLED_MS = 1000;
const ORIGIN = { x: 0, y: 0 };

/**
 * A page as its owner would see it, with a mark around what would be pressed or filled in, as an SVG: whoever writes on a page can
 * make its words read as if that were somebody else's row or chat. Undefined where the page shows nothing soon.
 */
export async function pictureOfStep(page: Page, element: PageElement): Promise<string | undefined> {
  // Many pages show something else for a moment once they are scrolled.
  if ((await element.evaluate(partAround)).hasMoved) await sleep(SCROLLED_MS);
  const { part, at } = await element.evaluate(partAround);
  const frame = element.ownerFrame();
  const isInFrame = frame !== page.mainFrame();
  const { x: left, y: top } = (isInFrame && (await (await frame.frameElement()).boundingBox())) || ORIGIN;
  const [x, y] = [left + part.x, top + part.y];
  // The library's own way to take one runs scripts that the page hears.
  const session = await page.context().newCDPSession(page);
  const taken = session.send('Page.captureScreenshot', { format: 'jpeg', quality: 60 });
  const shot = await within(SHOT_MS, taken).finally(() => session.detach());
  const { width, height } = part;
  const mark = `x="${left + at.x - 4}" y="${top + at.y - 4}" width="${at.width + 8}" height="${at.height + 8}"`;
  return (
    shot &&
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="${x} ${y} ${width} ${height}">` +
      `<image width="${PAGES.viewport.width}" height="${PAGES.viewport.height}" href="data:image/jpeg;base64,${shot.data}"/>` +
      `<rect ${mark} rx="6" fill="none" stroke="#e5484d" stroke-width="4"/></svg>`
  );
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
