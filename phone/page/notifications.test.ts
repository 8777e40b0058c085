import { expect, test } from 'vitest';
import { type RemindingLink, reminderNotifications } from './notifications.ts';

const NOW = Date.parse('2026-10-01T12:00:00Z');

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
  const link = { role: 'child', peerName: 'Mum', policy: {}, reminders: [{ ...reminder, ...change }] };
  const notifications = reminderNotifications(link as RemindingLink, NOW);
  expect(notifications).toMatchObject(
    schedules.map((schedule) => ({ title: 'Reminder from Mum', body: 'Teeth', schedule })),
  );
  expect(new Set(notifications.map(({ id }) => id)).size).toBe(schedules.length);
});
