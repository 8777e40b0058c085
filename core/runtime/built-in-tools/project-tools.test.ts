/*
 * These tests call the project and routine tools by name against a runtime that is built anew for
 * each test. The helper use takes a call through lookup, validation, describe and run in that
 * order, so a refusal at describe shows up as a failed result just as one from run does. Most of
 * the checks turn on which task makes the call: the default project, a helper with a parentId, or
 * a routine's run. The expected times rest on the fixture's clock, which stands at 09:00 UTC on 29
 * September 2026.
 */
import { beforeEach, expect, test } from 'vitest';
import { type TestRuntime, testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import type { JsonObject, Message, SessionKind, Task } from '../../foundation/vocabulary/records.ts';
import { ToolRegistry } from '../../tools/registry.ts';
import { failed, type ToolResult } from '../../tools/tool.ts';

/**
 * Both are replaced before each test, so tasks, routines and documents of one test can't be
 * counted in the next.
 */
let kelvo: TestRuntime;
let project: Task;

beforeEach(() => {
  kelvo = testRuntime();
  project = kelvo.addTask({ status: 'running', title: 'Move' });
});

/**
 * Stands in for a turn in which nobody has approved anything. A missing tool or invalid input
 * throws, so a mistake in a test isn't taken for a refusal by the tool.
 */
async function use(
  name: string,
  input: JsonObject = {},
  { task = project, session = 'task' as SessionKind, ownerMessage = null as Message | null } = {},
): Promise<ToolResult> {
  const { registry } = kelvo.runtime;
  const tool = await registry.lookup(kelvo.vorl.id, name);
  if (!tool) throw new Error(`There is no ${name}.`);
  const valid = ToolRegistry.validate(tool, input);
  if (!valid.ok) throw new Error(valid.error);
  const context = { services: kelvo.context.services, vorl: kelvo.vorl, task };
  // A problem found here ends the call before run, so nothing may have been stored by then.
  const { problem } = await ToolRegistry.describe(tool, valid.value, context);
  if (problem) return failed(problem);
  return tool.run(valid.value, {
    ...context,
    session,
    mode: 'active',
    callId: 'call_1',
    ownerMessage,
    signal: new AbortController().signal,
    approved: false,
  });
}

test('a project has at most three helpers at a time, and they have none', async () => {
  const part = { title: 'Van', goal: 'Find a van' };
  // Each call is awaited before the next, so each sees the helpers begun before it. The three
  // parts are equal and still begin three helpers: had one been reused, fewer than three would be
  // going and the fourth call would pass.
  for (let helpers = 0; helpers < 3; helpers++) expect((await use('delegate', part)).isError).toBeUndefined();
  expect(await use('delegate', part)).toMatchObject({
    isError: true,
    content: expect.stringContaining('already have 3 helpers'),
  });

  const [helper] = kelvo.store.listTasks(kelvo.vorl.id);
  expect(helper).toMatchObject({ parentId: project.id, origin: 'vorl', ownerRequest: project.ownerRequest });
  const asHelper = await use('delegate', part, { task: helper });
  expect(asHelper.content).toContain("You're a helper yourself");
});

test('a vorl sees only its own projects', async () => {
  const other = kelvo.addTask({ vorlId: 'vorl_other' });
  // The project's own id is unknown here too, since it isn't its own helper. All three ids come
  // back in one message, in the order given.
  expect(await use('wait_for_tasks', { task_ids: [project.id, other.id, 'task_none'] })).toEqual({
    isError: true,
    content: `Unknown task ids: ${project.id}, ${other.id}, task_none`,
  });
  expect((await use('get_task', { task_id: other.id })).content).toBe('No such task.');
  expect((await use('cancel_task', { task_id: other.id })).content).toBe('No such task.');
  expect((await use('list_tasks')).content).toBe(`${project.id} · running · "Move"`);
});

test('a finished project tells its result and where the work is', async () => {
  const { id } = kelvo.runtime.documents.handIn({
    task: project,
    title: 'Vans',
    summary: '',
    body: 'Two vans.',
  });
  kelvo.store.updateTask({ ...project, status: 'completed', result: 'Found two.' });
  // The comparison is line by line, so it also fixes the order, and that a short result stands
  // both in the first line and in full below.
  expect((await use('get_task', { task_id: project.id })).content.split('\n')).toEqual([
    `${project.id} · completed · "Move" — result: Found two.`,
    'goal: Move',
    'full result:',
    'Found two.',
    `document: ${id} "Vans" — the work itself; read it with read_document`,
  ]);
  for (const document of ['latest', 'vans', id]) {
    expect((await use('read_document', { document })).content).toContain('Two vans.');
  }
  // There is no ownerMessage here, so the order to stop has to be found in the task's
  // ownerRequest. Getting "already finished" shows that the call came past the check on whether
  // they meant it.
  const task = { ...project, ownerRequest: 'Stop that project' };
  expect((await use('cancel_task', { task_id: project.id }, { task })).content).toContain('already finished');
});

// From 09:00 UTC, no input means 60 minutes, and until wins over minutes. A time without an offset
// is read on clocks one hour ahead of UTC, so 14:00 becomes 13:00Z. A time in the past becomes one
// minute from now.
test.each<[JsonObject, wakeAt: string]>([
  [{}, '2026-09-29T10:00:00.000Z'],
  [{ minutes: 5 }, '2026-09-29T09:05:00.000Z'],
  [{ minutes: 5, until: '2026-09-29T14:00:00+02:00' }, '2026-09-29T12:00:00.000Z'],
  [{ until: '2026-09-29T14:00' }, '2026-09-29T13:00:00.000Z'],
  [{ until: '2020-01-01T00:00:00Z' }, '2026-09-29T09:01:00.000Z'],
])('wait_until %j wakes at %s', async (input, wakeAt) => {
  expect((await use('wait_until', input)).wait).toEqual({ kind: 'timer', wakeAt });
});

// A day that doesn't exist is refused rather than rolled over into March.
test.each(['tomorrow 7', '2027-02-31T07:00:00Z'])('wait_until refuses %s', async (until) => {
  expect(await use('wait_until', { until })).toMatchObject({ content: 'Invalid time.', isError: true });
});

test('a project sleeps for more than half a day only for an answer to its mail', async () => {
  const { runtime, vorl, addTask } = kelvo;
  const task = addTask({ ownerRequest: 'Find me a cheap flight' });
  const helper = addTask({ id: 'task_helper', parentId: task.id, origin: 'vorl' });
  // A refused sleep has no wait, so its presence tells the two outcomes apart: 10 hours are 600
  // minutes, and 13 hours are 780.
  const sleeps = async (hours: number, task: Task) =>
    (await use('wait_until', { minutes: hours * 60 }, { task })).wait !== undefined;
  for (const one of [task, helper])
    expect([await sleeps(10, one), await sleeps(13, one)]).toEqual([true, false]);

  // A mail that is being watched for an answer is what lets the same project sleep for 13 hours,
  // which was refused just before.
  const data = { watch: { status: 'watching', until: '2026-10-13T09:00:00.000Z' } } as const;
  runtime.writing.postMessage({ vorlId: vorl.id, kind: 'mail', text: 'Sent', taskId: task.id, data });
  expect(await sleeps(13, task)).toBe(true);
});

test('a helper hands nothing in', async () => {
  const helper = kelvo.addTask({ parentId: project.id, origin: 'vorl' });
  const work = { title: 'Vans', body: 'Two vans.' };
  expect((await use('hand_in', work, { task: helper })).isError).toBe(true);
  expect((await use('hand_in', work)).content).toContain('Handed in "Vans"');
});

test("a routine's run and its helpers make no routines, but may set an alarm that rings once", async () => {
  const ownerRequest = 'Each evening, look when I have to get up, and wake me';
  // The helper's own origin is "vorl", so it can be refused only by looking at the run it belongs
  // to.
  const run = kelvo.addTask({ status: 'running', origin: 'routine', ownerRequest });
  const helper = kelvo.addTask({ status: 'running', origin: 'vorl', parentId: run.id });
  const daily = { kind: 'cron', expr: '0 9 * * *' };
  const once = { kind: 'once', at: '2099-01-01T09:00:00Z' };
  const routine = { title: 'Again', instructions: 'Make a routine.', schedule: once };

  for (const task of [run, helper]) {
    expect(await use('create_routine', routine, { task })).toMatchObject({ isError: true });
    expect(await use('set_alarm', { label: 'Up', schedule: daily }, { task })).toMatchObject({
      isError: true,
    });
  }
  // A refusal must also leave nothing behind, which the error alone wouldn't show.
  expect(kelvo.store.listRoutines(kelvo.vorl.id)).toEqual([]);

  // One of the two is the alarm that the routine's run may set, and the other is a routine made by
  // the ordinary project.
  await use('set_alarm', { label: 'Up', schedule: once }, { task: run });
  await use('create_routine', routine);
  expect(kelvo.store.listRoutines(kelvo.vorl.id)).toHaveLength(2);
});
