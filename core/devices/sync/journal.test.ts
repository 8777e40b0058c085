/*
 * Runs two devices in one process and checks that their journals bring them to the same rows. Most
 * tests edit on `here`, on `there` or on both, call `trade` to pass the changes across, and
 * compare the stores or the events that came of it. Others hand `apply` changes made by hand,
 * where the stamp or the shape of a change is the point. Before each test the two devices are made
 * to share one owner and one vorl, so an id from `here` also names a row on `there`.
 */
import { beforeEach, expect, test } from 'vitest';
import { aDevice, aMomentLater, syncedRows, withClockOff } from '../../../tests/fixtures/devices.ts';
import { aMessage, aNote, anOwner, aTask, aVorl } from '../../../tests/fixtures/records.ts';
import type { TestRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { MINUTE_MS } from '../../foundation/clock.ts';
import type { RoutineChange } from '../../runtime/standing/routines.ts';
import { newerChange, type SyncChange } from './changes.ts';

let here: TestRuntime;
let there: TestRuntime;

/**
 * Reads from 0 each time, so a repeated `trade` also brings changes that the other side has seen.
 * `apply` has to ignore those.
 */
const changesOf = ({ runtime }: TestRuntime) => runtime.sync.changesSince(0).changes;

/**
 * `there` takes first, so what `here` gets back is read from a journal that has already met its
 * own changes. Tests that need the other order call `apply` themselves.
 */
function trade(): void {
  there.runtime.sync.apply(changesOf(here), 'here');
  here.runtime.sync.apply(changesOf(there), 'there');
  aMomentLater();
}

/** The vorl under another name, as some device sends it. */
function renamed(name: string, stamp: Partial<SyncChange>): SyncChange {
  // The row has just two columns, and `stamp` comes last in the change, so a test can replace its
  // time, its device or even the row.
  const { id } = here.vorl;
  return {
    t: 'vorls',
    id,
    op: 'put',
    at: here.clock.now().toISOString(),
    by: 'dev_a',
    n: 1,
    row: { id, name },
    ...stamp,
  };
}

// `there` is emptied before the first trade, so that it takes over the owner and the vorl of
// `here` instead of keeping its own.
beforeEach(async () => {
  [here, there] = [aDevice(), aDevice()];
  here.runtime.sync.enable();
  await there.runtime.sync.startOver();
  trade();
});

test('what arrives can be searched and is shown, and the device that heard the owner is the one to answer', () => {
  const vorlId = here.vorl.id;
  here.store.insertMessage(aMessage({ vorlId, text: 'The ferry leaves at six', data: { pending: true } }));
  here.store.insertNote(aNote({ vorlId, content: 'Gets seasick' }));
  trade();
  // The message is pending only where the owner wrote it. It arrives as not pending, so `there`
  // won't answer it as well, and the copy that comes back mustn't end the waiting on `here`.
  expect(there.store.searchMessages(vorlId, 'ferry', 5)).toMatchObject([{ data: { pending: false } }]);
  expect(there.store.searchNotes(vorlId, 'seasick', 5)).toHaveLength(1);
  expect(there.events.findLast(({ type }) => type === 'message.created')).toMatchObject({ synced: true });
  expect(here.store.pendingMessages(vorlId)).toHaveLength(1);
});

test('the screens hear of an alarm that was deleted elsewhere, and once of all that was earned there', () => {
  const vorlId = here.vorl.id;
  const schedule = { kind: 'cron', expr: '0 7 * * *' } as const;
  const alarm = { vorlId, title: 'Up', instructions: '[alarm] Up', ownerRequest: null, schedule };
  const { id } = there.runtime.routines.create(alarm);
  trade();
  here.runtime.routines.delete(vorlId, id);
  here.runtime.play.setEnabled(true);
  for (const name of ['Mo', 'Bo']) here.runtime.play.onVorlCreated({ ...here.vorl, id: name });
  // Emptied just before the trade, because `toEqual` below allows no event besides those that the
  // trade causes. Two vorls were counted for play, yet one `owner.updated` has to stand for both.
  there.events.length = 0;
  trade();
  expect(there.events).toEqual([
    { type: 'routine.deleted', vorlId, routineId: id },
    { type: 'owner.updated', ownerId: here.owner.id, what: 'play', synced: true },
  ]);
  expect(there.store.listKv('ran:')).toEqual([]);
});

test("a vorl's open pages hear once of the notes and rules that came or went elsewhere", () => {
  const vorlId = here.vorl.id;
  // Forgets the events of the change itself, so that what is returned was caused by the trade
  // alone.
  function heardAfter(change: () => unknown) {
    change();
    there.events.length = 0;
    trade();
    return there.events;
  }
  const once = [{ type: 'lists.changed', vorlId, synced: true }];

  const notes = ['Gets seasick', 'Likes trains'].map((content) => aNote({ vorlId, content }));
  // Two notes in one trade, but a single event for the vorl.
  expect(heardAfter(() => notes.map((note) => here.store.insertNote(note)))).toEqual(once);
  const rule = here.runtime.rules.add(vorlId, { effect: 'modify', level: 'ask' });
  trade();
  expect(heardAfter(() => here.runtime.rules.delete(vorlId, rule.id))).toEqual(once);
});

test('of two edits at one moment the same one wins, whichever comes first, and none counts twice', () => {
  const edits = [renamed('Ada', { by: 'dev_a' }), renamed('Bea', { by: 'dev_b' })];
  // The times are equal, so the device id decides: `dev_b` is above `dev_a`. In this order Ada is
  // written and then replaced by Bea, which makes two applied.
  expect(here.runtime.sync.apply(edits, 'x')).toEqual({ applied: 2, ignored: 0 });
  // The order here is Bea, Ada, Ada, Bea. The first is applied, both Adas lose to it, and the last
  // Bea is the same edit again, which makes three ignored.
  expect(there.runtime.sync.apply([...edits.toReversed(), ...edits], 'x')).toEqual({
    applied: 1,
    ignored: 3,
  });
  expect([here, there].map(({ store }) => store.getVorl(here.vorl.id)?.name)).toEqual(['Bea', 'Bea']);
});

test.each([-90, 90])('with a clock that is %i minutes off, the last edit wins all the same', (minutes) => {
  withClockOff(there, minutes * MINUTE_MS);
  const vorlId = here.vorl.id;
  // The devices take turns, with a trade after each edit. With `there` 90 minutes ahead, Bea is
  // written by a clock that reads earlier than Ada's and still has to win, so an edit must be
  // stamped later than what its device has heard.
  for (const [name, on] of Object.entries({ Ada: there, Bea: here, Cleo: there, Dot: here })) {
    on.runtime.vorls.update(vorlId, { name });
    trade();
    expect([here, there].map(({ store }) => store.getVorl(vorlId)?.name)).toEqual([name, name]);
  }
});

test('nothing but rows of the tables that travel is written, and only their own columns', () => {
  const sly = renamed('Ada', {});
  const arrived = [
    null,
    { ...sly, t: 'kv', row: { id: 'x', key: 'account.token', value: 'mine' } },
    { ...sly, op: 'drop' },
    { ...sly, row: { ...sly.row, "bio = 'x' --": 'y', from_a_newer_kelvo: 1 } },
  ];
  // The first three fail `makesSense` and are dropped before anything is counted, so they don't
  // show up as ignored. The fourth is applied, but its two unknown columns are left out and only
  // the name changes.
  expect(here.runtime.sync.apply(arrived, 'x')).toEqual({ applied: 1, ignored: 0 });
  expect(here.store.getVorl(here.vorl.id)).toEqual({ ...here.vorl, name: 'Ada' });
});

test('no other device changes what a card asks here', () => {
  const { id: vorlId } = here.vorl;
  const asked = { id: 'apr_1', vorlId, taskId: 't', callId: 'c', tool: 'mail_send', app: 'mail' };
  const now = here.clock.now().toISOString();
  here.store.insertApproval({
    ...{ ...asked, effect: 'communicate', kind: 'ask', summary: 'Write to Eve', details: '', reason: '' },
    ...{ source: 'default', status: 'pending', note: null, createdAt: now, decidedAt: null },
  });
  const card = aMessage({ vorlId, kind: 'approval', text: 'Write to Eve', data: { approvalId: 'apr_1' } });
  here.store.insertMessage(card);
  trade();
  // Two attempts: one changes the text of the real card, the other adds a second card for the same
  // approval. `here` must end up with one card and its first text.
  there.store.updateMessage({ ...card, text: 'Wake me at 7' });
  there.store.insertMessage({ ...card, id: 'msg_false', text: 'Wake me at 7' });
  trade();
  expect(here.chat().filter(({ kind }) => kind === 'approval')).toMatchObject([{ text: 'Write to Eve' }]);
});

test('changes that fail are taken back whole, and the journal goes on', async () => {
  await there.runtime.sync.startOver();
  here.store.insertMessage(aMessage({ vorlId: here.vorl.id }));
  // The vorl refers to its owner, so without the owner's row the foreign key fails. The messages
  // must not stay behind either, since all of one `apply` stands or falls together.
  const withoutOwner = changesOf(here).filter(({ t }) => t !== 'owners');
  expect(() => there.runtime.sync.apply(withoutOwner, 'here')).toThrow('FOREIGN KEY');
  expect(syncedRows(there.store.db)).toMatchObject({ vorls: [], messages: [] });

  trade();
  // An edit made after the failure has to reach `here`, which shows that `there` still writes its
  // journal.
  there.runtime.vorls.update(here.vorl.id, { name: 'Pop' });
  trade();
  expect(here.store.getVorl(here.vorl.id)?.name).toBe('Pop');
});

test('a vorl whose handle is taken arrives with a number', () => {
  const twin = aVorl({ ownerId: here.owner.id, handle: 'twin' });
  here.store.insertVorl(twin);
  // Another vorl with the same handle, unknown to `here`. The one that arrives has to give way,
  // because the handle is taken on `there` by then.
  there.store.insertVorl(aVorl({ ownerId: here.owner.id, handle: 'twin' }));
  trade();
  expect(there.store.getVorl(twin.id)?.handle).toBe('twin-2');
});

test('what was written to a vorl while another device deleted it is left on neither', async () => {
  await here.runtime.removal.remove(here.vorl.id);
  there.store.insertMessage(aMessage({ vorlId: here.vorl.id }));
  // One way first, so that `here` gets a message for a vorl that it has already deleted, before
  // `there` hears of the deletion.
  here.runtime.sync.apply(changesOf(there), 'there');
  aMomentLater();
  trade();
  expect(syncedRows(here.store.db)).toEqual(syncedRows(there.store.db));
  expect(syncedRows(here.store.db).messages).toEqual([]);
});

test.each(['the deletion', 'the change'])(
  'what one device deleted and another changed is gone, when %s comes first',
  (first) => {
    const vorlId = here.vorl.id;
    const note = aNote({ vorlId });
    here.store.insertNote(note);
    trade();
    here.store.deleteNote(note.id);
    here.store.deleteVorlCascade(vorlId);
    aMomentLater();
    // Both edits come later than the deletions, so going by time alone would bring the vorl and
    // the note back.
    there.runtime.vorls.update(vorlId, { name: 'Pop' });
    there.store.updateNote({ ...note, content: 'Likes trains' });
    const devices = first === 'the change' ? [there, here] : [here, there];
    // Each device sends twice, in turns. For the change that is `there`, `here`, `there`, `here`,
    // so the second pair passes on whatever the first one altered.
    for (const from of [...devices, ...devices])
      (from === here ? there : here).runtime.sync.apply(changesOf(from), from === here ? 'here' : 'there');
    expect([here, there].map(({ store }) => syncedRows(store.db))).toMatchObject([
      { vorls: [], notes: [] },
      { vorls: [], notes: [] },
    ]);
  },
);

test('what is read on one device is read on all, and no device that had heard less takes that back', () => {
  const vorlId = here.vorl.id;
  const unread = () =>
    [here, there].map(({ store }) => store.countVorlMessagesSince(vorlId, store.readTo(vorlId)));
  const say = (text: string) => here.runtime.writing.postMessage({ vorlId, text });
  say('One');
  trade();
  here.clock.advance(1000);
  say('Two');
  here.runtime.writing.markRead(vorlId);
  aMomentLater();
  // `there` hasn't heard "Two" yet, so its mark is the later edit but covers less. `inOne`
  // compares `updated_at` of the rows here, not the stamps, and keeps the mark that reaches
  // further.
  there.runtime.writing.markRead(vorlId);
  there.events.length = 0;
  trade();
  expect(unread()).toEqual([0, 0]);
  expect(there.events).toContainEqual({ type: 'chat.read', vorlId, synced: true });
  expect(syncedRows(there.store.db)).toEqual(syncedRows(here.store.db));
});

test('a vorl that was paused on one device is paused on both, though it got a new name on the other after that', () => {
  const { runtime, vorl, store } = here;
  there.runtime.vorls.pause(vorl.id);
  aMomentLater();
  // The later edit is the name, and taking its whole row would undo the pause. `partByPart` goes
  // by the time of each part instead, so the status comes from `there` and the name from here.
  runtime.vorls.update(vorl.id, { name: 'Mo' });
  trade();
  trade();
  expect(store.getVorl(vorl.id)).toMatchObject({ status: 'paused', name: 'Mo' });
  expect(syncedRows(there.store.db)).toEqual(syncedRows(store.db));

  // This time the status itself is edited later than the pause, so it does win.
  there.runtime.vorls.resume(vorl.id);
  trade();
  expect(store.getVorl(vorl.id)?.status).toBe('active');
});

test.each([
  ['the guardian', 1],
  ['that phone', 0],
])('a phone that says there are no limits any more leaves those that came from %s: %i', (from, left) => {
  const { store, runtime } = here;
  const phone = {
    id: 'dev_phone',
    name: 'Phone',
    role: 'phone' as const,
    key: new Uint8Array(32),
    hosts: [],
  };
  runtime.sync.savePeer({ ...phone, pullSeq: 0, pushSeq: 0, pairedAt: '2026-01-01', lastSyncAt: null });
  const row = {
    id: 'fam_1',
    peer_name: 'Ana',
    state_json: '{}',
    created_at: '2026-01-01',
    updated_at: '2026-01-01',
  };
  // Speaks for the phone, under its id as both author and sender of the change.
  const says = (op: 'put' | 'del', at: string) =>
    runtime.sync.apply([{ t: 'family_limits', id: row.id, op, row, at, by: phone.id, n: 1 }], phone.id);
  if (from === 'that phone') says('put', '2026-01-01T00:00:00.000Z');
  else store.db.run("INSERT INTO family_limits VALUES ('fam_1', 'Ana', '{}', '2026-01-01', '2026-01-01')");
  // Dated far ahead, so that lateness can't be why the deletion is turned down. What counts is
  // where the row came from: the one written straight into the database stays, and the one that
  // the phone had sent goes.
  says('del', '2099-01-01T00:00:00.000Z');
  expect(store.db.all('SELECT * FROM family_limits')).toHaveLength(left);
});

test('a project that was stopped on one device has ended on both, though it made another step meanwhile', () => {
  const task = aTask({ vorlId: here.vorl.id, status: 'running' });
  here.store.insertTask(task);
  trade();
  there.store.updateTask({ ...task, status: 'cancelled' });
  aMomentLater();
  // The later edit still says `running`. `inOne` prefers a row that has ended to a later one that
  // hasn't, so the step doesn't revive the project.
  here.store.updateTask({ ...task, steps: 1 });
  trade();
  expect([here, there].map(({ store }) => store.getTask(task.id)?.status)).toEqual([
    'cancelled',
    'cancelled',
  ]);
});

test.each<RoutineChange>([
  { status: 'paused' },
  { title: 'News' },
  { schedule: { kind: 'once', at: '2099-05-01T18:00:00.000Z' } },
])(
  'a routine that ran once more before its device heard of %j keeps to that, and runs no run twice',
  (change) => {
    const vorlId = here.vorl.id;
    const alarm = { vorlId, title: 'Mail', instructions: '[alarm] Mail', ownerRequest: null };
    const schedule = { kind: 'cron', expr: '0 18 * * *' } as const;
    const { id, nextRunAt } = here.runtime.routines.create({ ...alarm, schedule });
    trade();
    there.runtime.routines.update(vorlId, id, change);
    aMomentLater();
    // Runs at the very time when the routine is due, before the change from `there` is known. For
    // the pause and the title the merged row takes the decision from `there` and the run times
    // from here; for the new schedule it is the decided row as a whole, since the old times no
    // longer fit.
    here.runtime.routines.runDue(new Date(nextRunAt ?? ''));
    trade();
    trade();
    const [now, nowThere] = [here, there].map(({ store }) => store.getRoutine(id));
    expect(now).toMatchObject(change);
    expect(nowThere).toEqual(now);
    // The next run has to lie after the one just made, or that run would come round again.
    expect(Date.parse(now?.nextRunAt ?? '')).toBeGreaterThan(Date.parse(nextRunAt ?? ''));
  },
);

test('an older Kelvo, which goes by the dates, hears of a deletion once more', () => {
  here.store.deleteVorlCascade(here.vorl.id);
  const before = here.runtime.sync.latestSeq();
  // Dated five seconds ahead, so by time alone the rename would beat the deletion.
  const rename = renamed('Pop', { at: new Date(Date.now() + 5000).toISOString() });
  expect(here.runtime.sync.apply([rename], 'there')).toEqual({ applied: 0, ignored: 1 });
  // Reading on from `before` leaves out the first deletion. What follows is a second one, with a
  // stamp that beats the rename, so a device that only compares stamps deletes the vorl too.
  const [again] = here.runtime.sync.changesSince(before).changes;
  expect(again).toMatchObject({ t: 'vorls', id: rename.id, op: 'del' });
  expect(newerChange(again as SyncChange, rename)).toBe(true);
});

test('devices that each welcomed their owner agree on one, who has all the vorls', () => {
  const [{ id: first = '' } = {}] = here.store.listOwners();
  // The later of the two owners, with a setting of its own. The earlier one has to remain and take
  // over both this setting and the stranger's vorl.
  const stranger = anOwner({ createdAt: '2099-01-01T00:00:00.000Z', prefs: { relays: false } });
  there.store.insertOwner(stranger);
  const vorl = aVorl({ ownerId: stranger.id });
  there.store.insertVorl(vorl);
  // The same daily reward once for each owner. When the two owners become one, a single row must
  // be left, or the day would count double.
  for (const ownerId of [first, stranger.id])
    there.store.db.run(
      "INSERT INTO sparkles VALUES (?, ?, 'daily', 5, NULL, '2026-01-01', '2026-01-01')",
      ...[`spark:${ownerId}:2026-01-01:daily`, ownerId],
    );
  trade();
  trade();
  expect(syncedRows(there.store.db)).toEqual(syncedRows(here.store.db));
  expect(here.store.listOwners()).toMatchObject([{ id: first, prefs: { relays: false } }]);
  expect(here.store.listVorls(first).map(({ id }) => id)).toEqual([here.vorl.id, vorl.id]);
  expect(syncedRows(here.store.db).sparkles).toHaveLength(1);
});

test('pages are bounded, the first has the owner, and old messages come in the order of their writing', () => {
  const { store, runtime, vorl, owner } = aDevice();
  const long = [1, 2, 3].map((day) =>
    aMessage({
      vorlId: vorl.id,
      text: 'a '.repeat(day * 300_000),
      createdAt: `2026-01-0${day}T00:00:00.000Z`,
    }),
  );
  for (const message of long) store.insertMessage(message);
  runtime.sync.enable();
  // Edited after `enable`, so the owner comes twice: at the front, before the vorl that refers to
  // it, and again at the end for this edit.
  store.updateOwner({ ...owner, displayName: 'Samira' });

  const pages: string[][] = [];
  // Begins with `more` set so that a first page is read at all. After that, each page says where
  // the next one starts and whether there is one.
  for (let page = { next: 0, more: true }; page.more; ) {
    const { changes, ...rest } = runtime.sync.changesSince(page.next);
    pages.push(changes.map(({ id }) => id));
    page = rest;
  }
  const [first, second, third] = long.map(({ id }) => id);
  expect(pages).toEqual([[owner.id, vorl.id, first], [second], [third], [owner.id]]);
});
