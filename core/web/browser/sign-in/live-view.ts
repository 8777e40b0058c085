import type { BrowserContext, CDPSession, Page } from 'playwright-core';
import { sleep } from '../../../foundation/clock.ts';
import type { Logger } from '../../../foundation/logger.ts';
import {
  LIVE_VIEWPORT,
  type LiveFrame,
  type LiveInputEvent,
  type WindowEnd,
} from '../../../foundation/vocabulary/live-view.ts';
import { firstLine } from '../browser-trouble.ts';
import { applyInput } from './live-input.ts';

const ATTEMPTS_UNTOLD = 20;
/** The address of a page that another one wrote. It isn't shown, since nobody could tell whose it is. */
const NAMELESS = /^(?:about|blob|data):/;

export type LiveNews = { type: 'frame'; frame: LiveFrame } | { type: 'end'; reason: WindowEnd };

export interface LiveViewOptions {
  context: BrowserContext;
  log: Logger;
  /** How long it may go unwatched before `onDeserted` is called. */
  desertedMs: number;
  onDeserted(): void;
}

/** Shows a window without a screen as a row of pictures, always of its newest page, and takes the owner's input there. */
export class LiveView {
  /** Whether the owner ever clicked or typed in it. */
  wasUsed = false;
  readonly #needs: LiveViewOptions;
  readonly #viewers = new Set<(news: LiveNews) => void>();
  #page: Page | undefined;
  #casting: Promise<CDPSession | null> = Promise.resolve(null);
  #latest: LiveNews | null = null;
  #frames = 0;
  #document = 0;
  #typing: Promise<void> = Promise.resolve();
  #deserted: ReturnType<typeof setTimeout> | undefined;

  constructor(options: LiveViewOptions) {
    this.#needs = options;
    const follow = (page: Page) => {
      page.on('close', () => this.#followNewest()).on('framenavigated', () => this.#followNewest());
      this.#followNewest();
    };
    options.context.pages().forEach(follow);
    options.context.on('page', follow);
    this.#waitForViewers();
  }

  /** The listener hears the latest news at once. */
  subscribe(listener: (news: LiveNews) => void): () => void {
    clearTimeout(this.#deserted);
    this.#viewers.add(listener);
    if (this.#latest) listener(this.#latest);
    return () => {
      if (this.#viewers.delete(listener) && this.#viewers.size === 0) this.#waitForViewers();
    };
  }

  /** In their order, and after those of earlier calls. */
  input(events: LiveInputEvent[]): Promise<void> {
    this.wasUsed ||= events.some((event) => !('action' in event) || event.action !== 'move');
    this.#typing = this.#typing.then(async () => {
      for (const event of events) await this.#apply(event);
    });
    return this.#typing;
  }

  end(reason: WindowEnd): void {
    clearTimeout(this.#deserted);
    this.#tell({ type: 'end', reason });
  }

  get #hasEnded(): boolean {
    return this.#latest?.type === 'end';
  }

  async #apply(event: LiveInputEvent): Promise<void> {
    const page = this.#page;
    if (!page || this.#hasEnded) return;
    try {
      // Comes back behind the news that the page is another one by now.
      if (event.document !== undefined) await (await this.#casting)?.send('Page.getNavigationHistory');
      await applyInput(page, event, () => (event.document ?? this.#document) === this.#document);
    } catch {
      // Without the error's words: they can repeat what was typed.
      if (!page.isClosed())
        this.#needs.log.warn("a sign-in window didn't take an input", { type: event.type });
    }
  }

  #followNewest(): void {
    const page = this.#needs.context.pages().findLast((page) => !NAMELESS.test(page.url()));
    if (page === this.#page || this.#hasEnded) return;
    this.#page = page;
    this.#document += 1;
    this.#casting = this.#casting.then(async (earlier) => {
      // It is gone already when its page is.
      await earlier?.detach().catch(() => {});
      return page ? this.#cast(page) : null;
    });
  }

  /** A page can't be shown at the moment when it goes from one site to the next, so it is tried again. */
  async #cast(page: Page): Promise<CDPSession | null> {
    for (let attempt = 1; page === this.#page && !this.#hasEnded; attempt++) {
      try {
        return await this.#startCasting(page);
      } catch (error) {
        if (attempt === ATTEMPTS_UNTOLD)
          this.#needs.log.warn("couldn't show a page", { error: firstLine(error) });
        await sleep(Math.min(attempt, ATTEMPTS_UNTOLD) * 50);
      }
    }
    return null;
  }

  async #startCasting(page: Page): Promise<CDPSession> {
    const session = await this.#needs.context.newCDPSession(page);
    session.on('Page.screencastFrame', ({ data, sessionId }) => {
      this.#show(page, data);
      // Asks for the next; a page that has closed since has none.
      session.send('Page.screencastFrameAck', { sessionId }).catch(() => {});
    });
    try {
      await this.#followDocuments(page, session);
      const { width: maxWidth, height: maxHeight } = LIVE_VIEWPORT;
      await page.bringToFront();
      await session.send('Page.startScreencast', { format: 'jpeg', quality: 70, maxWidth, maxHeight });
      return session;
    } catch (error) {
      await session.detach();
      throw error;
    }
  }

  async #followDocuments(page: Page, session: CDPSession): Promise<void> {
    let loader = '';
    const turnOver = () => {
      if (page === this.#page) this.#document += 1;
    };
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return;
      loader = frame.loaderId;
      turnOver();
    });
    // Until then the picture can still be that of the document before.
    session.on('Page.lifecycleEvent', ({ name, loaderId }) => {
      if (name !== 'firstPaint' || loaderId !== loader) return;
      turnOver();
      this.#showAgain(page);
    });
    // The address has changed, and maybe nothing that can be seen.
    session.on('Page.navigatedWithinDocument', () => this.#showAgain(page));
    await session.send('Page.enable');
    await session.send('Page.setLifecycleEventsEnabled', { enabled: true });
    loader ||= (await session.send('Page.getFrameTree')).frameTree.frame.loaderId;
  }

  #showAgain(page: Page): void {
    if (this.#latest?.type === 'frame') this.#show(page, this.#latest.frame.data);
  }

  #show(page: Page, data: string): void {
    if (page !== this.#page) return;
    this.#frames += 1;
    const frame = { seq: this.#frames, data, ...LIVE_VIEWPORT, url: page.url(), document: this.#document };
    this.#tell({ type: 'frame', frame });
  }

  #tell(news: LiveNews): void {
    if (this.#hasEnded) return;
    this.#latest = news;
    for (const viewer of this.#viewers) viewer(news);
  }

  #waitForViewers(): void {
    if (!this.#hasEnded) this.#deserted = setTimeout(this.#needs.onDeserted, this.#needs.desertedMs);
  }
}
