// When routines run and reminders come, in words.

import type { Schedule } from '../../../core/foundation/vocabulary/records.ts';
import { cronWords } from '../../../core/foundation/vocabulary/repeats.ts';
import { CLOCK, clockTime, formatTime, MONTH_DAY, monthAndDay } from './times.ts';

/** "14:30" as a clock here shows it. */
export function clockLabel(hoursAndMinutes: string, locale?: string): string {
  const [hours = 0, minutes = 0] = hoursAndMinutes.split(':').map(Number);
  return formatTime(Date.UTC(2024, 0, 1, hours, minutes), CLOCK, 'UTC', locale);
}

/** Day 1 is Monday. */
export function weekdayName(day: number, style: 'short' | 'long' = 'short', locale?: string): string {
  return formatTime(Date.UTC(2024, 0, day), { weekday: style }, 'UTC', locale);
}

const DAY_SETS: Record<string, string> = { 1234567: 'Every day', 12345: 'Weekdays', 67: 'Weekends' };

export function daysLabel(days: readonly number[], locale?: string): string {
  const sorted = [...new Set(days)].sort();
  return DAY_SETS[sorted.join('')] ?? sorted.map((day) => weekdayName(day, 'short', locale)).join(', ');
}

/** When a routine runs, in words; the bare pattern where there are none. */
export function scheduleLabel(schedule: Schedule): string {
  if (schedule.kind === 'once') return `Once, ${monthAndDay(schedule.at)} at ${clockTime(schedule.at)}`;
  return cronWords(schedule.expr, (time) => clockLabel(time)) ?? `Custom: ${schedule.expr}`;
}

export type ReminderTime =
  | { kind: 'once'; at: string }
  | { kind: 'daily'; time: string }
  | { kind: 'weekly'; days: number[]; time: string };

/** When a family reminder comes; one that comes once is told by the device's clock unless a zone is given. */
export function routineTime(
  reminder: ReminderTime,
  { zone, locale }: { zone?: string; locale?: string } = {},
): string {
  if (reminder.kind === 'once') {
    const day = formatTime(reminder.at, { weekday: 'short', ...MONTH_DAY }, zone, locale);
    return `${day}, ${formatTime(reminder.at, CLOCK, zone, locale)}`;
  }
  const days = reminder.kind === 'daily' ? 'Every day' : daysLabel(reminder.days, locale);
  return `${days} at ${clockLabel(reminder.time, locale)}`;
}
