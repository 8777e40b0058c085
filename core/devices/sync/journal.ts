import type { Clock } from '../../foundation/clock.ts';
import type { EventBus } from '../../foundation/events.ts';
import { newId } from '../../foundation/identifiers.ts';
import type { Database, Row } from '../../foundation/storage/database.ts';
import { keepOneOwner } from '../../foundation/storage/one-owner.ts';
import { SYNCED_TABLES, type SyncedTable } from '../../foundation/storage/schema/sync-triggers.ts';
import type { Store } from '../../foundation/storage/store.ts';
import {
  type ChangedRows,
  type ChangePage,
  inOrderOfApplying,
  isSyncedTable,
  newerChange,
  type Stamp,
  type SyncChange,
} from './changes.ts';
import { inOne } from './in-one.ts';
import { type KeyedPeer, readPeers, type Sealer, type SyncPeer, writePeer } from './peers.ts';
import { SyncedRows, type WrittenRow } from './rows.ts';

export interface SyncJournalOptions {
  store: Store;
  bus: EventBus;
  clock: Clock;
  vault: Sealer;
  /** Whether an account needs the journal when no device is paired. */
  keepLog(): boolean;
  /** Ends the work of vorls and groups whose rows have just been cleared away, and removes what they left. */
  cleared(vorlIds: string[], groupIds: string[]): Promise<void>;
}

export interface PageOptions {
  limit?: number;
  /** Leaves out what came from there… */
  skipOrigin?: string;
  /** …after this place in the journal. A device that pairs anew needs back what it sent before. */
  skipAfter?: number;
}

/** The setting that holds this device's name among the others. */
export const DEVICE_ID = 'sync.device';

/** One line of the journal. */
type Entry = Omit<SyncChange, 'row'> & { seq: number };

/** What is known of a row's last change. */
type Known = Stamp & Pick<SyncChange, 'op'> & { origin: string | null };

/** A page ends before it grows longer than this, as JSON; a single longer change travels alone. */
const PAGE_CHARACTERS = 1_500_000;

/** Their ids are never used again, so what was deleted stays so, whoever changed it since without knowing. */
const GONE_FOR_GOOD: ReadonlySet<SyncedTable> = new Set([
  'vorls',
  'chat_groups',
  'messages',
  'notes',
  'rules',
  'routines',
  'tasks',
  'documents',
  'read_marks',
]);

/** The database's triggers leave `by` and `n` empty; the statement is given this device's id. */
const STAMP = 'at, ifnull(by, ?) AS by, ifnull(n, seq) AS n';

/**
 * The journal of what changed in the tables that travel. It hands out the changes since a place, takes those of other
 * devices, where the later edit of a row wins, and knows the paired devices.
 */
export class SyncJournal {
  readonly #needs: SyncJournalOptions;
  readonly #db: Database;
  readonly #rows: SyncedRows;

  constructor(options: SyncJournalOptions) {
    this.#needs = options;
    this.#db = options.store.db;
    this.#rows = new SyncedRows(options.store);
  }

  deviceId(): string {
    const { store } = this.#needs;
    const known = store.getKv(DEVICE_ID);
    if (known) return known;
    const id = newId('dev');
    store.setKv(DEVICE_ID, id);
    return id;
  }

  get enabled(): boolean {
    return this.#isOn('enabled');
  }

  /** Journals every change from now on, after all rows that are there already. */
  enable(): void {
    if (this.enabled) return;
    this.#db.transaction(() => {
      if (!this.#isOn('baselined')) this.#journalEveryRow();
      this.#switch('baselined', true);
      this.#switch('enabled', true);
    });
  }

  disable(): void {
    this.#db.transaction(() => {
      this.#switch('enabled', false);
      this.#switch('baselined', false);
      this.#db.run('DELETE FROM sync_log');
    });
  }

  latestSeq(): number {
    return this.#db.get<{ seq: number | null }>('SELECT max(seq) AS seq FROM sync_log')?.seq ?? 0;
  }

  /** A row that was edited many times travels once in a page, as it is now. */
  changesSince(after: number, { limit = 400, skipOrigin = '', skipAfter = 0 }: PageOptions = {}): ChangePage {
    const found = this.#db.all<Entry>(
      `SELECT seq, tbl AS t, row_id AS id, op, ${STAMP} FROM sync_log
       WHERE seq > ? AND (origin IS NOT ? OR seq <= ?) ORDER BY seq LIMIT ?`,
      this.deviceId(),
      after,
      skipOrigin,
      skipAfter,
      limit + 1,
    );
    const entries = found.slice(0, limit);
    const newest = new Map(entries.map((entry) => [rowKey(entry), entry]));
    const changes: SyncChange[] = [];
    let next = after;
    let characters = 0;
    for (const entry of entries) {
      // The page may end before an owner's newer entry, and vorls can't arrive without their owner.
      const travels = entry.t === 'owners' || newest.get(rowKey(entry)) === entry;
      const change = travels ? this.#changeOf(entry) : null;
      if (change) {
        characters += JSON.stringify(change).length;
        if (changes.length > 0 && characters > PAGE_CHARACTERS) return { changes, next, more: true };
        changes.push(change);
      }
      next = entry.seq;
    }
    const more = found.length > limit;
    return { changes, next: more ? next : Math.max(next, this.latestSeq()), more };
  }

  /** How many rows were changed since that place, but for what came from there. */
  changedSince(after: number, skipOrigin: string): ChangedRows[] {
    // Beside the highest number, the other columns are those of its row.
    return this.#db.all<ChangedRows>(
      `SELECT t, op, count(*) AS rows FROM (
         SELECT tbl AS t, op, max(seq) FROM sync_log WHERE seq > ? AND origin IS NOT ? GROUP BY tbl, row_id
       ) GROUP BY t, op ORDER BY op, rows`,
      after,
      skipOrigin,
    );
  }

  /** Takes all of another device's changes or none; those that lose to a later edit here are `ignored`. */
  apply(arrived: readonly unknown[], origin: string): { applied: number; ignored: number } {
    const { clock, bus } = this.#needs;
    const changes = inOrderOfApplying(arrived, clock.now().toISOString());
    if (changes.length === 0) return { applied: 0, ignored: 0 };

    const written: (WrittenRow | null)[] = [];
    const here = this.deviceId();
    const isPhone = this.peer(origin)?.role === 'phone';
    this.#unjournalled(() => {
      this.#db.raw.exec('PRAGMA defer_foreign_keys = ON');
      for (const change of changes) {
        const { t, id, op, at, by, n, row } = change;
        const known = this.#known(change, here);
        // A child can have changed their phone's program: it takes off no limits that came in another way.
        if (t === 'family_limits' && known && known.origin !== origin && isPhone) continue;
        const both = known && this.#inOne(change, known);
        if (both) written.push(this.#asOwn(() => this.#rows.write(t, both)));
        if (both || (known && !this.#wins(change, known))) continue;
        written.push(op === 'put' ? this.#rows.write(t, row) : this.#remove(change, changes));
        this.#db.run(
          'INSERT INTO sync_log (tbl, row_id, op, at, origin, by, n) VALUES (?, ?, ?, ?, ?, ?, ?)',
          ...[t, id, op, at, origin, by, n],
        );
      }
      this.#switch('applying', false);
      keepOneOwner(this.#db);
    });
    for (const event of this.#rows.eventsOf(written.filter((row) => row !== null))) bus.emit(event);
    return { applied: written.length, ignored: changes.length - written.length };
  }

  /** From where the row's last change came; null when it was made here. */
  originOf(table: SyncedTable, id: string): string | null {
    const last = 'SELECT origin FROM sync_log WHERE tbl = ? AND row_id = ? ORDER BY seq DESC LIMIT 1';
    return this.#db.get<{ origin: string | null }>(last, table, id)?.origin ?? null;
  }

  /** What came from there counts as this device's own from now on, and so can be sent there. */
  adopt(origin: string): void {
    this.#db.run('UPDATE sync_log SET origin = NULL WHERE origin = ?', origin);
  }

  /** The other way round, for all rows of a table. */
  leaveTo(origin: string, table: SyncedTable): void {
    this.#db.run('UPDATE sync_log SET origin = ? WHERE origin IS NULL AND tbl = ?', origin, table);
  }

  /** Empties this device, so that it can take another's vorls. It is left without partners and without an account. */
  async startOver(): Promise<void> {
    const { store, cleared } = this.#needs;
    const vorlIds = store.listVorls().map(({ id }) => id);
    const groupIds = store.listGroups().map(({ id }) => id);
    this.#clearAll();
    await cleared(vorlIds, groupIds);
    // Work that was cut off may have had a last word.
    for (const id of vorlIds) store.deleteVorlCascade(id);
    for (const id of groupIds) store.deleteGroupCascade(id);
    this.enable();
  }

  /** Whether this device was emptied for another's vorls, and not all of them are here yet. */
  get awaitsVorls(): boolean {
    return this.#isOn('awaiting');
  }

  vorlsHaveCome(): void {
    if (this.#isOn('awaiting')) this.#switch('awaiting', false);
  }

  // Paired devices

  peers(role?: SyncPeer['role']): SyncPeer[] {
    return readPeers(this.#db, this.#needs.vault).filter((peer) => !role || peer.role === role);
  }

  peer(id: string): SyncPeer | null {
    return this.peers().find((peer) => peer.id === id) ?? null;
  }

  savePeer(peer: KeyedPeer): void {
    writePeer(this.#db, this.#needs.vault, peer);
  }

  /** With the last one the journal goes, unless an account needs it. */
  removePeer(id: string): void {
    this.#db.transaction(() => {
      this.#db.run('DELETE FROM sync_peers WHERE id = ?', id);
      if (this.peers().length === 0 && !this.#needs.keepLog()) this.disable();
    });
  }

  #journalEveryRow(): void {
    for (const table of SYNCED_TABLES) {
      const changedAt = this.#rows.columns(table).includes('updated_at') ? 'updated_at' : 'created_at';
      // Messages must arrive in the order in which they were written, and their row numbers count down.
      const order = table === 'messages' ? 'created_at, id' : 'rowid';
      this.#db.run(
        `INSERT INTO sync_log (tbl, row_id, op, at)
         SELECT '${table}', id, 'put', ${changedAt} FROM ${table} ORDER BY ${order}`,
      );
    }
  }

  /** Null when the row is gone: a later entry says so. */
  #changeOf({ seq: _, ...change }: Entry): SyncChange | null {
    if (!isSyncedTable(change.t)) return null;
    if (change.op === 'del') return change;
    const row = this.#rows.read(change.t, change.id);
    return row ? { ...change, row } : null;
  }

  #known({ t, id }: SyncChange, here: string): Known | undefined {
    return this.#db.get<Known>(
      `SELECT ${STAMP}, op, origin FROM sync_log WHERE tbl = ? AND row_id = ? ORDER BY 1 DESC, 2 DESC, 3 DESC LIMIT 1`,
      here,
      t,
      id,
    );
  }

  /** The row that comes of both edits, where that isn't simply the later one. */
  #inOne(change: SyncChange, known: Known): Row | null {
    const { t, id, row: arrived } = change;
    const row = this.#rows.read(t, id);
    if (!row || !arrived) return null;
    const [later, earlier] = newerChange(change, known) ? [arrived, row] : [row, arrived];
    const both = inOne(t, later, earlier);
    return both === later ? null : both;
  }

  #wins(change: SyncChange, known: Known): boolean {
    const { t, id, op } = change;
    const isNewer = newerChange(change, known);
    if (!GONE_FOR_GOOD.has(t)) return isNewer;
    const isHere = this.#rows.read(t, id) !== undefined;
    if (op === 'del') return isNewer || !this.#knowsDeletionOf(change);
    if (!isHere && isNewer && known.op === 'del' && known.origin === null) this.#deleteAgain(change);
    return isHere && isNewer;
  }

  #knowsDeletionOf({ t, id }: SyncChange): boolean {
    return !!this.#db.get("SELECT 1 FROM sync_log WHERE tbl = ? AND row_id = ? AND op = 'del'", t, id);
  }

  /** Says it with a later date than the change has: an older Kelvo goes by that alone. */
  #deleteAgain({ t, id, at }: SyncChange): void {
    const later = new Date(Date.parse(at) + 1).toISOString();
    this.#db.run("INSERT INTO sync_log (tbl, row_id, op, at) VALUES (?, ?, 'del', ?)", t, id, later);
  }

  /**
   * A vorl or a group takes rows along that the device which deleted it didn't know of yet. They may have reached it
   * since, so their going is journalled as this device's own.
   */
  #remove({ t, id }: SyncChange, arrivedWith: SyncChange[]): WrittenRow {
    if (t !== 'vorls' && t !== 'chat_groups') return this.#rows.remove(t, id);
    const before = this.latestSeq();
    const removed = this.#asOwn(() => this.#rows.remove(t, id));
    this.#db.run(
      `DELETE FROM sync_log WHERE seq > ? AND tbl || ' ' || row_id IN (SELECT value FROM json_each(?))`,
      before,
      JSON.stringify(arrivedWith.filter(({ op }) => op === 'del').map(rowKey)),
    );
    return removed;
  }

  #clearAll(): void {
    const { store } = this.#needs;
    this.#db.transaction(() => {
      this.disable();
      for (const { id } of store.listVorls()) store.deleteVorlCascade(id);
      store.deleteAllGroups();
      // Former partners go too: their rows name an owner who is no longer here.
      for (const table of [...SYNCED_TABLES, 'sync_peers']) this.#db.run(`DELETE FROM ${table}`);
      // A guardian's limits stay with the device, and reach the others of its next account.
      this.#db.run('UPDATE family_links SET state_json = state_json');
      for (const { key } of store.listKv('account.')) store.deleteKv(key);
      this.#switch('awaiting', true);
    });
  }

  /** Journals it as done here, so that the others hear of it too. */
  #asOwn<T>(work: () => T): T {
    this.#switch('applying', false);
    const result = work();
    this.#switch('applying', true);
    return result;
  }

  /** One transaction in which the triggers are silent. */
  #unjournalled(write: () => void): void {
    this.#db.transaction(() => {
      this.#switch('applying', true);
      write();
      this.#switch('applying', false);
    });
  }

  #isOn(key: string): boolean {
    return this.#db.get('SELECT value FROM sync_state WHERE key = ?', key)?.value === '1';
  }

  #switch(key: 'enabled' | 'baselined' | 'applying' | 'awaiting', on: boolean): void {
    this.#db.run('INSERT OR REPLACE INTO sync_state (key, value) VALUES (?, ?)', key, on ? '1' : '0');
  }
}

const rowKey = ({ t, id }: { t: string; id: string }) => `${t} ${id}`;
