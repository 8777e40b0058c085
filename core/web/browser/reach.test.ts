/*
 * Checks that encryption isn't lost where a login is at stake: on links followed from a signed-in
 * page, and in the address suggested for signing in.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { reachFrom } from './reach.ts';
import { suggestedPlace } from './sign-in/suggested-site.ts';

test('with a login, no link leads out of encryption', () => {
  const { store, runtime, vorl, addTask } = testRuntime();
  const login = { name: 'Shop', kind: 'login', username: 'sam', value: 'x', origin: 'https://shop.example' };
  runtime.vault.put({ ...login, vorlId: vorl.id });
  const task = addTask({ ownerRequest: 'Has anybody written to me at shop.example?' });
  const reach = reachFrom('https://shop.example/', store, { vorl, task, ownerMessage: null });
  const next = ['https://www.shop.example/item/5', 'http://shop.example/item/5'];
  // Both addresses are on the starting site, but `mayOpen` refuses a step from https to http
  // before it looks at the site. A null reach would give undefined twice and fail here.
  expect(next.map((address) => reach?.mayOpen(address))).toEqual([true, false]);
});

test('a window to sign in that a vorl suggests opens encrypted', () => {
  const { store, vorl } = testRuntime();
  // The path "/in" goes as well: what opens is the front page.
  expect(suggestedPlace('http://shop.example/in', store, vorl.id).url).toBe('https://shop.example/');
});
