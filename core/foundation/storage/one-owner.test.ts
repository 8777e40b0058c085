/*
 * Puts two owners into one in-memory store, takes a copy with `copyOf`, and expects the copy to
 * hold a single owner. The expectations are on the copy, not on the store that was filled.
 */
import { expect, test } from 'vitest';
import { copyOf } from '../../../tests/fixtures/devices.ts';
import { anOwner, aVorl } from '../../../tests/fixtures/records.ts';
import { openStore } from './store.ts';

test('a database that holds two owners goes on with the first, who has what both had', async () => {
  const store = openStore(':memory:');
  const first = anOwner({ createdAt: '2026-01-01T00:00:00.000Z', country: null });
  const second = anOwner({ createdAt: '2026-02-01T00:00:00.000Z' });
  // The later one goes in first, so the order of the rows can't be what picks the owner who stays.
  const owners = [second, first];
  for (const owner of owners) store.insertOwner(owner);
  const vorls = owners.map(({ id }) => aVorl({ ownerId: id }));
  for (const vorl of vorls) store.insertVorl(vorl);
  const addDay = (ownerId: string, day: string) =>
    store.db.run(
      'INSERT INTO activity_days VALUES (?, ?, ?, 3, ?, ?)',
      ...[`day:${ownerId}:${day}`, ownerId, day, day, day],
    );
  // Both have this day, so only one of the two rows may remain. With the second's own day below,
  // three rows become two.
  for (const { id } of owners) addDay(id, '2026-02-01');
  addDay(second.id, '2026-02-02');

  const mended = await copyOf({ store });
  expect(mended.listOwners()).toEqual([{ ...first, country: 'PT' }]);
  expect(mended.listVorls(first.id)).toHaveLength(vorls.length);
  expect(mended.db.all('SELECT id, owner_id FROM activity_days ORDER BY day')).toEqual(
    ['2026-02-01', '2026-02-02'].map((day) => ({ id: `day:${first.id}:${day}`, owner_id: first.id })),
  );
});

test('damaged settings of one of two owners don’t keep the database from opening', async () => {
  const store = openStore(':memory:');
  const [first, second] = [
    anOwner({ prefs: { play: false } }),
    anOwner({ createdAt: '2027-01-01T00:00:00.000Z' }),
  ];
  for (const owner of [first, second]) store.insertOwner(owner);
  // Cut off in the middle, this isn't valid JSON. It counts as no settings at all, so the first
  // owner's `play` stays as it was.
  store.db.run(`UPDATE owners SET prefs_json = '{"pl' WHERE id = ?`, second.id);
  expect((await copyOf({ store })).listOwners()).toEqual([first]);
  store.db.run(`UPDATE owners SET prefs_json = '' WHERE id = ?`, first.id);
  expect((await copyOf({ store })).listOwners()).toEqual([{ ...first, prefs: {} }]);
});
