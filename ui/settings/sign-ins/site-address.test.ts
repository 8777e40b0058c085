/*
 * Checks how typed text becomes an address to open, a refusal or the website of a saved login.
 */
import { expect, test } from 'vitest';
import { originOf, parseSiteAddress } from './site-address.ts';

// "constructor" is there for the shortcut lookup: a `Map` finds no inherited property under that
// word, so it is parsed as a host and refused for lack of a dot.
test.each([
  [' GMail ', 'https://mail.google.com/'],
  ['Shop.example/in', 'https://shop.example/in'],
  ['constructor', "Type the site's address"],
  ['ftp://shop.example', 'Only web addresses'],
  ['sam:pw@shop.example', 'Leave your user name'],
])('“%s” gives %s', (typed, expected) => {
  const { url, problem } = parseSiteAddress(typed);
  // `toContain` lets one table hold whole addresses and just the start of a refusal.
  expect(url ?? problem).toContain(expected);
});

test('a website whose name begins like a scheme still gets one', () => {
  expect([' httpbin.org', 'HTTP://a.example', ' '].map(originOf)).toEqual([
    'https://httpbin.org',
    'HTTP://a.example',
    null,
  ]);
});
