/*
 * Checks the wording of an invitation's remaining time around its limits: nothing left, under an
 * hour, and 48 hours.
 */
import { expect, test } from 'vitest';
import { inviteExpiryText } from './texts.ts';

test.each([
  [0, 'It has run out'],
  [0.4, 'It works for under an hour'],
  [1, 'It works for another 1 hour'],
  [47.4, 'It works for another 47 hours'],
  [47.6, 'It works for another 2 days'],
])('a code with %d hours left: %s', (hours, text) => {
  // With now set to 0, the expiry date is simply the hours left.
  expect(inviteExpiryText(new Date(hours * 3_600_000).toISOString(), 0)).toBe(text);
});
