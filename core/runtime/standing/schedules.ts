import { Cron } from 'croner';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Schedule } from '../../foundation/vocabulary/records.ts';

/** What is wrong with a schedule, or null. */
export function validateSchedule(schedule: Schedule, timeZone: string): string | null {
  try {
    if (schedule.kind === 'once') {
      return Number.isNaN(momentOf(schedule.at, timeZone).getTime()) ? `Invalid date: ${schedule.at}` : null;
    }
    return nextCronRun(schedule.expr, timeZone) ? null : `Cron expression never fires: ${schedule.expr}`;
  } catch (error) {
    return errorMessage(error);
  }
}

/** A one-off that was missed still runs; one that ran never does again. */
export function nextRunAfter(
  schedule: Schedule,
  timeZone: string,
  after: Date,
  lastRunAt: string | null,
): Date | null {
  if (schedule.kind === 'cron') return nextCronRun(schedule.expr, timeZone, after);
  return lastRunAt ? null : momentOf(schedule.at, timeZone);
}

/** A time without an offset, as brains like to write it, is one on the owner's clocks and not on this machine's. */
function momentOf(at: string, timeZone: string): Date {
  const [, day, time] = /^(\d{4}-\d\d-\d\d)[T ](\d\d:\d\d(?::\d\d)?)$/.exec(at) ?? [];
  if (!day) return new Date(at);
  const local = new Cron(`${day}T${time}`, { timezone: timeZone, paused: true });
  return local.nextRun(new Date(0)) ?? new Date(Number.NaN);
}

/** Five fields: a sixth would count seconds, and start something every one of them. */
function nextCronRun(expr: string, timeZone: string, after?: Date): Date | null {
  return new Cron(expr, { mode: '5-part', timezone: timeZone, paused: true }).nextRun(after);
}
