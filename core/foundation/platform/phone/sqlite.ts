// SQLite in the phone's worker: on a file in the web view's private storage, or in memory.

import type { Database, PreparedStatement, SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { sleep } from '../../clock.ts';
import { consoleLogger } from '../../logger.ts';
import type { BoundValue, Connection, Statement } from '../../storage/connection.ts';
import { errorMessage } from '../../text/text.ts';
import { withTimeLimit } from '../../time-limits.ts';

export const IN_MEMORY = ':memory:';

const POOL = {
  name: 'kelvo-vorls',
  initialCapacity: 8,
  // Without it, a pool that fails to start deletes the database.
  preserveOnInitFailure: true,
  forceReinitIfPreviouslyFailed: true,
};
/** How browsers say that another worker holds the files. One that was ended lets go of them a moment later. */
const STILL_HELD = ['NoModificationAllowedError', 'InvalidStateError'];
const SMALLEST_PAGE = 512;

let loaded: Sqlite3Static | undefined;
let pool: SAHPoolUtil | undefined;
let pending: { path: string; image: Uint8Array } | undefined;
const listeners = new Set<() => void>();

/** Loads SQLite, and answers whether a database can be kept in a file. */
export async function initSqlite(onStage: (stage: string) => void): Promise<boolean> {
  const load = async () => (await import('@sqlite.org/sqlite-wasm')).default();
  loaded ??= await withTimeLimit(load(), 30_000, 'loading SQLite');
  if (pool) return true;

  onStage("opening the phone's storage");
  try {
    pool = await withTimeLimit(installPool(), 10_000, "opening the phone's storage");
  } catch (error) {
    consoleLogger.warn('no private storage for the database; using memory', { error: errorMessage(error) });
  }
  return pool !== undefined;
}

async function installPool(triesLeft = 30): Promise<SAHPoolUtil> {
  try {
    return await sqlite().installOpfsSAHPoolVfs(POOL);
  } catch (error) {
    if (triesLeft === 0 || !STILL_HELD.includes((error as Error).name)) throw error;
    await sleep(250);
    return installPool(triesLeft - 1);
  }
}

/** The listener is called after every write, and so should do no more than set a timer. Answers how to remove it. */
export function onDatabaseChange(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** An empty file counts as none. */
export function inspectDatabaseFile(path: string): 'missing' | 'sound' | 'damaged' {
  if (!pool?.getFileNames().includes(path)) return 'missing';
  let handle: Database | undefined;
  try {
    handle = openFile(pool, path);
    if (!handle.selectValue('SELECT count(*) FROM sqlite_schema')) return 'missing';
    return isIntact(handle) ? 'sound' : 'damaged';
  } catch {
    return 'damaged';
  } finally {
    handle?.close();
  }
}

/** The next connection to `path` starts from this image. A file that it replaces is kept beside it. */
export async function placeRestoredImage(path: string, image: Uint8Array): Promise<void> {
  if (!pool || path === IN_MEMORY) {
    pending = { path, image };
    return;
  }
  if (inspectDatabaseFile(path) === 'sound') await pool.importDb(`${path}.kept`, pool.exportFile(path));
  // The old file's log would be played back into the new one.
  for (const log of ['-wal', '-journal']) pool.unlink(path + log);
  await pool.importDb(path, image);
}

export function copyIsIntact(image: Uint8Array): boolean {
  const handle = new (sqlite().oo1.DB)(IN_MEMORY);
  try {
    // SQLite finds nothing wrong with an empty image.
    if (image.length < SMALLEST_PAGE) return false;
    deserializeInto(handle, image);
    return isIntact(handle);
  } catch {
    return false;
  } finally {
    handle.close();
  }
}

export const openConnection = (path: string): Connection => new SqliteDatabase(path);

export class SqliteDatabase implements Connection {
  readonly #handle: Database;

  constructor(path: string) {
    if (!loaded) throw new Error('Call initSqlite() before opening a database.');
    this.#handle = pool && path !== IN_MEMORY ? openFile(pool, path) : new loaded.oo1.DB(IN_MEMORY);
    if (pending?.path !== path) return;
    const { image } = pending;
    pending = undefined;
    deserializeInto(this.#handle, image);
  }

  /** The whole database as one image. */
  snapshot(): Uint8Array {
    return sqlite().capi.sqlite3_js_db_export(this.#handle);
  }

  exec(sql: string): void {
    this.#handle.exec(sql);
    tellOfChange();
  }

  prepare(sql: string): Statement {
    const statement = this.#handle.prepare(sql);
    return {
      run(...args) {
        rowsOf(statement, args);
        tellOfChange();
      },
      get: (...args) => rowsOf(statement, args, 1)[0],
      all: (...args) => rowsOf(statement, args),
    };
  }

  close(): void {
    this.#handle.close();
  }
}

function sqlite(): Sqlite3Static {
  if (!loaded) throw new Error('Call initSqlite() first.');
  return loaded;
}

function openFile({ OpfsSAHPoolDb }: SAHPoolUtil, path: string): Database {
  const handle = new OpfsSAHPoolDb(path);
  try {
    // There is no shared memory here, so only a connection that keeps its lock can have a write-ahead log.
    return handle.exec('PRAGMA locking_mode = EXCLUSIVE');
  } catch (error) {
    handle.close();
    throw error;
  }
}

const isIntact = (handle: Database) => handle.selectValue('PRAGMA quick_check(1)') === 'ok';

function deserializeInto(handle: Database, image: Uint8Array): void {
  const { capi, wasm } = sqlite();
  const address = wasm.allocFromTypedArray(image);
  // These two bytes ask for a write-ahead log, which a database in memory can't have.
  wasm.heap8u().fill(1, address + 18, address + 20);
  const flags = capi.SQLITE_DESERIALIZE_FREEONCLOSE | capi.SQLITE_DESERIALIZE_RESIZEABLE;
  const code = capi.sqlite3_deserialize(handle, 'main', address, image.length, image.length, flags);
  if (code !== 0) throw new Error(`SQLite couldn't read the snapshot (${code}).`);
}

function rowsOf(statement: PreparedStatement, args: BoundValue[], most = Infinity): unknown[] {
  const rows = [];
  try {
    if (args.length > 0) statement.bind(args);
    while (rows.length < most && statement.step()) rows.push(statement.get({}));
    return rows;
  } finally {
    statement.reset(true);
  }
}

function tellOfChange(): void {
  for (const listener of listeners) listener();
}
