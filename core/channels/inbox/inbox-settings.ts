import { RuntimeError } from '../../foundation/errors.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { CLOCK_TIME, inQuietHours } from '../../foundation/text/local-time.ts';
import type { InboxStore } from './inbox-store.ts';
import { DEFAULT_INBOX_SETTINGS, type InboxSettingsRecord } from './inbox-types.ts';

export class InboxError extends RuntimeError {
  override readonly name = 'InboxError';
}

export const URGENT_ONLY_NOTE = "you asked me to tell you only what's urgent";

export interface InboxSettingsOptions {
  store: Store;
  records: InboxStore;
  family: { quietNow(): boolean };
}

/** What each vorl's owner has set. It is held in memory, so that an inbox that is off costs the tick nothing. */
export class InboxSettings {
  readonly #needs: InboxSettingsOptions;
  readonly #byVorl: Map<string, InboxSettingsRecord>;

  constructor(options: InboxSettingsOptions) {
    this.#needs = options;
    this.#byVorl = options.records.allSettings();
  }

  of(vorlId: string): InboxSettingsRecord {
    return this.#byVorl.get(vorlId) ?? DEFAULT_INBOX_SETTINGS;
  }

  /** The vorls whose inbox is on. */
  watching(): string[] {
    return [...this.#byVorl].filter(([, { enabled }]) => enabled).map(([vorlId]) => vorlId);
  }

  change(vorlId: string, change: Partial<InboxSettingsRecord>, now: Date): InboxSettingsRecord {
    const { quietHours } = change;
    if (quietHours && !(CLOCK_TIME.test(quietHours.start) && CLOCK_TIME.test(quietHours.end)))
      throw new InboxError('Quiet hours are two times, like 21:00 and 08:00.');
    const settings = { ...this.of(vorlId), ...change };
    this.#needs.records.saveSettings(vorlId, settings, now.toISOString());
    this.#byVorl.set(vorlId, settings);
    return settings;
  }

  /** By the owner's own hours or by a guardian's. */
  inQuietHours(vorlId: string, now: Date): boolean {
    return (
      this.#needs.family.quietNow() || inQuietHours(now, this.timeZone(vorlId), this.of(vorlId).quietHours)
    );
  }

  /** The lowest importance that earns a flag. */
  threshold(vorlId: string): number {
    return this.of(vorlId).sensitivity === 'urgent' ? 3 : 2;
  }

  timeZone(vorlId: string): string {
    const { store } = this.#needs;
    return store.ownerOfVorl(vorlId)?.timezone || 'UTC';
  }

  forget(vorlId: string): void {
    this.#byVorl.delete(vorlId);
  }
}
