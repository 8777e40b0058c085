/*
 * Fetches from a local site by name, first with a check that throws, then with one that only
 * records addresses.
 */
import { expect, test } from 'vitest';
import { html, webSite } from '../../../../tests/stand-ins/web-site.ts';
import { checkedFetch } from './network.ts';

test('the address that a name leads to is checked, and then connected to', async () => {
  await using site = await webSite({ '/': html('hello') });
  const address = site.url.replace('127.0.0.1', 'localhost');

  const refusal = new Error('Not there.');
  const refusing = checkedFetch(() => {
    throw refusal;
  });
  // fetch fails with an error of its own and carries the check's as the cause.
  await expect(refusing(address)).rejects.toMatchObject({ cause: refusal });
  expect(site.asked).toEqual([]);

  const seen: string[] = [];
  const answer = await checkedFetch((each) => seen.push(each))(address);
  expect(await answer.text()).toBe('hello');
  // Not an exact list, since localhost may also lead to ::1.
  expect(seen).toContain('127.0.0.1');
});
