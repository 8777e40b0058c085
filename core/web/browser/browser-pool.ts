import type { BrowserContext, BrowserContextOptions, Cookie, Page } from 'playwright-core';
import { findBrowser, hasScreen, launchBrowser } from '#platform/browser';
import { removeFolder } from '#platform/files';
import { isAdministrator } from '#platform/system';
import { newId } from '../../foundation/identifiers.ts';
import type { Logger } from '../../foundation/logger.ts';
import { vorlFolder } from '../../foundation/paths.ts';
import type { Service } from '../../foundation/service.ts';
import { LIVE_VIEWPORT } from '../../foundation/vocabulary/live-view.ts';
import type { Approval, Task } from '../../foundation/vocabulary/records.ts';
import { openGuardedProxy } from '../guard/guarded-proxy.ts';
import { firstLine } from './browser-trouble.ts';
import { clearSite } from './cookies.ts';
import { SignInError } from './sign-in/sign-in-address.ts';
import type { SignInWindow, Visit, WindowWish } from './sign-in/sign-in-window.ts';
import { PAGES, type Reach, type Tab } from './tab.ts';
import { type Purpose, VorlBrowser } from './vorl-browser.ts';

const IDLE_MS = 20 * 60_000;
/** A brain reads text, and whoever sent a letter with a picture would see that it was opened. */
const TEXT_ONLY = ['--blink-settings=imagesEnabled=false', '--disable-remote-fonts'];
const TYPED_BY_OWNER = ['--disable-blink-features=AutomationControlled'];
const VIEWPORTS = { work: PAGES.viewport, live: LIVE_VIEWPORT, window: null };

export interface BrowserPoolOptions {
  /** Each vorl's profile lies in its own folder there. */
  dataDir: string;
  log: Logger;
  executablePath?: string | null;
  headless?: boolean;
  /** "auto" leaves it off for root, for whom it doesn't start. */
  sandbox?: boolean | 'auto';
  /** Lets a computer without a screen stream sign-in windows into the chat. */
  liveWithoutScreen?: boolean;
  allowPrivateNetwork?: boolean;
  /** Sites write dates and prices for where somebody lives. */
  home?: () => Pick<BrowserContextOptions, 'locale' | 'timezoneId'>;
  /** After so long without work a vorl's browser closes. */
  idleMs?: number;
}

/** Who keeps track of what the profiles hold. */
export interface ProfileWatcher {
  browserClosed(vorlId: string, cookies: Cookie[]): void;
  ownerVisited(vorlId: string, visit: Visit): Promise<void>;
}

/** The vorls' browsers: each has its own profile, starts when it is needed, and reaches the web through the guard. */
export class BrowserPool implements Service {
  watcher: ProfileWatcher | null = null;
  readonly #options: BrowserPoolOptions;
  readonly #executable: string | null;
  readonly #browsers = new Map<string, VorlBrowser>();

  constructor(options: BrowserPoolOptions) {
    this.#options = options;
    this.#executable = findBrowser(options.executablePath ?? null);
  }

  /** Whether a browser was found on this computer. */
  get available(): boolean {
    return this.#executable !== null;
  }

  /** Whether a sign-in window can be streamed into the chat, or else shown on this computer. */
  canShow(live: boolean): boolean {
    return hasScreen() || (live && (this.#options.liveWithoutScreen ?? false));
  }

  /**
   * Runs `work` on the vorl's tab of that name, which stays open for the next time. Fails with a `SignInError` of kind
   * "in-use" while the vorl's sign-in window is open, and waits for one that is closing.
   */
  withPage<Result>(
    vorlId: string,
    tab: string,
    work: (page: Page, tab: Tab) => Promise<Result>,
    reach?: Reach,
  ): Promise<Result> {
    return this.#browserOf(vorlId).withPage(tab, work, reach);
  }

  /** As `withPage`, on a tab that closes afterwards whatever happens. */
  script<Result>(vorlId: string, work: (page: Page) => Promise<Result>): Promise<Result> {
    const tab = newId('use');
    return this.withPage(vorlId, tab, work).finally(() => this.closeTab(vorlId, tab));
  }

  /** What a tab shows; undefined when it isn't open. Starts nothing. */
  async pageOf(vorlId: string, tab: string): Promise<Page | undefined> {
    return this.#browsers.get(vorlId)?.pageOf(tab);
  }

  async addressOf(vorlId: string, tab: string): Promise<string | null> {
    return (await this.pageOf(vorlId, tab))?.url() ?? null;
  }

  async closeTab(vorlId: string, tab: string): Promise<void> {
    await this.#browsers.get(vorlId)?.closeTab(tab);
  }

  /** Those of the running browser, once a closing sign-in window is done with; null when none runs. */
  async cookies(vorlId: string): Promise<Cookie[] | null> {
    return (await this.#browsers.get(vorlId)?.cookies()) ?? null;
  }

  /** Hands the vorl's browser to its owner. The vorl's tabs close for it. */
  openWindow(vorlId: string, wish: WindowWish): Promise<SignInWindow> {
    return this.#browserOf(vorlId).openWindow(wish);
  }

  windowOf(vorlId: string): SignInWindow | null {
    return this.#browsers.get(vorlId)?.window ?? null;
  }

  isSigningIn(vorlId: string): boolean {
    return this.windowOf(vorlId) !== null;
  }

  /** Ends the window that a project asked for, as its owner has decided. */
  async finishHandoff({ id, vorlId, status }: Approval): Promise<void> {
    await this.#browsers.get(vorlId)?.finishHandoff(id, status === 'done_by_owner');
  }

  /** Answers how many cookies went. */
  clearSite(vorlId: string, site: string, origins: string[]): Promise<number> {
    return this.#browserOf(vorlId).alone(async (start) => clearSite(await start(), site, origins));
  }

  clearProfile(vorlId: string): Promise<void> {
    return this.#browserOf(vorlId).alone(() => removeFolder(this.#profileOf(vorlId)));
  }

  projectEnded({ vorlId, id }: Task): void {
    void this.#browsers.get(vorlId)?.forgetTab(id);
  }

  async forgetVorl(vorlId: string): Promise<void> {
    await this.#browsers.get(vorlId)?.close();
    this.#browsers.delete(vorlId);
  }

  async stop(): Promise<void> {
    await Promise.all([...this.#browsers.values()].map((browser) => browser.close()));
  }

  #browserOf(vorlId: string): VorlBrowser {
    const { idleMs = IDLE_MS, log } = this.#options;
    const browser =
      this.#browsers.get(vorlId) ??
      new VorlBrowser({
        idleMs,
        log,
        launch: (purpose) => this.#launch(vorlId, purpose),
        pages: () => this.#pages,
        onClosed: (cookies) => this.watcher?.browserClosed(vorlId, cookies),
        onVisit: async (visit) => this.watcher?.ownerVisited(vorlId, visit),
      });
    this.#browsers.set(vorlId, browser);
    return browser;
  }

  async #launch(vorlId: string, purpose: Purpose): Promise<BrowserContext> {
    if (!this.#executable) throw new SignInError('no-browser', 'No web browser was found on this computer.');
    const { headless = true, sandbox = 'auto', allowPrivateNetwork = false } = this.#options;
    const profile = this.#profileOf(vorlId);
    // Sites may have workers there from before they were blocked.
    await removeFolder(`${profile}/Default/Service Worker`);
    const proxy = await openGuardedProxy({ allowPrivateNetwork });
    try {
      const context = await launchBrowser(profile, {
        ...this.#pages,
        executablePath: this.#executable,
        headless: { work: headless, live: true, window: false }[purpose],
        viewport: VIEWPORTS[purpose],
        chromiumSandbox: sandbox === 'auto' ? !isAdministrator : sandbox,
        // By themselves, this computer's own addresses and WebRTC would both pass a proxy by.
        proxy: { server: `http://127.0.0.1:${proxy.port}`, bypass: '<-loopback>' },
        args: [
          '--webrtc-ip-handling-policy=disable_non_proxied_udp',
          // A link that isn't followed could still tell others that it was pressed.
          '--no-pings',
          ...(purpose === 'work' ? TEXT_ONLY : TYPED_BY_OWNER),
        ],
        timeout: 60_000,
      });
      return context.on('close', () => proxy.close());
    } catch (error) {
      this.#options.log.warn("a vorl's browser didn't start", { error: firstLine(error) });
      await proxy.close();
      throw error;
    }
  }

  get #pages(): BrowserContextOptions {
    return { ...PAGES, ...this.#options.home?.() };
  }

  #profileOf(vorlId: string): string {
    return `${vorlFolder(this.#options.dataDir, vorlId)}/browser`;
  }
}
