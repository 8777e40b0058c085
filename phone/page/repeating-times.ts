// The phone repeats an alarm by itself where the clock tells its times: "at 7 from Monday to Friday".

import type { RepeatingTime } from '../bridge/bridge.ts';

const DAYS = ['SUN', 'MON', 'TUE', 'WED', 'THU', 'FRI', 'SAT'];
/** An alarm that rings more often would take the places of all others. */
const MOST_TIMES = 14;

/**
 * When a cron expression comes due, as the phone says it; null for one that it can't say. The phone goes by its own
 * clocks, so the next run has to be at one of these times there: abroad it isn't.
 */
export function repeatingTimes(expression: string, nextRunAt: string): RepeatingTime[] | null {
  const [minute = '', hour = '', day, month, weekday = ''] = expression.trim().split(/\s+/);
  const minutes = numbersIn(minute, 59);
  const hours = numbersIn(hour, 23);
  const weekdays = weekday === '*' ? [undefined] : numbersIn(nameless(weekday));
  if (!minutes || !hours || !weekdays || day !== '*' || month !== '*') return null;

  // The phone's week begins with 1 on Sunday.
  const days = [...new Set(weekdays.map((each) => each && each % 7))];
  const times = days.flatMap((each) =>
    hours.flatMap((hour) =>
      minutes.map((minute) => ({ hour, minute, ...(each !== undefined && { weekday: each + 1 }) })),
    ),
  );
  return times.length <= MOST_TIMES && times.some((time) => isAt(time, new Date(nextRunAt))) ? times : null;
}

const isAt = ({ hour, minute, weekday }: RepeatingTime, moment: Date) =>
  hour === moment.getHours() &&
  minute === moment.getMinutes() &&
  (weekday === undefined || weekday === moment.getDay() + 1);

const nameless = (weekdays: string) =>
  weekdays.toUpperCase().replace(/[A-Z]{3}/g, (name) => String(DAYS.indexOf(name)));

/** "1-3,5" as [1, 2, 3, 5], and "8-20/4" as [8, 12, 16, 20]; null for anything else. */
function numbersIn(field: string, last = 0): number[] | null {
  const written = field.replace(/^\*(?=\/)/, `0-${last}`);
  if (!/^\d+(-\d+(\/[1-9]\d*)?)?(,\d+(-\d+(\/[1-9]\d*)?)?)*$/.test(written)) return null;
  return written.split(',').flatMap((part) => {
    const [range = '', step = 1] = part.split('/');
    const [from = 0, to = from] = range.split('-').map(Number);
    const length = Math.max(0, Math.floor((to - from) / Number(step)) + 1);
    return Array.from({ length }, (_, at) => from + at * Number(step));
  });
}
