/*
 * Checks which names may mean the same person, and that an address is found once however it is
 * written.
 */
import { expect, test } from 'vitest';
import { addressesIn, mayBeSame } from './owner-words.ts';

// "the new" holds only stop words, so no telling word is left to compare and it matches nobody.
test.each<[name: string, shown: string, isSame: boolean]>([
  ['my mum', 'Mom', true],
  // With a Greek letter
  ['Νora', 'Nora', true],
  ['José', 'Jose R.', true],
  ['Mrs Patel', 'Sunita Patel', true],
  ['Ana Sousa', 'Ana', true],
  ['Ana Sousa', 'Ana Lopes', false],
  ['Sam', 'Samsung Support', false],
  ['मीना', 'मोना', false],
  ['the new', 'Eve (new number)', false],
  ['', 'Mom', false],
])('"%s" may be "%s": %s', (name, shown, isSame) => {
  expect(mayBeSame(name, shown)).toBe(isSame);
});

test('finds each address once', () => {
  expect(addressesIn('Write Sam@Example.com, (sam@example.com). Not @sam or sam@home.')).toEqual([
    'sam@example.com',
  ]);
});
