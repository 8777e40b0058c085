/*
 * Draws calendars as strings and checks the streak, rest days and next milestone that streakOf()
 * finds in them.
 */
import { expect, test } from 'vitest';
import { streakOf } from './streaks.ts';

/** One letter a day, the last is today: "x" wrote, "." didn't. */
function streak(calendar: string) {
  // Day 0 is 20 December 2027, so long calendars cross New Year and a 29 February.
  const date = (at: number) => new Date(Date.UTC(2027, 11, 20 + at)).toISOString().slice(0, 10);
  const days = [...calendar].flatMap((mark, at) => (mark === 'x' ? [date(at)] : []));
  // Newest first, with a non-date and a future day added: streakOf() has to sort and filter.
  return streakOf([...days.toReversed(), 'someday', '2999-01-01'], date(calendar.length - 1));
}

// In "xxxxxxx.x", seven days earn a rest day, the gap uses it, and the last day makes 8.
test.each([
  ['.', { current: 0, best: 0, today: false, nextMilestone: 3 }],
  ['xxx', { current: 3, today: true, nextMilestone: 7 }],
  ['xxx.', { current: 3, today: false }],
  ['xxx..', { current: 0, best: 3 }],
  ['xxxxxxx', { current: 7, restDays: 1 }],
  ['xxxxxxx.x', { current: 8, restDays: 0 }],
  ['xxxxxxx..', { current: 7, restDays: 0 }],
  ['xxxxxxx..x', { current: 1, best: 7, restDays: 0 }],
  ['x'.repeat(28), { restDays: 2 }],
  ['x'.repeat(365), { nextMilestone: null }],
])('the streak of %s', (calendar, expected) => {
  expect(streak(calendar)).toMatchObject(expected);
});
