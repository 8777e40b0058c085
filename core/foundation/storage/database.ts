import { openConnection } from '#platform/sqlite';
import { errorMessage } from '../text/text.ts';
import type { BoundValue, Connection, Statement } from './connection.ts';
import { DiskFull, isDiskFull } from './disk-full.ts';
import { INDEXES } from './schema/indexes.ts';
import { SCHEMA_SCRIPTS, SCHEMA_VERSION } from './schema/schema.ts';

export type SqlValue = string | number | null;

/** One result row, by column name. */
export type Row = Record<string, SqlValue>;

/** Refuses asynchronous functions: their work would go on after the commit. */
export type Synchronous<T> = T extends PromiseLike<unknown> ? never : T;

const CONNECTION_OPTIONS = `
  PRAGMA journal_mode = WAL;
  PRAGMA synchronous = NORMAL;
  PRAGMA foreign_keys = ON;
  PRAGMA busy_timeout = 5000;
  PRAGMA secure_delete = ON;
  PRAGMA cache_size = -16000;
`;

/** More than any one step of work writes: with less, work would begin again only to be cut off again. */
const ROOM_BYTES = 1_000_000;

export interface OpenOptions {
  /** On a full disk a database that needs no update opens too, and waits for room. */
  waitsForRoom?: boolean;
}

/** The one connection to Kelvo's database, with its tables up to date. */
export class Database {
  readonly raw: Connection;
  /** A newer version of Kelvo made it: it is used as it is, and nothing in it is rearranged. */
  readonly isNewer: boolean;
  /** Told, in the middle of the write that failed, that the disk has run full. */
  onFull: () => void = () => undefined;
  #isFull = false;
  #canBeKept = () => true;
  readonly #statements = new Map<string, Statement>();
  /** What waits for the open transaction; null outside of one. */
  #afterCommit: (() => void)[] | null = null;

  constructor(path: string, { waitsForRoom = false }: OpenOptions = {}) {
    let connection: Connection | undefined;
    try {
      connection = openConnection(path);
      this.raw = connection;
      this.raw.exec(CONNECTION_OPTIONS);
      this.isNewer = this.#open(waitsForRoom) > SCHEMA_VERSION;
    } catch (error) {
      connection?.close();
      const why = isDiskFull(error) ? 'the disk is full' : errorMessage(error);
      throw new Error(`Kelvo can't use its database ${path} and changed nothing: ${why}.`, { cause: error });
    }
  }

  run(sql: string, ...args: SqlValue[]): void {
    this.#write(() => this.#statement(sql).run(...args.map(bound)));
  }

  get<T = Row>(sql: string, ...args: SqlValue[]): T | undefined {
    return this.#statement(sql).get(...args.map(bound)) as T | undefined;
  }

  all<T = Row>(sql: string, ...args: SqlValue[]): T[] {
    return this.#statement(sql).all(...args.map(bound)) as T[];
  }

  /** The number that a query selects `AS n`. */
  count(sql: string, ...args: SqlValue[]): number {
    return this.get<{ n: number }>(sql, ...args)?.n ?? 0;
  }

  /** Everything that `fn` writes is kept, or nothing; a call inside another transaction belongs to that one. */
  transaction<T>(fn: () => Synchronous<T>): T {
    if (this.#afterCommit) return fn();

    const waiting: (() => void)[] = [];
    const result = this.#commit(fn, waiting);
    for (const work of waiting) work();
    return result;
  }

  /** A transaction whose failure the caller may pass over: inside another, only its own writes are undone. */
  savepoint<T>(fn: () => Synchronous<T>): T {
    return this.transaction<T>(() => {
      this.raw.exec('SAVEPOINT part');
      try {
        return fn();
      } catch (error) {
        // A full disk ends the whole transaction.
        if (!this.#isFull) this.raw.exec('ROLLBACK TO part');
        throw error;
      }
    });
  }

  /** Does the work once the open transaction is committed, and at once when none is open. */
  afterCommit(work: () => void): void {
    if (this.#afterCommit) this.#afterCommit.push(work);
    else work();
  }

  /**
   * After a write that found no room, every write throws `DiskFull` until `findRoom` has found some. So what is
   * stored is what a kill at that moment would have left, never a later step without the one before it.
   */
  get isFull(): boolean {
    return this.#isFull;
  }

  /** As if the disk were full: what is written now would be lost. It ends once `canBeKept` says so. */
  waitUntil(canBeKept: () => boolean): void {
    this.#canBeKept = canBeKept;
    if (this.#isFull) return;
    this.#isFull = true;
    this.onFull();
  }

  /** Takes writes again if the disk has room by now, and answers whether it has. */
  findRoom(): boolean {
    if (!this.#canBeKept()) return false;
    try {
      this.raw.exec(`BEGIN IMMEDIATE;
        INSERT OR REPLACE INTO kv (key, value) VALUES ('room', zeroblob(${ROOM_BYTES}));
        DELETE FROM kv WHERE key = 'room';
        COMMIT`);
      this.#isFull = false;
    } catch (error) {
      this.#rollBack();
      if (!isDiskFull(error)) throw error;
    }
    return !this.#isFull;
  }

  close(): void {
    this.raw.close();
  }

  #statement(sql: string): Statement {
    let statement = this.#statements.get(sql);
    if (!statement) {
      statement = this.raw.prepare(sql);
      this.#statements.set(sql, statement);
    }
    return statement;
  }

  #write(write: () => void): void {
    if (this.#isFull) throw new DiskFull();
    try {
      write();
    } catch (error) {
      if (!isDiskFull(error)) throw error;
      this.#isFull = true;
      this.onFull();
      throw new DiskFull();
    }
  }

  #commit<T>(fn: () => T, waiting: (() => void)[]): T {
    // Immediate: one that began by reading would fail at once if another program wrote in between.
    this.#write(() => this.raw.exec('BEGIN IMMEDIATE'));
    this.#afterCommit = waiting;
    try {
      const result = fn();
      this.#write(() => this.raw.exec('COMMIT'));
      return result;
    } catch (error) {
      this.#rollBack();
      throw error;
    } finally {
      this.#afterCommit = null;
    }
  }

  #rollBack(): void {
    try {
      this.raw.exec('ROLLBACK');
    } catch {
      // SQLite has rolled back by itself; the first error is the one that tells why.
    }
  }

  /** Answers the version that the database had. */
  #open(waitsForRoom: boolean): number {
    try {
      return this.transaction(() => this.#migrate());
    } catch (error) {
      if (!waitsForRoom || !isDiskFull(error) || this.#version() !== SCHEMA_VERSION) throw error;
      this.#isFull = true;
      return SCHEMA_VERSION;
    }
  }

  #version(): number {
    return this.get<{ version: number }>('SELECT version FROM schema_version')?.version ?? 0;
  }

  #migrate(): number {
    this.raw.exec('CREATE TABLE IF NOT EXISTS schema_version (version INTEGER NOT NULL)');
    const version = this.#version();
    if (version > SCHEMA_VERSION) return version;

    for (const script of SCHEMA_SCRIPTS.slice(version)) this.raw.exec(script);
    this.raw.exec(INDEXES);
    // Written even when nothing is new: a database that can't be written shows now, not with the first message.
    this.run('DELETE FROM schema_version');
    this.run('INSERT INTO schema_version (version) VALUES (?)', SCHEMA_VERSION);
    return version;
  }
}

/** Whole numbers are bound as integers: as a plain number, 5 would be stored as "5.0" in a text column. */
function bound(value: SqlValue): BoundValue {
  if (typeof value === 'string' || value === null) return value;
  if (Number.isSafeInteger(value)) return BigInt(value);
  if (Number.isFinite(value)) return value;
  throw new TypeError(
    `SQLite can't store ${typeof value === 'number' ? value : typeof value}; use a text, a number or null.`,
  );
}
