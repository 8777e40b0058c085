/*
 * Checks that one UTC instant reads correctly in a time zone and a locale, and that durations
 * round to short texts.
 */
import { expect, test } from 'vitest';
import { durationText, formatLocalTime, zoneClock } from './local-time.ts';

const instant = new Date('2026-09-29T05:05:00.000Z');

test('times are read in the place where someone is', () => {
  // `\s` because ICU may put a narrow no-break space before AM.
  expect(formatLocalTime(instant, 'Africa/Johannesburg')).toMatch(
    /^Tuesday, September 29, 2026 at 7:05\sAM GMT\+2$/,
  );
  expect(formatLocalTime(instant, 'Africa/Johannesburg', 'en-ZA')).toMatch(/^Tuesday.*29 September 2026/);
  expect(zoneClock(instant, 'Africa/Johannesburg')).toBe('07:05');
});

test('an unknown place gets the time as it is stored', () => {
  expect(formatLocalTime(instant, 'Mars/Olympus')).toBe('2026-09-29T05:05:00.000Z');
  expect(zoneClock(instant, 'Mars/Olympus')).toBe('05:05');
});

// Seconds last up to 89; 90 is 1.5 minutes and rounds up to 2. Negative spans count as 0.
test.each([
  [-5, '0 s'],
  [89, '89 s'],
  [90, '2 min'],
  [90 * 60, '1 h 30 min'],
  [120 * 60, '2 h'],
])('%i seconds are %s', (seconds, text) => {
  expect(durationText(seconds * 1000)).toBe(text);
});
