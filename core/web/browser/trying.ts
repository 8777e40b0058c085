// Nobody knows all names of buttons that merely show something. So others are tried while their page can change nothing: what it
// asks of its site is refused.

import type { Page, Route } from 'playwright-core';
import { pathOf } from './sign-in/sign-in-address.ts';

/** The buttons on each page that wanted more. */
const refused = new WeakMap<Page, string[]>();
const held = new WeakMap<Page, (route: Route) => Promise<void>>();
/** What goes through an open socket can't be held back. */
const withSockets = new WeakSet<Page>();
/** The addresses to which each page posts by itself before any step is taken on it: so some sites read. */
const readsAt = new WeakMap<Page, Set<string>>();
const stepped = new WeakSet<Page>();

const PARTS = new Set(['script', 'stylesheet', 'image', 'font', 'media']);

export function watchRequests(page: Page): void {
  const reads = new Set<string>();
  readsAt.set(page, reads);
  page.on('websocket', () => withSockets.add(page));
  page.on('request', (request) => {
    if (request.isNavigationRequest()) stepped.delete(page);
    else if (request.method() !== 'GET' && !stepped.has(page)) reads.add(pathOf(request.url()));
  });
}

export const isRefused = (page: Page, name: string): boolean => refused.get(page)?.includes(name) === true;

export const mayTry = (page: Page, name: string): boolean => !withSockets.has(page) && !isRefused(page, name);

/** One that `shows` something by its name may read it from its site; any other may ask for nothing. */
export async function tryPress(
  page: Page,
  name: string,
  shows: boolean,
  press: () => Promise<unknown>,
): Promise<void> {
  let isChange = false;
  let isOver = false;
  let isLeft = false;
  const hold = async (route: Route) => {
    const request = route.request();
    const isDocument = request.isNavigationRequest();
    const isGet = request.method() === 'GET';
    const isRead = shows && (isGet || (!isDocument && readsAt.get(page)?.has(pathOf(request.url()))));
    if (isLeft || isRead || PARTS.has(request.resourceType()) || (isOver && isGet && isDocument)) {
      if (isDocument && request.frame() === page.mainFrame())
        page.once('framenavigated', () => {
          isLeft = true;
        });
      return route.fallback();
    }
    isChange ||= request.resourceType() !== 'ping';
    if (isDocument) return route.abort('aborted');
    // What merely didn't arrive, a page would send again later.
    const { origin = '*' } = request.headers();
    const headers = { 'access-control-allow-origin': origin, 'access-control-allow-credentials': 'true' };
    return route.fulfill({ status: 403, headers });
  };
  held.set(page, hold);
  await page.route('**', hold);
  await press();
  if (!isChange) return;
  refused.set(page, [...(refused.get(page) ?? []), name]);
  isOver = true;
  await page.reload({ waitUntil: 'commit' }).catch(() => {});
  throw new Error(
    `Not done: “${name}” may change something there. If their request needs it, click it again, and they are asked.`,
  );
}

/** Before the next step. Until then, a page sends nothing that it had put off. */
export async function letGo(page: Page): Promise<void> {
  stepped.add(page);
  const hold = held.get(page);
  held.delete(page);
  if (hold) await page.unroute('**', hold);
}
