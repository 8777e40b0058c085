// The links of this device as they are stored: one for each child on a guardian's, at most one on a child's.

import { bytesToHex, randomBytes } from '../../../foundation/crypto.ts';
import type { Store } from '../../../foundation/storage/store.ts';
import type { Vault } from '../../../foundation/storage/vault.ts';
import { isRecord, recordIn } from '../../../foundation/text/json.ts';
import { fromBase64url, toBase64url } from '../../sealed-box.ts';
import { FamilyError, type FamilyPolicy } from '../policy.ts';
import { type FamilyStatus, helloWay, linkWays, type ReminderEvent, type Way } from '../relay/messages.ts';

export interface StoredLink {
  id: string;
  /** What this device is to the other. */
  role: 'guardian' | 'child';
  peerName: string;
  /** The link's secret, sealed; empty while an invitation waits. */
  key: string;
  /** The invitation's secret, sealed; null once it is used. */
  invite: string | null;
  inviteExpiresAt: string | null;
  /** How far this device has read its mailbox. */
  cursor: number;
  lastSeenAt: string | null;
  createdAt: string;
  /** Null on a child's device until the first one has come. */
  policy: FamilyPolicy | null;
  status: FamilyStatus | null;
}

export interface LinkNotes {
  relay: string;
  epoch?: string;
  /** The name of the child's device. */
  device?: string;
  /** The version that the guardian sent last, and when. */
  pushedV?: number;
  pushedAt?: number;
  /** When the child sent its last status, and what that said. */
  statusAt?: number;
  statusSig?: string;
  /** The time that the last status bore. The next bears a later one, whatever the clock says. */
  statusStamp?: number;
  events?: ReminderEvent[];
}

type LinkRow = Omit<StoredLink, 'policy' | 'status'> & { state: string };

/** A device without any of its own is under the limits of the child's other ones. */
const LINKS = `SELECT * FROM (
  SELECT id, role, peer_name AS peerName, key, invite, invite_expires_at AS inviteExpiresAt, cursor,
    last_seen_at AS lastSeenAt, created_at AS createdAt, state_json AS state FROM family_links
  UNION ALL SELECT id, 'child', peer_name, '', NULL, NULL, 0, updated_at, created_at, state_json FROM family_limits
    WHERE NOT EXISTS (SELECT 1 FROM family_links))`;

export const newFamilyId = (prefix: 'fam' | 'rem'): string => `${prefix}_${bytesToHex(randomBytes(6))}`;

export class Links {
  readonly #store: Store;
  readonly #vault: Vault;
  /** Where new invitations wait. */
  readonly relay: string;

  constructor(store: Store, vault: Vault, relay: string) {
    this.#store = store;
    this.#vault = vault;
    this.relay = relay;
  }

  /** Oldest first. */
  all(): StoredLink[] {
    return this.#store.db.all<LinkRow>(`${LINKS} ORDER BY createdAt, id`).map(linkFromRow);
  }

  /** Those that this device takes to the relay itself */
  ids(): string[] {
    const rows = this.#store.db.all<{ id: string }>('SELECT id FROM family_links ORDER BY created_at, id');
    return rows.map(({ id }) => id);
  }

  get(id: string): StoredLink | null {
    const row = this.#store.db.get<LinkRow>(`${LINKS} WHERE id = ?`, id);
    return row ? linkFromRow(row) : null;
  }

  require(id: string): StoredLink {
    const link = this.get(id);
    if (!link) throw new FamilyError("That link isn't here any more.", 404);
    return link;
  }

  /** The policy that this device is under. */
  policyInForce(): FamilyPolicy | null {
    return this.all().find(({ role, policy }) => role === 'child' && policy)?.policy ?? null;
  }

  add(link: Pick<StoredLink, 'id' | 'role' | 'peerName' | 'createdAt'>, notes: LinkNotes): void {
    const { id, role, peerName, createdAt } = link;
    this.#store.db.run(
      "INSERT INTO family_links (id, role, peer_name, key, created_at) VALUES (?, ?, ?, '', ?)",
      ...[id, role, peerName, createdAt],
    );
    this.#store.setKvJson(notesKey(id), notes);
  }

  /** From now on only this invitation's mailbox is read. */
  setInvitation(id: string, secret: Uint8Array, expiresAt: string): void {
    this.#store.db.run(
      'UPDATE family_links SET invite = ?, invite_expires_at = ?, box_in = ?, cursor = 0 WHERE id = ?',
      ...[this.#seal(secret), expiresAt, helloWay(id, secret).mailbox.id, id],
    );
  }

  /** Ends the invitation, if there was one. */
  setSecret({ id, role }: Pick<StoredLink, 'id' | 'role'>, secret: Uint8Array): void {
    const { reads, writes } = waysFor(role, id, secret);
    this.#store.db.run(
      `UPDATE family_links SET key = ?, invite = NULL, invite_expires_at = NULL, box_in = ?, box_out = ?, cursor = 0
       WHERE id = ?`,
      ...[this.#seal(secret), reads.mailbox.id, writes.mailbox.id, id],
    );
    this.note(id, { epoch: undefined });
  }

  setState({ id, role, peerName, policy, status }: StoredLink): void {
    const state = JSON.stringify(role === 'guardian' ? { policy, status } : policy);
    this.#store.db.run(
      'UPDATE family_links SET peer_name = ?, state_json = ? WHERE id = ?',
      peerName,
      state,
      id,
    );
  }

  heardFrom(id: string, at: Date): void {
    this.#store.db.run('UPDATE family_links SET last_seen_at = ? WHERE id = ?', at.toISOString(), id);
  }

  readUpTo({ id, cursor }: StoredLink, { next, epoch }: { next: number; epoch: string }): void {
    if (next !== cursor) this.#store.db.run('UPDATE family_links SET cursor = ? WHERE id = ?', next, id);
    if (epoch !== this.notes(id).epoch) this.note(id, { epoch });
  }

  /** Its reminders go with it, and the limits of the child's other devices. */
  delete(id: string): void {
    this.#store.transaction(() => {
      for (const table of ['family_links', 'family_limits'])
        this.#store.db.run(`DELETE FROM ${table} WHERE id = ?`, id);
      this.#store.deleteKv(notesKey(id));
    });
  }

  notes(id: string): LinkNotes {
    return { relay: this.relay, ...this.#store.getKvRecord(notesKey(id)) };
  }

  /** A link that has gone meanwhile gets none. */
  note(id: string, change: Partial<LinkNotes>): void {
    if (this.get(id)) this.#store.setKvJson(notesKey(id), { ...this.notes(id), ...change });
  }

  /** The secret in a link's `key` or `invite`. */
  open(sealed: string): Uint8Array {
    return fromBase64url(this.#vault.openText(sealed));
  }

  /** Of a link that has its secret. */
  ways({ id, role, key }: StoredLink): { reads: Way; writes: Way } {
    return waysFor(role, id, this.open(key));
  }

  #seal(secret: Uint8Array): string {
    return this.#vault.sealText(toBase64url(secret));
  }
}

export const isWaitingForHello = ({ role, key }: StoredLink): boolean => role === 'guardian' && !key;

export const isInvitationOpen = ({ invite, inviteExpiresAt }: StoredLink, now: Date): boolean =>
  invite !== null && Date.parse(inviteExpiresAt ?? '') > now.getTime();

const notesKey = (id: string) => `family.link.${id}`;

function waysFor(role: StoredLink['role'], id: string, secret: Uint8Array) {
  const { toChild, toGuardian } = linkWays(id, secret);
  return role === 'child' ? { reads: toChild, writes: toGuardian } : { reads: toGuardian, writes: toChild };
}

function linkFromRow({ state, ...link }: LinkRow): StoredLink {
  const stored = recordIn(state);
  const { policy, status } = link.role === 'guardian' ? stored : { policy: stored, status: null };
  return {
    ...link,
    policy: isRecord(policy) && typeof policy.v === 'number' ? (policy as FamilyPolicy) : null,
    status: isRecord(status) ? (status as FamilyStatus) : null,
  };
}
