import type { Browser, BrowserContext, BrowserContextOptions, Cookie, Page } from 'playwright-core';
import { domainOf } from '../../foundation/text/text.ts';
import { within } from '../../foundation/time-limits.ts';
import { isForAnybody } from '../../tools/great-sites.ts';
import { BROWSER_HEADERS } from '../fetching/request-headers.ts';
import { type Asked, Border } from './border.ts';
import { Dialogs } from './dialogs.ts';

const MOST_PAGES = 6;
const CLOSE_MS = 10_000;
const ASKED_BY_PAGE = { waitUntil: 'commit', timeout: 30_000 } as const;

/** How a vorl's own pages look to a site. */
export const PAGES = {
  viewport: { width: 1280, height: 900 },
  // One name with and without a screen, since sites tie a sign-in to it.
  userAgent: BROWSER_HEADERS['user-agent'],
  acceptDownloads: false,
  // What a site's own worker asks for passes the border by.
  serviceWorkers: 'block',
} as const;

/** Where a page may lead while the vorl is signed in on it, and where back to from outside; null for a page without logins. */
export type Reach = Record<'mayOpen' | 'mayReturn', (address: string) => boolean> | null;

/** Whether a page has the logins of the vorl's profile, which is the first that its browser opens. */
export const hasLogins = (page: Page): boolean => page.context() === page.context().browser()?.contexts()[0];

/** When each page last asked its site for what it shows. */
const asked = new WeakMap<Page, number>();

export const askedAt = (page: Page): number => asked.get(page) ?? 0;

/**
 * A page with those that it opened: a link into a new tab leads on like any other. What is out of its reach opens beside the
 * profile, where nobody is signed in.
 */
export class Tab {
  /** Whether the last step with the vorl's logins paid something. Until the next one, what it led to outside may lead back. */
  isPaying = false;
  /** Whether the last step may lead on there. */
  mayLead = (_next: string): boolean => true;
  #pages: Page[] = [];
  #outside: BrowserContext | undefined;
  #lastOpened: Promise<unknown> = Promise.resolve();
  readonly #dialogs = new Dialogs();
  readonly #profile: BrowserContext;
  readonly #outsidePages: BrowserContextOptions;
  /** What sites had kept outside, when it was closed before. */
  readonly #kept: Cookie[];

  constructor(profile: BrowserContext, pages: BrowserContextOptions, kept: Cookie[] = []) {
    this.#profile = profile;
    this.#outsidePages = pages;
    this.#kept = kept;
  }

  /** The newest page that is still open. One that is on its way is waited for. */
  async page(): Promise<Page | undefined> {
    await this.#lastOpened;
    return this.#pages.at(-1);
  }

  /** A page with that reach, or the newest, or a new one. */
  open(reach?: Reach): Promise<Page> {
    return this.#inTurn(async () => {
      if (reach === undefined) return this.#pages.at(-1) ?? this.#pageIn(this.#profile);
      const page = await this.#pageIn(reach ? this.#profile : await this.#openOutside());
      await this.#watch(page, reach);
      return page;
    });
  }

  /** What a page may not open where it is opens on the other side: in the profile, or outside. */
  #watch(page: Page, reach: Reach): Promise<void> {
    const isInside = hasLogins(page);
    const mayLead = (address: string) => this.isPaying || this.mayLead(address);
    const open = ({ url, method, headers, postData }: Asked) =>
      void this.#inTurn(async () => {
        const next = await this.#pageIn(isInside ? await this.#openOutside() : this.#profile);
        await this.#watch(next, reach);
        // An address that a browser's owner opens gets cookies which a site keeps from what others have asked for.
        if (!isInside) await next.goto('about:blank');
        if (method !== 'GET')
          await next.route(
            () => true,
            (route) => route.continue({ method, headers, postData }),
            { times: 1 },
          );
        // What doesn't load shows that in its place.
        const opens = isInside
          ? next.goto(url, { waitUntil: 'commit', referer: headers.Referer })
          : Promise.all([
              next.waitForURL((address) => address.href !== 'about:blank', ASKED_BY_PAGE),
              next.evaluate(`location.href = ${JSON.stringify(url)}`),
            ]);
        await opens.catch(() => {});
      });
    const staysHere = (address: string) =>
      reach === null || (isInside ? reach.mayOpen(address) : !(this.isPaying && reach.mayReturn(address)));
    return Border.around(this.#browser).watch(page, {
      mayOpen: (address) =>
        staysHere(address) && ((isInside && !isForAnybody(domainOf(address))) || mayLead(address)),
      leaveFor: (asked) => mayLead(asked.url) && open(asked),
    });
  }

  /** Answers with what sites have kept outside. */
  async close(): Promise<Cookie[]> {
    const closePages = () => Promise.allSettled(this.#pages.map((page) => page.close()));
    const close = async () => {
      const kept = await this.#outside?.cookies().catch(() => undefined);
      await closePages();
      // One may have been on its way.
      await this.#lastOpened;
      await closePages();
      await this.#outside?.close();
      return kept;
    };
    return (await within(CLOSE_MS, close())) ?? this.#kept;
  }

  get #browser(): Browser {
    const browser = this.#profile.browser();
    if (!browser) throw new Error('The browser has closed.');
    return browser;
  }

  /** The newest page there comes to the front. */
  async #pageIn(context: BrowserContext): Promise<Page> {
    const known = this.#pages.findLast((page) => page.context() === context);
    const page = known ?? (await context.newPage());
    if (known) this.#pages = [...this.#pages.filter((other) => other !== known), known];
    else this.#adopt(page);
    return page;
  }

  async #openOutside(): Promise<BrowserContext> {
    if (this.#outside) return this.#outside;
    const outside = await this.#browser.newContext(this.#outsidePages);
    this.#outside = outside;
    await Promise.allSettled(this.#kept.map((cookie) => outside.addCookies([cookie])));
    return outside;
  }

  #adopt(page: Page): void {
    const drop = () => {
      this.#pages = this.#pages.filter((other) => other !== page);
    };
    this.#pages.push(page);
    asked.set(page, performance.now());
    this.#dialogs.watch(page);
    page.on('request', (request) => {
      if (request.isNavigationRequest() && request.frame() === page.mainFrame())
        asked.set(page, performance.now());
    });
    page.on('popup', (popup) => this.#adopt(popup));
    page.on('close', drop).on('crash', () => {
      drop();
      void Promise.allSettled([page.close()]);
    });
    if (this.#pages.length > MOST_PAGES) void Promise.allSettled([this.#pages.shift()?.close()]);
  }

  #inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const turn = this.#lastOpened.then(work);
    this.#lastOpened = Promise.allSettled([turn]);
    return turn;
  }
}
