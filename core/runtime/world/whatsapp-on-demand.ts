/*
 * Connects one WhatsApp service to the tool list, the inbox and the sign-ins, and imports the tool
 * and inbox modules only once a vorl is offered WhatsApp. Two events lead to a look at the page:
 * the service being switched on, and a sign-in on some website. Both run through the same
 * background check, which goes ahead only if WhatsApp's site is among those signed in to, and
 * which tries again while the page is taken.
 */
import type { InboxSourceProvider } from '../../channels/inbox/inbox-types.ts';
import { poolHost } from '../../channels/whatsapp/tab-host.ts';
import { WhatsAppService } from '../../channels/whatsapp/whatsapp-service.ts';
import { WhatsAppError } from '../../channels/whatsapp/whatsapp-types.ts';
import { type Clock, sleep } from '../../foundation/clock.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { RuntimeConfig } from '../../foundation/runtime-config.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { siteOf } from '../../foundation/text/sites.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { FamilySwitch } from '../../foundation/vocabulary/family.ts';
import type { Tool, ToolProvider } from '../../tools/tool.ts';
import type { BrowserPool } from '../../web/browser/browser-pool.ts';
import type { RuntimeState } from '../ground/state.ts';
import type { SignIns } from './sign-ins.ts';

const CHECK_TRIES = 3;
/**
 * Multiplied by the number of the try: 1500 ms after the first, 3000 ms after the second. A third
 * failure is thrown without another wait.
 */
const RETRY_MS = 1500;

export interface WhatsAppOnDemandOptions {
  store: Store;
  clock: Clock;
  config: RuntimeConfig;
  log: Logger;
  state: RuntimeState;
  family: { allows(what: FamilySwitch): boolean };
  browser: BrowserPool | null;
  signIns: Pick<SignIns, 'websiteAccounts' | 'onSignedIn'>;
}

/**
 * WhatsApp's tools, its source for the inbox, and a look at the page after a sign-in.
 * None of them is loaded until a vorl has it switched on.
 */
export class WhatsAppOnDemand implements ToolProvider, InboxSourceProvider {
  readonly sessions: ToolProvider['sessions'] = ['conversation', 'task'];
  readonly whatsapp: WhatsAppService;
  readonly #needs: WhatsAppOnDemandOptions;
  /**
   * Shared by all vorls, as the tools are built from the service alone and hold no vorl's id.
   */
  #tools: Tool[] | undefined;

  constructor(options: WhatsAppOnDemandOptions) {
    const { browser, config, family, log, signIns } = options;
    this.#needs = options;
    this.whatsapp = new WhatsAppService({
      ...options,
      host: poolHost(browser, { baseUrl: config.webAddresses.whatsapp, log }),
      allowed: () => family.allows('web'),
      signInOpen: (vorlId) => browser?.isSigningIn(vorlId) ?? false,
      // Covers a vorl that signed in before WhatsApp was switched on: the accounts noted by then
      // stand in for a fresh sign-in. The listener below covers the opposite order.
      onSwitchedOn: (vorlId) => this.#checkWhatsApp(vorlId, signIns.websiteAccounts.noted(vorlId)),
    });
    signIns.onSignedIn((vorlId, sites) => this.#checkWhatsApp(vorlId, sites));
  }

  async toolsFor(vorlId: string): Promise<Tool[]> {
    // Asked on every call, before the cached tools are used, so a vorl that is no longer offered
    // WhatsApp gets none even after they were loaded.
    if (!this.whatsapp.offered(vorlId)) return [];
    this.#tools ??= (await import('../../channels/whatsapp/whatsapp-tools.ts')).whatsappTools(this.whatsapp);
    return this.#tools;
  }

  async sourcesFor(vorlId: string) {
    if (!this.whatsapp.offered(vorlId)) return [];
    const { whatsappSource } = await import('../../channels/whatsapp/whatsapp-inbox.ts');
    // Built anew on each call, unlike the tools, because a source belongs to one vorl.
    return [whatsappSource(this.whatsapp, vorlId, this.#needs.clock)];
  }

  /** What the vorl is told of it; null where it couldn't be switched on. */
  factsFor(vorlId: string): { on: boolean; state: string } | null {
    const { available, allowed, enabled, status } = this.whatsapp.view(vorlId);
    return available && allowed ? { on: enabled, state: status.state } : null;
  }

  #checkWhatsApp(vorlId: string, signedInTo: string[]): void {
    const { state, log } = this.#needs;
    if (!this.whatsapp.offered(vorlId)) return;
    // Nobody awaits the check, so its failure has to end here, as a line in the log. A shutdown
    // reaches it through the stopping signal.
    state.inBackground(
      this.#checkIfAmong(vorlId, signedInTo, state.stopping.signal).catch((error) =>
        log.info("couldn't check WhatsApp", { vorlId, error: errorMessage(error) }),
      ),
    );
  }

  async #checkIfAmong(vorlId: string, sites: string[], signal: AbortSignal): Promise<void> {
    // The site is taken from the configured address, so a runtime pointed at another address
    // compares with that one.
    if (!sites.includes(siteOf(this.#needs.config.webAddresses.whatsapp))) return;
    // An abort seen here ends the loop quietly, without an error to log.
    for (let tries = 1; !signal.aborted; tries++) {
      try {
        await this.whatsapp.check(vorlId, signal);
        return;
      } catch (error) {
        // Only these two states can pass by waiting. Any other error is thrown at the first try.
        const passes = error instanceof WhatsAppError && ['sign_in_open', 'busy'].includes(error.problem);
        if (!passes || tries === CHECK_TRIES) throw error;
        await sleep(RETRY_MS * tries, signal);
      }
    }
  }
}
