import type { Browser, CDPSession, Page } from 'playwright-core';

/** A document as a page asks for it. */
export interface Asked {
  url: string;
  method: string;
  headers: Record<string, string>;
  postData?: string;
}

/** Whose pages are watched. */
export interface Traveller {
  mayOpen(address: string): boolean;
  /** Opens elsewhere what it may not open here. */
  leaveFor(asked: Asked): void;
}

const borders = new WeakMap<Browser, Border>();

/** Sees every document that a browser is about to ask for, be it by a link, a script, a form, a redirect or a new window. */
export class Border {
  readonly #session: Promise<CDPSession>;
  /** By the name that the browser has for a page. */
  readonly #travellers = new Map<string, Traveller>();

  static around(browser: Browser): Border {
    const border = borders.get(browser) ?? new Border(browser);
    borders.set(browser, border);
    return border;
  }

  private constructor(browser: Browser) {
    this.#session = this.#guard(browser);
  }

  async watch(page: Page, traveller: Traveller): Promise<void> {
    await this.#session;
    const session = await page.context().newCDPSession(page);
    const { targetInfo } = await session.send('Target.getTargetInfo');
    this.#travellers.set(targetInfo.targetId, traveller);
    await session.detach();
  }

  async #guard(browser: Browser): Promise<CDPSession> {
    const session = await browser.newBrowserCDPSession();
    session.on('Fetch.requestPaused', async ({ requestId, frameId, request }) => {
      try {
        const traveller = await this.#travellerAt(frameId);
        if (!traveller || traveller.mayOpen(request.url)) {
          await session.send('Fetch.continueRequest', { requestId });
          return;
        }
        traveller.leaveFor(request);
        await session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
        const { targetInfo } = await session.send('Target.getTargetInfo', { targetId: frameId });
        // A window that was opened for it alone
        if (targetInfo.url === '') await session.send('Target.closeTarget', { targetId: frameId });
      } catch {
        // Its page has closed meanwhile, and what isn't let through stays here.
      }
    });
    await session.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] });
    return session;
  }

  /** None for the frames in a page: a site answers for what it shows of others. */
  async #travellerAt(page: string): Promise<Traveller | undefined> {
    const known = this.#travellers.get(page);
    if (known) return known;
    const session = await this.#session;
    const target = await session.send('Target.getTargetInfo', { targetId: page }).catch(() => null);
    const opener = target?.targetInfo.openerId;
    const traveller = opener && (await this.#travellerAt(opener));
    if (traveller) this.#travellers.set(page, traveller);
    return traveller || undefined;
  }
}
