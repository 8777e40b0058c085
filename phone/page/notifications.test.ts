/*
 * Checks how reminders and alarms become notifications for the phone, without a phone or an
 * engine. Both functions under test are given the current time, so one fixed `NOW` decides what is
 * past. The first table covers a guardian's reminders, the second covers alarms written as cron
 * expressions.
 */
import { expect, test } from 'vitest';
import { alarmNotifications, type RemindingLink, reminderNotifications } from './notifications.ts';

const NOW = Date.parse('2026-10-01T12:00:00Z');

// Each change is laid over a daily reminder at 07:05, so a row names only what differs. Against
// `NOW` at 12:00 UTC, 11:00 on the same day is past and gives an empty list.
test.each<[string, Partial<RemindingLink['reminders'][number]>, object[]]>([
  ['past', { schedule: { kind: 'once', at: '2026-10-01T11:00:00Z' } }, []],
  [
    'coming',
    { schedule: { kind: 'once', at: '2026-10-02T11:00:00Z' } },
    [{ at: new Date('2026-10-02T11:00:00Z') }],
  ],
  ['daily', {}, [{ on: { hour: 7, minute: 5 } }]],
  ['paused', { status: 'paused' }, []],
  [
    'Monday and Sunday',
    { schedule: { kind: 'weekly', days: [1, 7], time: '18:00' } },
    [{ on: { weekday: 2, hour: 18 } }, { on: { weekday: 1 } }],
  ],
])("a guardian's %s reminder is scheduled as it should ring", (_, change, schedules) => {
  const reminder = {
    id: 'rem1',
    text: 'Teeth',
    status: 'active',
    fromName: '',
    schedule: { kind: 'daily', time: '07:05' },
  } as const;
  // An empty policy is enough, as the code asks only whether there is one. `fromName` is empty, so
  // the title falls back to "Mum".
  const link = { role: 'child', peerName: 'Mum', policy: {}, reminders: [{ ...reminder, ...change }] };
  const notifications = reminderNotifications(link as RemindingLink, NOW);
  expect(notifications).toMatchObject(
    schedules.map((schedule) => ({ title: 'Reminder from Mum', body: 'Teeth', schedule })),
  );
  // Two notifications with one id would count as one here, so this fails when weekdays share an
  // id.
  expect(new Set(notifications.map(({ id }) => id)).size).toBe(schedules.length);
});

/**
 * Built in local time, so it is 7:00 in whatever zone the tests run. It is a Friday, which is why
 * the weekday rows match it.
 */
const NEXT = new Date(2026, 9, 2, 7, 0);
/**
 * The same day at 13:00 local time. "0 7 * * *" doesn't ring then by this clock, so a single date
 * is expected instead of a repeat.
 */
const ABROAD = new Date(2026, 9, 2, 13, 0);
const daily = (hour: number, minute: number, weekday?: number) => ({
  on: { hour, minute, ...(weekday && { weekday }) },
});

test.each<[string, Date, object[]]>([
  ['0 7 * * *', NEXT, [daily(7, 0)]],
  ['0 7 * * MON-FRI', NEXT, [2, 3, 4, 5, 6].map((weekday) => daily(7, 0, weekday))],
  ['0,30 7 * * 5,7', NEXT, [daily(7, 0, 6), daily(7, 30, 6), daily(7, 0, 1), daily(7, 30, 1)]],
  ['0 7 1 * *', NEXT, [{ at: NEXT }]],
  ['*/5 * * * *', NEXT, [{ at: NEXT }]],
  ['0 7 * * *', ABROAD, [{ at: ABROAD }]],
])(
  'an alarm for %s, next at %s, is handed over to repeat where the phone can do that',
  (expr, next, schedules) => {
    const notifications = alarmNotifications(
      'Pip',
      [
        {
          id: 'rtn1',
          instructions: '[alarm] Up',
          status: 'active',
          nextRunAt: next.toISOString(),
          schedule: { kind: 'cron', expr },
        },
      ],
      NOW,
    );
    expect(notifications.map(({ schedule }) => schedule)).toEqual(
      schedules.map((schedule) => ({ ...schedule, allowWhileIdle: true })),
    );
    expect(new Set(notifications.map(({ id }) => id)).size).toBe(schedules.length);
  },
);
