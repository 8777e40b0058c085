import type { MailAccount } from '../../channels/mail/mail-accounts.ts';
import { mailNews } from '../../channels/mail/mail-cards.ts';
import { MailService } from '../../channels/mail/mail-service.ts';
import { mailProvider } from '../../channels/mail/tools/mail-provider.ts';
import type { WebMailOptions } from '../../channels/mail/transports/web-mail-transport.ts';
import type { Clock } from '../../foundation/clock.ts';
import { isRecent } from '../../foundation/clock.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { RuntimeConfig } from '../../foundation/runtime-config.ts';
import type { Service } from '../../foundation/service.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { Vault } from '../../foundation/storage/vault.ts';
import { formatLocalTime } from '../../foundation/text/local-time.ts';
import { domainOf, errorMessage } from '../../foundation/text/text.ts';
import type { ConnectCardData } from '../../foundation/vocabulary/cards/connect-card.ts';
import type { Writing } from '../../foundation/writing.ts';
import type { ToolProvider } from '../../tools/tool.ts';
import type { BrowserPool } from '../../web/browser/browser-pool.ts';
import type { RuntimeState } from '../ground/state.ts';
import type { SignIns } from './sign-ins.ts';

const CHECK_EVERY_MS = 120_000;

const loadWebMail = () => import('../../channels/mail/transports/web-mail-transport.ts');

export interface MailUpkeepOptions {
  store: Store;
  vault: Vault;
  clock: Clock;
  config: RuntimeConfig;
  log: Logger;
  state: RuntimeState;
  writing: Writing;
  browser: BrowserPool | null;
  signIns: Pick<SignIns, 'webmail' | 'onSignedIn'>;
}

/** What is done for mail unasked: finds web mail that the owner signed in to, and looks for awaited answers. */
export class MailUpkeep implements Service {
  readonly mail: MailService;
  readonly tools: ToolProvider;
  readonly #needs: MailUpkeepOptions;
  readonly #web: WebMailOptions | null;
  /** By the vorl's id. */
  readonly #discoveries = new Set<string>();
  #isChecking = false;
  #lastCheck: Date | null = null;

  constructor(options: MailUpkeepOptions) {
    const { browser, log, config, signIns } = options;
    const web = browser && { pool: browser, log, sites: { gmail: config.webAddresses.gmail } };
    this.#needs = options;
    this.#web = web;
    this.mail = new MailService({
      ...options,
      web: web ? async (account) => new (await loadWebMail()).WebMailTransport(account, web) : undefined,
      onAdded: (vorlId, account) => {
        this.#connectCards(account);
        options.writing.listsChanged(vorlId);
      },
    });
    this.tools = mailProvider(this.mail, options);
    signIns.onSignedIn((vorlId) => this.#discoverWebmail(vorlId));
  }

  start(): void {
    for (const { id } of this.#needs.store.listVorls()) this.#discoverWebmail(id);
  }

  forgetVorl(vorlId: string): void {
    this.mail.forgetVorl(vorlId);
  }

  /** Every two minutes while anything is awaited, also when the owner is in the middle of a chat. */
  checkWatches(now: Date): void {
    const { state, log } = this.#needs;
    const isDue = !isRecent(CHECK_EVERY_MS, this.#lastCheck, now);
    if (this.#isChecking || !isDue || !this.mail.watches.any()) return;
    this.#isChecking = true;
    this.#lastCheck = now;
    state.inBackground(
      this.mail
        .checkWatches({ signal: state.stopping.signal, tell: (news) => mailNews(this.#needs, news) })
        .catch((error) => log.warn('looking for answers failed', { error: errorMessage(error) }))
        .finally(() => {
          this.#isChecking = false;
        }),
    );
  }

  /** What the vorl is told of its waits. */
  waitsNote(vorlId: string, timeZone: string, locale?: string): string | null {
    if (!this.mail.has(vorlId)) return null;
    return this.mail.watches.note(vorlId, (time) => formatLocalTime(time, timeZone, locale));
  }

  #connectCards({ vorlId, address }: MailAccount): void {
    const { store, writing } = this.#needs;
    for (const card of store.findMessages(vorlId, { kind: 'connect', status: 'open' })) {
      if (card.data.service === 'email')
        writing.mergeMessageData(card, { status: 'connected', address } satisfies Partial<ConnectCardData>);
    }
  }

  #discoverWebmail(vorlId: string): void {
    const { state, log } = this.#needs;
    if (!this.#web || this.#discoveries.has(vorlId)) return;
    this.#discoveries.add(vorlId);
    state.inBackground(
      this.#addSignedIn(vorlId, this.#web)
        .catch((error) => log.warn("couldn't use the web mail", { vorlId, error: errorMessage(error) }))
        .finally(() => this.#discoveries.delete(vorlId)),
    );
  }

  async #addSignedIn(vorlId: string, web: WebMailOptions): Promise<void> {
    for (const { id: provider } of this.#needs.signIns.webmail(vorlId)) {
      const isKnown = this.mail
        .list(vorlId)
        .some((account) => account.auth === 'web' && account.provider === provider);
      if (isKnown) continue;
      const { whoIsSignedIn } = await loadWebMail();
      const address = await whoIsSignedIn(web, vorlId, provider);
      if (address) this.mail.addWeb(vorlId, { address, provider, site: domainOf(web.sites[provider] ?? '') });
    }
  }
}
