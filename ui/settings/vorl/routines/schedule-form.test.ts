/*
 * Checks how form fields become a cron expression, a single moment or null.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { type ScheduleForm, scheduleFromForm } from './schedule-form.ts';

/**
 * Each case overrides only the fields it is about.
 */
const FORM: ScheduleForm = { repeat: 'daily', time: '07:05', date: '2027-07-01', weekday: 0, custom: '' };

afterEach(() => vi.unstubAllEnvs());

test.each<[Partial<ScheduleForm>, string]>([
  [{ repeat: 'daily' }, '5 7 * * *'],
  [{ repeat: 'weekdays', time: '18:30' }, '30 18 * * 1-5'],
  [{ repeat: 'weekly' }, '5 7 * * 0'],
  [{ repeat: 'custom', custom: ' 0 9 1 * * ', time: '' }, '0 9 1 * *'],
])('%o repeats as %s', (fields, expr) => {
  expect(scheduleFromForm({ ...FORM, ...fields })).toEqual({ kind: 'cron', expr });
});

test("a single time is read on the device's clock", () => {
  // Pins the zone, since the result depends on it: Berlin is two hours ahead of UTC in July, so
  // 07:05 becomes 05:05Z.
  vi.stubEnv('TZ', 'Europe/Berlin');
  expect(scheduleFromForm({ ...FORM, repeat: 'once' })).toEqual({
    kind: 'once',
    at: '2027-07-01T05:05:00.000Z',
  });
});

// Custom ignores the time, so only its own blank field makes it null.
test.each<Partial<ScheduleForm>>([
  { time: '' },
  { repeat: 'once', date: '' },
  { repeat: 'custom', custom: ' ' },
])('%o is no schedule', (fields) => expect(scheduleFromForm({ ...FORM, ...fields })).toBeNull());
