import type { Clock } from '../../foundation/clock.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { Vault } from '../../foundation/storage/vault.ts';
import { redact } from '../../foundation/text/sensitive-data.ts';
import { errorMessage, firstChars, truncate } from '../../foundation/text/text.ts';
import type { InboxSettings } from './inbox-settings.ts';
import type { InboxStore } from './inbox-store.ts';

/** What every part of the inbox stands on. */
export interface InboxContext {
  store: Store;
  vault: Vault;
  clock: Clock;
  log: Logger;
  records: InboxStore;
  settings: InboxSettings;
}

/** A failure as it may be stored, shown and logged. Secrets go before the cut, which could leave half of one. */
export function failureText({ vault }: InboxContext, vorlId: string, error: unknown, length = 120): string {
  return truncate(redact(firstChars(errorMessage(error), 2000), vault.values(vorlId)), length);
}
