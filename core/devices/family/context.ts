import type { Clock } from '../../foundation/clock.ts';
import type { EventBus } from '../../foundation/events.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { Vault } from '../../foundation/storage/vault.ts';
import { firstChars } from '../../foundation/text/text.ts';
import type { Owner } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import { fetchHttp, type HttpRequester } from '../http-text.ts';
import { Links, type StoredLink } from './links/links.ts';
import { DEFAULT_RELAY, FamilyRelayClient } from './relay/client.ts';
import {
  type FamilyMessage,
  LONGEST,
  openFamilyMessage,
  sealFamilyMessage,
  type Way,
} from './relay/messages.ts';
import { RelayPace } from './relay/pace.ts';
import { ReminderRows } from './reminders/reminder-rows.ts';

export interface FamilyDeviceOptions {
  /** Where this device's invitations wait. A child's device takes the address from the code. */
  familyRelay?: string;
  familyHttp?: HttpRequester;
  deviceName?: () => string;
  appVersion?: string;
}

export interface FamilyOptions {
  store: Store;
  bus: EventBus;
  clock: Clock;
  log: Logger;
  vault: Vault;
  writing: Pick<Writing, 'postMessage'>;
  /** When the owner last wrote or looked. */
  lastActiveAt(): string | null;
}

/** What the guardian's side and the child's side both stand on. */
export class FamilyContext {
  readonly store: Store;
  readonly clock: Clock;
  readonly writing: FamilyOptions['writing'];
  readonly links: Links;
  readonly reminders: ReminderRows;
  readonly pace: RelayPace;
  readonly appVersion: string;
  /** While it is, what the relay still answers counts as never heard: the store may be closed by then. */
  isStopped = false;
  readonly #bus: EventBus;
  readonly #device: FamilyDeviceOptions;

  constructor(
    { store, bus, clock, vault, writing, lastActiveAt }: FamilyOptions,
    device: FamilyDeviceOptions,
  ) {
    this.store = store;
    this.clock = clock;
    this.writing = writing;
    this.links = new Links(store, vault, device.familyRelay ?? DEFAULT_RELAY);
    this.reminders = new ReminderRows(store.db);
    this.pace = new RelayPace(clock, lastActiveAt);
    this.appVersion = firstChars(device.appVersion ?? '', LONGEST.appVersion);
    this.#bus = bus;
    this.#device = device;
  }

  get owner(): Owner | undefined {
    return this.store.listOwners()[0];
  }

  get timeZone(): string {
    return this.owner?.timezone || 'UTC';
  }

  get deviceName(): string {
    return firstChars(this.#device.deviceName?.() ?? 'A device', LONGEST.name);
  }

  /** `family` for what the family's screens show, `policy` for the limits of this device. */
  announce(...changed: ('family' | 'policy')[]): void {
    const { owner } = this;
    if (!owner) return;
    for (const what of changed) this.#bus.emit({ type: 'owner.updated', ownerId: owner.id, what });
  }

  async send(way: Way, message: FamilyMessage, relay = this.links.notes(way.linkId).relay): Promise<void> {
    await this.#client(relay).put(way.mailbox, sealFamilyMessage(way, message));
  }

  /** What is new and genuine in the link's mailbox. It stays new until `links.readUpTo` is told. */
  async receive({ id, cursor }: StoredLink, way: Way) {
    const { relay, epoch } = this.links.notes(id);
    const { bodies, ...place } = await this.#client(relay).get(way.mailbox, cursor, epoch);
    return { messages: bodies.flatMap((body) => openFamilyMessage(way, body) ?? []), place };
  }

  deleteLink(id: string): void {
    this.links.delete(id);
    this.pace.forget(id);
    this.announce('family', 'policy');
  }

  #client(relay: string): FamilyRelayClient {
    const { familyHttp = fetchHttp } = this.#device;
    return new FamilyRelayClient(async (url, request) => {
      const answer = await familyHttp(url, request);
      if (this.isStopped) throw new Error('Kelvo has stopped.');
      return answer;
    }, relay);
  }
}
