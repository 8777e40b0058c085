/*
 * Does two background jobs for mail and keeps the cards in the chat in step with them. One looks
 * for awaited answers, with one check at a time and a pause between checks. The other goes through
 * the web mail sites a vorl is signed in to and adds an account for each that has none yet; it
 * runs for all vorls at the start and for one vorl after a sign-in. Whenever an account is added,
 * open email cards of that vorl are marked as connected. Failures in either job are logged and
 * don't reach the caller.
 */
import type { MailAccount } from '../../channels/mail/mail-accounts.ts';
import { mailNews } from '../../channels/mail/mail-cards.ts';
import type { MailService } from '../../channels/mail/mail-service.ts';
import type { WebMailOptions } from '../../channels/mail/transports/web-mail-transport.ts';
import type { Clock } from '../../foundation/clock.ts';
import { isRecent } from '../../foundation/clock.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Service } from '../../foundation/service.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { formatLocalTime } from '../../foundation/text/local-time.ts';
import { domainOf, errorMessage } from '../../foundation/text/text.ts';
import type { Writing } from '../../foundation/writing.ts';
import type { RuntimeState } from '../ground/state.ts';
import type { SignIns } from './sign-ins.ts';

const CHECK_EVERY_MS = 120_000;

export interface MailUpkeepOptions {
  store: Store;
  clock: Clock;
  log: Logger;
  state: RuntimeState;
  writing: Writing;
  mail: MailService;
  webMail: WebMailOptions | null;
  signIns: Pick<SignIns, 'webmail' | 'onSignedIn'>;
}

/** What is done for mail unasked: finds web mail that the owner signed in to, and looks for awaited answers. */
export class MailUpkeep implements Service {
  readonly #needs: MailUpkeepOptions;
  /** By the vorl's id. */
  readonly #discoveries = new Set<string>();
  #isChecking = false;
  #lastCheck: Date | null = null;

  constructor(options: MailUpkeepOptions) {
    const { mail, signIns, writing } = options;
    this.#needs = options;
    // The handler is assigned, not added to a list, so assigning onAdded elsewhere would end the
    // updating of cards and lists.
    mail.accounts.onAdded = (account) => {
      this.#connectCards(account);
      writing.listsChanged(account.vorlId);
    };
    signIns.onSignedIn((vorlId) => this.#discoverWebmail(vorlId));
  }

  /**
   * Covers sign-ins from before this run; later ones come through the listener set in the
   * constructor.
   */
  start(): void {
    for (const { id } of this.#needs.store.listVorls()) this.#discoverWebmail(id);
  }

  /** Every two minutes while anything is awaited, also when the owner is in the middle of a chat. */
  checkWatches(now: Date): void {
    const { mail, state, log } = this.#needs;
    const isDue = !isRecent(CHECK_EVERY_MS, this.#lastCheck, now);
    // The time alone isn't enough, as a slow check can outlast the two minutes and a second would
    // then run beside it. With nothing awaited, #lastCheck stays as it is, so a new watch needn't
    // wait out a pause that no check began.
    if (this.#isChecking || !isDue || !mail.watches.any()) return;
    this.#isChecking = true;
    // Noted at the start, so a check that fails also waits its two minutes before the next.
    this.#lastCheck = now;
    state.inBackground(
      mail
        .checkWatches({ signal: state.stopping.signal, tell: (news) => mailNews(this.#needs, news) })
        .catch((error) => log.warn('looking for answers failed', { error: errorMessage(error) }))
        .finally(() => {
          this.#isChecking = false;
        }),
    );
  }

  /** What the vorl is told of its waits. */
  waitsNote(vorlId: string, timeZone: string, locale?: string): string | null {
    const { mail } = this.#needs;
    // Without a mail account there is no note at all.
    if (!mail.accounts.has(vorlId)) return null;
    return mail.watches.note(vorlId, (time) => formatLocalTime(time, timeZone, locale));
  }

  #connectCards({ vorlId, address }: MailAccount): void {
    const { store, writing } = this.#needs;
    for (const card of store.findMessages(vorlId, { kind: 'connect', status: 'open' })) {
      if (card.data.service === 'email') writing.mergeMessageData(card, { status: 'connected', address });
    }
  }

  #discoverWebmail(vorlId: string): void {
    const { webMail, state, log } = this.#needs;
    // Holds only the vorls being looked at right now. A second call during a run does nothing, and
    // one after it looks again.
    if (!webMail || this.#discoveries.has(vorlId)) return;
    this.#discoveries.add(vorlId);
    state.inBackground(
      this.#addSignedIn(vorlId, webMail)
        .catch((error) => log.warn("couldn't use the web mail", { vorlId, error: errorMessage(error) }))
        .finally(() => this.#discoveries.delete(vorlId)),
    );
  }

  async #addSignedIn(vorlId: string, web: WebMailOptions): Promise<void> {
    const { mail, signIns } = this.#needs;
    for (const { id: provider } of signIns.webmail(vorlId)) {
      // Only an account of the web kind counts as known; the same provider connected in another
      // way doesn't stop this.
      const isKnown = mail.accounts
        .list(vorlId)
        .some((account) => account.auth === 'web' && account.provider === provider);
      if (isKnown) continue;
      // Loaded only when there is a provider to look at, so a vorl without new web mail never
      // needs the transport. The import at the top is of a type and loads nothing.
      const { whoIsSignedIn } = await import('../../channels/mail/transports/web-mail-transport.ts');
      const address = await whoIsSignedIn(web, vorlId, provider);
      // Without an address nothing is stored, so the next sign-in or start tries this provider
      // again.
      if (address)
        mail.accounts.addWeb(vorlId, { address, provider, site: domainOf(web.sites[provider] ?? '') });
    }
  }
}
