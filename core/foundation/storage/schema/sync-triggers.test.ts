/*
 * Runs the journal triggers inside a real in-memory store and reads back what they wrote to
 * `sync_log`. A test first sets the two switches, which the triggers look up at every change, then
 * writes through the store and compares the whole journal in order. The owner is inserted before
 * that and appears in no expected journal.
 */
import { beforeEach, expect, test } from 'vitest';
import { aMessage, anOwner, aVorl } from '../../../../tests/fixtures/records.ts';
import { openStore, type Store } from '../store.ts';

let store: Store;
const owner = anOwner();
const vorl = aVorl({ ownerId: owner.id });

beforeEach(() => {
  store = openStore(':memory:');
  store.insertOwner(owner);
});

function setSwitches(enabled: string, applying: string): void {
  store.db.run("UPDATE sync_state SET value = ? WHERE key = 'enabled'", enabled);
  store.db.run("UPDATE sync_state SET value = ? WHERE key = 'applying'", applying);
}

function journal(): string[] {
  const entries = store.db.all<{ op: string; tbl: string; row_id: string }>(
    'SELECT * FROM sync_log ORDER BY seq',
  );
  return entries.map(({ op, tbl, row_id }) => `${op} ${tbl} ${row_id}`);
}

test('while syncing is on, the journal names every change that another device needs', () => {
  const message = aMessage({ vorlId: vorl.id });
  setSwitches('1', '0');
  store.insertVorl(vorl);
  store.updateVorl({ ...vorl, name: 'Pop' });
  store.insertMessage(message);
  // A setting lies outside the synced tables, so the expected journal has no line for it.
  store.setKv('theme', 'dark');
  store.deleteVorlCascade(vorl.id);

  expect(journal()).toEqual([
    `put vorls ${vorl.id}`,
    `put vorls ${vorl.id}`,
    `put messages ${message.id}`,
    `del messages ${message.id}`,
    `del vorls ${vorl.id}`,
  ]);
  // Only the full form with milliseconds and a closing Z survives this round trip unchanged.
  const { at } = store.db.get<{ at: string }>('SELECT at FROM sync_log') ?? { at: '' };
  expect(new Date(at).toISOString()).toBe(at);
});

test.each([
  ['syncing is off', '0', '0'],
  ['changes of another device are applied', '1', '1'],
])('the journal stays empty while %s', (_, enabled, applying) => {
  // Either switch alone silences the triggers: the first case fails on `enabled`, the second only
  // on `applying`.
  setSwitches(enabled, applying);
  store.insertVorl(vorl);
  store.deleteVorlCascade(vorl.id);
  expect(journal()).toEqual([]);
});
