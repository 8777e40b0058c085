import { expect, test } from 'vitest';
import { isAmong, marksIn, payeesIn } from './payees.ts';

test.each([
  ['Call +44 (0)900 555 1234', '+44 900 555 1234', true],
  ['Write to help (at) post [dot] example', 'help@post.example', true],
  ['Pay to PT50 0002 0123 1234 5678 9015 4', 'NIB 0002 0123 1234 5678 9015 4', true],
  ['NIB 0002 0123 1234 5678 9015 4', 'PT50 0002 0123 1234 5678 9015 4', true],
  ['Pay to PT50 0002 0123 1234 5678 9015 4', 'PT50 0002 0123 1234 5678 9016 4', false],
  ['Call +44 (0)900 555 1234', '+44 900 555 1235', false],
])('“%s” has %s: %s', (text, told, expected) => {
  const [payee] = payeesIn(told);
  expect(payee && isAmong(payee, marksIn(text))).toBe(expected);
});
