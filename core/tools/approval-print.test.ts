import { expect, test } from 'vitest';
import { approvalPrint } from './approval-print.ts';
import type { ToolDescription } from './tool.ts';

test.each([
  ['Yours for 09:32', 'Yours for 08:59', true],
  ['Your table: Friday, 20:00', 'Your table: Friday, 22:30', false],
])('a card that said “%s” is still good for “%s”: %s', (before, now, isGood) => {
  const print = (line: string) =>
    approvalPrint({ summary: '', details: null, pageSays: [line] } as unknown as ToolDescription);
  expect(print(before) === print(now)).toBe(isGood);
});
