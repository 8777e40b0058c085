import { openConnection } from '#platform/sqlite';
import { errorMessage } from '../text/text.ts';
import type { BoundValue, Connection, Statement } from './connection.ts';
import { SCHEMA_SCRIPTS, SCHEMA_VERSION } from './schema.ts';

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

/** The one connection to Kelvo's database, with its tables up to date. */
export class Database {
  readonly raw: Connection;
  readonly #statements = new Map<string, Statement>();
  /** What waits for the open transaction; null outside of one. */
  #afterCommit: (() => void)[] | null = null;

  constructor(path: string) {
    let connection: Connection | undefined;
    try {
      connection = openConnection(path);
      this.raw = connection;
      this.raw.exec(CONNECTION_OPTIONS);
      this.transaction(() => this.#migrate());
    } catch (error) {
      connection?.close();
      throw new Error(`Kelvo can't use its database ${path} and changed nothing: ${errorMessage(error)}.`, {
        cause: error,
      });
    }
  }

  run(sql: string, ...args: SqlValue[]): void {
    this.#statement(sql).run(...args.map(bound));
  }

  get<T = Row>(sql: string, ...args: SqlValue[]): T | undefined {
    return this.#statement(sql).get(...args.map(bound)) as T | undefined;
  }

  all<T = Row>(sql: string, ...args: SqlValue[]): T[] {
    return this.#statement(sql).all(...args.map(bound)) as T[];
  }

  /** Everything that `fn` writes is kept, or nothing; a call inside another transaction belongs to that one. */
  transaction<T>(fn: () => Synchronous<T>): T {
    if (this.#afterCommit) return fn();

    const waiting: (() => void)[] = [];
    const result = this.#commit(fn, waiting);
    for (const work of waiting) work();
    return result;
  }

  /** Does the work once the open transaction is committed, and at once when none is open. */
  afterCommit(work: () => void): void {
    if (this.#afterCommit) this.#afterCommit.push(work);
    else work();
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

  #commit<T>(fn: () => T, waiting: (() => void)[]): T {
    // Immediate: one that began by reading would fail at once if another program wrote in between.
    this.raw.exec('BEGIN IMMEDIATE');
    this.#afterCommit = waiting;
    try {
      const result = fn();
      this.raw.exec('COMMIT');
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

  #migrate(): void {
    this.raw.exec('CREATE TABLE IF NOT EXISTS schema_version (version INTEGER NOT NULL)');
    const version = this.get<{ version: number }>('SELECT version FROM schema_version')?.version ?? 0;
    if (version > SCHEMA_VERSION) throw new Error('a newer version of Kelvo made it');

    for (const script of SCHEMA_SCRIPTS.slice(version)) this.raw.exec(script);
    // Written even when nothing is new: a database that can't be written shows now, not with the first message.
    this.run('DELETE FROM schema_version');
    this.run('INSERT INTO schema_version (version) VALUES (?)', SCHEMA_VERSION);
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
