import { fromBase64, toBase64 } from '../../foundation/crypto.ts';
import type { Database } from '../../foundation/storage/database.ts';
import { parseJsonOr } from '../../foundation/storage/row-mapping.ts';
import type { Vault } from '../../foundation/storage/vault.ts';

/** A device that this one is paired with. */
export interface SyncPeer {
  id: string;
  name: string;
  role: 'phone' | 'computer';
  /** Null when the vault can't open it any more: such a device can only be removed. */
  key: Uint8Array | null;
  /** Where a computer was reached, each as host and port. */
  hosts: string[];
  /** How far this device has read the other's journal. */
  pullSeq: number;
  /** How far the other may have read this device's journal. */
  pushSeq: number;
  pairedAt: string;
  lastSyncAt: string | null;
}

export type KeyedPeer = SyncPeer & { key: Uint8Array };

export type Sealer = Pick<Vault, 'sealText' | 'openText'>;

type StoredPeer = Omit<SyncPeer, 'key' | 'hosts'> & { key: string; hosts: string };

const SELECT_PEERS = `
  SELECT id, name, iif(role = 'computer', role, 'phone') AS role, key, hosts_json AS hosts, pull_seq AS pullSeq,
    push_seq AS pushSeq, paired_at AS pairedAt, last_sync_at AS lastSyncAt
  FROM sync_peers ORDER BY paired_at, id`;

/** In the order in which they were paired. */
export function readPeers(db: Database, vault: Sealer): SyncPeer[] {
  return db
    .all<StoredPeer>(SELECT_PEERS)
    .map((peer) => ({ ...peer, key: openKey(vault, peer.key), hosts: parseJsonOr(peer.hosts, []) }));
}

/** A device that is saved again keeps its role and the time when it was first paired. */
export function writePeer(db: Database, vault: Sealer, peer: KeyedPeer): void {
  db.run(
    `INSERT INTO sync_peers (id, name, role, key, hosts_json, pull_seq, push_seq, paired_at, last_sync_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT (id) DO UPDATE SET name = excluded.name, key = excluded.key, hosts_json = excluded.hosts_json,
       pull_seq = excluded.pull_seq, push_seq = excluded.push_seq, last_sync_at = excluded.last_sync_at`,
    peer.id,
    peer.name,
    peer.role,
    vault.sealText(toBase64(peer.key)),
    JSON.stringify(peer.hosts),
    peer.pullSeq,
    peer.pushSeq,
    peer.pairedAt,
    peer.lastSyncAt,
  );
}

function openKey(vault: Sealer, sealed: string): Uint8Array | null {
  try {
    return fromBase64(vault.openText(sealed));
  } catch {
    return null;
  }
}
