/*
 * Checks the store's queries against a real database in memory, opened anew for each test. One
 * table-driven test sends many kinds of record through get, insert, get, update and get again,
 * finding the store's methods by name. The other tests cover what such a round trip can't show:
 * order, limits, filters, search ranking and sums. They share the base records below, which belong
 * to `vorl_pip`, and spread copies of them with other ids and times.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { aMessage, aNote, anOwner, aTask, aVorl } from '../../../../tests/fixtures/records.ts';
import type { Document, JsonObject } from '../../vocabulary/records.ts';
import { openStore, type Store } from '../store.ts';

const owner = anOwner();

let store: Store;
// Nothing carries over between tests, so they can reuse ids such as `x` and `a`. The owner is
// stored first because the vorl in the table below names it in `ownerId`.
beforeEach(() => {
  store = openStore(':memory:');
  store.insertOwner(owner);
});

/**
 * Gives a time on one fixed morning: `at(1)` is `2026-01-01T09:01:00.000Z`, as months count from
 * 0. These strings have the same width, so their order as text is their order in time.
 */
function at(minute: number): string {
  return new Date(Date.UTC(2026, 0, 1, 9, minute)).toISOString();
}

const ids = (records: { id: string }[]) => records.map(({ id }) => id);

/** What every record of a vorl's work has. */
const ofPip = { id: 'x', vorlId: 'vorl_pip', createdAt: at(1) };

/**
 * Has the id `x` from `ofPip`, so a test that stores several must give each its own id.
 */
const approval = {
  ...ofPip,
  taskId: 'task_1',
  callId: 'call_1',
  tool: 'send_email',
  app: 'mail',
  effect: 'communicate',
  kind: 'ask',
  summary: 'Write to the plumber',
  details: 'Dear plumber',
  reason: 'New address',
  source: 'default',
  status: 'pending',
  note: null,
  decidedAt: null,
};
const routine = {
  ...ofPip,
  title: 'Water',
  instructions: 'Remind me',
  ownerRequest: 'Each day, please',
  schedule: { kind: 'cron', expr: '0 9 * * *' },
  timezone: 'Europe/Lisbon',
  status: 'active',
  notify: true,
  nextRunAt: at(2),
  lastRunAt: null,
};
const plugin = {
  ...ofPip,
  name: 'notes',
  title: 'Notes',
  description: 'Keeps notes',
  source: 'folder',
  root: '/apps/notes',
  servers: { main: { type: 'http', url: 'https://notes.test', headers: {} } },
  skills: [{ name: 'write', description: 'Writes', path: '/apps/notes/write' }],
  effects: { write: 'write' },
  enabled: true,
};
const secret = {
  ...ofPip,
  name: 'Shop',
  kind: 'login',
  origin: 'shop.test',
  username: 'sam',
  ciphertext: 'v1:abc',
};
const grant = { ...ofPip, path: '/home/sam/garden', label: 'garden', access: 'readwrite' };

// `kind` is the ending of the store's method names, and `changes` holds the fields that an update
// may alter. A kind without `changes` is only inserted and read. To cover a new kind, add a row
// here, provided that its get, insert and update methods take a single argument.
test.each<[kind: string, record: JsonObject, changes?: JsonObject]>([
  [
    'Owner',
    { ...anOwner() },
    {
      handle: 'h',
      displayName: 'Sa',
      timezone: 'UTC',
      country: 'DE',
      currency: null,
      locale: 'de',
      prefs: {},
    },
  ],
  [
    'Vorl',
    { ...aVorl({ ownerId: owner.id }) },
    {
      name: 'Pop',
      handle: 'pop',
      look: { body: 'round' },
      tone: 'dry',
      instructions: '',
      responsibilities: [],
      bio: 'New',
      status: 'paused',
      proactive: { enabled: false, intervalMinutes: 5, quietHours: null },
      boost: false,
      voice: '',
      updatedAt: at(9),
    },
  ],
  [
    'Message',
    { ...aMessage({ taskId: 'task_1', authorId: 'vorl_pip' }) },
    { text: 'Bye', data: { done: true } },
  ],
  [
    'Task',
    { ...aTask({ parentId: 'task_0', originRef: 'msg_1', ownerRequest: 'Please', mode: 'background' }) },
    {
      title: 'T',
      goal: 'G',
      status: 'waiting',
      waiting: { calls: [] },
      result: 'R',
      error: 'E',
      steps: 3,
      denials: 2,
      startedAt: at(2),
      updatedAt: at(3),
      completedAt: at(4),
    },
  ],
  ['Approval', approval, { status: 'approved', note: 'Go on', decidedAt: at(5) }],
  [
    'Rule',
    { ...ofPip, effect: 'write', app: null, tool: null, level: 'ask', note: '', match: null },
    {
      effect: null,
      app: 'mail',
      tool: 'send_email',
      level: 'allow',
      note: 'Fine',
      match: { to: ['a@b.test'] },
    },
  ],
  [
    'Routine',
    routine,
    {
      title: 'T',
      instructions: 'I',
      schedule: { kind: 'once', at: at(7) },
      timezone: 'UTC',
      status: 'paused',
      notify: false,
      nextRunAt: null,
      lastRunAt: at(6),
    },
  ],
  [
    'Trigger',
    {
      ...ofPip,
      title: 'Door',
      instructions: 'Say so',
      secret: 'v1:abc',
      status: 'active',
      lastFiredAt: null,
    },
    { title: 'T', instructions: 'I', status: 'paused', lastFiredAt: at(4) },
  ],
  ['Note', { ...aNote() }, { kind: 'lesson', content: 'Water at night', updatedAt: at(8) }],
  ['Plugin', plugin, { title: 'T', description: 'D', servers: {}, skills: [], effects: {}, enabled: false }],
  ['Secret', secret],
  ['FolderGrant', grant],
])('%s: comes back as it was stored, and as it was changed', (kind, record, changes) => {
  // Puts the method name together, so `insert` and `Rule` call `insertRule`. A method that doesn't
  // exist yields undefined instead of throwing. The checks still notice: undefined isn't null for
  // a missing get, and the record comes back without its changes for a missing update.
  const call = (verb: string, value: unknown) =>
    (store as unknown as Record<string, (value: unknown) => unknown>)[`${verb}${kind}`]?.(value);

  // Shows that the id is free, so what is found later comes from the insert.
  expect(call('get', record.id)).toBeNull();
  call('insert', record);
  expect(call('get', record.id)).toEqual(record);
  if (!changes) return;
  // The update is handed another creation time on purpose. The last check expects the first one,
  // so an update that wrote `createdAt` would fail here.
  call('update', { ...record, ...changes, createdAt: at(30) });
  expect(call('get', record.id)).toEqual({ ...record, ...changes });
});

describe('projects', () => {
  test('are listed by their vorl, newest first, or by how far they are, oldest first', () => {
    const add = (id: string, minute: number, status: 'queued' | 'running', vorlId = 'vorl_pip') =>
      store.insertTask(aTask({ id, status, vorlId, createdAt: at(minute) }));
    // Inserted out of order, with `b` and `c` sharing minute 2, so that the checks below also
    // settle ties.
    add('b', 2, 'running');
    add('a', 1, 'queued');
    add('c', 2, 'queued');
    add('elsewhere', 3, 'queued', 'vorl_zuz');

    // Of the two from minute 2, `c` was inserted later and comes first.
    expect(ids(store.listTasks('vorl_pip'))).toEqual(['c', 'b', 'a']);
    // The status filter works before the limit: `a` and `c` are queued, and the limit of 1 keeps
    // the newer one.
    expect(ids(store.listTasks('vorl_pip', { statuses: ['queued'], limit: 1 }))).toEqual(['c']);
    // This list spans vorls, so `elsewhere` is in it, and it runs the other way, from minute 1 to
    // 3.
    expect(ids(store.tasksWithStatus(['queued']))).toEqual(['a', 'c', 'elsewhere']);
    // No statuses means no tasks, not tasks of whatever status.
    expect(store.tasksWithStatus([])).toEqual([]);
    expect(store.lastTaskWithOrigin('vorl_pip', 'owner')?.id).toBe('c');
  });

  test('keep the first entries of their log in view, a vorl the last of its own', () => {
    for (let minute = 1; minute <= 3; minute += 1) {
      // Only the middle entry is of type `tool`; the ones around it are reviews.
      const activity = { type: minute === 2 ? 'tool' : 'review', summary: '', data: {} } as const;
      store.insertActivity({
        ...ofPip,
        ...activity,
        id: `${minute}`,
        taskId: 'task_1',
        createdAt: at(minute),
      });
    }
    // With three entries and a limit of 2, the task's list keeps 1 and 2 and the vorl's keeps 2
    // and 3. Both run from old to new, so the vorl's list picks its newest entries and then puts
    // them back in order.
    expect(ids(store.listActivity({ taskId: 'task_1', limit: 2 }))).toEqual(['1', '2']);
    expect(ids(store.listActivity({ vorlId: 'vorl_pip', limit: 2 }))).toEqual(['2', '3']);
    expect(store.listActivity({})).toEqual([]);
    // Entry 3 is newer but is a review, which doesn't count as the last activity here.
    expect(store.lastActivity('task_1')?.id).toBe('2');
  });

  test('hand in documents that keep their beginnings when they are saved again', () => {
    const document: Document = {
      ...ofPip,
      taskId: 'task_1',
      title: 'Plumbers',
      summary: 'Three',
      body: 'a'.repeat(600),
      sources: [{ url: 'https://a.test', title: 'A' }],
      updatedAt: at(1),
    };
    const changes = { title: 'T', summary: 'S', body: 'B', sources: [], updatedAt: at(2) };
    store.saveDocument(document);
    // Belongs to the same task but was updated a minute earlier, so the lookup by task has two
    // candidates and must return `x`.
    store.saveDocument({ ...document, id: 'older', updatedAt: at(0) });
    expect(store.getDocumentForTask('task_1')).toEqual(document);
    // The body is 600 letters without a space and yet counts as 100 words, so the number is
    // derived from its length, at six characters a word.
    expect(store.listDocumentItems('vorl_pip')[0]).toMatchObject({ id: 'x', words: 100 });

    // Saving under a known id updates that document. The new `taskId` and `createdAt` are passed
    // in but not expected back: `x` stays with `task_1` and keeps minute 1.
    store.saveDocument({ ...document, ...changes, taskId: 'task_2', createdAt: at(9) });
    expect(store.getDocument('x')).toEqual({ ...document, ...changes });
    expect(ids(store.listDocumentItems('vorl_pip'))).toEqual(['x', 'older']);
  });
});

test('routines are due from the minute they name, as long as they are active', () => {
  // The cast to `never` switches off type checking for these records, so a misspelt field won't be
  // reported by the compiler.
  const add = (id: string, changes: object) => store.insertRoutine({ ...routine, id, ...changes } as never);
  add('now', { nextRunAt: at(5) });
  add('overdue', { nextRunAt: at(1) });
  add('later', { nextRunAt: at(6) });
  add('never', { nextRunAt: null });
  add('paused', { nextRunAt: at(1), status: 'paused' });
  // At minute 5, `now` is just due and `later` is a minute off. `paused` has the same time as
  // `overdue` and is left out for its status alone, `never` for having no time.
  expect(ids(store.dueRoutines(at(5)))).toEqual(['overdue', 'now']);
});

test('all open approvals are listed, and of the decided ones the last 200', () => {
  // One more than the limit of 200, so that a list with the limit and one without it differ in
  // length.
  for (let i = 0; i < 201; i += 1) store.insertApproval({ ...approval, id: `${i}` } as never);
  expect(store.listApprovals('vorl_pip', 'pending')).toHaveLength(201);
  expect(store.listApprovals('vorl_pip')).toHaveLength(200);
});

test('notes are found by the words they have now, each vorl’s by itself', () => {
  const note = aNote({ vorlId: 'vorl_pip', content: 'Loves tomatoes' });
  const search = (word: string) => ids(store.searchNotes('vorl_pip', word, 5));
  store.insertNote(note);
  store.insertNote(aNote({ vorlId: 'vorl_zuz', content: 'Hates tomatoes' }));
  // The other vorl's note has the same word and must not turn up.
  expect(search('tomatoes')).toEqual([note.id]);

  store.updateNote({ ...note, content: 'Loves beans' });
  // The index has to follow the text: the old word no longer finds the note, and the new one does.
  expect([search('tomatoes'), search('beans')]).toEqual([[], [note.id]]);

  store.deleteNote(note.id);
  // Updating a deleted note must not put it back into the index. The one row left there is the
  // other vorl's.
  store.updateNote(note);
  expect(store.db.all('SELECT note_id FROM notes_fts')).toHaveLength(1);
  // Blanks hold no word to look for, which gives an empty list and not a syntax error from the
  // full-text search.
  expect(search('  ')).toEqual([]);
});

test('among many notes a rare word counts most, and common ones are still found', () => {
  const add = (content: string) => store.insertNote(aNote({ vorlId: 'vorl_pip', content }));
  const search = (query: string, n: number) =>
    store.searchNotes('vorl_pip', query, n).map(({ content }) => content);
  // Makes 120 notes with `likes` and 180 without it. With the two below, `likes` stands in 121 of
  // 302 notes and `quinces` in 2.
  for (let i = 0; i < 300; i++) add(i < 120 ? 'likes tea' : 'has cats');
  add('grows quinces');
  add('likes quinces');

  // The note with both words wins, then the one with the rare word. The 120 that have only `likes`
  // come after it, and a limit of 3 lets one of them in.
  expect(search('"likes" OR "quinces"', 2)).toEqual(['likes quinces', 'grows quinces']);
  expect(search('"likes" OR "quinces"', 3)).toEqual(['likes quinces', 'grows quinces', 'likes tea']);
  // A word that stands in 120 notes must still give a result, even when it is the only one asked
  // for.
  expect(search('"tea"', 1)).toEqual(['likes tea']);
});

test('feedback waits until learning has taken it in', () => {
  const feedback = {
    ...ofPip,
    messageId: 'msg_1',
    taskId: null,
    rating: -1,
    comment: 'Too long',
    processed: false,
  };
  // The later one is stored first, so the order expected below can only come from `createdAt`.
  store.insertFeedback({ ...feedback, id: 'b', createdAt: at(2) } as never);
  store.insertFeedback({ ...feedback, id: 'a' } as never);
  expect(ids(store.unprocessedFeedback())).toEqual(['a', 'b']);

  store.markFeedbackProcessed('a');
  expect(ids(store.unprocessedFeedback())).toEqual(['b']);
  // Feedback that was taken in stays in the vorl's list, which runs from new to old, unlike the
  // waiting one.
  expect(store.listFeedback('vorl_pip')).toMatchObject([
    { id: 'b' },
    { ...feedback, id: 'a', processed: true },
  ]);
});

test('what brains cost is summed up, the costliest model first', () => {
  // Without any rows the sum is 0 and not null.
  expect(store.spendSince(at(0))).toBe(0);
  // The id is made of model and minute, so a model can be given only one row a minute.
  const spend = (model: string, costUsd: number, minute: number) =>
    store.insertUsage({
      id: `${model}${minute}`,
      vorlId: null,
      taskId: null,
      job: 'chat',
      provider: 'p',
      model,
      inputTokens: 10,
      outputTokens: 1,
      costUsd,
      createdAt: at(minute),
    });
  spend('small', 0.25, 1);
  spend('small', 0.25, 2);
  spend('large', 2, 2);
  // Lies a minute before the span that is asked for. If it were counted, the sum would be 10.5
  // instead of 2.5.
  spend('large', 8, 0);

  // The row at minute 1 itself counts: 0.25 + 0.25 + 2 = 2.5. These amounts are exact in binary,
  // so `toBe` can compare them without rounding.
  expect(store.spendSince(at(1))).toBe(2.5);
  // `small` has more calls and tokens, but `large` costs 2 against 0.5 and so comes first.
  expect(store.usageSummary(at(1))).toEqual([
    { provider: 'p', model: 'large', calls: 1, inputTokens: 10, outputTokens: 1, costUsd: 2 },
    { provider: 'p', model: 'small', calls: 2, inputTokens: 20, outputTokens: 2, costUsd: 0.5 },
  ]);
});

test('a setting has one value, or none', () => {
  store.setKv('theme', 'light');
  // A second write to the same key replaces the value instead of failing on the duplicate.
  store.setKv('theme', 'dark');
  expect(store.getKv('theme')).toBe('dark');
  store.deleteKv('theme');
  expect(store.getKv('theme')).toBeNull();
});
