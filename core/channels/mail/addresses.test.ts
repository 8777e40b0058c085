/*
 * Checks how typed address lists are read, which addresses count as valid, and that odd characters
 * in a domain never turn it into a well-known one.
 */
import { expect, test } from 'vitest';
import { isEmailAddress, normalizeAddress, parseAddressList } from './addresses.ts';

test('reads addresses as people write them', () => {
  // The comma inside the quotes parts nothing, and the last entry repeats the first in other
  // capitals, so it must vanish.
  const written = 'Sam Rivers <Sam@Example.com>; nobody, "Rivers, Kim" <kim@example.com>, sam@example.com';
  expect(parseAddressList([written, 'mailto:lee@example.com (at work)', 'ana@gmaıl.com'])).toEqual({
    addresses: [
      { name: 'Sam Rivers', address: 'sam@example.com' },
      { name: 'Rivers, Kim', address: 'kim@example.com' },
      { name: '', address: 'lee@example.com' },
      { name: '', address: 'ana@xn--gmal-nza.com' },
    ],
    invalid: ['nobody'],
  });
});

// The row with four long labels comes to 255 characters, one over the limit, though each label is
// short enough.
test.each([
  ['sam+kelvo@mail.example.com', true],
  ['sam@例え.テスト', true],
  [`${'a'.repeat(64)}@example.com`, true],
  [`${'a'.repeat(65)}@example.com`, false],
  [`sam@${`${'a'.repeat(60)}.`.repeat(4)}example`, false],
  ['sam..rivers@example.com', false],
  ['@example.com', false],
  ['example.com', false],
  ['sam@localhost', false],
  ['sam@example.c', false],
  ['sam@127.0.0.1', false],
  ['sam@-example.com', false],
  ['sam@kim@example.com', false],
  ['sam rivers@example.com', false],
])('%s: %s', (text, isOne) => {
  expect(isEmailAddress(text)).toBe(isOne);
});

test.each(['ana@gmail\u3164.com', 'ana@\uff47mail.com', 'ana@gma\u034fil.com'])(
  '%j is nobody else',
  (written) => {
    // The lookahead refuses gmail.com itself; the rest demands a plain ASCII domain.
    expect(normalizeAddress(written)).toMatch(/^ana@(?!gmail\.com$)[\w.-]+$/);
  },
);
