// What sites keep in a vorl's browser: making it last, and making it go.

import type { BrowserContext, Cookie } from 'playwright-core';
import { escapeRegExp } from '../../foundation/text/text.ts';

const KEPT_SECONDS = 90 * 86_400;

/** The site's own name and all below it. */
function hostsOf(site: string): RegExp {
  return new RegExp(`(?:^|\\.)${escapeRegExp(site)}$`);
}

export function cookiesOf(site: string, cookies: Cookie[]): Cookie[] {
  const hosts = hostsOf(site);
  return cookies.filter(({ domain }) => hosts.test(domain));
}

export const hasNoDate = ({ expires }: Cookie) => expires < 0;

/** A cookie without a date dies with the browser, and many a sign-in is just that. Answers all as they are then. */
export async function dateCookies(context: BrowserContext, cookies: Cookie[]): Promise<Cookie[]> {
  const expires = Math.floor(Date.now() / 1000) + KEPT_SECONDS;
  // Each by itself: one that the browser won't take back would keep all others out.
  await Promise.allSettled(
    cookies.filter(hasNoDate).map((cookie) => context.addCookies([{ ...cookie, expires }])),
  );
  return context.cookies();
}

/** Removes the site's cookies and what it stored, at these origins and its usual ones. Answers how many cookies went. */
export async function clearSite(context: BrowserContext, site: string, origins: string[]): Promise<number> {
  const cookies = cookiesOf(site, await context.cookies());
  await context.clearCookies({ domain: hostsOf(site) });

  const hosts = [site, `www.${site}`, ...cookies.map(({ domain }) => domain.replace(/^\./, ''))];
  const session = await context.newCDPSession(await context.newPage());
  for (const origin of new Set([...origins, ...hosts.map((host) => `https://${host}`)])) {
    // For what is no origin, such as "www." before a number, the browser would clear every site.
    if (URL.canParse(origin))
      await session.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' });
  }
  await session.send('Network.clearBrowserCache');
  return cookies.length;
}
