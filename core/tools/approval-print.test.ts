/*
 * Checks that an approval survives clocks on a page running on, but not a changed price, quantity
 * or appointment. Each row prints one line and compares it with a later one.
 */
import { expect, test } from 'vitest';
import { approvalPrint, stillHolds } from './approval-print.ts';
import type { ToolDescription } from './tool.ts';

// From 09:32 to 08:59 is 572 − 539 = 33 seconds, just the time that passed. “19:90” is no clock,
// as 90 can't be seconds.
test.each([
  ['Yours for 09:32', 'Yours for 08:59', 33, true],
  ['Noch 9 Min. 32 Sek.', 'Noch 8 Min. 1 Sek.', 91, true],
  ['Booked 2 minutes ago', 'Booked 12 minutes ago', 600, true],
  ['Kite string, 90 m', 'Kite string, 1 m', 600, false],
  ['Your table: Friday, 20:00', 'Your table: Friday, 22:30', 33, false],
  ['Train at 9:12', 'Train at 23:42', 600, false],
  ['19:90 kr', '99:90 kr', 33, false],
  ['Total 500 SEK', 'Total 9000 SEK', 33, false],
  ['Total 50 sek', 'Total 90 sek', 33, false],
])('a card that said “%s” is good for “%s” after %i seconds: %s', (before, now, seconds, isGood) => {
  const says = (line: string) =>
    ({ summary: '', details: null, pageSays: [line] }) as unknown as ToolDescription;
  expect(stillHolds(approvalPrint(says(before)), says(now), seconds)).toBe(isGood);
});
