/*
 * Checks the wait before a next send, and the refusal at the hourly and daily limits, against a
 * fixed clock.
 */
import { expect, test } from 'vitest';
import { sendWait, WHATSAPP_LIMITS } from './send-limits.ts';

const NOW = Date.UTC(2026, 0, 2);
const after = (minutesAgo: number[]) =>
  sendWait(
    minutesAgo.map((ago) => NOW - ago * 60_000),
    NOW,
    WHATSAPP_LIMITS,
  );
const times = (count: number, minutesAgo: number) => Array<number>(count).fill(minutesAgo);

test.each([
  [[], 0],
  [[0.25], 5000],
  [times(10, 60), 0],
  [times(50, -5), 0],
])('after sends %j minutes ago the next waits %i ms', (sends, ms) => {
  expect(after(sends)).toBe(ms);
});

// The tenth newest send is 48 minutes old, so the hour frees in 12; forty from 5 hours ago leave
// 19 of 24.
test.each([
  [[...times(9, 1), 48], /10 WhatsApp messages in the last hour.* in 12 minutes\.$/],
  [times(40, 300), /40 WhatsApp messages today.* in about 19 hours\.$/],
])('one too many is refused, with when the next may go', (sends, sentence) => {
  expect(() => after(sends)).toThrow(sentence);
});
