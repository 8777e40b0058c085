// What a change from another device does to the tables here, and what the interface hears of it.

import type { RuntimeEvent } from '../../foundation/events.ts';
import type { Row } from '../../foundation/storage/database.ts';
import type { SyncedTable } from '../../foundation/storage/schema/sync-triggers.ts';
import { nextMessageRow } from '../../foundation/storage/search/chat-search.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { recordIn } from '../../foundation/text/json.ts';
import { errorMessage } from '../../foundation/text/text.ts';

export interface WrittenRow {
  table: SyncedTable;
  id: string;
  kind: 'created' | 'updated' | 'deleted';
  /** Whose it is, or was, where it belongs to a vorl. */
  vorlId?: string;
}

/** What is shown only as a whole: its screens hear once that it has changed, however many rows came. */
const SHOWN_WHOLE: Partial<Record<SyncedTable, 'play' | 'shop' | 'policy'>> = {
  owners: 'play',
  activity_days: 'play',
  sparkles: 'play',
  entitlements: 'shop',
  family_limits: 'policy',
};

/** What a vorl's pages list: they too hear once, for each vorl. */
const LISTED: ReadonlySet<SyncedTable> = new Set(['notes', 'rules', 'learning_switch']);

/** The highest number that is hung on a handle which is taken here. */
const LAST_HANDLE_NUMBER = 21;

export class SyncedRows {
  readonly #store: Store;
  readonly #columns = new Map<SyncedTable, string[]>();

  constructor(store: Store) {
    this.#store = store;
  }

  columns(table: SyncedTable): string[] {
    let names = this.#columns.get(table);
    if (!names) {
      const found = this.#store.db.all<{ name: string }>('SELECT name FROM pragma_table_info(?)', table);
      names = found.map(({ name }) => name);
      this.#columns.set(table, names);
    }
    return names;
  }

  read(table: SyncedTable, id: string): Row | undefined {
    return this.#store.db.get(`SELECT * FROM ${table} WHERE id = ?`, id);
  }

  /**
   * Writes those of the row's columns that this version of Kelvo has. Null for a row without an id, and for a card that asks
   * on this device: what it shows is what its owner allows.
   */
  write(table: SyncedTable, arrived: Row = {}): WrittenRow | null {
    const id = String(arrived?.id ?? '');
    if (!id || (table === 'messages' && this.#asksHere(arrived))) return null;
    const isNew = !this.#store.db.get(`SELECT 1 FROM ${table} WHERE id = ?`, id);
    const row = { ...(table === 'messages' ? answeredThere(arrived) : arrived), id };
    withFreeHandle(row, (named) => (isNew ? this.#insert(table, named) : this.#update(table, id, named)));
    if (table === 'notes') this.#store.indexNote(id);
    return { table, id, kind: isNew ? 'created' : 'updated', vorlId: vorlOf(row) };
  }

  remove(table: SyncedTable, id: string): WrittenRow {
    const store = this.#store;
    const [groupId, vorlId] = id.split(':');
    const gone = this.read(table, id);
    if (table === 'routines') store.deleteRoutine(id);
    else if (table === 'vorls') store.deleteVorlCascade(id);
    else if (table === 'chat_groups') store.deleteGroupCascade(id);
    else if (table === 'notes') store.deleteNote(id);
    else {
      if (table === 'chat_group_members' && groupId && vorlId) store.removeGroupMember(groupId, vorlId);
      store.db.run(`DELETE FROM ${table} WHERE id = ?`, id);
    }
    return { table, id, kind: 'deleted', vorlId: vorlOf(gone) };
  }

  /** Each tells of its record as it is when its turn comes. */
  *eventsOf(rows: WrittenRow[]): Generator<RuntimeEvent> {
    for (const row of rows) {
      const event = this.#eventOf(row);
      if (event) yield event;
    }
    for (const vorlId of new Set(rows.map((row) => LISTED.has(row.table) && row.vorlId))) {
      if (vorlId) yield { type: 'lists.changed', vorlId, synced: true };
    }
    for (const what of new Set(rows.flatMap(({ table }) => SHOWN_WHOLE[table] ?? []))) {
      const [owner] = this.#store.listOwners();
      if (owner) yield { type: 'owner.updated', ownerId: owner.id, what, synced: true };
    }
  }

  /** Null where nobody follows the record. */
  #eventOf({ table, id, kind, vorlId }: WrittenRow): RuntimeEvent | null {
    const store = this.#store;
    switch (table) {
      case 'messages': {
        const message = kind === 'deleted' ? null : store.getMessage(id);
        const type = kind === 'created' ? 'message.created' : 'message.updated';
        return message && { type, vorlId: message.vorlId, message, synced: true };
      }
      case 'vorls': {
        const vorl = store.getVorl(id);
        if (vorl) return { type: 'vorl.updated', vorlId: id, vorl };
        return kind === 'deleted' ? { type: 'vorl.deleted', vorlId: id, synced: true } : null;
      }
      case 'chat_groups':
      case 'chat_group_members': {
        const [groupId = ''] = id.split(':');
        const group = store.getGroup(groupId);
        if (group) return { type: 'group.updated', vorlId: groupId, group, synced: true };
        const isGone = table === 'chat_groups' && kind === 'deleted';
        return isGone ? { type: 'group.deleted', vorlId: groupId, synced: true } : null;
      }
      case 'tasks': {
        const task = store.getTask(id);
        return task && { type: 'task.updated', vorlId: task.vorlId, task };
      }
      case 'routines': {
        const routine = store.getRoutine(id);
        if (routine) return { type: 'routine.updated', vorlId: routine.vorlId, routine };
        return vorlId ? { type: 'routine.deleted', vorlId, routineId: id } : null;
      }
      case 'read_marks':
        return kind === 'deleted' ? null : { type: 'chat.read', vorlId: id, synced: true };
      default:
        return null;
    }
  }

  #asksHere(message: Row): boolean {
    const { approvalId } = recordIn(String(message.data_json));
    return this.#store.getApproval(String(approvalId)) !== null;
  }

  #insert(table: SyncedTable, arrived: Row): void {
    const { db } = this.#store;
    const row = this.#known(table, arrived);
    // Anywhere else than in its chat's block, no search would find the message.
    if (table === 'messages') row.rowid = nextMessageRow(db, String(row.vorl_id));
    const names = Object.keys(row);
    db.run(`INSERT INTO ${table} (${names}) VALUES (${names.map(() => '?')})`, ...Object.values(row));
  }

  #update(table: SyncedTable, id: string, arrived: Row): void {
    const { id: _, ...row } = this.#known(table, arrived);
    const settings = Object.keys(row).map((name) => `${name} = ?`);
    if (settings.length === 0) return;
    this.#store.db.run(`UPDATE ${table} SET ${settings} WHERE id = ?`, ...Object.values(row), id);
  }

  /** The names in a statement are the schema's own, never the sender's. */
  #known(table: SyncedTable, row: Row): Row {
    const names = this.columns(table).filter((name) => name in row);
    return Object.fromEntries(names.map((name) => [name, row[name] ?? null]));
  }
}

const vorlOf = (row?: Row) => (typeof row?.vorl_id === 'string' ? row.vorl_id : undefined);

/** The device on which the owner wrote a message is the one that answers it. */
function answeredThere(message: Row): Row {
  if (message.role !== 'owner') return message;
  const data = recordIn(String(message.data_json));
  if (data.pending !== true) return message;
  return { ...message, data_json: JSON.stringify({ ...data, pending: false, answeredElsewhere: true }) };
}

/** Two devices can give one handle to different vorls: the one that comes second gets a number. */
function withFreeHandle(row: Row, write: (row: Row) => void): void {
  let named = row;
  for (let number = 2; ; number++) {
    try {
      write(named);
      return;
    } catch (error) {
      const isTaken = /UNIQUE constraint failed: (vorls|owners)\.handle/.test(errorMessage(error));
      if (!isTaken || number > LAST_HANDLE_NUMBER) throw error;
      named = { ...row, handle: `${String(row.handle).replace(/-\d+$/, '')}-${number}` };
    }
  }
}
