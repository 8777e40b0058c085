/*
 * Checks how instants, schedules and reminders are put into words, mostly against one fixed now.
 * The owner's zone is module state in times.ts, so it is set to Tokyo before the tests and cleared
 * after them, and a test that changes it has to put it back. Clock times and weekdays in the
 * expected words mostly come from the same formatters as the answers, so those cases hold whatever
 * the machine's locale is; the others name a locale.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { clockLabel, daysLabel, routineTime, scheduleLabel, weekdayName } from './schedule-words.ts';
import { dayStamp, fromLocalInput, listTime, setOwnerTimeZone, timeAgo, toLocalInput } from './times.ts';

// A Wednesday, 9:30 in Tokyo, where the owner lives; still Tuesday in London.
const now = '2026-09-30T00:30:00Z';
/**
 * Gives "23:59" or "11:59 PM", whichever the default locale writes, so the tables below need not
 * pick one.
 */
const at = (time: string) => clockLabel(time);
const weekday = (day: number) => weekdayName(day, 'long');

beforeAll(() => setOwnerTimeZone('Asia/Tokyo'));
afterAll(() => setOwnerTimeZone());

// Tokyo is nine hours ahead of UTC, so the owner's day began at 15:00Z on the 29th. That instant
// is nine and a half hours back and reads "9h ago"; one minute earlier falls on the day before and
// reads "Yesterday".
test.each([
  ['2026-09-30T00:29:30Z', 'just now'],
  ['2026-09-30T00:01:00Z', '29m ago'],
  ['2026-09-29T15:00:00Z', '9h ago'],
  ['2026-09-29T14:59:00Z', 'Yesterday'],
  ['2026-09-25T01:00:00Z', weekday(5)],
  ['2026-09-30T00:30:40Z', 'any moment'],
  ['2026-09-30T01:15:00Z', 'in 45 min'],
  ['2026-09-30T14:59:00Z', `today at ${at('23:59')}`],
  ['2026-09-30T15:00:00Z', `tomorrow at ${at('0:00')}`],
  ['2026-10-02T03:00:00Z', `${weekday(5)} at ${at('12:00')}`],
  ['no time', ''],
])('%s is told as "%s"', (instant, words) => {
  expect(timeAgo(instant, now)).toBe(words);
});

test('days end at the owner’s midnight', () => {
  expect(dayStamp('2026-09-29T15:00:00Z', now)).toEqual({ day: 'Today', time: at('0:00') });
  expect(dayStamp('2026-09-29T14:59:00Z', now)).toEqual({ day: 'Yesterday', time: at('23:59') });
  expect(listTime('2026-09-29T15:00:00Z', now)).toBe(at('0:00'));
  expect(listTime('2026-09-29T14:59:00Z', now)).toBe('Yesterday');
});

// What cronWords has no words for comes back whole behind "Custom: ".
test.each([
  ['30 7 * * 1-5', `Weekdays at ${at('7:30')}`],
  [' 0  9 * * 7 ', `Every Sunday at ${at('9:00')}`],
  ['0 9 * * *', `Every day at ${at('9:00')}`],
  ['*/15 * * * *', 'Every 15 minutes'],
  ['5 * * * *', 'Every hour'],
  ['0 9 1 * *', 'Custom: 0 9 1 * *'],
  ['0 0 9 * * 1', 'Custom: 0 0 9 * * 1'],
])('the schedule %s reads "%s"', (expr, words) => {
  expect(scheduleLabel({ kind: 'cron', expr })).toBe(words);
});

test('a reminder says its days and time', () => {
  // The second 1 is dropped and the rest sorted, which gives the key 12345 for "Weekdays".
  expect(daysLabel([5, 1, 2, 3, 4, 1])).toBe('Weekdays');
  expect(daysLabel([7, 6])).toBe('Weekends');
  expect(routineTime({ kind: 'weekly', days: [3, 1], time: '16:05' }, { locale: 'en-GB' })).toBe(
    'Mon, Wed at 16:05',
  );
  const once = { kind: 'once', at: '2026-09-29T14:59:00Z' } as const;
  expect(routineTime(once, { locale: 'en-GB', zone: 'Asia/Tokyo' })).toBe('Tue 29 Sept, 23:59');
});

// On 29 March 2026 Amsterdam goes from 2:00 to 3:00. The wall time 03:30 is first tried as 03:30Z,
// which shows there as 05:30, so two hours come off and 01:30Z shows 03:30 again.
test('a wall time is found again in its zone, on both sides of a clock change', () => {
  for (const wall of ['2026-03-28T12:00', '2026-03-29T03:30', '2026-10-25T12:00', '2026-07-01T00:00']) {
    const instant = fromLocalInput(wall, 'Europe/Amsterdam') ?? '';
    expect(toLocalInput(instant, 'Europe/Amsterdam')).toBe(wall);
  }
  expect(fromLocalInput('2026-07-01T12:00', 'Europe/Amsterdam')).toBe('2026-07-01T10:00:00.000Z');
  // Month 13 has the right shape but is no date, while "tomorrow" already fails the pattern.
  expect(fromLocalInput('2026-13-01T12:00')).toBeNull();
  expect(fromLocalInput('tomorrow')).toBeNull();
});

test('an owner in a zone that this device does not know still gets times', () => {
  setOwnerTimeZone('Mars/Olympus_Mons');
  expect(timeAgo('2026-09-30T00:29:30Z', now)).toBe('just now');
  expect(listTime(now, now)).not.toBe('');
  setOwnerTimeZone('Asia/Tokyo');
});
