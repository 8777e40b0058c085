// Times as people read them.

import type { QuietHours } from '../vocabulary/records.ts';

/** A time of day as it is stored: "07:05". */
export const CLOCK_TIME = /^(?:[01]\d|2[0-3]):[0-5]\d$/;

const FORMS = {
  whole: {
    weekday: 'long',
    year: 'numeric',
    month: 'long',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
    timeZoneName: 'short',
  },
  onClocks: {
    weekday: 'short',
    year: 'numeric',
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  },
  time: { hour: 'numeric', minute: '2-digit' },
  clock: { hour: '2-digit', minute: '2-digit' },
  monthDay: { month: 'short', day: 'numeric' },
  day: { year: 'numeric', month: '2-digit', day: '2-digit' },
} satisfies Record<string, Intl.DateTimeFormatOptions>;

/** "2027-01-05T09:00", as apps and brains write a time on somebody's clocks */
const ON_CLOCKS = /\b\d{4}-\d\d-\d\dT\d\d:\d\d(?::\d\d)?(?![\w:.+-])/g;

/** A text in which such times stand as people write them: "Tue, Jan 5, 2027, 9:00 AM" */
export const withReadableTimes = (text: string, locale?: string | null): string =>
  text.replace(ON_CLOCKS, (time) => {
    const instant = new Date(`${time}Z`);
    return Number.isNaN(instant.getTime())
      ? time
      : (written(instant, 'onClocks', 'UTC', locale ?? 'en-US') ?? time);
  });

/** "Tuesday, September 29, 2026 at 11:00 AM GMT+2" */
export function formatLocalTime(instant: Date, timeZone: string, locale?: string | null): string {
  return written(instant, 'whole', timeZone, locale ?? 'en-US') ?? instant.toISOString();
}

/** "7:05 AM" or "07:05", as people of the locale write it */
export function timeOfDay(instant: Date, timeZone: string, locale?: string | null): string {
  return written(instant, 'time', timeZone, locale ?? undefined) ?? zoneClock(instant, timeZone);
}

/** "07:05" */
export function zoneClock(instant: Date, timeZone: string): string {
  return written(instant, 'clock', timeZone, 'en-GB') ?? instant.toISOString().slice(11, 16);
}

/** The hour there, from 0 to 23. */
export const hourIn = (instant: Date, timeZone: string): number =>
  Number(zoneClock(instant, timeZone).slice(0, 2));

/** "Mar 5" */
export function monthDay(instant: Date, timeZone: string): string {
  return written(instant, 'monthDay', timeZone, 'en-US') ?? instant.toISOString().slice(0, 10);
}

/** The date there, "2026-01-31". A zone that isn't known counts as UTC. */
export function localDay(instant: Date, timeZone: string): string {
  const [month, day, year] = written(instant, 'day', timeZone, 'en-US')?.split('/') ?? [];
  return year ? `${year}-${month}-${day}` : instant.toISOString().slice(0, 10);
}

function written(instant: Date, form: keyof typeof FORMS, timeZone: string, locale?: string) {
  if (Number.isNaN(instant.getTime())) return String(instant);
  return timeFormat(FORMS[form], timeZone, locale)?.format(instant);
}

const formats = new Map<string, Intl.DateTimeFormat>();

/** Made once, since that takes longer than a hundred uses. Null where the zone or the locale isn't known. */
export function timeFormat(
  form: Intl.DateTimeFormatOptions,
  timeZone?: string,
  locale?: string,
): Intl.DateTimeFormat | null {
  const key = JSON.stringify([form, timeZone, locale]);
  try {
    const format = formats.get(key) ?? new Intl.DateTimeFormat(locale, { ...form, timeZone });
    formats.set(key, format);
    return format;
  } catch {
    return null;
  }
}

/** Whole days from 1970-01-01 to a date like "2026-01-31". */
export const dayNumber = (day: string): number => Date.parse(day) / 86_400_000;

/** Whether a clock there shows a time in the window, which may cross midnight. */
export function inQuietHours(instant: Date, timeZone: string, window: QuietHours | null): boolean {
  if (!window) return false;
  const { start, end } = window;
  const now = zoneClock(instant, timeZone);
  return start <= end ? start <= now && now < end : start <= now || now < end;
}

/** "45 s", "12 min" or "1 h 35 min" */
export function durationText(ms: number): string {
  const seconds = Math.max(0, Math.round(ms / 1000));
  if (seconds < 90) return `${seconds} s`;
  const minutes = Math.round(seconds / 60);
  if (minutes < 90) return `${minutes} min`;
  const rest = minutes % 60;
  return `${Math.floor(minutes / 60)} h${rest > 0 ? ` ${rest} min` : ''}`;
}

/** "3.4s" */
export function secondsText(ms: number): string {
  return `${(ms / 1000).toFixed(1)}s`;
}
