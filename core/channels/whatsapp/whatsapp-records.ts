/*
 * Keeps a vorl's WhatsApp switch, its muted names and its send times in the key-value store, under
 * one key for each kind of record. What is read back is checked by type and falls back to off,
 * null or an empty list. A write replaces the whole record, so the methods that change one read it
 * first.
 */
import type { Clock } from '../../foundation/clock.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { recentSends } from './send-limits.ts';

export interface WhatsAppSettings {
  enabled: boolean;
  /** When the owner last accepted the risk. */
  acknowledgedAt: string | null;
  muted: string[];
}

/** What it has `seen` only earlier versions kept. */
type Kept = 'settings' | 'seen' | 'sends';

/** What is stored of a vorl's WhatsApp: its switch, and when it sent. No message is. */
export class WhatsAppRecords {
  readonly #store: Store;
  readonly #clock: Clock;

  constructor({ store, clock }: { store: Store; clock: Clock }) {
    this.#store = store;
    this.#clock = clock;
  }

  settings(vorlId: string): WhatsAppSettings {
    const { enabled, acknowledgedAt, muted } = this.#store.getKvRecord(keyOf(vorlId, 'settings'));
    // A switch counts only with an acceptance: a stored `enabled: true` without a time in text
    // reads as `enabled: false`.
    const acknowledged = typeof acknowledgedAt === 'string' ? acknowledgedAt : null;
    return {
      enabled: enabled === true && acknowledged !== null,
      acknowledgedAt: acknowledged,
      muted: Array.isArray(muted) ? muted.filter((name) => typeof name === 'string') : [],
    };
  }

  changeSettings(vorlId: string, change: Partial<WhatsAppSettings>): void {
    // Merging over what is stored lets a change of `muted` alone leave the switch as it was.
    this.#write(vorlId, 'settings', { ...this.settings(vorlId), ...change });
  }

  sends(vorlId: string): number[] {
    return this.#store.getKvList(keyOf(vorlId, 'sends')).filter((time) => typeof time === 'number');
  }

  recordSend(vorlId: string): void {
    const now = this.#clock.now().getTime();
    this.#write(vorlId, 'sends', [...recentSends(this.sends(vorlId), now), now]);
  }

  forget(vorlId: string): void {
    for (const what of ['settings', 'seen', 'sends'] as const) this.#store.deleteKv(keyOf(vorlId, what));
  }

  #write(vorlId: string, what: Kept, value: object): void {
    this.#store.setKvJson(keyOf(vorlId, what), value);
  }
}

const keyOf = (vorlId: string, what: Kept) => `whatsapp.${vorlId}.${what}`;
