import { Cron } from 'croner';
import type { Schedule } from '../../foundation/records.ts';
import { errorMessage } from '../../foundation/text.ts';

/** What is wrong with a schedule, or null. */
export function validateSchedule(schedule: Schedule, timeZone: string): string | null {
  if (schedule.kind === 'once') {
    return Number.isNaN(Date.parse(schedule.at)) ? `Invalid date: ${schedule.at}` : null;
  }
  try {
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
  return lastRunAt ? null : new Date(schedule.at);
}

/** Five fields: a sixth would count seconds, and start something every one of them. */
function nextCronRun(expr: string, timeZone: string, after?: Date): Date | null {
  return new Cron(expr, { mode: '5-part', timezone: timeZone, paused: true }).nextRun(after);
}
