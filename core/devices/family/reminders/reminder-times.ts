// When a reminder comes, on the child's clock.

import { Cron } from 'croner';
import { CLOCK_TIME } from '../../../foundation/text/local-time.ts';
import { FamilyError } from '../policy.ts';
import type { ReminderSchedule } from '../relay/messages.ts';

/** "Now" is a little ago by the time it has been typed and sent. */
const STILL_NOW_MS = 60_000;
const WEEK = [1, 2, 3, 4, 5, 6, 7];

/** The schedule as it is stored, or a refusal that says what is wrong with it. */
export function parseReminderSchedule(given: ReminderSchedule, now: Date): ReminderSchedule {
  if (given.kind === 'once') {
    const at = Date.parse(given.at);
    if (Number.isNaN(at)) throw new FamilyError("That date and time don't look right.");
    if (at < now.getTime() - STILL_NOW_MS)
      throw new FamilyError("That time has already passed. Pick one that's still to come.");
    return { kind: 'once', at: new Date(at).toISOString() };
  }
  const { time } = given;
  if (!CLOCK_TIME.test(time)) throw new FamilyError('Pick a time, like 16:00.');
  if (given.kind === 'daily') return { kind: 'daily', time };
  const days = WEEK.filter((day) => given.days.includes(day));
  if (days.length === 0) throw new FamilyError('Pick at least one day.');
  return { kind: 'weekly', days, time };
}

/** One that comes once keeps its time until it was said, also when that lies in the past. */
export function nextReminderRun(
  schedule: ReminderSchedule,
  timeZone: string,
  after: Date,
  lastRunAt: string | null = null,
): string | null {
  if (schedule.kind === 'once') return lastRunAt ? null : schedule.at;
  const cron = reminderCron(schedule);
  return nextMatch(cron, timeZone, after) ?? nextMatch(cron, 'UTC', after);
}

function reminderCron(schedule: Exclude<ReminderSchedule, { kind: 'once' }>): string {
  const [hour, minute] = schedule.time.split(':').map(Number);
  const days = schedule.kind === 'daily' ? '*' : schedule.days.map((day) => day % 7).join(',');
  return `${minute} ${hour} * * ${days}`;
}

/** Null for a zone that isn't known here, and for a time that no clock shows. */
function nextMatch(cron: string, timezone: string, after: Date): string | null {
  try {
    return new Cron(cron, { timezone, paused: true }).nextRun(after)?.toISOString() ?? null;
  } catch {
    return null;
  }
}
