// Nobody knows all names of buttons that merely show something. So others are tried while their page can't change anything: what it
// wants to send is held back.

import type { Page, Route } from 'playwright-core';
import { siteOf } from '../../foundation/text/sites.ts';

/** The buttons on each page that would have changed something. */
const refused = new WeakMap<Page, string[]>();
const held = new WeakMap<Page, (route: Route) => Promise<void>>();
const withSockets = new WeakSet<Page>();

/** What goes through an open socket can't be held back. */
export const watchSockets = (page: Page): unknown => page.on('websocket', () => withSockets.add(page));

export const mayTry = (page: Page, name: string): boolean =>
  !withSockets.has(page) && !refused.get(page)?.includes(name);

export async function tryPress(page: Page, name: string, press: () => Promise<unknown>): Promise<void> {
  let isChange = false;
  let isLeft = false;
  const hold = async (route: Route) => {
    const request = route.request();
    const isLook = /^(?:GET|HEAD|OPTIONS)$/.test(request.method());
    if (isLook && request.isNavigationRequest() && request.frame() === page.mainFrame())
      page.once('framenavigated', () => {
        isLeft = true;
      });
    if (isLook || isLeft) return route.fallback();
    isChange ||= request.resourceType() !== 'ping' && siteOf(request.url()) === siteOf(page.url());
    return route.abort('aborted');
  };
  held.set(page, hold);
  await page.route('**', hold);
  await press();
  if (!isChange) return;
  refused.set(page, [...(refused.get(page) ?? []), name]);
  // It could send that later.
  await page.reload({ waitUntil: 'commit' }).catch(() => {});
  throw new Error(
    `Not done: “${name}” changes something there. If their request needs it, click it again, and they are asked.`,
  );
}

/** Until the next step that may change something, a page sends nothing that it had put off. */
export async function letGo(page: Page): Promise<void> {
  const hold = held.get(page);
  held.delete(page);
  if (hold) await page.unroute('**', hold);
}
