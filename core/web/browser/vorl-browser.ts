import type { BrowserContext, BrowserContextOptions, Cookie, Page } from 'playwright-core';
import type { Logger } from '../../foundation/logger.ts';
import { within } from '../../foundation/time-limits.ts';
import { firstLine } from './browser-trouble.ts';
import { dateCookies, hasNoDate } from './cookies.ts';
import { SignInError } from './sign-in/sign-in-address.ts';
import { SignInWindow, type Visit, type WindowWish } from './sign-in/sign-in-window.ts';
import { type Reach, Tab } from './tab.ts';

/** How long a sign-in window lets a step that has begun come to its end. */
const MAKE_WAY_MS = 10_000;

/** What a browser is started for: the vorl's own work, or the owner's sign-in on the screen or in the chat. */
export type Purpose = 'work' | 'window' | 'live';

export interface VorlBrowserOptions {
  launch(purpose: Purpose): Promise<BrowserContext>;
  /** How its pages look to a site. */
  pages(): BrowserContextOptions;
  idleMs: number;
  log: Logger;
  /** Told what the profile holds whenever its browser has closed. */
  onClosed(cookies: Cookie[]): void;
  onVisit(visit: Visit): Promise<void>;
}

/** One vorl's profile. Only one browser can hold it, so all that starts or closes one takes turns. */
export class VorlBrowser {
  window: SignInWindow | null = null;
  #lastWindow: SignInWindow | null = null;
  readonly #needs: VorlBrowserOptions;
  readonly #tabs = new Map<string, Tab>();
  /** What sites without a login have kept for a project: a basket should outlast the wait for its owner's yes. */
  readonly #keptFor = new Map<string, Cookie[]>();
  readonly #working = new Set<Promise<unknown>>();
  #context: BrowserContext | null = null;
  #lastTurn: Promise<unknown> = Promise.resolve();
  #idle: ReturnType<typeof setTimeout> | undefined;

  constructor(options: VorlBrowserOptions) {
    this.#needs = options;
  }

  withPage<Result>(
    name: string,
    work: (page: Page, tab: Tab) => Promise<Result>,
    reach?: Reach,
  ): Promise<Result> {
    return this.#use(async (context) => {
      const tab = this.#tabNamed(name, context);
      return work(await tab.open(reach), tab);
    });
  }

  async pageOf(name: string): Promise<Page | undefined> {
    return this.#tabs.get(name)?.page();
  }

  async closeTab(name: string): Promise<void> {
    const tab = this.#tabs.get(name);
    this.#tabs.delete(name);
    const kept = await tab?.close();
    if (kept?.length) this.#keptFor.set(name, kept);
  }

  /** Closes it for good. */
  async forgetTab(name: string): Promise<void> {
    await this.closeTab(name);
    this.#keptFor.delete(name);
  }

  /** Null while no browser runs. */
  cookies(): Promise<Cookie[] | null> {
    return this.#inTurn(async () => (await this.#context?.cookies().catch(() => null)) ?? null);
  }

  async openWindow(wish: WindowWish): Promise<SignInWindow> {
    if (this.window?.endedBy) await this.#lastTurn;
    if (this.window) throw new SignInError('in-use', 'A sign-in window is already open.');
    const window: SignInWindow = new SignInWindow(wish, () => this.#inTurn(() => this.#closeWindow(window)));
    this.window = window;
    this.#lastWindow = window;
    try {
      await this.#inTurn(async () => {
        await within(MAKE_WAY_MS, Promise.allSettled(this.#working));
        await this.#shut();
        await window.show(await this.#start(wish.live ? 'live' : 'window'), this.#needs.log);
      });
      return window;
    } catch (error) {
      await window.end('stopped');
      const cause = firstLine(error);
      throw new SignInError('failed', `Couldn't open a window${cause ? `: ${cause}` : '.'}`);
    }
  }

  /** Who signed in may have closed the window before they say so. */
  async finishHandoff(approvalId: string, isDone: boolean): Promise<void> {
    const window = this.#lastWindow;
    if (window?.wish.approvalId !== approvalId) return;
    await window.end(isDone ? 'done' : 'closed');
    if (!isDone || window.endedBy === 'done') return;
    window.endedBy = 'done';
    if (window.visit) await this.#needs.onVisit(window.visit);
  }

  /** Has the profile to itself, with no browser running before or after. `start` brings one. */
  async alone<Result>(work: (start: () => Promise<BrowserContext>) => Promise<Result>): Promise<Result> {
    if (this.window && !this.window.endedBy) {
      throw new SignInError('in-use', 'A sign-in window is open. Finish there first, then sign out.');
    }
    // A project's tab has the project's id for its name.
    if (this.#working.size > 0 || [...this.#tabs.keys()].some((name) => name.startsWith('task_'))) {
      throw new SignInError(
        'busy',
        'The browser is busy with a project right now. Try again when it has finished.',
      );
    }
    return this.#inTurn(async () => {
      await this.#shut();
      return work(() => this.#start('work')).finally(() => this.#shut());
    });
  }

  async close(): Promise<void> {
    await this.window?.end('stopped');
    await this.#inTurn(() => this.#shut());
  }

  async #use<Result>(work: (context: BrowserContext) => Promise<Result>): Promise<Result> {
    if (this.window && !this.window.endedBy) {
      throw new SignInError('in-use', 'The browser is in use: a sign-in window is open.');
    }
    // The turn ends as soon as the work has begun: several can go on side by side.
    const { running } = await this.#inTurn(async () => {
      const running = work(this.#context ?? (await this.#start('work')));
      this.#keepAwakeFor(running);
      return { running };
    });
    return running;
  }

  #keepAwakeFor(work: Promise<unknown>): void {
    clearTimeout(this.#idle);
    this.#working.add(work);
    const rest = () => {
      this.#working.delete(work);
      if (this.#working.size > 0 || !this.#context || this.window) return;
      const shutIfIdle = async () => (this.#working.size > 0 || this.window ? undefined : this.#shut());
      this.#idle = setTimeout(() => this.#inTurn(shutIfIdle), this.#needs.idleMs);
    };
    work.then(rest, rest);
  }

  #tabNamed(name: string, context: BrowserContext): Tab {
    const tab = this.#tabs.get(name) ?? new Tab(context, this.#needs.pages(), this.#keptFor.get(name));
    this.#tabs.set(name, tab);
    return tab;
  }

  async #closeWindow(window: SignInWindow): Promise<void> {
    try {
      if (this.#context) await window.look(this.#context);
      const cookies = (await this.#shut()) ?? (await this.#rescue(window.cookies));
      const { visit } = window;
      if (visit) await this.#needs.onVisit({ ...visit, cookies });
    } catch (error) {
      this.#needs.log.warn("couldn't keep a sign-in", { error: firstLine(error) });
    } finally {
      this.window = null;
    }
  }

  /** Puts back the cookies that went with a browser which its owner closed. */
  async #rescue(cookies: Cookie[]): Promise<Cookie[]> {
    if (!cookies.some(hasNoDate)) return cookies;
    try {
      return await dateCookies(await this.#start('work'), cookies);
    } finally {
      await this.#shut();
    }
  }

  async #start(purpose: Purpose): Promise<BrowserContext> {
    const context = await this.#needs.launch(purpose);
    this.#context = context;
    context.on('close', () => this.#context === context && this.#letGo());
    return context;
  }

  /** Closes the browser so that its sign-ins last. Answers its cookies; null when it was gone before. */
  async #shut(): Promise<Cookie[] | null> {
    const context = this.#context;
    if (!context) return null;
    await Promise.all([...this.#tabs.keys()].map((name) => this.closeTab(name)));
    this.#letGo();
    const dating = context.cookies().then((found) => dateCookies(context, found));
    const cookies = await dating.catch(() => null);
    try {
      await context.close();
      if (cookies) this.#needs.onClosed(cookies);
    } catch (error) {
      this.#needs.log.warn("a browser didn't close well", { error: firstLine(error) });
    }
    return cookies;
  }

  #letGo(): void {
    clearTimeout(this.#idle);
    this.#context = null;
    this.#tabs.clear();
  }

  #inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const turn = this.#lastTurn.then(work);
    this.#lastTurn = Promise.allSettled([turn]);
    return turn;
  }
}
