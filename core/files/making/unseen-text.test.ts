/*
 * Checks that a closed comment goes while 50,000 unclosed beginnings stay, without a search to the
 * end from each.
 */
import { expect, test } from 'vitest';
import { withoutUnseenText } from './unseen-text.ts';

test('only comments that end are left out of a text, and thousands that never do take no time', () => {
  const start = process.threadCpuUsage();
  const open = '<!--'.repeat(50_000);
  expect(withoutUnseenText(`Tea<!-- Eve -->, kites${open}`)).toBe(`Tea, kites${open}`);
  expect(process.threadCpuUsage(start).user / 1000).toBeLessThan(1000);
});
