// What the rest of the runtime has to do with the owner's other devices.

import { AccountService } from '../../devices/account/account-service.ts';
import { AccountClient } from '../../devices/account/client.ts';
import type { FamilyService } from '../../devices/family/service.ts';
import type { HttpRequester } from '../../devices/http-text.ts';
import { SyncJournal } from '../../devices/sync/journal.ts';
import type { Clock } from '../../foundation/clock.ts';
import type { EventBus, RuntimeEvent } from '../../foundation/events.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { Vault } from '../../foundation/storage/vault.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Task, Vorl } from '../../foundation/vocabulary/records.ts';

export interface AccountOptions {
  /** What the owner's other devices call this one. Asked only when it is needed. */
  deviceName?: () => string;
  account?: { url?: string; http?: HttpRequester; kdfIterations?: number; everyMs?: number };
}

export interface InStepOptions {
  store: Store;
  bus: EventBus;
  clock: Clock;
  log: Logger;
  vault: Vault;
  family: FamilyService;
  /** Each ends the work of one whose rows are gone, and removes what it left. */
  forgetVorl(vorlId: string): Promise<void>;
  forgetGroup(groupId: string): Promise<void>;
  /** Each is told of every change, wherever it was made. */
  projectChanged(task: Task): void;
  vorlChanged(vorl: Vorl): void;
}

/** The events that tell of no row which travels. */
const STAYS_HERE = /^(vorl\.typing|activity\.|approval\.)/;

/** Builds the journal and the account, and has each side hear of the other's changes. */
export function keepInStep(needs: InStepOptions, device: AccountOptions) {
  const { bus, log, forgetVorl, forgetGroup, projectChanged, vorlChanged } = needs;
  const { deviceName = () => 'A device', account: { url, http, ...pace } = {} } = device;

  const sync: SyncJournal = new SyncJournal({
    ...needs,
    keepLog: () => account.status().email !== null,
    async cleared(vorlIds, groupIds) {
      await Promise.all([...vorlIds.map(forgetVorl), ...groupIds.map(forgetGroup)]);
    },
  });
  const client = new AccountClient(url, http);
  const account = new AccountService({ ...needs, ...pace, sync, client, deviceName });

  function clearOut(what: string, vorlId: string, forget: (id: string) => Promise<void>): void {
    forget(vorlId).catch((error) =>
      log.warn(`couldn't clear out a ${what} another device deleted`, { vorlId, error: errorMessage(error) }),
    );
  }

  bus.subscribe((event) => {
    if (event.type === 'task.updated') projectChanged(event.task);
    if (event.type === 'vorl.updated') vorlChanged(event.vorl);
    if (isFromHere(event)) account.poke();
    else if (event.type === 'vorl.deleted') clearOut('vorl', event.vorlId, forgetVorl);
    else if (event.type === 'group.deleted') clearOut('group', event.vorlId, forgetGroup);
  });
  return { sync, account };
}

const isFromHere = (event: RuntimeEvent) =>
  !('synced' in event && event.synced) && !STAYS_HERE.test(event.type);
