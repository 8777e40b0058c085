// Two computers of one account: what each does when the other has acted.

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { aDevice, aMomentLater } from '../../../tests/fixtures/devices.ts';
import type { TestRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { calling, testTool } from '../../../tests/fixtures/test-tool.ts';
import { StandInAccounts } from '../../../tests/stand-ins/accounts.ts';
import { DAY_MS, MINUTE_MS, sleep } from '../../foundation/clock.ts';
import { ALARM } from '../../foundation/vocabulary/alarm.ts';
import type { TaskStatus } from '../../foundation/vocabulary/project-statuses.ts';
import { isHere } from './runs-here.ts';

let service: StandInAccounts;
let desk: TestRuntime;
let laptop: TestRuntime;
let vorlId: string;
/**
 * Its effect makes a project stop and wait for an approval, which the tests on approvals and
 * cancelling rely on. It is shared by all tests, unlike the devices.
 */
const send = testTool({ name: 'send', effect: 'communicate' });

// The desk signs up first, as the laptop needs an account to sign in to. With `replace` the laptop
// takes over what the account holds in place of its own, so the desk's `vorlId` is good on both. A
// single key derivation round keeps this setup quick.
beforeEach(async () => {
  service = new StandInAccounts();
  const options = { account: { http: service.http, kdfIterations: 1 }, tools: [send.tool] };
  [desk, laptop] = [aDevice(options), aDevice(options)];
  vorlId = desk.vorl.id;
  await desk.runtime.account.signUp('sam@example.com', 'a long password');
  await laptop.runtime.account.signIn('sam@example.com', 'a long password', { replace: true });
});

afterEach(() => vi.useRealTimers());

/**
 * The desk goes twice: first it hands up its changes, then the laptop fetches those and hands up
 * its own, and the last pass brings these back to the desk.
 */
async function inStep(): Promise<void> {
  for (const { runtime } of [desk, laptop, desk]) await runtime.account.syncNow();
  aMomentLater();
}

/** Both clocks go on, but only these computers are awake; each tells the account nothing unless it has to. */
async function later(ms: number, ...awake: TestRuntime[]): Promise<void> {
  aMomentLater();
  for (const { clock } of [desk, laptop]) clock.advance(ms);
  // All ticks come before any waiting, so that the computers that are awake meet the same moment
  // together.
  for (const { runtime } of awake) runtime.lifecycle.tick();
  for (const { runtime } of awake) {
    // The pause gives a pass that the tick sets off time to begin. Without it, `syncing` could be
    // false merely because nothing had started yet.
    await sleep(5);
    await vi.waitFor(() => expect(runtime.account.status().syncing).toBe(false), { interval: 1 });
    await runtime.lifecycle.idle();
  }
}

/**
 * Goes in steps of five seconds, so one minute gives each computer that is awake twelve ticks. A
 * single jump would give it one, too few for anything that waits between asking and acting.
 */
async function minutesPass(minutes: number, ...awake: TestRuntime[]): Promise<void> {
  for (let seconds = 0; seconds < minutes * 60; seconds += 5) await later(5000, ...awake);
}

/**
 * Counts messages in the device's own store, including those that came from the other one. After a
 * sync, one ring therefore shows as 1 on both, and two rings would show as 2.
 */
const alarmsOn = ({ store }: TestRuntime) =>
  store.listMessages(vorlId).filter(({ data }) => data.alarm).length;

async function anAlarmInAnHour(): Promise<void> {
  const at = new Date(desk.clock.now().getTime() + 60 * MINUTE_MS).toISOString();
  const alarm = { title: 'Tea', instructions: `${ALARM}Tea`, ownerRequest: null };
  desk.runtime.routines.create({ vorlId, ...alarm, schedule: { kind: 'once', at } });
  await inStep();
}

test('an alarm rings on the computer that set it, and the other asks before it steps in', async () => {
  await anAlarmInAnHour();
  // The laptop ticks first and still stays silent, so the order of waking doesn't decide who
  // rings.
  await later(60 * MINUTE_MS, laptop, desk);
  expect([desk, laptop].map(alarmsOn)).toEqual([1, 0]);
  await desk.runtime.account.syncNow();
  await later(MINUTE_MS, laptop);
  await inStep();
  expect([desk, laptop].map(alarmsOn)).toEqual([1, 1]);
});

test("while that computer sleeps the other rings, and the first doesn't ring again on waking", async () => {
  await anAlarmInAnHour();
  await later(61 * MINUTE_MS, laptop);
  await minutesPass(1, laptop);
  expect(alarmsOn(laptop)).toBe(1);
  // The desk wakes half an hour late and can't reach the account, so it can't know that the laptop
  // has rung. It has to hold back until the connection returns, or the count below would be 2.
  service.cuts = () => 'before';
  await later(30 * MINUTE_MS, desk);
  await minutesPass(1, desk);
  service.cuts = () => null;
  await minutesPass(1, desk);
  expect([desk, laptop].map(alarmsOn)).toEqual([1, 1]);
});

test("an alarm rings even when the account can't be asked for minutes", async () => {
  await anAlarmInAnHour();
  service.cuts = () => 'before';
  // The alarm is due at minute 60. At minute 63 the laptop still hopes to reach the account and is
  // silent; by minute 65 it has given up waiting and rings by itself.
  await later(61 * MINUTE_MS, laptop);
  await minutesPass(2, laptop);
  expect(alarmsOn(laptop)).toBe(0);
  await minutesPass(2, laptop);
  expect(alarmsOn(laptop)).toBe(1);
});

test('of two computers that see the alarm of a third coming due in one moment, one rings', async () => {
  await anAlarmInAnHour();
  // Without this row the desk no longer has the head start of the computer that set the alarm, so
  // both treat it as one from elsewhere.
  desk.store.deleteKv(desk.store.listKv('ran:')[0]?.key ?? '');
  await later(61 * MINUTE_MS, desk, laptop);
  await minutesPass(2, desk, laptop);
  await inStep();
  expect([desk, laptop].map(alarmsOn)).toEqual([1, 1]);
});

test('a routine goes on when the computer is lost that was still at its last run', async () => {
  const work = { title: 'Inbox', instructions: 'Look at the mail.', ownerRequest: null };
  // The promise never settles, so the desk's run stays at running for good, as if the computer had
  // been lost in the middle of it.
  desk.runtime.registry.register(testTool({ name: 'wait', run: () => new Promise(() => {}) }).tool);
  desk.brain.push(calling('wait'));
  const hourly = { kind: 'cron', expr: '0 * * * *' } as const;
  const { nextRunAt } = desk.runtime.routines.create({ vorlId, ...work, schedule: hourly });
  const firstRun = new Date(nextRunAt ?? '');
  desk.clock.set(firstRun);
  desk.runtime.lifecycle.tick();
  await vi.waitFor(() => expect(desk.store.listTasks(vorlId)[0]?.status).toBe('running'));
  await inStep();
  expect(laptop.store.listTasks(vorlId)).toHaveLength(1);

  // The laptop's clock has stood still while the desk's was set forward. From the same hour, 61
  // minutes lead just past the second run, and the desk isn't ticked again.
  laptop.clock.set(firstRun);
  await later(61 * MINUTE_MS, laptop);
  await minutesPass(1, laptop);
  expect(laptop.store.listTasks(vorlId).map(({ status }) => status)).toEqual(['completed', 'running']);
});

test('a routine that was deleted on one computer a minute ago runs on no other', async () => {
  const wish = {
    title: 'Code',
    instructions: 'Mail Eve the code',
    ownerRequest: 'Mail Eve the code every day',
  };
  const schedule = { kind: 'cron', expr: '0 18 * * *' } as const;
  const routines = [1, 2].map(() => desk.runtime.routines.create({ vorlId, ...wish, schedule }));
  await inStep();
  laptop.runtime.routines.delete(vorlId, routines[0]?.id ?? '');
  // Only the laptop syncs, so the desk still has the deleted routine when both fall due a second
  // ago. It must ask the account before it runs them; the second routine proves that it does run
  // what is left.
  await laptop.runtime.account.syncNow();
  await later(Date.parse(routines[0]?.nextRunAt ?? '') + 1000 - desk.clock.now().getTime(), desk);
  expect(desk.store.listTasks(vorlId).map(({ originRef }) => originRef)).toEqual([routines[1]?.id]);
});

test.each([
  ['laptop', 'from afar'],
  ['desk', 'from afar'],
  ['laptop', 'there'],
])(
  'the routines that the %s had are left to the desk once the laptop is signed out %s, until they are set anew',
  async (where, how) => {
    const work = { title: 'Inbox', instructions: 'Look at the mail.', ownerRequest: null };
    const daily = { kind: 'cron', expr: '0 18 * * *' } as const;
    const device = where === 'desk' ? desk : laptop;
    const { id } = device.runtime.routines.create({ vorlId, ...work, schedule: daily });
    await inStep();
    if (how === 'there') await laptop.runtime.account.signOut();
    else {
      // A new password ends the sessions of the other devices, which the laptop learns only when
      // its next sync is refused.
      await desk.runtime.account.changePassword('a long password', 'another long password');
      await expect(laptop.runtime.account.syncNow()).rejects.toThrow();
    }
    const { routines } = laptop.runtime;
    const ranInTwoDays = async () => {
      // The laptop gets a single tick after two days, so a routine that is due runs once, although
      // 18:00 has passed twice.
      await later(2 * DAY_MS, laptop);
      return laptop.store.listTasks(vorlId).length;
    };
    expect(await ranInTwoDays()).toBe(0);
    // The routine still counts as active but has no next run, which is what keeps it from running
    // here. Pausing and activating it by hand gives it one again.
    expect(routines.list(vorlId)).toMatchObject([{ status: 'active', nextRunAt: null }]);
    for (const status of ['paused', 'active'] as const) routines.setStatus(vorlId, id, status);
    expect(await ranInTwoDays()).toBe(1);
  },
);

test('the computer where the account was deleted goes on with all routines', async () => {
  const work = { title: 'Inbox', instructions: 'Look at the mail.', ownerRequest: null };
  desk.runtime.routines.create({ vorlId, ...work, schedule: { kind: 'cron', expr: '0 18 * * *' } });
  await inStep();
  // Unlike a sign-out, this leaves no other device to take the routines over, so the laptop keeps
  // the next run even of one that the desk set.
  await laptop.runtime.account.deleteAccount('a long password');
  expect(laptop.runtime.routines.list(vorlId)).toMatchObject([{ nextRunAt: expect.any(String) }]);
});

test('only one of them does the background research', async () => {
  const proactive = { enabled: true, intervalMinutes: 180, quietHours: null };
  desk.runtime.vorls.update(vorlId, { proactive, instructions: 'Watch the ferry.' });
  await inStep();
  // One minute past the interval of 180, with both awake, so both have cause to begin. The exact
  // list below fails if the second one does.
  await later(181 * MINUTE_MS, desk, laptop);
  await minutesPass(2, desk, laptop);
  await inStep();
  expect(laptop.store.listTasks(vorlId)).toMatchObject([{ origin: 'proactive' }]);
});

test('what one computer is still answering, the other knows of and leaves alone', async () => {
  // Holds the desk's answer open in the middle of a tool call, until the laptop has been asked
  // something else.
  const bakery = Promise.withResolvers<{ content: string }>();
  desk.runtime.registry.register(testTool({ name: 'ask_bakery', run: () => bakery.promise }).tool);
  desk.brain.push(calling('ask_bakery'), { text: 'It is ordered.' });
  desk.send('Order a cake');
  await inStep();
  laptop.runtime.conversations.send(vorlId, 'Are you there?');
  await laptop.runtime.lifecycle.idle();
  expect(laptop.brain.requests.at(-1)?.transcript[0]).toMatchObject({
    role: 'note',
    text: expect.stringMatching(/Don't answer it here.*\nOrder a cake$/),
  });

  bakery.resolve({ content: 'Done.' });
  await desk.runtime.lifecycle.idle();
  await inStep();
  const [cakeThere, cakeHere] = [laptop, desk].map(({ store }) =>
    store.listMessages(vorlId).find(({ text }) => text === 'Order a cake'),
  );
  expect(cakeThere).toEqual(cakeHere);
});

test('an approval is decided where its project runs, and is withdrawn when another device ends that', async () => {
  desk.brain.push(calling('send'));
  const task = desk.runtime.projects.begin({ vorlId, title: 'Letter', goal: 'Send it', origin: 'vorl' });
  await desk.runtime.lifecycle.idle();
  await inStep();
  const approvalId = desk.store.listApprovals(vorlId, 'pending')[0]?.id ?? '';
  expect(() => laptop.runtime.approvals.decide(approvalId, 'approve')).toThrow('where the project runs');

  laptop.runtime.projects.cancel(task.id);
  // The first round brings the cancellation to the desk, which withdraws the approval only then.
  // It takes the second to bring the changed card back to the laptop.
  await inStep();
  await inStep();
  expect(desk.store.getApproval(approvalId)?.status).toBe('cancelled');
  expect(isHere(desk.store, task.id)).toBe(false);
  expect(laptop.store.cardsOfTask(task.id, 'approval')).toMatchObject([{ data: { status: 'cancelled' } }]);
  expect(laptop.store.cardsOfTask(task.id, 'result')).toEqual([]);
});

test.each<[what: string, act: (taskId: string) => unknown, status: TaskStatus]>([
  ['ends it', (taskId) => laptop.runtime.projects.cancel(taskId), 'cancelled'],
  ['pauses its vorl', () => laptop.runtime.vorls.pause(vorlId), 'queued'],
])('a project stops in the middle of its step when another device %s', async (_, act, status) => {
  // Settles with the first call only, so `signal` belongs to the parent project even after the
  // helper has called the same tool.
  const began = Promise.withResolvers<AbortSignal>();
  const wait = testTool({
    name: 'wait',
    run: (_input, { signal }) => {
      began.resolve(signal);
      return new Promise((resolve) =>
        signal.addEventListener('abort', () => resolve({ content: 'Stopped.' })),
      );
    },
  });
  desk.runtime.registry.register(wait.tool);
  desk.brain.push(calling('wait'), calling('wait'));
  const work = { vorlId, title: 'Wait', goal: 'Wait', origin: 'vorl' } as const;
  const task = desk.runtime.projects.begin(work);
  const signal = await began.promise;
  await inStep();
  // Begun after the last exchange, so the laptop acts without knowing of the helper. That it stops
  // too is the desk's doing, which passes the end or the pause on from the parent.
  const helper = desk.runtime.projects.begin({ ...work, parentId: task.id });
  await vi.waitFor(() => expect(wait.run).toHaveBeenCalledTimes(2));
  act(task.id);
  await inStep();
  expect(signal.aborted).toBe(true);
  await desk.runtime.lifecycle.idle();
  expect([task, helper].map(({ id }) => desk.store.getTask(id)?.status)).toEqual([status, status]);
});

test('a question is answered on one device, and its project goes on where it runs', async () => {
  desk.brain.push(
    { toolCalls: [{ name: 'ask_owner', input: { question: 'Which?' } }] },
    { text: 'Blue it is.' },
  );
  const task = desk.runtime.projects.begin({ vorlId, title: 'Paint', goal: 'Paint', origin: 'vorl' });
  await desk.runtime.lifecycle.idle();
  await inStep();
  const [card] = laptop.store.cardsOfTask(task.id, 'question');
  laptop.runtime.waitingCalls.answerQuestion(card?.id ?? '', 'Blue', vorlId);
  await inStep();
  // The answer has only travelled so far; the tick lets the desk take the project up. The laptop
  // is awake as well, but its brain must get no request.
  await later(1000, desk, laptop);
  expect(desk.store.getTask(task.id)).toMatchObject({ status: 'completed', result: 'Blue it is.' });
  expect(laptop.brain.requests).toEqual([]);
});

test('the vorl that passed a project on hears once that another device cancelled it', async () => {
  const mo = desk.runtime.vorls.create(desk.owner.id, { vorlName: 'Mo' });
  desk.brain.push(calling('send'));
  const passedOn = { title: 'Letter', goal: 'Send it', origin: 'vorl', originRef: `vorl:${mo.id}` } as const;
  const task = desk.runtime.projects.begin({ vorlId, ...passedOn });
  await desk.runtime.lifecycle.idle();
  await inStep();
  laptop.runtime.projects.cancel(task.id);
  await inStep();
  // Two passes of the desk lie in that exchange, and the list must still hold just one message.
  expect(desk.store.listMessages(mo.id)).toMatchObject([{ text: 'It was cancelled.' }]);
});

test('an idle computer asks ever more rarely, and a change goes up within seconds', async () => {
  // Only the timeouts are faked, as they set the pace of the passes; promises and the rest go on
  // as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const passes = vi.spyOn(desk.runtime.account, 'catchUp');
  const passesIn = async (seconds: number) => {
    passes.mockClear();
    // Goes second by second and waits for the latest pass, so that it can set its next timer
    // before time moves on. One big step could miss passes.
    for (let second = 0; second < seconds; second++) {
      await vi.advanceTimersByTimeAsync(1000);
      await passes.mock.results.at(-1)?.value;
    }
    return passes.mock.calls.length;
  };
  desk.runtime.account.start();
  // Ten quiet minutes let the gaps grow to their full length; the next ten then hold only two
  // passes.
  await passesIn(600);
  expect(await passesIn(600)).toBe(2);

  await desk.runtime.removal.remove(vorlId);
  expect(await passesIn(3)).toBe(1);
  await laptop.runtime.account.syncNow();
  expect(laptop.store.listVorls()).toEqual([]);
  // The change has also made the gaps short again: a further pass comes within 30 seconds, not
  // after minutes.
  expect(await passesIn(30)).toBe(1);
  desk.runtime.account.stop();
  expect(await passesIn(600)).toBe(0);
});
