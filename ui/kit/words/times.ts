// Times as the interface words them: by the owner's time zone and the browser's clock format.

import { timeFormat } from '../../../core/foundation/text/local-time.ts';

type Instant = string | number | Date;

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

export const CLOCK = { hour: 'numeric', minute: '2-digit' } as const;
export const MONTH_DAY = { month: 'short', day: 'numeric' } as const;

let ownerZone: string | undefined;

/** Chat times follow the owner's clock from now on; without a name, the device's. */
export function setOwnerTimeZone(name?: string | null): void {
  ownerZone = name || undefined;
}

export const ownerTimeZone = (): string => ownerZone ?? deviceTimeZone();

export const deviceTimeZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC';

/** The zone, or the device's own where it is missing or newer than this browser. */
export function knownTimeZone(timeZone: string | undefined): string {
  try {
    return new Intl.DateTimeFormat('en', { timeZone }).resolvedOptions().timeZone;
  } catch {
    return deviceTimeZone();
  }
}

/** "Europe/Isle_of_Man" is "Isle of Man". */
export const zoneCityName = (zone: string): string =>
  zone.slice(zone.lastIndexOf('/') + 1).replaceAll('_', ' ');

/** "9:05 AM" */
export const clockTime = (instant: Instant): string => inOwnerZone(instant, CLOCK);

/** "1:05", for a time that runs. */
export const runningClock = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`;

/** The day and the time that stand between two messages. */
export function dayStamp(instant: Instant, now: Instant = Date.now()): { day: string; time: string } {
  const day = recentDay(instant, now) ?? inOwnerZone(instant, { weekday: 'short', ...MONTH_DAY });
  return { day, time: clockTime(instant) };
}

export function timeAgo(instant: Instant, now: Instant = Date.now()): string {
  const past = msBetween(instant, now);
  if (past < 0) return timeUntil(instant, now);
  if (past < MINUTE) return 'just now';
  if (past < HOUR) return `${Math.floor(past / MINUTE)}m ago`;
  if (daysBetween(instant, now) === 0) return `${Math.floor(past / HOUR)}h ago`;
  return recentDay(instant, now) ?? inOwnerZone(instant, MONTH_DAY);
}

export function timeUntil(instant: Instant, now: Instant = Date.now()): string {
  const left = msBetween(now, instant);
  if (left < MINUTE) return 'any moment';
  if (left < HOUR) return `in ${Math.floor(left / MINUTE)} min`;
  const days = daysBetween(now, instant);
  if (days >= 7) return inOwnerZone(instant, MONTH_DAY);
  const day = ['today', 'tomorrow'][days] ?? inOwnerZone(instant, { weekday: 'long' });
  return `${day} at ${clockTime(instant)}`;
}

/** "26 December 2026", as a finished document is dated. */
export const fullDate = (instant: Instant): string =>
  inOwnerZone(instant, { day: 'numeric', month: 'long', year: 'numeric' });

/** The time at the end of a row of the chat list. */
export function listTime(instant: Instant, now: Instant = Date.now()): string {
  if (daysBetween(instant, now) === 0) return clockTime(instant);
  return (
    recentDay(instant, now) ?? inOwnerZone(instant, { day: 'numeric', month: 'numeric', year: '2-digit' })
  );
}

/** "2026-09-29T14:30": the instant on a zone's clock, as a date-and-time field holds it. */
export function toLocalInput(instant: Instant, zone?: string): string {
  const format = { dateStyle: 'short', timeStyle: 'short', hourCycle: 'h23' } as const;
  // Sweden writes dates as the field does.
  return formatTime(instant, format, zone, 'sv').replace(' ', 'T');
}

/** The instant that a date-and-time field means in a zone, on the device's clock without one. */
export function fromLocalInput(text: string, zone?: string): string | null {
  const wanted = /^\d{4}-\d\d-\d\dT\d\d:\d\d$/.test(text) ? Date.parse(`${text}Z`) : Number.NaN;
  if (Number.isNaN(wanted)) return null;
  if (!zone) return new Date(text).toISOString();
  let instant = wanted;
  // The zone's offset depends on the instant, so a guess near a clock change may need another look.
  for (let pass = 0; pass < 3; pass++) instant -= Date.parse(`${toLocalInput(instant, zone)}Z`) - wanted;
  return new Date(instant).toISOString();
}

/** "Today", "Yesterday" or a weekday of the last week; nothing for days before and after. */
function recentDay(instant: Instant, now: Instant) {
  const days = daysBetween(instant, now);
  if (days < 0 || days > 6) return undefined;
  return ['Today', 'Yesterday'][days] ?? inOwnerZone(instant, { weekday: 'long' });
}

/** By the owner's calendar. */
export const isSameDay = (one: Instant, other: Instant): boolean => daysBetween(one, other) === 0;

const msBetween = (from: Instant, to: Instant) => new Date(to).getTime() - new Date(from).getTime();

export const monthAndDay = (instant: Instant): string => inOwnerZone(instant, MONTH_DAY);

/** By the owner's calendar. */
export const daysBetween = (from: Instant, to: Instant): number => dayNumber(to) - dayNumber(from);

const dayNumber = (instant: Instant) => Date.parse(toLocalInput(instant, ownerZone).slice(0, 10)) / DAY;

const inOwnerZone = (instant: Instant, format: Intl.DateTimeFormatOptions) =>
  formatTime(instant, format, ownerZone);

/** "" for what is no time. */
export function formatTime(
  instant: Instant,
  format: Intl.DateTimeFormatOptions,
  zone?: string,
  locale?: string,
): string {
  const date = new Date(instant);
  if (Number.isNaN(date.getTime())) return '';
  // An owner from another device may live in a zone that this one doesn't know.
  return (timeFormat(format, zone, locale) ?? timeFormat(format, undefined, locale))?.format(date) ?? '';
}
