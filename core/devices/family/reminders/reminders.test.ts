/*
 * Checks reminders from the schedule a guardian gives to the message a child reads. The first two
 * tables call the time functions directly; the other tests run a linked mum and child whose clocks
 * are moved by hand. In those, exchange carries changes and statuses between the two, while
 * child.poll works the child's side alone.
 */
import { expect, test } from 'vitest';
import { linkedFamily } from '../../../../tests/fixtures/family.ts';
import { DAY_MS, HOUR_MS } from '../../../foundation/clock.ts';
import type { ReminderSchedule } from '../relay/messages.ts';
import { nextReminderRun, parseReminderSchedule } from './reminder-times.ts';

/** A Friday, 13:00 in Lisbon. */
const NOW = new Date('2027-07-02T12:00:00Z');
/**
 * 16:00 in Lisbon, which is an hour ahead of UTC in July, and three hours after NOW.
 */
const AT_FOUR = '2027-07-02T15:00:00.000Z';
const DAILY = { kind: 'daily', time: '16:00' } as const;
const ONCE = { kind: 'once', at: AT_FOUR } as const;

/**
 * Gives a family in which mum has set one reminder and the child's device already has it.
 */
async function reminded(schedule: ReminderSchedule) {
  const family = await linkedFamily();
  const { mum, child, id } = family;
  // Both clocks are set before the reminder is added, as its next run is counted from the
  // guardian's now.
  for (const { clock } of [mum, child]) clock.set(NOW);
  const [reminder] = mum.family.addReminder(id, { text: ' Feed  the cat ', schedule }).reminders;
  await family.exchange();
  // A function, so that each call reads the chat as it is by then.
  const said = () => child.chat().filter(({ kind }) => kind === 'reminder');
  return { ...family, reminderId: reminder?.id ?? '', said };
}

// The unknown zone falls back to UTC, so 16:00 stays 16:00Z. Day 7 is Sunday: 07:05 on 4 July in
// Tokyo is 22:05Z on the 3rd, and the doubled Monday is dropped. The last is 30 seconds past,
// within the minute that still counts as now.
test.each<[ReminderSchedule, string, string]>([
  [DAILY, 'Europe/Lisbon', AT_FOUR],
  [DAILY, 'Nowhere/Land', '2027-07-02T16:00:00.000Z'],
  [{ kind: 'weekly', days: [7, 1, 1], time: '07:05' }, 'Asia/Tokyo', '2027-07-03T22:05:00.000Z'],
  [{ kind: 'once', at: '2027-07-02T12:59:30+01:00' }, 'UTC', '2027-07-02T11:59:30.000Z'],
])('%j in %s comes at %s', (schedule, zone, at) => {
  expect(nextReminderRun(parseReminderSchedule(schedule, NOW), zone, NOW)).toBe(at);
});

// 11:58 is two minutes before NOW, beyond the one minute allowed.
test.each<[ReminderSchedule, string]>([
  [{ kind: 'once', at: '2027-07-02T11:58:00Z' }, 'already passed'],
  [{ kind: 'once', at: 'soon' }, "don't look right"],
  [{ kind: 'weekly', days: [], time: '07:05' }, 'at least one day'],
])('%j is refused', (schedule, why) => {
  expect(() => parseReminderSchedule(schedule, NOW)).toThrow(why);
});

// The limits are 3 hours for a daily reminder and 12 for a single one. Too late, a daily one still
// moves on to the next day, and a single one ends as done without being said.
test.each<[ReminderSchedule, number, number, string | null]>([
  [DAILY, 1, 1, '2027-07-03T15:00:00.000Z'],
  [DAILY, 4, 0, '2027-07-03T15:00:00.000Z'],
  [ONCE, 11, 1, null],
  [ONCE, 13, 0, null],
])('%j, %i hours late, is said %i times without the relay', async (schedule, late, times, nextRunAt) => {
  const { relay, child, id, pass, said } = await reminded(schedule);
  relay.broken = () => ({ status: 500, text: '' });
  pass((3 + late) * HOUR_MS);
  await child.poll();
  // The second poll must find nothing due, because the first moved nextRunAt on or cleared it.
  await child.poll();
  expect(said().map(({ text }) => text)).toEqual(Array(times).fill('Reminder from Mum: Feed the cat'));
  expect(child.family.link(id).reminders).toMatchObject([
    { nextRunAt, status: nextRunAt ? 'active' : 'done' },
  ]);
});

test('one that was said is not said again for new limits, but for a new time', async () => {
  const { mum, child, id, reminderId, pass, exchange, said } = await reminded(ONCE);
  pass(3 * HOUR_MS);
  // New limits send the whole list again, and the child's device must keep its own 'done' over the
  // 'active' that was sent.
  mum.family.updatePolicy(id, { allowShop: false });
  await exchange();
  child.runtime.reminders.complete(said()[0]?.id ?? '');
  await exchange();
  expect(said()).toHaveLength(1);
  // The clock hasn't moved since the reminder was said, so both events bear the same time.
  expect(mum.family.link(id)).toMatchObject({
    reminders: [{ status: 'done', lastRunAt: AT_FOUR }],
    status: { reminders: ['delivered', 'done'].map((what) => [reminderId, what, AT_FOUR]) },
  });

  mum.family.updateReminder(id, reminderId, { schedule: { kind: 'once', at: '2027-07-03T15:00:00Z' } });
  await exchange();
  // The status still tells of yesterday's.
  expect(mum.family.link(id).reminders).toMatchObject([{ status: 'active' }]);
  // A day after 2 July 15:00Z is exactly the new time, and a reminder is due from that very
  // moment.
  pass(DAY_MS);
  await exchange();
  expect(said()).toHaveLength(2);
});

test('a paused or removed one is silent, and the vorl that was asked for says the others', async () => {
  const { mum, child, id, reminderId, pass, exchange, said } = await reminded(DAILY);
  const mo = child.runtime.vorls.create(child.owner.id, { vorlName: 'Mo' });
  mum.family.updateReminder(id, reminderId, { status: 'paused' });
  const removed = mum.family.addReminder(id, { text: 'Tidy up', schedule: DAILY }).reminders.at(-1);
  mum.family.addReminder(id, { text: 'Homework', schedule: DAILY, vorlId: child.vorl.id });
  // No vorl has this id, so whoSays turns to the waking one with the latest message or creation,
  // here Mo.
  mum.family.addReminder(id, { text: 'Violin', schedule: DAILY, vorlId: 'vorl_gone' });
  await exchange();
  mum.family.removeReminder(id, removed?.id ?? '');
  await exchange();
  pass(3 * HOUR_MS);
  await child.poll();
  expect([said(), child.store.listMessages(mo.id)]).toMatchObject([
    [{ text: 'Reminder from Mum: Homework' }],
    [{ text: 'Reminder from Mum: Violin' }],
  ]);
});

test('the fullest list arrives whole, and takes no more', async () => {
  const { mum, child, id, exchange } = await reminded(DAILY);
  const add = () => mum.family.addReminder(id, { text: `a${'💜'.repeat(150)}`, schedule: DAILY });
  // One reminder exists already, so 39 more make 40 and the next is refused.
  for (let more = 0; more < 39; more++) add();
  expect(add).toThrow("That's a lot of reminders.");
  await exchange();
  expect(child.family.link(id).reminders).toHaveLength(40);
});
