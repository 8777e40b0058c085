/*
 * Checks which cron expressions become repeating times, with the weekday counted from Sunday as 1.
 */
import { expect, test } from 'vitest';
import { repeatingTimes } from './repeating-times.ts';

test.each([
  ['0 7 * * 1-2', 7, ['2 7:0', '3 7:0']],
  ['0 */8 * * *', 0, ['0:0', '8:0', '16:0']],
  ['30 8-20/6 * * *', 8, ['8:30', '14:30', '20:30']],
  ['*/5 * * * *', 0, undefined],
])('the phone repeats "%s" by itself', (expression, hour, times) => {
  // A Monday
  const next = new Date(2026, 9, 5, hour, expression.startsWith('30') ? 30 : 0).toISOString();
  // Times are written without padding, as "2 7:0", and a null answer turns into undefined here.
  const told = repeatingTimes(expression, next)?.map(({ weekday, hour, minute }) =>
    [weekday, `${hour}:${minute}`].filter(Boolean).join(' '),
  );
  expect(told).toEqual(times);
});
