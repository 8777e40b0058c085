/*
 * Lets writes to the database fail and checks that work is neither lost nor done twice. Two tests
 * replay one story in fresh runtimes and move the failing write one further each round, until a
 * round ends without reaching it; so every write of the story has had its turn, however many there
 * are. The others use a real page limit, and a save that fails for another reason.
 */
import { setImmediate as aMoment } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { calling, testTool } from '../../../tests/fixtures/test-tool.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { turnsOf } from '../../foundation/vocabulary/group-names.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';

const TIDY_UP = { title: 'Tidy up', goal: 'Tidy up', origin: 'vorl' } as const;

/** Has the nth statement or commit from now on find no room, and tells whether that has happened. */
function fillDiskAt({ db }: Store, nth: number): () => boolean {
  const { raw } = db;
  // Counts down and fails once: with `nth` 2, two writes pass and the third throws. The count is
  // then -1, so whatever is written later finds room again.
  const fails = () => {
    if (nth-- === 0) throw new Error('database or disk is full');
  };
  // Prepared statements share this prototype, so one spy on it also reaches those that the store
  // prepared long ago.
  const statements = Object.getPrototypeOf(raw.prepare('SELECT 1'));
  const [run, exec] = [statements.run, raw.exec.bind(raw)];
  vi.spyOn(statements, 'run').mockImplementation(function (this: unknown, ...args: unknown[]) {
    fails();
    return run.apply(this, args);
  });
  vi.spyOn(raw, 'exec').mockImplementation((sql) => {
    // `BEGIN`, `ROLLBACK` and other statements given to `exec` pass uncounted.
    if (sql === 'COMMIT') fails();
    exec(sql);
  });
  // Has to be called before the results are read, as it also takes the spies off.
  return () => {
    vi.restoreAllMocks();
    return nth < 0;
  };
}

test('whichever write finds the disk full, a message, a group, a project and an alarm each come to their end once', async () => {
  for (let nth = 0, wasFull = true; wasFull; nth++) {
    // A handler and not a list of replies, because a retry may ask the brain more often than an
    // undisturbed round does.
    const brain = new ScriptedProvider({ handler: () => ({ text: 'Gladly.' }) });
    const { runtime, store, clock, owner, vorl, send, chat } = testRuntime({ brain });
    const mo = runtime.vorls.create(owner.id, { vorlName: 'Mo' });
    const group = runtime.groups.create(owner.id, [vorl.id, mo.id]);
    // Due at once, so the first tick of `idle` already runs the alarm.
    const schedule = { kind: 'once', at: clock.now().toISOString() } as const;
    const alarm = { title: 'Tea', instructions: '[alarm] Tea', schedule, ownerRequest: null };
    runtime.routines.create({ vorlId: mo.id, ...alarm });
    const task = runtime.projects.begin({ vorlId: vorl.id, ...TIDY_UP });
    send('Will you help?');
    const question = runtime.groups.send(group.id, 'Will you both help?');

    // Only now, so that the count starts with the runtime's own writes and not with the
    // preparations above.
    const end = fillDiskAt(store, nth);
    await runtime.lifecycle.idle();
    wasFull = end();

    const said = (id: string) =>
      store.listMessages(id).flatMap(({ role, text }) => (role === 'vorl' ? [text] : []));
    expect(
      {
        project: store.getTask(task.id)?.status,
        chat: chat()
          .slice(1)
          .map(({ kind }) => kind)
          .sort(),
        group: said(group.id),
        turns: Object.values(turnsOf(store.getMessage(question.id)?.data ?? {})),
        alarm: said(mo.id),
        pending: [vorl.id, group.id].flatMap((id) => store.pendingMessages(id)),
      },
      `write ${nth}`,
    ).toEqual({
      project: 'completed',
      chat: ['result', 'text'],
      group: ['Gladly.', 'Gladly.'],
      turns: ['done', 'done'],
      alarm: ['⏰ Tea'],
      pending: [],
    });
  }
});

test('a yes that the disk had no room for can be given again, and is carried out once', async () => {
  for (let nth = 0, wasRefused = true; wasRefused; nth++) {
    const send = testTool({ name: 'send', effect: 'communicate' });
    const brain = new ScriptedProvider({ replies: [calling('send')] });
    const { runtime, store, vorl } = testRuntime({ brain, tools: [send.tool] });
    runtime.projects.begin({ vorlId: vorl.id, ...TIDY_UP });
    await runtime.lifecycle.idle();
    // Being async, it turns an error thrown at once into a rejected promise; otherwise the line
    // that calls it would throw before `end` has taken the spies off.
    const approve = async () =>
      runtime.approvals.decide(store.listApprovals(vorl.id)[0]?.id ?? '', 'approve');

    const end = fillDiskAt(store, nth);
    const first = approve();
    // Not awaited before this, so only the writes that the decision makes in its first go can
    // fail.
    wasRefused = end();
    if (wasRefused) {
      await expect(first).rejects.toThrow('disk is full');
      await runtime.lifecycle.idle();
      await approve();
    }
    await runtime.lifecycle.idle();
    expect(send.run, `write ${nth}`).toHaveBeenCalledOnce();
  }
});

test('no brain is asked while the disk has too little room to go on', async () => {
  const { runtime, store, brain, send } = testRuntime();
  const pages = store.db.get('PRAGMA page_count')?.page_count;
  send('Hello');
  // Leaves room for 20 more pages, which is 81,920 bytes at SQLite's usual 4,096 a page; the
  // 200,000 characters below can't fit.
  store.db.raw.exec(`PRAGMA max_page_count = ${Number(pages) + 20}`);
  expect(() => store.setKv('large', 'x'.repeat(200_000))).toThrow('disk is full');
  // `idle` is no use here: it doesn't return while the database counts as full. The pause lets
  // promises run on between the ticks.
  for (let second = 0; second < 5; second++) {
    await aMoment();
    runtime.lifecycle.tick();
  }
  expect(brain.requests).toEqual([]);

  store.db.raw.exec('PRAGMA max_page_count = 100000');
  await runtime.lifecycle.idle();
  expect(brain.requests).toHaveLength(1);
});

test('a project that can’t be saved for another reason is tried once a tick', async () => {
  const { runtime, store, vorl } = testRuntime();
  const task = runtime.projects.begin({ vorlId: vorl.id, ...TIDY_UP });
  // Lets go in the end, so that a retry without pause fails this test and doesn't hang it.
  const save = vi.spyOn(store, 'updateTask').mockImplementation(() => {
    if (save.mock.calls.length > 100) save.mockRestore();
    throw new Error('database is locked');
  });
  // Time enough for a retry that never pauses to use up its hundred failures and save after all;
  // still being `queued` shows that there was none.
  await aMoment();
  expect(store.getTask(task.id)?.status).toBe('queued');

  save.mockRestore();
  await runtime.lifecycle.idle();
  expect(store.getTask(task.id)?.status).toBe('completed');
});
