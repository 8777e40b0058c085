import type { Clock } from '../../../foundation/clock.ts';
import type { RuntimeConfig } from '../../../foundation/runtime-config.ts';
import type { Service } from '../../../foundation/service.ts';
import type { Store } from '../../../foundation/storage/store.ts';
import { siteOf } from '../../../foundation/text/sites.ts';
import { counted } from '../../../foundation/text/text.ts';
import type { LiveInputEvent } from '../../../foundation/vocabulary/live-view.ts';
import { pendingCallsOf } from '../../../foundation/vocabulary/waiting-on.ts';
import { hasLogin } from '../../../tools/made-up-addresses.ts';
import type { ToolName } from '../../../tools/tool-names.ts';
import type { BrowserPool } from '../browser-pool.ts';
import type { LiveView } from './live-view.ts';
import { type NotedSite, NotedSites } from './noted-sites.ts';
import { checkAddress, pathOf, readAddress, SignInError, type SignInTarget } from './sign-in-address.ts';
import type { SignInWindow } from './sign-in-window.ts';
import { suggestedPlace } from './suggested-site.ts';

const OBSTACLES = {
  'web-off': "The web is turned off on this device, so there's nothing to sign in to.",
  'no-browser': "Kelvo can't find a web browser on this computer. Install Google Chrome and restart Kelvo.",
  'no-screen':
    'This computer has no screen for Kelvo to show a window on. Open Kelvo on your own computer to sign in to a site.',
};

export interface SiteView {
  site: string;
  /** False once its cookies have run out. */
  signedIn: boolean;
  since: string;
  cookies: number;
}

export interface OpenedWindow {
  id: string;
  site: string;
  live: boolean;
}

export interface WebsiteAccountsView {
  sites: SiteView[];
  browser: { available: boolean; canOpenWindow: boolean; reason: string | null };
  handoff: (OpenedWindow & { startedAt: string }) | null;
}

export interface SignedOut {
  site: string | null;
  cookies: number;
  message: string;
}

export interface WebsiteAccountsOptions {
  store: Store;
  clock: Clock;
  config: Pick<RuntimeConfig, 'allowPrivateNetwork'>;
  pool: BrowserPool | null;
  webAllowed(): boolean;
  onSignedIn(vorlId: string, sites: string[]): void;
}

/** The websites that a vorl's browser is signed in to, and the windows in which its owner signs in. */
export class WebsiteAccounts implements Service {
  readonly #needs: WebsiteAccountsOptions;
  readonly #sites: NotedSites;

  constructor(options: WebsiteAccountsOptions) {
    this.#needs = options;
    this.#sites = new NotedSites(options.store);
    const { pool, clock, onSignedIn } = options;
    if (!pool) return;
    pool.watcher = {
      browserClosed: (vorlId, cookies) => this.#sites.refresh(vorlId, cookies),
      ownerVisited: async (vorlId, visit) => {
        const sites = this.#sites.add(vorlId, visit, clock.now().toISOString());
        if (sites.length > 0) onSignedIn(vorlId, sites);
      },
    };
  }

  /** Whether a sign-in window can open in the chat. */
  canSignIn(): boolean {
    return this.#obstacle(true) === null;
  }

  /** The sites that the vorl's owner signed in to, whether or not that still holds. */
  noted(vorlId: string): string[] {
    return this.#sites.of(vorlId).map(({ site }) => site);
  }

  async signedInTo(vorlId: string, site: string): Promise<boolean> {
    return (await this.#siteViews(vorlId)).some((view) => view.site === site && view.signedIn);
  }

  /** Where a window in the chat would open for this address, or why none can. */
  async target(vorlId: string, address: string): Promise<SignInTarget> {
    try {
      this.#poolFor(true);
      const url = readAddress(address, this.#needs.config.allowPrivateNetwork);
      const site = siteOf(url.href);
      return {
        ok: true,
        url: url.href,
        host: url.hostname,
        site,
        signedIn: await this.signedInTo(vorlId, site),
      };
    } catch (error) {
      if (error instanceof SignInError) return { ok: false, reason: error.message };
      throw error;
    }
  }

  async view(vorlId: string): Promise<WebsiteAccountsView> {
    const { pool } = this.#needs;
    const sites = await this.#siteViews(vorlId);
    const obstacle = this.#obstacle(false);
    const window = pool?.windowOf(vorlId);
    return {
      sites,
      browser: {
        available: pool !== null,
        canOpenWindow: !obstacle,
        reason: obstacle && OBSTACLES[obstacle],
      },
      handoff: window ? { ...opened(window), startedAt: window.wish.startedAt } : null,
    };
  }

  /** Opens a sign-in window: streamed when `live`, else on this computer's screen. */
  async open(vorlId: string, address: string, live = false, approvalId?: string): Promise<OpenedWindow> {
    const { config, clock, store } = this.#needs;
    const url = await checkAddress(address, config.allowPrivateNetwork);
    const site = siteOf(url.href);
    const through = this.#sites.of(vorlId).flatMap((noted) => noted.through);
    const wish = {
      url,
      site,
      mayLeadTo: (next: string) =>
        siteOf(next) === site || !hasLogin(store, vorlId, next) || through.includes(pathOf(next)),
      live,
      approvalId,
      startedAt: clock.now().toISOString(),
    };
    return opened(await this.#poolFor(live).openWindow(vorlId, wish));
  }

  /** Opens the window that a project asked for. */
  async openForApproval(approvalId: string): Promise<OpenedWindow> {
    const { store } = this.#needs;
    const approval = store.getApproval(approvalId);
    if (!approval) throw new SignInError('not-found', "That request isn't there anymore.");
    if (approval.kind !== 'handoff' || approval.tool !== ('browser_handoff' satisfies ToolName)) {
      throw new SignInError('failed', "That isn't a request to sign in, so there's no window to open.");
    }
    if (approval.status !== 'pending') throw new SignInError('failed', "You've already answered that one.");
    const task = store.getTask(approval.taskId);
    const url = task && pendingCallsOf(task).find(({ id }) => id === approval.callId)?.input.url;
    if (typeof url !== 'string') {
      throw new SignInError('not-found', "That request doesn't say which site to open.");
    }
    const { href } = await checkAddress(url, this.#needs.config.allowPrivateNetwork);
    const place = await suggestedPlace(href, store, approval.vorlId);
    return this.open(approval.vorlId, place.url, false, approvalId);
  }

  live(vorlId: string, windowId: string): LiveView {
    return this.#window(vorlId, windowId).liveView ?? notOpen();
  }

  input(vorlId: string, windowId: string, events: LiveInputEvent[]): Promise<void> {
    return this.live(vorlId, windowId).input(events);
  }

  /** Closes the window, and resolves once its sign-ins are noted. */
  async done(vorlId: string, windowId: string): Promise<void> {
    await this.#window(vorlId, windowId).end('done');
  }

  /** Closes the window of an owner who doesn't want to sign in. */
  async close(vorlId: string, windowId: string): Promise<void> {
    await this.#window(vorlId, windowId).end('closed');
  }

  async signOut(vorlId: string, site: string): Promise<SignedOut> {
    const name = this.#nameOf(vorlId);
    const noted = this.#sites.of(vorlId).find((entry) => entry.site === site);
    if (!noted) throw new SignInError('not-found', `${name} isn't signed in to ${site}.`);
    const cookies = await this.#pool().clearSite(vorlId, site, noted.origins);
    this.#sites.remove(vorlId, site);
    const count = counted(cookies, 'cookie');
    const message = `Signed out of ${site}. ${name}'s browser forgot ${count} and what the site had saved.`;
    return { site, cookies, message };
  }

  async signOutAll(vorlId: string): Promise<SignedOut> {
    const cookies = (await this.#siteViews(vorlId)).reduce((sum, site) => sum + site.cookies, 0);
    await this.#pool().clearProfile(vorlId);
    this.#sites.removeAll(vorlId);
    const message = `Signed out of everything. ${this.#nameOf(vorlId)}'s browser started over, with nothing saved.`;
    return { site: null, cookies, message };
  }

  clearOutVorl(vorlId: string): void {
    this.#sites.removeAll(vorlId);
  }

  async #siteViews(vorlId: string): Promise<SiteView[]> {
    const { pool, clock } = this.#needs;
    const cookies = await pool?.cookies(vorlId);
    if (cookies) this.#sites.refresh(vorlId, cookies);
    return this.#sites.of(vorlId).map((noted) => siteView(noted, clock.now()));
  }

  #window(vorlId: string, windowId: string): SignInWindow {
    const window = this.#needs.pool?.windowOf(vorlId);
    return window?.id === windowId ? window : notOpen();
  }

  #obstacle(live: boolean): keyof typeof OBSTACLES | null {
    const { pool, webAllowed } = this.#needs;
    if (!webAllowed()) return 'web-off';
    if (!pool) return 'no-browser';
    return pool.canShow(live) ? null : 'no-screen';
  }

  #poolFor(live: boolean): BrowserPool {
    const obstacle = this.#obstacle(live);
    if (obstacle) throw new SignInError(obstacle, OBSTACLES[obstacle]);
    return this.#pool();
  }

  #pool(): BrowserPool {
    if (!this.#needs.pool) throw new SignInError('no-browser', OBSTACLES['no-browser']);
    return this.#needs.pool;
  }

  #nameOf(vorlId: string): string {
    return this.#needs.store.getVorl(vorlId)?.name || 'Your vorl';
  }
}

function siteView({ site, since, withCookies, cookieEnds }: NotedSite, now: Date): SiteView {
  const cookies = cookieEnds.filter((end) => end === null || end * 1000 > now.getTime()).length;
  return { site, since, cookies, signedIn: cookies > 0 || !withCookies };
}

function opened({ id, wish: { site, live } }: SignInWindow): OpenedWindow {
  return { id, site, live };
}

function notOpen(): never {
  throw new SignInError('not-found', "That window isn't open anymore.");
}
