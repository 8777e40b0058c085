/*
 * Checks how schedules are validated and turned into their next moment, with fixed dates and named
 * time zones so that clock changes fall at known points. A null from validation means the schedule
 * can be used; a null next run means none is left.
 */
import { expect, test } from 'vitest';
import type { Schedule } from '../../foundation/vocabulary/records.ts';
import { nextRunAfter, validateSchedule } from './schedules.ts';

const cron = (expr: string): Schedule => ({ kind: 'cron', expr });
const once = (at: string): Schedule => ({ kind: 'once', at });

test.each<[Schedule, string, string | null]>([
  [once('2026-10-01T09:00:00-05:00'), 'UTC', null],
  [cron('0 9 * * 1-5'), 'Africa/Johannesburg', null],
  [cron('0 0 31 2 *'), 'UTC', 'Cron expression never fires: 0 0 31 2 *'],
])('%o in %s: %s', (schedule, timeZone, problem) => {
  expect(validateSchedule(schedule, timeZone)).toBe(problem);
});

// 31 February fits the pattern, but `Date` rolls it over to 3 March, which no longer starts with
// the text that was written.
test.each([
  'tomorrow',
  'tomorrow 7',
  '7',
  'October 1, 2026 7:00',
  '2027-02-31T07:00:00Z',
  '2027-02-29T07:00',
  '2026-10-01T25:00',
  '2026-10-01T07:00+99:00',
])('%s is no time', (at) => {
  expect(validateSchedule(once(at), 'Asia/Tokyo')).toBe(`Invalid date: ${at}`);
});

test.each([
  ['every second', '* * * * * *', 'UTC'],
  ['an unknown time zone', '0 9 * * *', 'Mars/Olympus'],
  ['no cron at all', 'daily', 'UTC'],
])('refuses %s', (_, expr, timeZone) => {
  expect(validateSchedule(cron(expr), timeZone)).toEqual(expect.any(String));
});

// Tokyo is nine hours ahead of UTC: 07:00 without an offset is 22:00 the day before, while +02:00
// is not Tokyo's offset and is taken literally.
test.each([
  ['2026-10-01T07:00', '2026-09-30T22:00:00.000Z'],
  ['2026-10-01 07:00:00', '2026-09-30T22:00:00.000Z'],
  ['2026-10-01T07:00:00.250', '2026-09-30T22:00:00.250Z'],
  ['2026-10-01', '2026-09-30T15:00:00.000Z'],
  ['2028-02-29T07:00Z', '2028-02-29T07:00:00.000Z'],
  ['2026-10-01T07:00-0530', '2026-10-01T12:30:00.000Z'],
  ['2026-10-01T07:00:00+02:00', '2026-10-01T05:00:00.000Z'],
])('%s in Tokyo is %s', (at, moment) => {
  expect(nextRunAfter(once(at), 'Asia/Tokyo', new Date(), null)?.toISOString()).toBe(moment);
});

test('a cron schedule follows the clocks of its time zone, a one-off runs once', () => {
  const after = new Date('2026-03-07T14:00:00Z');
  const newYork = (hours: Date) => nextRunAfter(cron('0 9 * * *'), 'America/New_York', hours, null);
  // New York moves its clocks forward on 8 March 2026, so 9:00 there is 13:00 UTC and no longer
  // 14:00.
  expect(newYork(after)).toEqual(new Date('2026-03-08T13:00:00Z'));

  const missed = once('2026-03-01T09:00:00+02:00');
  expect(nextRunAfter(missed, 'UTC', after, null)).toEqual(new Date('2026-03-01T07:00:00Z'));
  expect(nextRunAfter(missed, 'UTC', after, '2026-03-01T07:00:00.000Z')).toBeNull();
});

// By 26 October Lisbon is back at +00:00. Its summer offset +01:00 still counts as its own, so
// 07:00 is read on Lisbon's clocks.
test.each([
  ['2026-10-26T07:00:00+01:00', '2026-10-26T07:00:00.000Z'],
  ['2026-10-26T07:00:00+02:00', '2026-10-26T05:00:00.000Z'],
])('%s is on clocks that have changed by then, unless it is of another country: %s', (at, moment) => {
  expect(nextRunAfter(once(at), 'Europe/Lisbon', new Date(0), null)?.toISOString()).toBe(moment);
});

test('the first Monday of a month comes once in it', () => {
  // 5 October is a Monday whose 8:00 has passed. Day and weekday must both match, so Tuesday the
  // 6th doesn't count.
  const next = nextRunAfter(cron('0 8 1-7 * 1'), 'UTC', new Date('2026-10-05T09:00:00Z'), null);
  expect(next?.toISOString()).toBe('2026-11-02T08:00:00.000Z');
});
