/*
 * Passes the news of a sign-in on to the rest of the runtime. WebsiteAccounts reports the sites,
 * open cards for those sites are marked as connected, and then the listeners are called. A card
 * that asks for the owner's email service first needs a choice, which stores the site that a later
 * sign-in is matched against. Which web mail a vorl can use is worked out from the noted sites at
 * each call, not kept here.
 */
import type { Clock } from '../../foundation/clock.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import type { RuntimeConfig } from '../../foundation/runtime-config.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { ConnectCardData } from '../../foundation/vocabulary/cards/connect-card.ts';
import type { FamilySwitch } from '../../foundation/vocabulary/family.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import { WEBMAIL_PROVIDERS, type WebmailProvider } from '../../foundation/vocabulary/webmail-providers.ts';
import type { Writing } from '../../foundation/writing.ts';
import type { BrowserPool } from '../../web/browser/browser-pool.ts';
import { WebsiteAccounts } from '../../web/browser/sign-in/website-accounts.ts';
import type { Marketplace } from '../../web/web-services.ts';

/** Where only those who are signed in see the offers. */
const SIGN_IN_MARKETS = [{ name: 'Facebook Marketplace', domain: 'facebook.com' }];

export type SignInListener = (vorlId: string, sites: string[]) => void;

export interface SignInsOptions {
  store: Store;
  clock: Clock;
  config: RuntimeConfig;
  writing: Writing;
  family: { allows(what: FamilySwitch): boolean };
  pool: BrowserPool | null;
}

/** What sign-ins mean for the rest of Kelvo: the cards that asked for them, web mail, marketplaces. */
export class SignIns {
  readonly websiteAccounts: WebsiteAccounts;
  readonly #needs: SignInsOptions;
  readonly #listeners: SignInListener[] = [];

  constructor(options: SignInsOptions) {
    this.#needs = options;
    this.websiteAccounts = new WebsiteAccounts({
      ...options,
      // Asked anew at each call, so a change of the family's switch counts without a restart.
      webAllowed: () => options.family.allows('web'),
      onSignedIn: (vorlId, sites) => {
        // The cards come first, so a listener already finds them connected.
        this.#connectCards(vorlId, sites);
        // Listeners run one after another in the order they were added. One that throws keeps the
        // rest from being told, so longer work belongs in the background.
        for (const listener of this.#listeners) listener(vorlId, sites);
      },
    });
  }

  /** Told as the window closes. What the listener asks of the browser waits until it has. */
  onSignedIn(listener: SignInListener): void {
    this.#listeners.push(listener);
  }

  /** The providers to whose sites the vorl's browser was signed in. */
  webmail(vorlId: string): WebmailProvider[] {
    const noted = this.websiteAccounts.noted(vorlId);
    // The result has the order of WEBMAIL_PROVIDERS, not that of the sign-ins.
    return WEBMAIL_PROVIDERS.filter(({ site }) => noted.includes(site));
  }

  /** None without a browser. */
  marketplaces(): Marketplace[] {
    return this.#needs.pool ? SIGN_IN_MARKETS : [];
  }

  /** Answers a card that asks which email the owner uses: its window opens there from now on. */
  async chooseWebmail(
    vorlId: string,
    messageId: string,
    choice: { provider?: string; url?: string },
  ): Promise<Message<'connect'>> {
    const card = this.#needs.store.getMessage(messageId);
    // A card of another vorl gets the same answer as a missing one, so the reply doesn't tell that
    // it exists. Whether a choice was already made isn't asked: it can be changed for as long as
    // the card is open.
    if (!card || card.vorlId !== vorlId || !isOpenWindowCard(card) || card.data.service !== 'email') {
      throw new RuntimeError("That isn't a card asking which email you use.", 404);
    }
    const provider = WEBMAIL_PROVIDERS.find(({ id }) => id === choice.provider);
    // An unknown provider is refused even if an address came with it, rather than quietly using
    // the address.
    if (choice.provider && !provider) throw new RuntimeError("That isn't an email service Vorls knows.");
    // A known provider's own address wins over one that was sent along.
    const address = provider?.url ?? choice.url;
    if (!address) throw new RuntimeError('Say which email you use.');

    // Nothing is written to the card before the address has been accepted, so after a refusal the
    // owner can choose again.
    const target = await this.websiteAccounts.target(vorlId, address);
    if (!target.ok) throw new RuntimeError(target.reason, 409);
    const { url, host, site } = target;
    // `site` is what #connectCards compares with later, so it has to come from the same target as
    // the address that the window opens.
    const chosen: Partial<ConnectCardData> = {
      provider: provider?.id ?? 'other',
      url,
      host,
      site,
      choose: false,
    };
    return this.#needs.writing.mergeMessageData(card, chosen);
  }

  #connectCards(vorlId: string, sites: string[]): void {
    const { store, writing } = this.#needs;
    for (const card of store
      .findMessages(vorlId, { kind: 'connect', status: 'open' })
      .filter(isOpenWindowCard)) {
      // One sign-in can close several cards. A card without a site yet becomes the text
      // "undefined" here, which matches no site, so it stays open until a choice is made.
      if (sites.includes(String(card.data.site))) writing.mergeMessageData(card, { status: 'connected' });
    }
  }
}

function isOpenWindowCard(card: Message): card is Message<'connect'> {
  if (card.kind !== 'connect' || card.data.status !== 'open') return false;
  // Website cards count however they are connected, others only if they go through the window. An
  // email card that is connected in another way is left alone by a sign-in.
  return card.data.service === 'website' || card.data.via === 'window';
}
