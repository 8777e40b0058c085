// One pass: this device's changes go up to the account, sealed, and those of the others come down.

import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Moved, SyncChange } from '../sync/changes.ts';
import type { SyncJournal } from '../sync/journal.ts';
import type { AccountClient } from './client.ts';
import { rowsKey } from './keys.ts';
import { openChange, type SealedChange, sealChange } from './sealed-change.ts';

/** Where the journal says that pulled changes came from. */
export const ACCOUNT_ORIGIN = 'cloud';

/** How far the journal has been pushed, and how far the service has been read. */
export const PUSHED = 'account.push';
const PULLED = 'account.pull';

const MOST_CHANGES_IN_A_PUSH = 250;
const MOST_CHARACTERS_IN_A_PUSH = 2_500_000;

export interface SyncPass {
  store: Store;
  sync: SyncJournal;
  client: AccountClient;
  log: Logger;
  token: string;
  dataKey: Uint8Array;
  /** False once the sign-in that the pass began with is over: it then writes nothing more. */
  isCurrent(): boolean;
}

/** What it has finished when it fails is not done again. */
export async function runSyncPass(pass: SyncPass): Promise<Moved> {
  pass.sync.enable();
  const key = rowsKey(pass.dataKey);
  const sent = await push(pass, key);
  return { sent, received: pass.isCurrent() ? await pull(pass, key) : 0 };
}

async function push({ store, sync, client, token, isCurrent }: SyncPass, key: Uint8Array): Promise<number> {
  let sent = 0;
  for (;;) {
    const page = sync.changesSince(Number(store.getKv(PUSHED)), { skipOrigin: ACCOUNT_ORIGIN });
    for (const request of inRequests(page.changes.map((change) => sealChange(key, change)))) {
      await client.push(token, request);
      if (!isCurrent()) return sent;
      sent += request.length;
    }
    store.setKv(PUSHED, String(page.next));
    if (!page.more) return sent;
  }
}

function* inRequests(changes: SealedChange[]): Generator<SealedChange[]> {
  let request: SealedChange[] = [];
  let characters = 0;
  for (const change of changes) {
    const { length } = change.body;
    const isFull =
      request.length >= MOST_CHANGES_IN_A_PUSH || characters + length >= MOST_CHARACTERS_IN_A_PUSH;
    if (isFull && request.length > 0) {
      yield request;
      request = [];
      characters = 0;
    }
    request.push(change);
    characters += length;
  }
  if (request.length > 0) yield request;
}

async function pull(pass: SyncPass, key: Uint8Array): Promise<number> {
  const { store, sync, client, token, isCurrent } = pass;
  let cursor = store.getKv(PULLED) ?? '0';
  let hasReset = false;
  let arrived: SyncChange[] = [];
  let received = 0;
  for (;;) {
    const { changes = [], last = cursor, more, reset } = await client.pull(token, cursor, sync.deviceId());
    if (!isCurrent()) return received;
    if (reset && !hasReset) {
      [hasReset, cursor, arrived] = [true, '0', []];
      continue;
    }
    const goesOn = Boolean(more) && String(last) !== cursor;
    cursor = String(last);
    arrived.push(...changes.flatMap((change) => opened(pass, key, change)));
    try {
      sync.apply(arrived, ACCOUNT_ORIGIN);
    } catch (error) {
      // A vorl can come a page before its owner.
      if (goesOn && errorMessage(error).includes('FOREIGN KEY constraint failed')) continue;
      throw error;
    }
    store.setKv(PULLED, cursor);
    received += arrived.length;
    arrived = [];
    if (!goesOn) return received;
  }
}

function opened({ log }: SyncPass, key: Uint8Array, sealed: SealedChange | null): SyncChange[] {
  const change = openChange(key, sealed);
  if (!change) log.warn("a change from the account couldn't be opened", { table: sealed?.t });
  return change ? [change] : [];
}
