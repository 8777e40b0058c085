import { Cron } from 'croner';
import { HOUR_MS } from '../../foundation/clock.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Schedule } from '../../foundation/vocabulary/records.ts';

/** What is wrong with a schedule, or null. */
export function validateSchedule(schedule: Schedule, timeZone: string): string | null {
  try {
    if (schedule.kind === 'once') {
      return momentOf(schedule.at, timeZone) ? null : `Invalid date: ${schedule.at}`;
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

/** Enough to tell each day from each weekday, and a week from a month. */
const RUNS_COMPARED = 7;

/** Whether one runs just as often as the other, at the same times or up to an hour earlier. */
export function runsWith(schedule: Schedule, other: Schedule, timeZone: string, now: Date): boolean {
  if (schedule.kind === 'once' || validateSchedule(schedule, timeZone)) return false;
  let otherAt = nextRunAfter(other, timeZone, now, null);
  let at = otherAt && new Date(otherAt.getTime() - HOUR_MS - 1);
  for (let run = 0; run < RUNS_COMPARED; run++) {
    at = at && nextRunAfter(schedule, timeZone, at, null);
    if (!at || !otherAt || at > otherAt || at.getTime() < otherAt.getTime() - HOUR_MS) return false;
    otherAt = nextRunAfter(other, timeZone, otherAt, null);
  }
  return true;
}

const ISO_TIME =
  /^([12]\d{3}-\d\d-\d\d)(?:[T ](\d\d:\d\d)(?:(:\d\d)(?:[.,](\d+))?)? ?(?:(Z)|([+-]\d\d)(?::?(\d\d))?)?)?$/i;

/**
 * The moment that an ISO date or time names; null for anything else, and for a day that no calendar has. A time
 * without an offset, as brains like to write it, is one on the owner's clocks and not on this machine's.
 */
export function momentOf(at: string, timeZone: string): Date | null {
  const [, day, time = '00:00', seconds = ':00', fraction = '', utc, hours, minutes = '00'] =
    ISO_TIME.exec(at.trim()) ?? [];
  const written = `${day}T${time}${seconds}`;
  // `Date` takes 31 February for a day in March.
  if (!new Date(`${written}Z`).toJSON()?.startsWith(written)) return null;

  const onClock = (time: string) =>
    new Cron(time, { timezone: timeZone, paused: true }).nextRun(new Date(0))?.getTime() ?? Number.NaN;
  const offset = utc ? 'Z' : hours && `${hours}:${minutes}`;
  // Brains write the offset of today, though the clocks may have changed by then.
  const year = written.slice(0, 4);
  const isOfSeason = (day: string) => Date.parse(`${day}T00:00:00${offset}`) === onClock(`${day}T00:00:00`);
  const isOwners = !offset || (!utc && [`${year}-01-01`, `${year}-07-01`].some(isOfSeason));
  const moment = isOwners ? onClock(written) : Date.parse(written + offset);
  if (Number.isNaN(moment)) return null;
  return new Date(moment + Number(fraction.padEnd(3, '0').slice(0, 3)));
}

/** Five fields: a sixth would count seconds, and start something every one of them. "1-7 * 1" is the first Monday of a month. */
function nextCronRun(expr: string, timeZone: string, after?: Date): Date | null {
  return new Cron(expr, { mode: '5-part', domAndDow: true, timezone: timeZone, paused: true }).nextRun(after);
}
