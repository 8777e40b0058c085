/*
 * Checks that instants are written in a given zone and locale, that an unknown zone falls back to
 * UTC, and that quiet windows and durations switch at their exact limits.
 */
import { expect, test } from 'vitest';
import { durationText, formatLocalTime, inQuietHours, timeOfDay, zoneClock } from './local-time.ts';

const instant = new Date('2026-09-29T05:05:00.000Z');

test('times are read in the place where someone is', () => {
  expect(formatLocalTime(instant, 'Africa/Johannesburg')).toMatch(
    /^Tuesday, September 29, 2026 at 7:05\sAM GMT\+2$/,
  );
  expect(formatLocalTime(instant, 'Africa/Johannesburg', 'en-ZA')).toMatch(/^Tuesday.*29 September 2026/);
  expect(zoneClock(instant, 'Africa/Johannesburg')).toBe('07:05');
  expect(timeOfDay(instant, 'Africa/Johannesburg', 'en-US')).toMatch(/^7:05\sAM$/);
});

test('an unknown place gets the time as it is stored', () => {
  expect(formatLocalTime(instant, 'Mars/Olympus')).toBe('2026-09-29T05:05:00.000Z');
  expect(zoneClock(instant, 'Mars/Olympus')).toBe('05:05');
});

// The start belongs to the window and the end does not. From 21:00 to 08:00 crosses midnight, so
// 07:59 is quiet because it is before the end; an equal start and end make an empty window.
test.each([
  ['21:00', '08:00', '2026-09-29T21:00Z', true],
  ['21:00', '08:00', '2026-09-30T07:59Z', true],
  ['21:00', '08:00', '2026-09-30T08:00Z', false],
  ['12:00', '14:00', '2026-09-29T13:59Z', true],
  ['12:00', '14:00', '2026-09-29T14:00Z', false],
  ['08:00', '08:00', '2026-09-29T08:00Z', false],
])('quiet from %s to %s, at %s: %s', (start, end, time, isQuiet) => {
  expect(inQuietHours(new Date(time), 'UTC', { start, end })).toBe(isQuiet);
});

// 90 s is 1.5 minutes, which rounds to 2.
test.each([
  [-5, '0 s'],
  [89, '89 s'],
  [90, '2 min'],
  [90 * 60, '1 h 30 min'],
  [120 * 60, '2 h'],
])('%i seconds are %s', (seconds, text) => {
  expect(durationText(seconds * 1000)).toBe(text);
});
