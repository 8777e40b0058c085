/*
 * Checks that a database left behind by any earlier version opens today with its rows intact. For
 * each version it builds a database from the scripts up to that one, puts a row in every table,
 * notes what is there, and lets openStore bring the file up to date. The file is then read
 * directly, past the Store, and compared with the notes and with the columns of a new database.
 * Each connection to the old file is closed before the next one opens it.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openStore } from '../store.ts';
import { SCHEMA_SCRIPTS, SCHEMA_VERSION } from './schema.ts';

/**
 * The rows of each table, under the table's name.
 */
type Rows = Record<string, Record<string, unknown>[]>;

/**
 * Shared by the hooks, the test and newDatabase.
 */
let folder: string;
// Each version needs an empty folder, because the test always uses the same file names: a database
// left from the version before would make CREATE TABLE fail.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'kelvo-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

// Versions count from 1 and the list from 0, hence the added one. A script added to the list gets
// its own case without a change here.
test.each(SCHEMA_SCRIPTS.map((_, index) => index + 1))('what version %i stored is there today', (version) => {
  const path = join(folder, 'kelvo.db');
  const old = new DatabaseSync(path);
  // The node:sqlite module enforces foreign keys unless told otherwise. Tables are filled in
  // whatever order they are listed, so a vorl may be added before the owner it refers to. The
  // version table is made by hand because the scripts don't create it.
  old.exec('PRAGMA foreign_keys = OFF; CREATE TABLE schema_version (version INTEGER NOT NULL)');
  // For version 3 this runs the scripts at indexes 0, 1 and 2, which is what a database of that
  // version has been through.
  old.exec(`INSERT INTO schema_version VALUES (${version}); ${SCHEMA_SCRIPTS.slice(0, version).join('')}`);
  for (const table of tablesOf(old)) addRow(old, table);
  // Taken only after the last table is filled, so that whatever the scripts' own triggers wrote
  // meanwhile is part of it.
  const before = rowsOf(old);
  old.close();

  // Opening the Store is the step under test: it brings the old file up to the current version.
  const store = openStore(path);
  // Shows that search works on old messages too. Those from before version 4 were stored without a
  // search index, and are found only because that script rebuilds the index from the messages
  // table.
  const messages = store.searchMessages('x', 'text', 10);
  store.close();

  const today = new DatabaseSync(path);
  // Matching allows the columns and tables that later scripts add, but every old value must still
  // be there and no table may gain or lose rows. The version's row comes after the spread because
  // it is the one thing that has to change.
  expect(rowsOf(today)).toMatchObject({ ...before, schema_version: [{ version: SCHEMA_VERSION }] });
  expect(messages).toMatchObject([{ id: 'x', text: 'the text' }]);
  // An upgraded database must end up with the same columns as a new one, down to their order,
  // types and defaults.
  expect(columnsOf(today)).toEqual(columnsOf(newDatabase()));
  today.close();
});

/** Fills every column, ids all alike so that rows name each other. */
function addRow(db: DatabaseSync, table: string): void {
  // The columns come in the order they were declared, which the INSERT below relies on because it
  // names none.
  const columns = db.prepare(`SELECT name, type FROM pragma_table_info('${table}')`).all();
  const values = columns.map(({ name, type }) => {
    // INTEGER and REAL columns both take 1, so every NOT NULL column has a value.
    if (type !== 'TEXT') return 1;
    // Both 'id' and 'vorl_id' give 'x', while the column 'text' gives 'the text', the value that
    // the search in the test looks for.
    return /^(id|.*_id)$/.test(String(name)) ? 'x' : `the ${name}`;
  });
  db.prepare(`INSERT INTO ${table} VALUES (${values.map(() => '?').join()})`).run(...values);
}

function tablesOf(db: DatabaseSync): string[] {
  // Asking for the type 'table' leaves out the full-text tables and the ones SQLite keeps behind
  // them, which must not be filled by hand. The name pattern drops SQLite's own, such as the one
  // it makes for AUTOINCREMENT. The version table is dropped as well, since it already has its row
  // and a second would be wrong.
  return db
    .prepare(
      "SELECT name FROM pragma_table_list WHERE schema = 'main' AND type = 'table' AND name NOT GLOB 'sqlite*'",
    )
    .all()
    .map(({ name }) => String(name))
    .filter((name) => name !== 'schema_version');
}

/**
 * Puts back the version table that tablesOf leaves out, so that the test can see the version
 * change.
 */
function rowsOf(db: DatabaseSync): Rows {
  const tables = ['schema_version', ...tablesOf(db)];
  return Object.fromEntries(tables.map((table) => [table, db.prepare(`SELECT * FROM ${table}`).all()]));
}

/**
 * The version table isn't compared, as the test makes it by hand for the old database.
 */
function columnsOf(db: DatabaseSync): Rows {
  const tables = tablesOf(db);
  return Object.fromEntries(tables.map((table) => [table, db.prepare(`PRAGMA table_info(${table})`).all()]));
}

/**
 * Uses another file name than the old database, so both can be in the folder at once. The Store
 * creates the tables and is closed, and the file is opened again without it.
 */
function newDatabase(): DatabaseSync {
  const path = join(folder, 'new.db');
  openStore(path).close();
  return new DatabaseSync(path);
}
