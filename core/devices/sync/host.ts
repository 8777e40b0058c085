/*
 * Hands out pairing codes, takes the phones that answer with one, and serves their exchanges of
 * changes. `startPairing` keeps a secret under its tag; `pair` finds it by that tag, opens the
 * hello with it and saves the phone with the phone's own key. From then on `exchange` checks the
 * phone and its clock, opens the box once, applies what was pushed and answers with a page of the
 * journal. Pending codes and marks of seen boxes live in memory and lose their expired entries
 * before each use. What isn't accepted ends in a `SyncError` with an HTTP status.
 */
import { randomBytes } from '../../foundation/crypto.ts';
import { SCHEMA_VERSION } from '../../foundation/storage/schema/schema.ts';
import { firstChars } from '../../foundation/text/text.ts';
import { clamp } from '../../foundation/vocabulary/clamp.ts';
import {
  fromBase64url,
  KEY_BYTES,
  openJson,
  pairingKey,
  pairingTag,
  sealJson,
  syncKey,
  toBase64url,
} from '../sealed-box.ts';
import type { SyncJournal } from './journal.ts';
import { encodePairingCode } from './pairing-code.ts';
import type { SyncPeer } from './peers.ts';
import {
  CHANGES_AT_ONCE,
  CODE_RAN_OUT,
  type ExchangeAnswer,
  type ExchangeRequest,
  exchangeContexts,
  type PairAnswer,
  type PairHello,
  PROTOCOL,
  pairContexts,
  SyncError,
} from './protocol.ts';

export interface SyncHostOptions {
  sync: SyncJournal;
  name(): string;
  /** Where phones on the local network reach this computer, each as host and port. */
  addresses(): string[];
  now?(): number;
}

export interface Pairing {
  code: string;
  expiresAt: string;
  addresses: string[];
}

export type PairedPhone = Pick<SyncPeer, 'id' | 'name' | 'pairedAt' | 'lastSyncAt'>;

const CODE_LIFE_MS = 5 * 60_000;
const CLOCK_SKEW_MS = 10 * 60_000;
const MOST_PHONES = 10;
const MOST_CHANGES = 400;

/** The computer's side: shows codes, and answers the phones that have seen one. */
export class SyncHost {
  readonly #needs: Required<SyncHostOptions>;
  readonly #pendingPairings = new Map<string, { secret: Uint8Array; until: number }>();
  /** Kept for as long as their time would pass, so that none is taken twice. */
  readonly #seenExchanges = new Map<string, { until: number }>();

  constructor(options: SyncHostOptions) {
    this.#needs = { now: Date.now, ...options };
  }

  get name(): string {
    return this.#needs.name();
  }

  /** A code that pairs one phone. */
  startPairing(ttlMs = CODE_LIFE_MS): Pairing {
    const now = this.#needs.now();
    // Only codes that have run out go. An earlier one that is still in time keeps working beside
    // the new one.
    forgetPast(this.#pendingPairings, now);
    const secret = randomBytes(24);
    this.#pendingPairings.set(pairingTag(secret), { secret, until: now + ttlMs });
    const expiresAt = new Date(now + ttlMs).toISOString();
    const addresses = this.#needs.addresses();
    const code = encodePairingCode({
      v: 1,
      a: addresses,
      s: toBase64url(secret),
      n: this.name,
      x: expiresAt,
    });
    return { code, expiresAt, addresses };
  }

  /** Takes a phone that proves it has seen a code, and answers it in a box. */
  pair({ pid, sealed }: { pid?: unknown; sealed?: unknown }): string {
    const { sync, now, addresses } = this.#needs;
    forgetPast(this.#pendingPairings, now());
    const pending = typeof pid === 'string' && this.#pendingPairings.get(pid);
    if (!pending) throw new SyncError(404, CODE_RAN_OUT);

    const key = pairingKey(pending.secret);
    const context = pairContexts(pid);
    const hello = typeof sealed === 'string' && openJson<PairHello>(key, sealed, context.request);
    if (!hello) throw new SyncError(403, "That code doesn't match.");
    // Comes before the code is used up: if this throws, for instance because ten phones are paired
    // already, the same code still works after one is removed, until it runs out.
    this.#takePhone(hello);
    this.#pendingPairings.delete(pid);

    const answer: PairAnswer = {
      ok: true,
      id: sync.deviceId(),
      name: this.name,
      addresses: addresses(),
      protocol: PROTOCOL,
      schema: SCHEMA_VERSION,
    };
    return sealJson(key, answer, context.answer);
  }

  /** Refuses whoever is no paired phone: their letter needn't even be read. */
  phoneOf(deviceId: string, time: number): SyncPeer & { key: Uint8Array } {
    const { sync, now } = this.#needs;
    const phone = sync.peer(deviceId);
    if (phone?.role !== 'phone' || !phone.key)
      throw new SyncError(401, "This computer doesn't know this phone. Connect it again.");
    if (!Number.isFinite(time) || Math.abs(time - now()) > CLOCK_SKEW_MS)
      throw new SyncError(401, 'The clocks on the phone and the computer are too far apart.');
    return { ...phone, key: phone.key };
  }

  /** Takes a paired phone's changes, and answers with those that it hasn't read yet. */
  exchange(deviceId: string, time: number, sealed: string): string {
    const { sync, now, addresses } = this.#needs;
    const phone = this.phoneOf(deviceId, time);
    const key = syncKey(phone.key);
    const { since, push, limit } = this.#openOnce(key, deviceId, time, sealed);
    // A missing, negative or unreadable `since` counts as 0, the start of the journal. If it is
    // past what is on record for this phone, say 80 where `pushSeq` is 50, the answer below has no
    // changes and tells the phone to start over.
    const asked = Math.max(0, Number(since) || 0);
    sync.apply(Array.isArray(push) ? push : [], deviceId);
    const respond = (page: Omit<ExchangeAnswer, 'addresses' | 'name'>) => {
      const answer: ExchangeAnswer = { ...page, addresses: addresses(), name: this.name };
      return sealJson(key, answer, exchangeContexts(deviceId, time).answer);
    };
    // No more than that, so that an answer which gets lost is given again.
    if (asked > phone.pushSeq) return respond({ changes: [], next: 0, more: true, startsOver: true });

    // The phone's wish is bounded: 5000 becomes 400, -3 becomes 1, and 0 or no number at all
    // becomes `CHANGES_AT_ONCE`.
    const page = sync.changesSince(asked, {
      skipOrigin: deviceId,
      skipAfter: phone.pushSeq,
      limit: clamp(Math.floor(Number(limit) || CHANGES_AT_ONCE), 1, MOST_CHANGES),
    });
    // Doesn't go back when a page is given again. With `pushSeq` at 120, a phone that asks from 80
    // and gets a page up to 100 leaves it at 120.
    const pushSeq = Math.max(phone.pushSeq, Math.min(page.next, sync.latestSeq()));
    sync.savePeer({ ...phone, pushSeq, lastSyncAt: new Date(now()).toISOString() });
    return respond(page);
  }

  phones(): PairedPhone[] {
    const phones = this.#needs.sync.peers('phone');
    // Picks the fields by name, so that the device key stays out of the list.
    return phones.map(({ id, name, pairedAt, lastSyncAt }) => ({ id, name, pairedAt, lastSyncAt }));
  }

  remove(id: string): void {
    this.#needs.sync.removePeer(id);
  }

  #takePhone({ did, name, dk }: PairHello): void {
    const { sync, now } = this.#needs;
    const key = deviceKeyOf(dk);
    if (!key || typeof did !== 'string' || !/^dev_[a-z0-9]{8,40}$/.test(did))
      throw new SyncError(400, "That phone sent something this computer doesn't understand.");
    // A phone that is known already may pair again at the limit, since it adds none to the count.
    if (!sync.peer(did) && this.phones().length >= MOST_PHONES)
      throw new SyncError(409, 'This computer is paired with as many phones as it can be. Remove one first.');

    // `latestSeq` is read after this. A new phone asks from 0 first, which isn't above that
    // number, so it gets a page instead of being told to start over.
    sync.enable();
    sync.savePeer({
      id: did,
      name: firstChars(String(name ?? ''), 60) || 'Phone',
      role: 'phone',
      key,
      hosts: [],
      pullSeq: 0,
      pushSeq: sync.latestSeq(),
      pairedAt: new Date(now()).toISOString(),
      lastSyncAt: null,
    });
  }

  #openOnce(key: Uint8Array, deviceId: string, time: number, sealed: string): ExchangeRequest {
    const now = this.#needs.now();
    forgetPast(this.#seenExchanges, now);
    // A box begins with twelve random bytes of its own.
    const mark = `${deviceId}.${sealed.slice(0, 16)}`;
    // The first 16 letters carry 16 × 6 = 96 bits, which are just those twelve bytes. The same box
    // sent twice therefore has the same mark, and a new box has another.
    if (this.#seenExchanges.has(mark)) throw new SyncError(409, 'That message was already received.');
    const request = openJson<ExchangeRequest>(key, sealed, exchangeContexts(deviceId, time).request);
    if (!request) throw new SyncError(403, "That message couldn't be opened.");
    // Twenty minutes, because a time that is ten minutes ahead passes `phoneOf` until ten minutes
    // after it. Set only once the box has opened, so an unreadable one leaves no mark.
    this.#seenExchanges.set(mark, { until: now + 2 * CLOCK_SKEW_MS });

    if (request.protocol !== PROTOCOL)
      throw new SyncError(426, 'The phone and the computer need the same version of Kelvo Vorls.');
    return request;
  }
}

/**
 * A key that is missing, misspelt or not 32 bytes long gives null, which `#takePhone` answers with
 * 400.
 */
function deviceKeyOf(text: string): Uint8Array | null {
  try {
    const key = fromBase64url(text);
    return key.length === KEY_BYTES ? key : null;
  } catch {
    return null;
  }
}

/**
 * An entry still counts at the very millisecond of its `until`. Deleting from a Map while looping
 * over it is allowed in JavaScript.
 */
function forgetPast(kept: Map<string, { until: number }>, now: number): void {
  for (const [name, { until }] of kept) if (until < now) kept.delete(name);
}
