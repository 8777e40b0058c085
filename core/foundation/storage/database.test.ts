/*
 * Checks how `Database` binds values, nests transactions and opens files under bad conditions.
 * Statements and transactions are tried in memory, the rest in temporary folders. Old and newer
 * databases are built with plain `DatabaseSync`, because `Database` may update what it opens.
 * Where a file must stay untouched, its bytes are compared from before and after.
 */
import { chmodSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Database } from './database.ts';
import { SCHEMA_SCRIPTS } from './schema/schema.ts';
import { openStore } from './store.ts';

describe('statements', () => {
  const db = new Database(':memory:');
  // The cast lets through values that the type of `run` forbids.
  const store = (value: unknown) => db.run("INSERT INTO kv VALUES ('k', ?)", value as string);

  test('keep a whole number as it is written, also in a column of texts', () => {
    store(5);
    // Bound as a float, 5 would come out of a text column as "5.0".
    expect(db.get('SELECT value FROM kv')).toEqual({ value: '5' });
  });

  test.each([[undefined], [Number.NaN], [new Date()], [{ a: 1 }], [true]])('refuse %s', (value) => {
    expect(() => store(value)).toThrow(TypeError);
  });
});

describe('a transaction', () => {
  let db: Database;
  beforeEach(() => {
    db = new Database(':memory:');
  });
  const add = (key: string) => db.run("INSERT INTO kv VALUES (?, '')", key);
  const keys = () => db.all<{ key: string }>('SELECT key FROM kv ORDER BY key').map(({ key }) => key);

  test('keeps all or nothing, whatever was called inside it', () => {
    const failing = () =>
      db.transaction(() => {
        add('a');
        // The inner transaction has ended well by the time the outer one throws, and its "b" must
        // go all the same.
        db.transaction(() => add('b'));
        throw new Error('no');
      });
    expect(failing).toThrow('no');
    expect(keys()).toEqual([]);

    db.transaction(() => {
      add('a');
      // Caught here, the inner failure costs the outer transaction nothing: "a" stays and "b" can
      // follow.
      expect(() => db.transaction(() => add('a'))).toThrow('UNIQUE constraint failed: kv.key');
      add('b');
    });
    expect(keys()).toEqual(['a', 'b']);
  });

  test('that fails as it ends leaves the way free for the next', () => {
    const withoutOwner = () =>
      db.transaction(() => {
        // Puts the foreign key check off until the commit, so the insert passes and the commit
        // itself fails. SQLite then leaves the transaction open, and unless it is rolled back the
        // next one can't begin.
        db.raw.exec('PRAGMA defer_foreign_keys = ON');
        db.run(
          "INSERT INTO chat_groups (id, owner_id, created_at, updated_at) VALUES ('g', 'nobody', '', '')",
        );
      });
    expect(withoutOwner).toThrow('FOREIGN KEY constraint failed');

    db.transaction(() => add('a'));
    expect(keys()).toEqual(['a']);
  });
});

test('on a full disk, where it may wait, a database opens without its update and takes nothing until there is room', () => {
  const folder = mkdtempSync(join(tmpdir(), 'kelvo-'));
  const path = join(folder, 'kelvo.db');
  new Database(path).close();
  // Taken before the spy replaces it, or the mock would call itself without end.
  const { exec } = DatabaseSync.prototype;
  const full = vi.spyOn(DatabaseSync.prototype, 'exec').mockImplementation(function (
    this: DatabaseSync,
    sql,
  ) {
    if (/COMMIT/.test(sql)) throw new Error('database or disk is full');
    exec.call(this, sql);
  });
  expect(() => new Database(path)).toThrow('the disk is full');
  const db = new Database(path, { waitsForRoom: true });
  const write = () => db.run("INSERT INTO kv VALUES ('a', 'b')");
  expect(db.all('SELECT * FROM kv')).toEqual([]);
  expect(write).toThrow('disk is full');
  expect(db.findRoom()).toBe(false);
  // The same open database must now accept the write it refused above, without being opened again.
  full.mockRestore();
  expect(db.findRoom()).toBe(true);
  write();
  db.close();
  rmSync(folder, { recursive: true });
});

test('the database of a newer Kelvo is opened without any change', () => {
  const folder = mkdtempSync(join(tmpdir(), 'kelvo-'));
  const path = join(folder, 'kelvo.db');
  const newer = new DatabaseSync(path);
  // The journal mode is kept in the file, so switching to WAL on opening would change the bytes
  // compared below.
  newer.exec(`PRAGMA journal_mode = WAL; ${SCHEMA_SCRIPTS.join('')}
    CREATE TABLE schema_version (version INTEGER NOT NULL); INSERT INTO schema_version VALUES (99);
    INSERT INTO messages VALUES ('msg_1', 'vorl_1', 'owner', 'text', 'Hello', '{}', 'web', NULL, '2027', NULL)`);
  newer.close();
  const before = readFileSync(path);

  const store = openStore(path);
  expect(store.findMessages('vorl_1', {})).toMatchObject([{ text: 'Hello' }]);
  // Closing the last connection moves what the WAL holds into the main file, so a write would show
  // in the comparison.
  store.close();
  expect(readFileSync(path).equals(before)).toBe(true);
  rmSync(folder, { recursive: true });
});

describe('a database that can’t be used is left as it was', () => {
  let folder: string;
  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'kelvo-'));
  });
  afterEach(() => rmSync(folder, { recursive: true }));

  test('one that a step of an update fails on', () => {
    const path = join(folder, 'kelvo.db');
    const old = new DatabaseSync(path);
    old.exec('PRAGMA journal_mode = WAL; CREATE TABLE schema_version (version INTEGER NOT NULL)');
    old.exec(`INSERT INTO schema_version VALUES (10); ${SCHEMA_SCRIPTS.slice(0, 10).join('')}`);
    // The file stands at version 10 with ten scripts run; a later script creates this table too
    // and fails on it.
    old.exec('CREATE TABLE outcomes (id TEXT)');
    old.close();

    expectRefused(path, 'table outcomes already exists');
  });

  test('a file that is no database', () => {
    const path = join(folder, 'kelvo.db');
    // Must not be empty: SQLite takes an empty file for a new database.
    writeFileSync(path, 'My diary. '.repeat(100));
    expectRefused(path, 'file is not a database');
  });

  test('one whose folder can’t be made', () => {
    // A plain file where the folder should be stops even root from making it.
    writeFileSync(join(folder, 'data'), '');
    expect(() => new Database(join(folder, 'data', 'kelvo.db'))).toThrow(
      /changed nothing: its folder can't be written/,
    );
  });

  test('one whose folder may only be read', () => {
    const path = join(folder, 'kelvo.db');
    new Database(path).close();
    chmodSync(path, 0o644);
    // In WAL mode SQLite keeps side files next to the database, which this folder won't take.
    chmodSync(folder, 0o555);

    // Root may write anywhere, so whoever runs the tests as root becomes nobody for a moment.
    const isRoot = process.geteuid?.() === 0;
    if (isRoot) process.seteuid?.(65534);
    try {
      expectRefused(path, /can't be written|readonly/);
    } finally {
      // Comes before the `chmodSync`, as nobody doesn't own the folder and couldn't change its
      // mode.
      if (isRoot) process.seteuid?.(0);
      chmodSync(folder, 0o755);
    }
  });

  // Expects one line that names the file and gives the reason. If nothing is thrown, `message`
  // stays empty and the first match fails.
  function expectRefused(path: string, reason: string | RegExp): void {
    const before = readFileSync(path);
    let message = '';
    try {
      new Database(path);
    } catch (error) {
      message = String(error);
    }
    expect(message).toMatch(
      /^Error: Kelvo can't use its database .*kelvo\.db and changed nothing: [^\n]*\.$/,
    );
    expect(message).toMatch(reason);
    expect(readFileSync(path).equals(before)).toBe(true);
    // No side file of SQLite may be left behind either.
    expect(readdirSync(join(path, '..'))).toEqual(['kelvo.db']);
  }
});
