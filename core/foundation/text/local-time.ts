// Times as people read them.

import type { QuietHours } from '../vocabulary/records.ts';

/** A time of day as it is stored: "07:05". */
export const CLOCK_TIME = /^(?:[01]\d|2[0-3]):[0-5]\d$/;

/** "Tuesday, September 29, 2026 at 11:00 AM GMT+2" */
export function formatLocalTime(instant: Date, timeZone: string, locale?: string | null): string {
  const format: Intl.DateTimeFormatOptions = {
    weekday: 'long',
    year: 'numeric',
    month: 'long',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
    timeZoneName: 'short',
  };
  try {
    return instant.toLocaleString(locale ?? 'en-US', { ...format, timeZone });
  } catch {
    return instant.toISOString();
  }
}

/** "7:05 AM" or "07:05", as people of the locale write it */
export function timeOfDay(instant: Date, timeZone: string, locale?: string | null): string {
  try {
    return instant.toLocaleTimeString(locale ?? undefined, { hour: 'numeric', minute: '2-digit', timeZone });
  } catch {
    return zoneClock(instant, timeZone);
  }
}

/** "07:05" */
export function zoneClock(instant: Date, timeZone: string): string {
  try {
    return instant.toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit', timeZone });
  } catch {
    return instant.toISOString().slice(11, 16);
  }
}

/** The hour there, from 0 to 23. */
export const hourIn = (instant: Date, timeZone: string): number =>
  Number(zoneClock(instant, timeZone).slice(0, 2));

/** "Mar 5" */
export function monthDay(instant: Date, timeZone: string): string {
  try {
    return instant.toLocaleDateString('en-US', { month: 'short', day: 'numeric', timeZone });
  } catch {
    return instant.toISOString().slice(0, 10);
  }
}

const dayFormats = new Map<string, Intl.DateTimeFormat>();

/** The date there, "2026-01-31". A zone that isn't known counts as UTC. */
export function localDay(instant: Date, timeZone: string): string {
  const format = dayFormats.get(timeZone) ?? dayFormat(timeZone);
  dayFormats.set(timeZone, format);
  const [month, day, year] = format.format(instant).split('/');
  return `${year}-${month}-${day}`;
}

function dayFormat(timeZone: string): Intl.DateTimeFormat {
  try {
    return new Intl.DateTimeFormat('en-US', { year: 'numeric', month: '2-digit', day: '2-digit', timeZone });
  } catch {
    return dayFormat('UTC');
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
