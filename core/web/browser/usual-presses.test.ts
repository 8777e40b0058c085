/*
 * Checks four judgements about names and links, one table per judgement. A row pairs an input with
 * the expected answer and both fill in the test's title, so a failing row names itself. The
 * refused rows matter as much as the accepted ones: they are near misses that a looser pattern
 * would let through.
 */
import { expect, test } from 'vitest';
import { actsAtOnce, bringsPass, onlyShows, seeks } from './usual-presses.ts';

// The whole name has to match. "Track and pay" fails because only a few nouns, such as "parcel",
// may follow "track", and "Load" fails without "more" or "less".
test.each([
  ['Show more', true],
  ['Mehr anzeigen', true],
  ['Track parcel', true],
  ['Track and pay', false],
  ['Load', false],
  ['Download', false],
  ['View details', false],
  ['Show my address', false],
])('“%s” only shows something: %s', (name, is) => {
  expect(onlyShows(name)).toBe(is);
});

test.each([
  ['Search', true],
  ['Find a driver', false],
  ['Go public', false],
])('“%s” sends a search: %s', (name, is) => {
  expect(seeks(name)).toBe(is);
});

// Words count whole, so "Letters" isn't "let" and "Yesterday" isn't "yes". A verb is looked for at
// the start, or at the end when it closes in "en", as in "Zugriff erlauben".
test.each([
  ['Let in', true],
  ['Yes', true],
  ['Aceptar', true],
  ['Zugriff erlauben', true],
  ['Unsubscribe all', true],
  ['This was me', true],
  ['Disable 2FA', true],
  ['Turn off alerts', true],
  ['Letters', false],
  ['Yesterday', false],
  ['SIM only', false],
  ['Orders', false],
])('a link called “%s” acts at once: %s', (name, is) => {
  expect(actsAtOnce(name)).toBe(is);
});

/**
 * Twenty hex digits: long enough to count as a parameter's own name, which takes sixteen or more.
 */
const PASS = '9f8a7b6c5d4e3f2a1b0c';
// True takes both a telling word and a code that the page's address lacks. "/documents?id=" has
// only the code, "/login?next=/orders" only the word, and in "/authors/" a letter follows "auth".
test.each([
  [`/login?token=${PASS}`, true],
  [`/sso/${PASS}`, true],
  [`/out?to=%2Fsign-in%2F${PASS}`, true],
  [`/friends?do=add&_wpnonce=${PASS}`, true],
  [`/album/7/share?to=eve&sesskey=${PASS}`, true],
  [`/wiki?do=revert&sectok=${PASS}`, true],
  [`/account?close&${PASS}=1`, true],
  [`/documents?id=${PASS}`, false],
  ['/orders;jsessionid=4B7A0F2C9D1E8A6B', true],
  ['/login?next=/orders', false],
  [`/documents/${PASS}`, false],
  [`/authors/${PASS}`, false],
  ['/blog/in-design-2482913', false],
  // All links of some sites hold what their page's address does.
  ['/orders?token=1a2b3c4d5e6f7a8b9c0d', false],
])('a link to %s brings something that lets somebody in, or does something: %s', (link, is) => {
  const page = 'https://shop.example/?token=1a2b3c4d5e6f7a8b9c0d';
  expect(bringsPass(`https://shop.example${link}`, page)).toBe(is);
});
