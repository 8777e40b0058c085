import type { Clock } from '../../foundation/clock.ts';
import { DAY_MS } from '../../foundation/clock.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { normalName } from './chat-text.ts';
import { recentSends } from './send-limits.ts';

const SEEN_MS = 30 * DAY_MS;
const MOST_SEEN = 300;

export interface WhatsAppSettings {
  enabled: boolean;
  /** When the owner last accepted the risk. */
  acknowledgedAt: string | null;
  muted: string[];
}

type Kept = 'settings' | 'seen' | 'sends';

/** What is stored of a vorl's WhatsApp: its switch, the chats it saw lately, when it sent. No message is. */
export class WhatsAppRecords {
  readonly #store: Store;
  readonly #clock: Clock;

  constructor({ store, clock }: { store: Store; clock: Clock }) {
    this.#store = store;
    this.#clock = clock;
  }

  settings(vorlId: string): WhatsAppSettings {
    const { enabled, acknowledgedAt, muted } = this.#store.getKvRecord(keyOf(vorlId, 'settings'));
    const acknowledged = typeof acknowledgedAt === 'string' ? acknowledgedAt : null;
    return {
      enabled: enabled === true && acknowledged !== null,
      acknowledgedAt: acknowledged,
      muted: Array.isArray(muted) ? muted.filter((name) => typeof name === 'string') : [],
    };
  }

  changeSettings(vorlId: string, change: Partial<WhatsAppSettings>): void {
    this.#write(vorlId, 'settings', { ...this.settings(vorlId), ...change });
  }

  /** The chats that the vorl listed, read or messaged lately. */
  known(vorlId: string): string[] {
    return [...this.#seen(vorlId).keys()];
  }

  markSeen(vorlId: string, chats: string[]): void {
    const seen = this.#seen(vorlId);
    for (const chat of chats) seen.set(normalName(chat), this.#clock.now().toISOString());
    const newestFirst = [...seen].sort(([, a], [, b]) => b.localeCompare(a));
    this.#write(vorlId, 'seen', Object.fromEntries(newestFirst.slice(0, MOST_SEEN)));
  }

  sends(vorlId: string): number[] {
    return this.#store.getKvList(keyOf(vorlId, 'sends')).filter((time) => typeof time === 'number');
  }

  recordSend(vorlId: string): void {
    const now = this.#clock.now().getTime();
    this.#write(vorlId, 'sends', [...recentSends(this.sends(vorlId), now), now]);
  }

  forget(vorlId: string, kept: Kept[] = ['settings', 'seen', 'sends']): void {
    for (const what of kept) this.#store.deleteKv(keyOf(vorlId, what));
  }

  #seen(vorlId: string): Map<string, string> {
    const since = this.#clock.now().getTime() - SEEN_MS;
    const entries = Object.entries(this.#store.getKvRecord(keyOf(vorlId, 'seen')));
    return new Map(
      entries.flatMap(([name, at]) => (Date.parse(String(at)) > since ? [[name, String(at)]] : [])),
    );
  }

  #write(vorlId: string, what: Kept, value: object): void {
    this.#store.setKvJson(keyOf(vorlId, what), value);
  }
}

const keyOf = (vorlId: string, what: Kept) => `whatsapp.${vorlId}.${what}`;
