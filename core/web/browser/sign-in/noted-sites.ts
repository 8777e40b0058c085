import type { Cookie } from 'playwright-core';
import { ROW_KEYS } from '../../../foundation/storage/row-keys.ts';
import type { Store } from '../../../foundation/storage/store.ts';
import { siteOf } from '../../../foundation/text/sites.ts';
import { cookiesOf, hasNoDate } from '../cookies.ts';
import type { Visit } from './sign-in-window.ts';

/** A sign-in may lead through them, but nobody has an account there. */
const TRACKERS = new Set([
  'doubleclick.net',
  'googleadservices.com',
  'google-analytics.com',
  'googletagmanager.com',
  'adnxs.com',
  'criteo.com',
  'demdex.net',
  'scorecardresearch.com',
]);

const MOST_THROUGH = 100;

export interface NotedSite {
  site: string;
  since: string;
  /** Where the site may have stored something. */
  origins: string[];
  /** Those of them where its owner says that they signed in. None for a site that a sign-in window merely showed. */
  signedInAt: string[];
  /** Pages of other sites that took part in it, since one site can sign somebody in to another, and does so again later. */
  through: string[];
  /** Whether the sign-in rests on cookies; some sites keep theirs elsewhere. */
  withCookies: boolean;
  /** When each cookie ends, in seconds; null for never. So no browser has to start to tell. */
  cookieEnds: (number | null)[];
}

/** The sites that each vorl's owner has signed in to, or may have. No value of a cookie is kept here. */
export class NotedSites {
  readonly #store: Store;

  constructor(store: Store) {
    this.#store = store;
  }

  /** The newest first. */
  of(vorlId: string): NotedSite[] {
    const sites = this.#store.getKvList<NotedSite>(keyOf(vorlId));
    // Older entries know less.
    const whole = sites.map((entry) => ({
      ...entry,
      signedInAt: entry.signedInAt ?? entry.origins,
      through: entry.through ?? [],
    }));
    return whole.sort((a, b) => b.since.localeCompare(a.since) || a.site.localeCompare(b.site));
  }

  /** Notes the visited sites that left something in the browser, and answers to which of those the owner has signed in. */
  add(vorlId: string, { origins, storing, passed, cookies, signedInTo }: Visit, since: string): string[] {
    const noted = new Map(this.of(vorlId).map((entry) => [entry.site, entry]));
    const added = new Set<string>();
    for (const origin of origins) {
      const site = siteOf(origin);
      const cookieEnds = endsOf(site, cookies);
      const withCookies = cookieEnds.length > 0;
      if (TRACKERS.has(site) || !(withCookies || storing.includes(origin))) continue;
      const earlier = noted.get(site);
      const known = [...new Set([...(earlier?.origins ?? []), origin])];
      const signedInAt = [
        ...new Set([...(earlier?.signedInAt ?? []), ...(site === signedInTo ? [origin] : [])]),
      ];
      const others = site === signedInTo ? passed.filter((page) => siteOf(page) !== site) : [];
      const through = [...new Set([...others, ...(earlier?.through ?? [])])].slice(0, MOST_THROUGH);
      noted.set(site, { site, since, origins: known, signedInAt, through, withCookies, cookieEnds });
      if (signedInAt.length > 0) added.add(site);
    }
    this.#save(vorlId, [...noted.values()]);
    return [...added];
  }

  refresh(vorlId: string, cookies: Cookie[]): void {
    this.#save(
      vorlId,
      this.of(vorlId).map((entry) => ({ ...entry, cookieEnds: endsOf(entry.site, cookies) })),
    );
  }

  remove(vorlId: string, site: string): void {
    this.#save(
      vorlId,
      this.of(vorlId).filter((entry) => entry.site !== site),
    );
  }

  removeAll(vorlId: string): void {
    this.#store.deleteKv(keyOf(vorlId));
  }

  #save(vorlId: string, sites: NotedSite[]): void {
    if (sites.length > 0) this.#store.setKvJson(keyOf(vorlId), sites);
    else this.removeAll(vorlId);
  }
}

const keyOf = (vorlId: string) => ROW_KEYS.signedIn + vorlId;

function endsOf(site: string, cookies: Cookie[]): NotedSite['cookieEnds'] {
  return cookiesOf(site, cookies).map((cookie) => (hasNoDate(cookie) ? null : cookie.expires));
}
