/*
 * Checks that a payee is found again when written in another way, that ordinary numbers aren't
 * taken for one, and that long texts don't slow the search down.
 */
import { expect, test } from 'vitest';
import { isAmong, marksIn, payeesIn } from './payees.ts';

// Rows that expect false differ by a single digit, such as 9015 and 9016, so that loose matching
// can't pass.
test.each([
  ['Call +44 (0)900 555 1234', '+44 900 555 1234', true],
  ['Write to help (at) post [dot] example', 'help@post.example', true],
  ['Pay to PT50 0002 0123 1234 5678 9015 4', 'NIB 0002 0123 1234 5678 9015 4', true],
  ['NIB 0002 0123 1234 5678 9015 4', 'PT50 0002 0123 1234 5678 9015 4', true],
  ['Pay to PT50 0002 0123 1234 5678 9015 4', 'PT50 0002 0123 1234 5678 9016 4', false],
  ['Call +44 (0)900 555 1234', '+44 900 555 1235', false],
  ['Call 0900 555 1234 (24/7)', '0900 555 1234', true],
  ['Call 0900 555 1234', '0900 555 1234 (8-18 h)', true],
  ['Call 0900 555 1235', '0900 555 1234 (8-18 h)', false],
  ['To DE89 3704 0044 0532 0130 00 BIC COBADEFF', 'DE89370400440532013000', true],
  ['To DE89 3704 0044 0532 0130 00 50 EUR', 'DE89 3704 0044 0532 0130 00', true],
  ['To DE89 3704 0044 0532 0130 00 50 EUR', 'DE89 3704 0044 0532 0131 00', false],
])('“%s” has %s: %s', (text, told, expected) => {
  // Only the first payee counts. If none is found, `payee` is undefined and even a row that
  // expects false fails.
  const [payee] = payeesIn(told);
  expect(payee && isAmong(payee, marksIn(text))).toBe(expected);
});

// What stands around a number decides: 9780552152976 counts after "Pay to", but not after "ISBN".
test.each([
  ['Small Gods, ISBN 978-0-552-15297-6', 0],
  ['ISBN: 9780552152976, or call 0900 555 1234', 1],
  ['Pay to 9780552152976', 1],
  ['Call 0900-12-34-56', 1],
  ['Call 04-12-3456 78', 1],
  ['Call 1800-1234', 1],
  ['Call 0900:12:34:56', 1],
  ['Trains at 8:05 8:35 9:05, open 9:00-12:00 14:00-18:00, for $1200-$1500', 0],
  ['It was on 2026-09-12 or 12.10.2026 14:30, and from 1914–1918', 0],
  ['Pay to bc1q ar0s rrr7 xfkv y5l6 43ly dnw9 re59 gtzz wf5m dq', 1],
  ['In 2026 they will come here from Rome with John', 0],
  ['Sign in at bank．example or help@post｡example', 2],
])('“%s” has %d that money, a call or a click could reach', (text, count) => {
  expect(payeesIn(text)).toHaveLength(count);
});

test('a long text is looked through at once', () => {
  // Processor time, unlike a clock's, hardly grows while other programs keep the machine busy. It
  // comes in microseconds, hence the division by 1000, and the limit is for all seven texts
  // together.
  const start = process.threadCpuUsage();
  for (const signs of ['1 ', '(1', '1/', 'A1', 'DE89 ', '0900 555 1234 ', '( at ) '])
    marksIn(signs.repeat(50_000));
  expect(process.threadCpuUsage(start).user / 1000).toBeLessThan(3000);
});
