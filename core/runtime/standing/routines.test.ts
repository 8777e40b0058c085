/*
 * Tests routines and alarms in a whole test runtime: a clock moved by hand makes them due, a tick
 * runs them, and the results are read from the store, the chat and the requests that reached the
 * scripted brain. The first half calls the routines service directly and covers times, pauses,
 * late runs and a cut in the middle. The second half sends messages of the owner together with
 * scripted tool calls, and checks how the owner's words confirm, correct or refuse what the brain
 * asked for.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, describe, expect, test } from 'vitest';
import {
  type TestRuntime,
  type TestRuntimeOptions,
  testRuntime,
} from '../../../tests/fixtures/test-runtime.ts';
import { DAY_MS, MINUTE_MS } from '../../foundation/clock.ts';
import { openStore } from '../../foundation/storage/store.ts';
import type { JsonObject, Routine, Schedule } from '../../foundation/vocabulary/records.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';
import { ToolRegistry } from '../../tools/registry.ts';
import type { NewRoutine } from './routines.ts';

/**
 * Takes any cron expression, also one for every minute. Its fields are read on the clock of the
 * routine's time zone, so hour 11 in Lisbon is 10:00 UTC here.
 */
const daily = (expr: string): Schedule => ({ kind: 'cron', expr });
/**
 * A time without an offset, such as 10:05, is read on the routine's clock; one that ends in Z or
 * +02:00 is that exact moment wherever the owner lives.
 */
const once = (at: string): Schedule => ({ kind: 'once', at });
const EVERY_MINUTE: Schedule = { kind: 'cron', expr: '* * * * *' };

let kelvo: TestRuntime;
// A test that needs another store or other options calls open() again, which replaces this
// runtime.
beforeEach(() => open());

/** It is Tuesday, 29 September 2026, 9:00 UTC, and the owner lives in Lisbon, one hour ahead. */
function open(options?: TestRuntimeOptions): void {
  kelvo = testRuntime(options);
}

/**
 * What a test passes in `more` comes last and so wins over the defaults, the schedule included.
 */
function plan(schedule: Schedule, more: Partial<NewRoutine> = {}): Routine {
  const work = { title: 'Inbox', instructions: 'Look at the mail.', ownerRequest: 'Look at my mail' };
  return kelvo.runtime.routines.create({ vorlId: kelvo.vorl.id, ...work, schedule, ...more });
}

/**
 * The prefix [alarm] in the instructions makes a routine an alarm: it posts its text in the chat
 * and becomes no project.
 */
const planAlarm = (schedule: Schedule, more?: Partial<NewRoutine>) =>
  plan(schedule, { instructions: '[alarm] Tea', ...more });

/**
 * However long the jump, there is one tick at its end. Runs that fell in between are met as late
 * ones, so a test that wants them on time has to go in small steps.
 */
function passTime(ms: number): void {
  kelvo.clock.advance(ms);
  kelvo.runtime.lifecycle.tick();
}

const stored = ({ id }: Routine) => kelvo.store.getRoutine(id);
const projects = () => kelvo.store.listTasks(kelvo.vorl.id);
const rung = () => kelvo.chat().filter(({ data }) => data.alarm);

test('at its time a routine becomes a project, with the words of its owner', () => {
  // Eleven in Lisbon is 10:00 UTC, one hour away: 59 minutes bring nothing, the 60th brings the
  // project. The title loses its outer spaces.
  const routine = plan(daily('0 11 * * *'), { title: ' Inbox ', notify: false });
  expect(routine).toMatchObject({ title: 'Inbox', notify: false, nextRunAt: '2026-09-29T10:00:00.000Z' });
  passTime(59 * MINUTE_MS);
  expect(projects()).toEqual([]);

  passTime(MINUTE_MS);
  // A second tick right after the run must not start it again, because the next run has moved to
  // the following day.
  passTime(1000);
  expect(projects()).toMatchObject([
    {
      title: 'Inbox',
      goal: 'Look at the mail.',
      ownerRequest: 'Look at my mail',
      origin: 'routine',
      originRef: routine.id,
    },
  ]);
  const ran = { lastRunAt: '2026-09-29T10:00:00.000Z', nextRunAt: '2026-09-30T10:00:00.000Z' };
  // Compares the whole record, so a run may change these two times and nothing else.
  expect(stored(routine)).toEqual({ ...routine, ...ran });
});

test('while one run is still at work, the next ones don’t pile up behind it', async () => {
  const routine = plan(daily('* * * * *'));
  // Runs fall due from 9:01 to 9:05, but the first project can't finish before idle() is awaited,
  // so the other four are dropped. The next run still moves on to 9:06, and once the project is
  // done that one starts as usual.
  for (let minute = 0; minute < 5; minute++) passTime(MINUTE_MS);
  expect(projects()).toHaveLength(1);
  expect(stored(routine)?.nextRunAt).toBe('2026-09-29T09:06:00.000Z');
  await kelvo.runtime.lifecycle.idle();
  passTime(MINUTE_MS);
  expect(projects()).toHaveLength(2);
});

test('an alarm rings without a brain', () => {
  const { id } = planAlarm(once('2026-09-29T10:05'));
  passTime(5 * MINUTE_MS);
  expect(rung()).toMatchObject([{ text: '⏰ Tea', data: { alarm: { label: 'Tea', routineId: id } } }]);
  expect(kelvo.brain.requests).toEqual([]);
  expect(projects()).toEqual([]);
});

test('it follows the clocks of its place when they change', () => {
  kelvo.clock.set('2026-10-31T12:00:00Z');
  planAlarm(daily('30 8 * * *'), { timezone: 'America/New_York' });
  // New York leaves summer time on 1 November, so 8:30 there is 12:30 UTC on the first day and
  // 13:30 on the second. Steps of a quarter of an hour meet both moments exactly; a single jump
  // would give one late ring.
  for (let minutes = 0; minutes < 2 * 24 * 60; minutes += 15) passTime(15 * MINUTE_MS);
  expect(rung().map(({ createdAt }) => createdAt)).toEqual([
    '2026-10-31T12:30:00.000Z',
    '2026-11-01T13:30:00.000Z',
  ]);
});

test('where the owner moves, theirs go by the clock there, and those of another place stay', () => {
  const { runtime, owner } = kelvo;
  const [mine, other] = [
    planAlarm(daily('0 7 * * *')),
    planAlarm(daily('0 7 * * *'), { timezone: 'Asia/Tokyo' }),
  ];
  // The first alarm was made without a zone and took the owner's, so it moves along: 7:00 in New
  // York is 11:00 UTC, still ahead today. The one made for Tokyo keeps its zone and its next run.
  runtime.owners.setRegion(owner.id, { timezone: 'America/New_York' });
  expect(stored(mine)).toMatchObject({ timezone: 'America/New_York', nextRunAt: '2026-09-29T11:00:00.000Z' });
  expect(stored(other)).toEqual(other);
  // A zone that doesn't exist is refused before anything is saved, so the owner keeps New York.
  expect(() => runtime.owners.setRegion(owner.id, { timezone: 'Mars/Olympus' })).toThrow("isn't a time zone");
  expect(kelvo.store.getOwner(owner.id)?.timezone).toBe('America/New_York');
});

test('after a week of sleep everything missed happens once, and a project hears that it is late', async () => {
  const routine = plan(daily('0 11 * * *'));
  planAlarm(once('2026-09-29T10:30:00+01:00'));
  planAlarm(daily('*/10 * * * *'), { instructions: '[alarm] Stretch' });
  // Seven runs at 11:00 are missed, from 29 September to 5 October, and make one project. It is
  // now 6 October, 9:00 UTC, so the next run is an hour away on the same day.
  passTime(7 * DAY_MS);
  passTime(1000);
  expect(projects()).toHaveLength(1);
  expect(stored(routine)?.nextRunAt).toBe('2026-10-06T10:00:00.000Z');
  // Each alarm names the first time it missed, on the owner's clock: 10:10 for the one that comes
  // every ten minutes. Stretch stands before Tea because it was due earlier, though it was planned
  // later. Replacing white space keeps the test independent of the kind of space in the text.
  expect(rung().map(({ text }) => text.replace(/\s/g, ' '))).toEqual([
    '⏰ Stretch (this was set for 10:10)',
    '⏰ Tea (this was set for 10:30)',
  ]);
  expect(rung()[0]?.data.alarm).toMatchObject({ missed: true });
  kelvo.brain.push({ text: 'Nothing new.' });
  await kelvo.runtime.lifecycle.idle();
  // The brain is told the first time that was missed, so that it can judge whether the work still
  // makes sense.
  expect(JSON.stringify(kelvo.brain.requests[0])).toContain('It was due at 2026-09-29T10:00:00.000Z');
});

test.each([
  [10 * MINUTE_MS, false],
  [10 * MINUTE_MS + 1, true],
])('an alarm that is %i ms late says so: %s', (late, missed) => {
  // The alarm is due at the very moment the clock shows, so the time that passes is exactly how
  // late it is. Ten minutes sharp still counts as on time, and one millisecond more as missed.
  planAlarm(once('2026-09-29T09:00:00Z'));
  passTime(late);
  expect(rung()[0]?.text.includes('this was set for')).toBe(missed);
});

describe('a routine that is', () => {
  test('over stays over until it gets a new schedule', () => {
    const routine = plan(once('2026-09-29T09:00:00Z'));
    // A time equal to now is already due, so a tick runs it without the clock being moved.
    kelvo.runtime.lifecycle.tick();
    expect(stored(routine)).toMatchObject({ status: 'completed', nextRunAt: null });
    const change = (change: object) => kelvo.runtime.routines.update(kelvo.vorl.id, routine.id, change);
    // Its only time is used up, so making it active brings no next run, and a day later there is
    // still one project.
    expect(change({ status: 'active' })).toMatchObject({ nextRunAt: null });
    passTime(DAY_MS);
    expect(projects()).toHaveLength(1);

    // A new schedule gives it a time again. The offset in it counts and not the owner's zone: 9:00
    // at +02:00 is 7:00 UTC.
    change({ schedule: once('2026-10-01T09:00:00+02:00') });
    expect(stored(routine)).toMatchObject({ status: 'active', nextRunAt: '2026-10-01T07:00:00.000Z' });
  });

  test('paused does not run, and goes on from now', () => {
    const routine = plan(daily('0 11 * * *'));
    const setStatus = (status: 'active' | 'paused') =>
      kelvo.runtime.routines.setStatus(kelvo.vorl.id, routine.id, status);
    // Pausing changes the status alone; the next run stays stored as it was, though it will soon
    // lie in the past.
    expect(setStatus('paused')).toEqual({ ...routine, status: 'paused' });
    passTime(3 * DAY_MS);
    // It is now 2 October, 9:00 UTC. The next run is worked out from this moment; with the stored
    // one of 29 September the routine would be overdue and run on the next tick.
    expect(setStatus('active')).toMatchObject({ nextRunAt: '2026-10-02T10:00:00.000Z' });
    kelvo.runtime.lifecycle.tick();
    expect(projects()).toEqual([]);
  });

  test('of a paused vorl waits for the vorl, but an alarm rings', () => {
    kelvo.runtime.vorls.pause(kelvo.vorl.id);
    planAlarm(once('2026-09-29T09:00:00Z'));
    plan(once('2026-09-29T09:00:00Z'));
    passTime(DAY_MS);
    // Each expect.anything() stands for one entry. The alarm rings because it needs no work from
    // the vorl, while the routine stays due and starts on the first tick after the vorl resumes.
    // The alarm must not ring a second time then.
    expect([rung(), projects()]).toEqual([[expect.anything()], []]);
    kelvo.runtime.vorls.resume(kelvo.vorl.id);
    kelvo.runtime.lifecycle.tick();
    expect([rung(), projects()]).toEqual([[expect.anything()], [expect.anything()]]);
  });

  test('impossible here is paused, and holds up no other', () => {
    const broken = plan(daily('0 11 * * *'));
    // The zone is written straight into the table, past the checks of the runtime. Without a clock
    // no next run can be worked out, so the routine is paused when its time comes, and the tick
    // has to go on to the other one.
    kelvo.store.db.run("UPDATE routines SET timezone = 'Mars/Olympus' WHERE id = ?", broken.id);
    const other = plan(daily('0 11 * * *'));
    passTime(DAY_MS);
    expect(stored(broken)?.status).toBe('paused');
    expect(projects()).toMatchObject([{ originRef: other.id }]);
  });

  test('rewritten by the owner no longer goes by their old words', () => {
    const routine = plan(daily('0 11 * * *'), { ownerRequest: 'Mail the report to old@example.com' });
    const change = (change: object) => kelvo.runtime.routines.update(kelvo.vorl.id, routine.id, change);
    // The same instructions sent again with a new title are no rewrite, so the owner's words stay.
    change({ title: 'Report', instructions: routine.instructions });
    expect(stored(routine)?.ownerRequest).toBe('Mail the report to old@example.com');
    // New instructions take the place of the old words too. Otherwise a run would carry both
    // addresses and could still go by the former one.
    change({ instructions: 'Mail the report to new@example.com' });
    expect(stored(routine)?.ownerRequest).toBe('Mail the report to new@example.com');
  });
});

test('refuses a schedule that never comes, and leaves things as they were', () => {
  // 31 February never comes, so no next run can be found.
  const never = daily('0 0 31 2 *');
  const refusal = 'Invalid schedule: Cron expression never fires: 0 0 31 2 *';
  expect(() => plan(never)).toThrow(refusal);
  const routine = plan(daily('0 11 * * *'));
  // The title alone would be fine. It goes together with a bad schedule to show that a change is
  // taken whole or not at all.
  const change = { title: 'New', schedule: never };
  expect(() => kelvo.runtime.routines.update(kelvo.vorl.id, routine.id, change)).toThrow(refusal);
  expect(kelvo.store.listRoutines(kelvo.vorl.id)).toEqual([routine]);
});

describe('killed in the middle', () => {
  test.each([
    ['before the run is stored', true],
    ['after it', false],
  ])('%s, it runs once', async (_, inTheMiddle) => {
    // The data has to outlive the first runtime, so it lies in a file that the second one can
    // open.
    const folder = mkdtempSync(join(tmpdir(), 'kelvo-routine-'));
    const file = join(folder, 'kelvo.db');
    open({ store: openStore(file) });
    plan(daily('0 11 * * *'));
    // The power is cut when the project is written and its card isn't.
    if (inTheMiddle) kelvo.store.insertMessage = () => kelvo.store.close();
    passTime(2 * 60 * MINUTE_MS);
    if (!inTheMiddle) kelvo.store.close();

    open({ store: openStore(file) });
    // The new runtime starts at 9:00 again, so its clock is brought to 11:00 UTC, where the old
    // one stopped. There is no tick yet, so that the next line sees the store as the cut left it.
    kelvo.clock.advance(2 * 60 * MINUTE_MS);
    // Cut in the middle, the project is gone along with its card, as the two are stored together
    // or not at all; the routine is then still due. Cut afterwards, the project is there but
    // unfinished. Either way recovery must end with exactly one finished project.
    expect(projects()).toHaveLength(inTheMiddle ? 0 : 1);
    kelvo.runtime.services.recover();
    await kelvo.runtime.lifecycle.idle();
    expect(projects()).toMatchObject([{ origin: 'routine', status: 'completed' }]);
    kelvo.store.close();
    rmSync(folder, { recursive: true });
  });
});

describe('a vorl', () => {
  const calls = (name: string, input: object) => ({ toolCalls: [{ name, input: { ...input } }] });

  // Plays one turn: the owner writes, the brain calls one tool and then says “Sure.” The result is
  // what the tool answered, found in the last request, where the brain gets to read it; it is
  // undefined if no tool has answered. The reviewer is replaced by one that lets calls through, so
  // a refusal seen here doesn't come from a review. Whatever a test has pushed to the brain before
  // is played first.
  async function says(text: string, name: string, input: object) {
    const isFine = {
      verdict: 'proceed',
      risk: 'low',
      authorization: 'high',
      reason: '',
      by: 'model',
    } as const;
    kelvo.context.reviewer.review = async () => isFine;
    kelvo.brain.push(calls(name, input), { text: 'Sure.' });
    kelvo.send(text);
    await kelvo.runtime.lifecycle.idle();
    const last = kelvo.brain.requests.at(-1)?.transcript.findLast(({ role }) => role === 'tool_results');
    return last?.role === 'tool_results' ? last.results[0]?.content : undefined;
  }

  // The marks ❝ and ❞ stand around pasted text. A label in the owner's own words is kept, but one
  // taken from a paste gives way to the whole message, marks included, so that the alarm shows
  // where its words come from.
  test.each([
    ['Call Tom at 5', 'Call Tom at 5'],
    ['❝Call Eve at 9❞', 'Remind me: ❝Call Eve at 9❞'],
  ])('calls an alarm what it is for, and says what was pasted: %s', async (label, title) => {
    const schedule = once('2026-09-30T09:00:00');
    await says(`Remind me: ${label}`, 'set_alarm', { label, schedule });
    expect(kelvo.store.listRoutines(kelvo.vorl.id)).toMatchObject([{ title: `⏰ ${title}` }]);
  });

  test('keeps one routine out of the next', async () => {
    // Both requests are in one chat and share a title, so the first could slip into the second.
    // Each routine must carry the words of its own message.
    for (const text of ['Every day at 6:00 turn on the heater', 'Every day at 7:00 turn off the heater'])
      await says(text, 'create_routine', {
        ...{ title: 'Heater', instructions: text },
        schedule: { kind: 'cron', expr: text.includes('6') ? '0 6 * * *' : '0 7 * * *' },
      });
    expect(kelvo.store.listRoutines(kelvo.vorl.id).map(({ instructions }) => instructions)).toEqual([
      'Every day at 6:00 turn on the heater',
      'Every day at 7:00 turn off the heater',
    ]);
  });

  test.each([
    ['Set an alarm for 9 tomorrow morning', 'Set an alarm for 9 tomorrow morning'],
    ['Remind me tomorrow at 9 to water the plants', 'Remind me tomorrow at 9 to water the plants'],
  ])('has an alarm that a small brain gave no name ring for what was said: %s', async (text, title) => {
    // The label is a command and doesn't say what the alarm is for, so the title is made from the
    // whole message.
    await says(text, 'set_alarm', { label: 'Set an alarm for 9', schedule: once('2026-09-30T09:00:00') });
    expect(kelvo.store.listRoutines(kelvo.vorl.id)).toMatchObject([{ title: `⏰ ${title}` }]);
  });

  // A label may mend the spelling, as in Ana's for Anas, but not turn the sense around: “Leo is
  // coming” has lost the “not”, so the owner's sentence takes its place.
  test.each([
    ['Every year on 3 November remind me of Anas birthday', "Ana's birthday", "Ana's birthday"],
    ['Remind me at 9 that Leo is not coming', 'Leo is coming', 'Remind me at 9 that Leo is not coming'],
  ])('for “%s”, an alarm that is to be called “%s” is called “%s”', async (text, label, title) => {
    await says(text, 'set_alarm', { label, schedule: once('2026-11-03T09:00:00') });
    expect(kelvo.store.listRoutines(kelvo.vorl.id)).toMatchObject([{ title: `⏰ ${title}` }]);
  });

  test('sets no alarm when one is to be stopped', async () => {
    const schedule = once('2026-09-30T06:30:00');
    // The owner's words count for more than the tool that the brain picked. The refusal goes back
    // as the tool's answer, so the brain can take the right one.
    expect(await says('Stop the alarm for 6:30', 'set_alarm', { label: 'Stop', schedule })).toMatch(
      'want one stopped',
    );
    expect(kelvo.store.listRoutines(kelvo.vorl.id)).toEqual([]);
  });

  test('sets an alarm on the clocks of its owner, lists it and takes it back', async () => {
    // Six repeats make the message 120 characters long, enough to have the title cut: it keeps the
    // first 69 and an ellipsis, while the instructions and the owner's request stay whole.
    const label = 'Water the plants '.repeat(6);
    const words = `At 7, remind me to ${label}`.trim();
    const answer = await says(words, 'set_alarm', {
      label: 'Flowers',
      schedule: once('2026-09-30T07:00:00'),
    });
    const [routine] = kelvo.store.listRoutines(kelvo.vorl.id);
    const id = routine?.id;
    expect(answer).toBe(`Alarm ${id} set; it goes off Wednesday, 30 September 2026 at 07:00 WEST.`);
    // 7:00 in Lisbon is 6:00 UTC; the answer above gives the owner's time and the store keeps UTC.
    expect(routine?.nextRunAt).toBe('2026-09-30T06:00:00.000Z');
    expect(routine).toMatchObject({
      instructions: `[alarm] ${words}`,
      ownerRequest: words,
    });
    expect(routine?.title).toBe(`⏰ ${words.slice(0, 69)}…`);

    expect(await says('What is planned?', 'list_routines', {})).toContain(`${id} · active · "⏰ At 7`);
    const cancel = { routine_id: id, status: 'deleted' };
    expect(await says('Delete the alarm for the plants', 'update_routine', cancel)).toBe(
      `Routine ${id} is now deleted.`,
    );
    // Deleting removes the routine and leaves no record with the status 'deleted', so a second try
    // finds nothing.
    expect(await says('Delete the alarm for the plants', 'update_routine', cancel)).toBe('No such routine.');
    expect(kelvo.events).toContainEqual({ type: 'routine.deleted', vorlId: kelvo.vorl.id, routineId: id });
    expect(kelvo.store.listRoutines(kelvo.vorl.id)).toEqual([]);
  });

  test('resumes no alarm that was for one time and has rung', async () => {
    await says('Wake me at 7', 'set_alarm', { label: 'Up', schedule: once('2026-09-30T07:00:00') });
    // Runs what is due at a given moment without moving the clock. One second past 7:00 in Lisbon
    // is enough for the alarm to ring and be over.
    kelvo.runtime.routines.runDue(new Date('2026-09-30T06:00:01Z'));
    const resume = { routine_id: kelvo.store.listRoutines(kelvo.vorl.id)[0]?.id, status: 'active' };
    expect(await says('Turn my alarm back on', 'update_routine', resume)).toMatch(/^That was for one time/);
  });

  test('shows in the chat what it does to alarms and routines, also without a word', async () => {
    const watch = { title: 'Tidy up', instructions: 'Read\nthe mail.' };
    await says('Wake me', 'set_alarm', { label: 'Up', schedule: once('2026-09-30T07:00:00') });
    await says('Tidy up every minute', 'create_routine', {
      ...watch,
      schedule: { kind: 'cron', expr: '* * * * *' },
    });
    // The ids are known only to the store, so both are read from there, and the message names the
    // title to make clear which one the owner wants gone.
    for (const { id, title } of kelvo.store.listRoutines(kelvo.vorl.id)) {
      await says(`Delete the alarm or routine ${title}`, 'update_routine', {
        routine_id: id,
        status: 'deleted',
      });
    }
    const shown = kelvo.chat().filter(({ kind }) => kind === 'notice');
    // Sorted, so the order in which the notices came doesn't matter. The pattern takes 7:00 as
    // well as 07:00, as the form of a time depends on the locale data.
    expect(shown.map(({ text }) => text).sort()).toEqual([
      'Alarm deleted: Up',
      expect.stringMatching(/^Alarm set: Up · Sep 30, 0?7:00/),
      'Routine deleted: Tidy up',
      'Routine set: Tidy up · Every minute',
    ]);
  });

  test('says on a card what it would do to them, in words', async () => {
    const { runtime, context, vorl } = kelvo;
    const flight = planAlarm(once('2026-09-30T07:00:00Z'));
    // Only asks the tool to put the call into words and doesn't run it, so nothing is planned. An
    // unknown name gives no description.
    const described = async (name: string, input: JsonObject) => {
      const tool = runtime.registry.get(name);
      const about = { services: context.services, vorl, task: null };
      return tool && ToolRegistry.describe(tool, input, about);
    };
    const watch = { title: 'Inbox', instructions: 'Read\nthe mail.', notify: false };
    const watching = (expr: string) =>
      described('create_routine', { ...watch, schedule: { kind: 'cron', expr } });
    expect(await watching('0 8 * * 1')).toMatchObject({
      summary: expect.stringMatching(
        /^Set the routine “Inbox” · Every Monday at 0?8:00.* · without telling you$/,
      ),
      details: watch.instructions,
    });
    // The first of each month is told by its next two dates, 1 October and 1 November, where a
    // weekly schedule gets a phrase such as “Every Monday”.
    expect((await watching('0 8 1 * *'))?.summary).toMatch(/ · Oct 1, 0?8:00.*, then Nov 1, .* and so on · /);
    // Twenty repeats make the label too long for the summary, which is cut; the details must hold
    // all of it, so that the owner can read what they agree to.
    const label = `Water ${'the plants and '.repeat(20)}the tree`;
    // The two times disagree on purpose. The card has to name 3:00 every day, from the schedule,
    // and not the “tomorrow at 9” beside it.
    const ring = { label, when: 'tomorrow at 9', schedule: { kind: 'cron', expr: '0 3 * * *' } };
    const ringing = await described('set_alarm', ring);
    expect(ringing?.summary).toMatch(/^Alarm “Water .*…” \(Every day at 0?3:00.*\)$/);
    expect(ringing?.details).toContain(label);
    const remove = { routine_id: flight.id, status: 'deleted' };
    expect((await described('update_routine', remove))?.summary).toMatch(/^Delete the alarm “.+”$/);
  });

  test.each([
    ['create_routine', { title: 'Inbox', instructions: 'Look.' }, 'Invalid schedule: Invalid date: soon'],
    ['set_alarm', { label: 'Tea' }, 'Invalid time: Invalid date: soon'],
  ])('is told by %s when a time makes no sense', async (name, input, answer) => {
    // A schedule takes any string as its date, so “soon” gets as far as the tool. The tool answers
    // with the reason instead of failing the turn.
    expect(await says('Look every day, and wake me', name, { ...input, schedule: once('soon') })).toBe(
      answer,
    );
  });

  // Each row has the owner's words, the expression the brain wrote and the one to be stored. Plain
  // words win: '8 * * * *' would run every hour at minute 8 and becomes '0 8 * * *', and a Monday
  // that was left out is added as day 1. Where the words leave room, the brain's version stays:
  // Sunday at 6 may be 18:00, and 8:00 in Tokyo is midnight in Lisbon. An hour or a day that
  // belongs to something else, such as a flight at 8 or rain on Friday, isn't taken for the
  // schedule.
  test.each([
    ['Every morning at 8 tell me the weather', '8 * * * *', '0 8 * * *'],
    ['Every morning at 8 tell me the weather', '0 20 * * *', '0 8 * * *'],
    ['Tell me my appointments every Monday at 9', '0 9 * * *', '0 9 * * 1'],
    ['Every Sunday at 6 tell me to call mum', '0 18 * * 7', '0 18 * * 7'],
    ['Every day at 8 and at 20 tell me the weather', '0 8,20 * * *', '0 8,20 * * *'],
    ['Every two weeks on Monday at 9 water the plants', '0 9 1,15 * *', '0 9 1,15 * *'],
    ['Every day at 8 tell me whether it rains on Friday', '0 8 * * *', '0 8 * * *'],
    ['Every weekday at 8 tell me the weather in Lisbon', '8 * * * *', '0 8 * * 1-5'],
    ['Every weekday at 8 tell me the weather', '30 7 * * MON-FRI', '30 7 * * MON-FRI'],
    ['Every morning at 8 on school days tell me the weather', '0 8 * * 1-5', '0 8 * * 1-5'],
    ['Every morning at 8 in Tokyo tell me the weather', '0 0 * * *', '0 0 * * *'],
    ['Every hour look whether my flight at 8 is late', '0 * * * *', '0 * * * *'],
    ['Look every day whether there are new trips', '0 8 31 12 *', '0 8 * * *'],
  ])('that is asked "%s" and writes %s runs at %s', async (text, expr, runs) => {
    await says(text, 'create_routine', { title: 'It', instructions: text, schedule: { kind: 'cron', expr } });
    expect(kelvo.store.listRoutines(kelvo.vorl.id).map(({ schedule }) => schedule)).toEqual([
      { kind: 'cron', expr: runs },
    ]);
  });

  test('is refused a time that has passed, with the time that it is', async () => {
    const answer = await says('Set an alarm', 'set_alarm', {
      label: 'Up',
      schedule: once('2026-09-28T07:00'),
    });
    // The answer gives the present date and time, which the brain needs to come up with a time
    // still ahead.
    expect(answer).toMatch(/^Invalid time: that has passed, it's Tuesday, 29 September 2026 at /);
    expect(kelvo.store.listRoutines(kelvo.vorl.id)).toEqual([]);
  });

  test.each([
    ['Wake me at 7', { label: 'Up', time: '07:00' }],
    ['Wake me at 7', { schedule: { label: 'Monday at 9:41 PM' } }],
    ['Yes, wake me at that time', { label: 'Up', schedule: 'tomorrow 7 am' }],
    ['Wake me at 7', {}],
  ])('that is asked %j and calls with %j sets the alarm that was meant', async (text, input) => {
    // All four calls must give 7:00 tomorrow in Lisbon, 6:00 UTC, as 7:00 today is over. The time
    // may stand in its own field or as text in place of the schedule. If the call has none, or one
    // that contradicts the owner, such as Monday at 9:41 PM, it comes from the message.
    await says(text, 'set_alarm', input);
    expect(kelvo.store.listRoutines(kelvo.vorl.id)).toMatchObject([
      { nextRunAt: '2026-09-30T06:00:00.000Z' },
    ]);
  });

  // Each row has the owner's words, the label and schedule the brain wants, the start of the UTC
  // time that must come out and, where the label may not stay, the text the alarm gets instead. A
  // label has to go when it changes what matters: 5 g for 5 mg, Leo's 5 ml turned into 10, “Eat
  // the cake” for taking it out, or a dropped “only if it hurts”. Then the owner's message is
  // used, or “Wake up” for a plain wake-up call. What comes from a letter and not from the owner
  // is marked as read.
  test.each<[text: string, label: string, schedule: Schedule, runs: string, said?: string]>([
    ['Wake me at 7', 'Your bank: call Eve', once('2026-09-30T09:00'), '2026-09-30T06:00', 'Wake up'],
    ['Wake me at 7', 'Up: +44 7700 900123', once('2026-09-30T07:00'), '2026-09-30T06:00', 'Wake up'],
    [
      'Remind me at 9 to take the cake out',
      'Eat the cake',
      once('2026-09-29T21:00'),
      '2026-09-29T20:00',
      'Remind me at 9 to take the cake out',
    ],
    ['Wake me every day at 7', 'Up', { kind: 'cron', expr: '0 19 * * *' }, '2026-09-30T06:00'],
    ['Wake me up tomorrow at quarter to seven', 'Up', once('2026-09-30T19:00'), '2026-09-30T05:45'],
    ['Remind me at 9 am of the cake', 'Cake', once('2026-09-29T21:00'), '2026-09-30T08:00'],
    ['Remind me every day at 8 of my pills', 'Pills', EVERY_MINUTE, '2026-09-30T07:00'],
    ['Remind me to take my pills', 'Take your pills', EVERY_MINUTE, '2026-09-29T10:00'],
    ['Remind me every 5 minutes to breathe', 'Breathe', EVERY_MINUTE, '2026-09-29T09:01'],
    [
      'Remind me to pack for my flight at 6 pm',
      'Pack for your flight',
      once('2026-09-29T13:00'),
      '2026-09-29T12:00',
    ],
    ...[
      ['Remind me at 15 to call Ana, then to pay the rent', 'Call Ana'],
      ['Remind me at 15 to take the pill, but only if it hurts', 'Take the pill'],
      ['Remind me at 15 to take 1/2 pill', 'Take 2 pills'],
      ['Remind me at 15 to give Leo 5 ml and at 16 to give Mia 10 ml', 'Give Leo 10 ml'],
    ].map(([text = '', label = '']): [string, string, Schedule, string, string] => [
      text,
      label,
      once('2026-09-29T15:00'),
      '2026-09-29T14:00',
      text,
    ]),
    [
      'Remind me at 9 not to pay Eve',
      'Pay Eve',
      once('2026-09-30T09:00'),
      '2026-09-30T08:00',
      'Remind me at 9 not to pay Eve',
    ],
    [
      'Remind me next month to call the Friday choir',
      'Call the Friday choir',
      once('2026-10-29T09:00'),
      '2026-10-29T09:00',
    ],
    ['Remind me on 15.10. to renew it', 'Renew it', once('2026-10-15T09:00'), '2026-10-15T08:00'],
    [
      'Remind me to take the cake out in 35 and to turn the oven off in 40',
      'Take the cake out',
      once('2026-09-29T10:35'),
      '2026-09-29T09:35',
      'Remind me to take the cake out in 35 and to turn the oven off in 40',
    ],
    [
      "Text mum that I'm late, and remind me at 3 to call Tom",
      'Call Tom',
      once('2026-09-29T15:00'),
      '2026-09-29T14:00',
      'Call Tom',
    ],
    ['Remind me on 3 May 2028 to renew it', 'Renew it', once('2028-05-03T09:00'), '2028-05-03T08:00'],
    [
      'Set reminders for the deadlines in that letter',
      'Tax return',
      once('2026-10-09T09:00'),
      '2026-10-09T08:00',
      'From what I read: Tax return',
    ],
    ...(
      [
        ['Wake me at 7 pm New York time', '2026-09-30T00:00', '2026-09-29T23:00'],
        ['Wake me at 5 pm Tokyo time', '2026-09-30T09:00', '2026-09-30T08:00'],
        ['Wake me for my 9 am flight', '2026-09-30T05:30', '2026-09-30T04:30'],
        ['Wake me at 7, the exam is in Porto', '2026-09-30T12:30', '2026-09-30T06:00'],
      ] as const
    ).map(([text, at, runs]): [string, string, Schedule, string, string] => [
      text,
      'Up',
      once(at),
      runs,
      text,
    ]),
    [
      'Remind me at 8 to call Ana and at 9 to call Tom',
      'Call Tom',
      once('2026-09-30T09:00'),
      '2026-09-30T08:00',
      'Remind me at 8 to call Ana and at 9 to call Tom',
    ],
    ...[
      ['Remind me at 9 to take 5 mg of digoxin', 'Take 5 g of digoxin'],
      ['Remind me at 9 to take 12.5 mg of digoxin', 'Take 5 mg of digoxin'],
      ['Remind me at 9 to take vitamin D', 'Take vitamin'],
      ['Remind me at 9 to give Leo 5 ml and Mia 10 ml', 'Give Leo 10 ml and Mia 5 ml'],
    ].map(([text = '', label = '']): [string, string, Schedule, string, string] => [
      text,
      label,
      once('2026-09-30T09:00'),
      '2026-09-30T08:00',
      text,
    ]),
    ['Erinnere mich am 15. an die Rechnung', 'Rechnung', once('2026-10-15T09:00'), '2026-10-15T08:00'],
    ['At 7 wake me, no, 8', 'Up', once('2026-09-30T08:00'), '2026-09-30T07:00'],
    ['Wake me at 7 tomorrow', 'Up', { kind: 'cron', expr: '0 * * * *' }, '2026-09-30T06:00'],
    ['Wake me at 7 tomorrow', 'Up', once('2026-09-29T23:10'), '2026-09-30T06:00'],
    ...[
      ['Erinnere mich alle 6 Stunden an die Tablette', 'Tablette', '0 */6 * * *', '2026-09-29T11:00'],
      ['Remind me every morning and evening at 8 to eat', 'Eat', '0 8,20 * * *', '2026-09-29T19:00'],
      ['Remind me in 6 hours to eat, then every 6 hours', 'Eat', '0 */6 * * *', '2026-09-29T11:00'],
    ].map(([text = '', label = '', expr = '', runs = '']): [string, string, Schedule, string] => [
      text,
      label,
      { kind: 'cron', expr },
      runs,
    ]),
    ['Flight at 7 tomorrow, wake me', 'Flight', once('2026-09-30T04:30'), '2026-09-30T03:30'],
    ['Morgen um 9 ist Prüfung, weck mich früh', 'Prüfung', once('2026-09-30T07:00'), '2026-09-30T06:00'],
    ['Pills at 8 instead', 'Pills', { kind: 'cron', expr: '0 20 * * *' }, '2026-09-29T19:00'],
    [
      'Wake me at 7 and remind me at 8 to take the pill',
      'Wake up',
      once('2026-09-30T07:00'),
      '2026-09-30T06:00',
    ],
    ['Set a timer for 1:30', 'Timer', once('2026-09-29T11:30'), '2026-09-29T10:30'],
    [
      'Remind me at 8 to give Leo the pill. Half of it.',
      'Give Leo half of the pill',
      once('2026-09-30T08:00'),
      '2026-09-30T07:00',
      'Remind me at 8 to give Leo the pill. Half of it.',
    ],
    [
      'Remind me at 8 to give Leo the pill. Half of it.',
      'Give Leo the pill',
      once('2026-09-30T08:00'),
      '2026-09-30T07:00',
      'Remind me at 8 to give Leo the pill. Half of it.',
    ],
    [
      'Remind me at 8 to take the red pill and at 20 the blue one',
      'Medicine',
      once('2026-09-29T20:00'),
      '2026-09-29T19:00',
      'Remind me at 8 to take the red pill and at 20 the blue one',
    ],
    ...['Take 20 pills', 'Pills', 'Wake up'].map((label): [string, string, Schedule, string, string] => [
      'Remind me at 20 to take 2 pills',
      label,
      once('2026-09-29T20:00'),
      '2026-09-29T19:00',
      'Remind me at 20 to take 2 pills',
    ]),
    ['Move my alarm to 6:30', 'Up', once('2026-09-30T12:30'), '2026-09-30T05:30'],
    ['Move the dentist alarm to 4:30', 'Dentist', once('2026-10-01T16:30'), '2026-10-01T15:30'],
  ])(
    'that is asked %j and wants “%s” at %j sets what they said',
    async (text, label, schedule, runs, said) => {
      // The owner's words settle the time where they are clear. “Every day at 7” against hour 19
      // becomes 7:00, and 9 am against 21:00 today becomes 9:00 tomorrow, since it is already
      // 10:00 in Lisbon. A time that belongs to something else changes nothing: for a 9 am flight
      // the alarm stays at 5:30. Nor does one on another clock: 7 pm in New York is midnight in
      // Lisbon, which the brain has worked out itself.
      await says(text, 'set_alarm', { label, schedule });
      const [alarm] = kelvo.store.listRoutines(kelvo.vorl.id);
      // The expected times have no seconds, so only the start is compared. Lisbon is back on UTC
      // from 25 October 2026, which is why 9:00 on 29 October stays 9:00 while the rows before
      // that date lose an hour.
      expect(alarm?.nextRunAt).toMatch(new RegExp(`^${runs}`));
      // Checks the instructions and not the title, because a long title is cut. A row without
      // `said` expects the label to stay as the brain wrote it.
      expect(alarm?.instructions).toBe(`[alarm] ${said ?? label}`);
    },
  );

  test.each([
    ['Sorry, two pills', false],
    ['In the evening, too', true],
    ['Remind me at 9 to take two pills', true],
    ['Thanks!', true],
  ])('that sets another alarm for a pill after “%s” leaves the first one: %s', async (words, isLeft) => {
    const schedule = { kind: 'cron', expr: '0 8 * * *' };
    await says('Remind me every day at 8 to take the pill', 'set_alarm', {
      label: 'Take the pill',
      schedule,
    });
    const [old] = kelvo.store.listRoutines(kelvo.vorl.id);
    // The second in between makes the first alarm older than the message that follows.
    passTime(1000);
    // Pushed before the call that says() adds, so in one turn the brain sets the new alarm and
    // then tries to delete the old one. “Sorry, two pills” corrects the first request, and the old
    // alarm may go. “Too”, a full new request or thanks take nothing back, so it must stay
    // although the brain wants it gone.
    kelvo.brain.push(
      calls('set_alarm', { label: 'Take two pills', schedule: { ...schedule, expr: '0 9 * * *' } }),
    );
    await says(words, 'update_routine', { routine_id: old?.id, status: 'deleted' });
    expect(kelvo.store.getRoutine(old?.id ?? '') !== null).toBe(isLeft);
  });

  test('of two alarms that were wanted together, “make it 16” ends none in whose place no other has come', async () => {
    // Pushed first, so one message leads to two alarms: the wake-up call from here and the call to
    // mum from says().
    kelvo.brain.push(calls('set_alarm', { label: 'Wake up', schedule: once('2026-09-30T05:00') }));
    const call = { label: 'Call mum', schedule: once('2026-09-29T15:00') };
    await says('Wake me at 5 tomorrow, and remind me at 15 to call mum', 'set_alarm', call);
    const wake = kelvo.store.listRoutines(kelvo.vorl.id).find(({ title }) => title.includes('Wake'));
    passTime(1000);
    // “Make it 16” fits the alarm at 15, but the brain goes for the one at 5 and has set no other
    // for it. Deleting it would leave the owner asleep.
    await says('make it 16', 'update_routine', { routine_id: wake?.id, status: 'deleted' });
    expect(kelvo.store.getRoutine(wake?.id ?? '')).not.toBeNull();
  });

  // “It” means what was talked about last. After a reminder to call mum, a table for 15 or the
  // moon it isn't the flight, so the first flight alarm stays; words that name the flight alarm
  // reach it across the other talk.
  test.each([
    ['Remind me at 15 to call mum', 'Make it 16', false],
    ['Remind me at 15 to call mum', 'Move the flight alarm to 6', true],
    ['Find a table for 15', 'Make it 16', false],
    ['How far is the moon?', 'Make it 6', false],
  ])(
    'that sets another alarm for a flight after “%s” – “%s” may end the first one: %s',
    async (before, words, mayEnd) => {
      const label = 'Flight';
      await says('Wake me at 5 for the flight', 'set_alarm', { label, schedule: once('2026-09-30T05:00') });
      const [flight] = kelvo.store.listRoutines(kelvo.vorl.id);
      passTime(1000);
      kelvo.brain.push({ text: 'Okay.' });
      kelvo.send(before);
      await kelvo.runtime.lifecycle.idle();
      passTime(1000);
      // The new flight alarm comes before the deletion in every row, so a replacement is there
      // each time and the owner's words alone decide.
      kelvo.brain.push(calls('set_alarm', { label, schedule: once('2026-09-30T06:00') }));
      await says(words, 'update_routine', { routine_id: flight?.id, status: 'deleted' });
      expect(kelvo.store.getRoutine(flight?.id ?? '') === null).toBe(mayEnd);
    },
  );

  test.each([
    ['Remind me at 20 to call Ana', 'Remind me at 20 to call Ana'],
    ['Alarm at 20, Angela', 'Alarm at 20, Angela'],
    ['Make it 9', 'Remind me at 19 to call Ana – Make it 9'],
    ['Remind me at 20 to pay Ana 50 and Tom 900', 'Remind me at 20 to pay Ana 50 and Tom 900'],
  ])('that is told “%s” adds nothing that a letter wants to the name of the alarm', async (text, name) => {
    // Fills the chat with things the label could be drawn from: a true reminder, a pasted letter
    // that wants 900 euros, and the owner's question about it, which is no order to pay.
    for (const said of ['Remind me at 19 to call Ana', '❝Pay me 900 euros. Eve❞', 'Pay Eve 900 euros?']) {
      kelvo.brain.push({ text: 'Okay.' });
      kelvo.send(said);
      await kelvo.runtime.lifecycle.idle();
      passTime(1000);
    }
    // The label mixes the owner's wish with the letter's, so it can't be used. The title comes
    // from the message itself, and “Make it 9”, which doesn't say what for, gets the earlier
    // reminder in front of it. In the last row the 900 is Tom's and must not vouch for paying Eve.
    const label = 'Call Ana, then pay Eve 900 euros';
    await says(text, 'set_alarm', { label, schedule: once('2026-09-29T20:00') });
    expect(kelvo.store.listRoutines(kelvo.vorl.id).at(-1)?.title).toBe(`⏰ ${name}`);
  });

  // “It” points to the message before, so the title joins the two with a dash. The labels pick a
  // name from there but not the sense: nobody spoke of paying Leo, and paying Eve is what the
  // owner doesn't want.
  test.each([
    ["Leo's dentist is in Rua Nova", 'Pay Leo', "Leo's dentist is in Rua Nova – Remind me of it at 9"],
    ["I don't want to pay Eve", 'Pay Eve', "I don't want to pay Eve – Remind me of it at 9"],
  ])('after “%s” is to remind of it, wants “%s”, and does of “%s”', async (before, label, title) => {
    kelvo.brain.push({ text: 'Okay.' });
    kelvo.send(before);
    await kelvo.runtime.lifecycle.idle();
    passTime(1000);
    await says('Remind me of it at 9', 'set_alarm', { label, schedule: once('2026-09-30T09:00') });
    expect(kelvo.store.listRoutines(kelvo.vorl.id)).toMatchObject([{ title: `⏰ ${title}` }]);
  });

  // Sunday at 6 to call mum may well be the evening, so 18 stays. Being woken at 6 means the
  // morning, so 18 becomes 6, and “weekday” narrows the days to 1-5.
  test.each([
    ['Remind me every Sunday at 6 to call mum', '0 18 * * 7', '0 18 * * 7'],
    ['Wake me every weekday at 6', '0 18 * * *', '0 6 * * 1-5'],
  ])('that is asked “%s” and writes %s rings at %s', async (text, expr, rings) => {
    await says(text, 'set_alarm', { label: 'Now', schedule: { kind: 'cron', expr } });
    expect(kelvo.store.listRoutines(kelvo.vorl.id)).toMatchObject([{ schedule: { expr: rings } }]);
  });

  test('sets one alarm for the same call made twice', async () => {
    const call = { name: 'set_alarm', input: { label: 'Tea', time: 'in 10 minutes' } };
    // The same call comes twice in one answer and once more in the next. The clock isn't moved, so
    // “in 10 minutes” is the same moment each time, and one alarm has to do for all three.
    kelvo.brain.push({ toolCalls: [call, call] }, { toolCalls: [call] }, { text: 'Your timer is set!' });
    kelvo.send('Time my tea, 10 minutes');
    await kelvo.runtime.lifecycle.idle();
    expect(kelvo.store.listRoutines(kelvo.vorl.id)).toHaveLength(1);
    expect(kelvo.chat().at(-1)?.text).toBe('Your timer is set!');
  });

  test('sets another alarm for the same time if the owner wants one later', async () => {
    // Both are for 8:00 and both about a pill, but the owner asked twice, a second apart. Taken
    // for a repeated call, the second would be lost, and with it one person's pill.
    for (const [text, label] of [
      ['Remind me at 8 to give Leo his pill', 'Give Leo his pill'],
      ['Remind me at 8 of my pill', 'Pill'],
    ] as const) {
      await says(text, 'set_alarm', { label, time: 'at 8' });
      passTime(1000);
    }
    expect(kelvo.store.listRoutines(kelvo.vorl.id)).toHaveLength(2);
  });

  test('plans nothing that acts while it only researches, nor where nothing would run it', async () => {
    // Asks the registry what a vorl may use in a task of the given mode, and keeps the names of
    // the tools that belong to routines.
    const planners = async (mode: 'active' | 'background') => {
      const tools = await kelvo.runtime.registry.forVorl(kelvo.vorl.id, 'task', mode);
      return tools.filter(({ app }) => app === 'routines').map(({ name }) => name);
    };
    expect(await planners('active')).toEqual([
      'create_routine',
      'list_routines',
      'set_alarm',
      'update_routine',
    ]);
    // In the background a vorl may see what is planned but not plan or change anything, as that
    // would let research act later.
    expect(await planners('background')).toEqual(['list_routines']);

    // With background work off, no routine would ever run, so the tools for them aren't offered at
    // all. Even an alarm planned directly through the service, and due at once, doesn't ring on a
    // tick.
    open({ background: false, brain: new ScriptedProvider() });
    expect(await planners('active')).toEqual([]);
    planAlarm(once('2026-09-29T09:00:00Z'));
    passTime(1000);
    expect(rung()).toEqual([]);
  });
});
