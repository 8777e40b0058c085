import type { Clock } from '../../foundation/clock.ts';
import { randomWhole } from '../../foundation/crypto.ts';
import type { Store } from '../../foundation/storage/store.ts';

const CODE_MS = 30 * 60_000;
/** Anybody in the workspace can write to the vorl. */
const MOST_WRONG_CODES = 5;

export interface SlackUser {
  id: string;
  name: string;
}

/** Who in Slack is the owner, how they prove it, and where they are reached. */
export class SlackLink {
  readonly #store: Store;
  readonly #clock: Clock;
  readonly #fixedId: string | null;

  /** With a `fixedId` that user is the owner, and nobody pairs. */
  constructor({ store, clock }: { store: Store; clock: Clock }, fixedId: string | null = null) {
    this.#store = store;
    this.#clock = clock;
    this.#fixedId = fixedId;
  }

  owner(): SlackUser | null {
    const { id, name } = this.#store.getKvRecord('slack.owner');
    const paired = typeof id === 'string' && typeof name === 'string' ? { id, name } : null;
    if (!this.#fixedId || paired?.id === this.#fixedId) return paired;
    return { id: this.#fixedId, name: this.#fixedId };
  }

  /** Takes the place of the one before. */
  newPairingCode(): string {
    const code = String(randomWhole(100_000, 1_000_000));
    const expiresAt = this.#clock.now().getTime() + CODE_MS;
    this.#store.setKvJson('slack.pairing', { code, expiresAt });
    return code;
  }

  /** Null when none is open. */
  pairingCode(): string | null {
    const { code, expiresAt } = this.#store.getKvRecord('slack.pairing');
    return typeof code === 'string' && Number(expiresAt) > this.#clock.now().getTime() ? code : null;
  }

  /** Whether that is the open code. One that others guess at is open no longer. */
  isPairingCode(text: string): boolean {
    const code = this.pairingCode();
    if (code === null || text === code) return text === code;
    if (/^\d{6}$/.test(text)) this.#countWrongCode();
    return false;
  }

  pair(user: SlackUser, conversation: string): void {
    this.#store.transaction(() => {
      this.#store.setKvJson('slack.owner', user);
      this.#store.deleteKv('slack.pairing');
      this.keepConversation(user.id, conversation);
    });
  }

  unpair(): void {
    for (const key of ['slack.owner', 'slack.dm', 'slack.dmUser']) this.#store.deleteKv(key);
  }

  /** The direct messages with that user; never those with an earlier owner. */
  conversationWith(userId: string): string | null {
    return this.#store.getKv('slack.dmUser') === userId ? this.#store.getKv('slack.dm') : null;
  }

  keepConversation(userId: string, conversation: string): void {
    this.#store.transaction(() => {
      this.#store.setKv('slack.dm', conversation);
      this.#store.setKv('slack.dmUser', userId);
    });
  }

  /** Whether cards go to Slack. Once the vorl is deleted whose cards they are, those of the next one take the owner's word. */
  notifies(): boolean {
    const [vorl] = this.#store.listVorls();
    const chosen = this.#store.getKv('slack.vorl') ?? vorl?.id;
    if (chosen) this.#store.setKv('slack.vorl', chosen);
    return this.#store.getKv('slack.notify') !== '0' && chosen === vorl?.id;
  }

  setNotify(on: boolean): void {
    this.#store.setKv('slack.notify', on ? '1' : '0');
    this.#store.deleteKv('slack.vorl');
  }

  #countWrongCode(): void {
    const { wrong, ...pairing } = this.#store.getKvRecord('slack.pairing');
    const guesses = Number(wrong ?? 0) + 1;
    if (guesses < MOST_WRONG_CODES) this.#store.setKvJson('slack.pairing', { ...pairing, wrong: guesses });
    else this.#store.deleteKv('slack.pairing');
  }
}
