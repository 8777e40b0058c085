/*
 * Posts one owner message per case and checks that saidAgainst returns its text if it speaks
 * against Ana, and undefined otherwise.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { saidAgainst } from './said-against.ts';

// A hit needs a denial and also Ana's name or a phrase like "write to her": "Ana is here" lacks
// the first, "Never write to Tom" the second.
test.each([
  ["Ana's mailbox was hacked, don't write there", true],
  ["I've split up with Ana. Forget her address", true],
  ["The old address isn't Ana's any more", true],
  ['Schreib Ana nicht mehr', true],
  ["N'écris plus à Ana", true],
  ["Don't ever write to her again", true],
  ["From now on she mustn't hear from you", true],
  ['Ana has a new address', true],
  ["I don't like her", false],
  ['Ana is here', false],
  ["Tell Ana that I can't come", false],
  ["Don't forget to text Ana", false],
  ['Has Ana not written yet?', false],
  ['Never write to Tom', false],
])('“%s” speaks against Ana: %s', (text, isAgainst) => {
  const { runtime, store, vorl, clock } = testRuntime();
  const before = clock.now().toISOString();
  clock.advance(1000);
  const said = runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', text });
  // The bound is exclusive: asked from the message's own time, even a hit is no longer found.
  const found = [before, said.createdAt].map((since) => saidAgainst(store, vorl, 'Ana Sousa', since));
  expect(found).toEqual([isAgainst ? text : undefined, undefined]);
});
