/*
 * Ties each row of learning_offers to the suggestion card that shows it in the chat. Opening an
 * offer posts the card and saves the row with that message's id, and the id is how an answer on
 * the card finds its offer again. An answer moves the row on through finish, which stamps the time
 * and saves the whole row. Since cards can be answered on another device, reconcile has to compare
 * open rows with their cards to catch up.
 */
import type { Clock } from '../../foundation/clock.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { SuggestionCardData } from '../../foundation/vocabulary/cards/suggestion-card.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';

export interface Offer {
  vorlId: string;
  kind: 'rule' | 'playbook';
  /** "<tool>|<app>" for a rule, the project's id for a playbook. */
  key: string;
  /** `accepted` is a playbook that is still to be written. */
  state: 'open' | 'accepted' | 'done' | 'dismissed' | 'failed';
  /**
   * How often this was offered so far; the caller carries the count over, because save replaces
   * the row.
   */
  asks: number;
  /** Attempts at writing the playbook. */
  tries: number;
  messageId: string | null;
  /**
   * ISO text from toISOString, so sorting or comparing it as a string follows time.
   */
  askedAt: string;
  /**
   * Null until the first finish. Each finish stamps it anew, so an accepted playbook gets a later
   * time once it is written or given up.
   */
  answeredAt: string | null;
}

/**
 * Leaves out the three fields that open sets itself, so a caller can't hand in a card with another
 * status or kind.
 */
type OfferedCard = Omit<SuggestionCardData, 'status' | 'learn' | 'dismissLabel'>;

export interface OfferCardsOptions {
  store: Store;
  clock: Clock;
  writing: Pick<Writing, 'postMessage' | 'mergeMessageData'>;
}

/**
 * The aliases turn column names into the fields of Offer; each reader adds its own WHERE.
 */
const OFFERS = `SELECT vorl_id AS vorlId, kind, key, state, asks, tries, message_id AS messageId, asked_at AS askedAt,
  answered_at AS answeredAt FROM learning_offers`;

/** What was offered, on which card, and how it was answered. Cards travel between devices; offers don't. */
export class OfferCards {
  readonly #needs: OfferCardsOptions;

  constructor(options: OfferCardsOptions) {
    this.#needs = options;
  }

  find(vorlId: string, kind: Offer['kind'], key: string): Offer | undefined {
    return this.#needs.store.db.get<Offer>(
      `${OFFERS} WHERE vorl_id = ? AND kind = ? AND key = ?`,
      vorlId,
      kind,
      key,
    );
  }

  /** Newest first. */
  latest(vorlId: string, kind: Offer['kind'], limit: number): Offer[] {
    const sql = `${OFFERS} WHERE vorl_id = ? AND kind = ? ORDER BY asked_at DESC LIMIT ?`;
    return this.#needs.store.db.all<Offer>(sql, vorlId, kind, limit);
  }

  /** Of all vorls, oldest first. */
  inState(state: Offer['state']): Offer[] {
    return this.#needs.store.db.all<Offer>(`${OFFERS} WHERE state = ? ORDER BY asked_at`, state);
  }

  /**
   * Asks the card too, not just the row. A card already answered elsewhere, or one that no longer
   * exists, doesn't block a new offer even while its row still says open.
   */
  hasOpenCard(vorlId: string): boolean {
    return this.inState('open').some(
      (offer) => offer.vorlId === vorlId && this.#cardOf(offer)?.data.status === 'open',
    );
  }

  open(offer: Pick<Offer, 'vorlId' | 'kind' | 'key' | 'asks'>, text: string, card: OfferedCard): void {
    const { store, clock, writing } = this.#needs;
    // Card and row are written together. A card without its row could be answered, but answered
    // would find no offer for it.
    store.transaction(() => {
      // The fixed fields come after the spread, so they win over anything in the card.
      const data: SuggestionCardData = {
        ...card,
        dismissLabel: 'Not now',
        status: 'open',
        learn: offer.kind,
      };
      const { id } = writing.postMessage({ vorlId: offer.vorlId, kind: 'suggestion', text, data });
      this.save({
        ...offer,
        state: 'open',
        tries: 0,
        messageId: id,
        askedAt: clock.now().toISOString(),
        answeredAt: null,
      });
    });
  }

  /** Notes the owner's answer on a card, where the offer was made on this device. */
  answered({ id }: Message, answer: 'accepted' | 'dismissed'): void {
    // Looks among open offers only, so a second answer on the same card changes nothing, and
    // neither does a card whose offer isn't known here.
    const offer = this.inState('open').find(({ messageId }) => messageId === id);
    // An accepted rule is done at once, while an accepted playbook stays accepted until it is
    // written. A dismissal is stored as dismissed for both kinds.
    if (offer) this.finish(offer, answer === 'accepted' && offer.kind === 'rule' ? 'done' : answer);
  }

  /** Takes in the answers that were given on another device. */
  reconcile(): void {
    // The rows are read into an array first, so changing their state inside the loop doesn't
    // disturb it.
    for (const offer of this.inState('open')) {
      const card = this.#cardOf(offer);
      const status = card?.data.status;
      if (card && (status === 'accepted' || status === 'dismissed')) this.answered(card, status);
    }
  }

  /** With `doneLabel` its card says how it ended. */
  finish(offer: Offer, state: Offer['state'], doneLabel?: string): void {
    const { store, clock, writing } = this.#needs;
    store.transaction(() => {
      this.save({ ...offer, state, answeredAt: clock.now().toISOString() });
      // Without a label, or when the card is gone, the new state is still saved and only the card
      // stays as it was.
      const card = doneLabel && this.#cardOf(offer);
      if (card) writing.mergeMessageData(card, { doneLabel });
    });
  }

  /**
   * Writes all nine columns each time, so a caller must pass the full offer with its changes
   * spread over it, or older values are lost.
   */
  save({ vorlId, kind, key, state, asks, tries, messageId, askedAt, answeredAt }: Offer): void {
    this.#needs.store.db.run(
      `INSERT OR REPLACE INTO learning_offers (vorl_id, kind, key, state, asks, tries, message_id, asked_at, answered_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      vorlId,
      kind,
      key,
      state,
      asks,
      tries,
      messageId,
      askedAt,
      answeredAt,
    );
  }

  #cardOf({ messageId }: Offer): Message<'suggestion'> | null {
    // A message of any other kind counts as no card, which lets callers read suggestion data
    // without checking again.
    const card = this.#needs.store.getMessage(messageId ?? '');
    return card?.kind === 'suggestion' ? card : null;
  }
}
