import type { BrowserContext, Cookie, Page } from 'playwright-core';
import { newId } from '../../../foundation/identifiers.ts';
import type { Logger } from '../../../foundation/logger.ts';
import { within } from '../../../foundation/time-limits.ts';
import type { WindowEnd } from '../../../foundation/vocabulary/live-view.ts';
import { Border } from '../border.ts';
import { UNNOTICED } from '../page-scripts.ts';
import { LiveView } from './live-view.ts';
import { isWebPage, pathOf } from './sign-in-address.ts';

const OPEN_MS = 15 * 60_000;
const DESERTED_MS = 45_000;
const LOOK_EVERY_MS = 1000;
const HAS_STORED = '(async () => localStorage.length > 0 || (await indexedDB.databases()).length > 0)()';

export interface WindowWish {
  url: URL;
  site: string;
  /** Whether its page may lead there before anybody has used the window. */
  mayLeadTo(address: string): boolean;
  /** Streamed into the chat, not shown on this computer's screen. */
  live: boolean;
  startedAt: string;
  /** The project's request that it answers. */
  approvalId?: string;
}

/** What a sign-in window left behind. */
export interface Visit {
  /** Of the pages that it showed. */
  origins: string[];
  /** Those of them that keep something in the browser other than cookies. */
  storing: string[];
  /** All documents that it asked for, also those that only led on to another. */
  passed: string[];
  cookies: Cookie[];
  /** The site for which the window was opened, if its owner says that they signed in. */
  signedInTo: string | null;
}

/** A window of a vorl's browser that is the owner's alone, until they have signed in. */
export class SignInWindow {
  readonly id = newId('hand');
  readonly wish: WindowWish;
  liveView: LiveView | null = null;
  /** Null until it begins to close. */
  endedBy: WindowEnd | null = null;
  /** As last seen: nobody can ask a browser that its owner has closed. */
  cookies: Cookie[] = [];
  readonly #origins = new Set<string>();
  readonly #storing = new Set<string>();
  readonly #passed = new Set<string>();
  readonly #onEnd: () => Promise<void>;
  #closed: Promise<void> | undefined;
  #timeLimit: ReturnType<typeof setTimeout> | undefined;
  #looking: ReturnType<typeof setInterval> | undefined;

  constructor(wish: WindowWish, onEnd: () => Promise<void>) {
    this.wish = wish;
    this.#onEnd = onEnd;
    this.#origins.add(wish.url.origin);
  }

  async show(context: BrowserContext, log: Logger): Promise<void> {
    // What is streamed into the chat is guarded there.
    if (!this.wish.live) await context.addInitScript(UNNOTICED);
    const page = context.pages()[0] ?? (await context.newPage());
    if (this.endedBy) return;
    const close = () => void this.end('closed');
    const watch = (opened: Page) => {
      opened.on('framenavigated', (frame) => {
        if (!frame.parentFrame() && isWebPage(frame.url())) this.#origins.add(new URL(frame.url()).origin);
      });
      opened.on('domcontentloaded', () => this.look(context));
      opened.on('close', () => context.pages().length === 0 && close());
    };
    watch(page);
    context.on('page', watch).on('close', close);
    context.on('request', (request) => {
      if (request.isNavigationRequest()) this.#passed.add(pathOf(request.url()));
    });
    this.#timeLimit = setTimeout(() => this.end('timeout'), OPEN_MS);
    this.#looking = setInterval(() => this.look(context), LOOK_EVERY_MS);
    if (this.wish.live) {
      const view = new LiveView({ context, log, desertedMs: DESERTED_MS, onDeserted: close });
      this.liveView = view;
      // It can open by itself, and has all that the vorl is signed in to.
      const mayOpen = (address: string) => view.wasUsed || this.wish.mayLeadTo(address);
      const browser = context.browser();
      if (browser) await Border.around(browser).watch(page, { mayOpen, leaveFor: () => {} });
    }
    // The window itself tells the owner of a page that doesn't load.
    page.goto(this.wish.url.href, { waitUntil: 'commit', timeout: 0 }).catch(() => {});
  }

  /** Resolves when the window is gone and its sign-ins are noted. The first reason counts. */
  end(reason: WindowEnd): Promise<void> {
    if (this.#closed) return this.#closed;
    this.endedBy = reason;
    clearTimeout(this.#timeLimit);
    clearInterval(this.#looking);
    this.liveView?.end(reason);
    this.#closed = this.#onEnd();
    return this.#closed;
  }

  /** Sees what the sites have kept so far. What a closing browser or a page on its way can't tell stays as it was. */
  async look(context: BrowserContext): Promise<void> {
    const cookies = async () => {
      this.cookies = await context.cookies();
    };
    const storage = async (page: Page) => {
      const { origin } = new URL(page.url());
      if (!this.#storing.has(origin) && (await page.evaluate(HAS_STORED))) this.#storing.add(origin);
    };
    await within(2000, Promise.allSettled([cookies(), ...context.pages().map(storage)]));
  }

  /** Null for a card's window that opened and closed by itself: sites give cookies to every passer-by. */
  get visit(): Visit | null {
    const { live, approvalId, site } = this.wish;
    const isDone = this.endedBy === 'done';
    if (live && !isDone && !this.liveView?.wasUsed) return null;
    // A vorl chose the site of a card, and one who only looked at it closes its window, too.
    const signedInTo = isDone || !(live || approvalId) ? site : null;
    return {
      origins: [...this.#origins],
      storing: [...this.#storing],
      passed: [...this.#passed],
      cookies: this.cookies,
      signedInTo,
    };
  }
}
