/*
 * Checks where redirects may lead, with the network module replaced, so that no connection is
 * made. The acted fetch hands an address to the real check that `openAddress` built, then answers
 * with a redirect to whatever the path spells out, or with 'reached' when the path is empty.
 */
import { expect, test, vi } from 'vitest';
import { openAddress } from './open-address.ts';

// Nothing here is on a public network, so one is acted.
vi.mock('#platform/network', () => ({
  isAtHome: () => false,
  leadsToKelvo: () => false,
  checkedFetch: (check: (address: string) => void) => async (address: string) => {
    const { hostname, pathname } = new URL(address);
    // The rebound name looks public but resolves to a private address, so only the check of the
    // resolved address can refuse it.
    check(hostname === 'rebound.example.com' ? '10.0.0.7' : '93.184.216.34');
    const location = pathname === '/out' ? 'https://example.org/' : decodeURIComponent(pathname.slice(1));
    return location ? new Response('', { status: 302, headers: { location } }) : new Response('reached');
  },
}));

const open = (address: string, mayLead?: (next: string) => boolean) =>
  openAddress(address, { headers: {}, timeoutMs: 60_000, mayLead }, (response) => response.text());

test.each([
  'http://127.0.0.1:4545/api/owner',
  'http://169.254.169.254/latest/meta-data',
  'http://[::1]/',
  'http://router/',
  'http://rebound.example.com/',
])('a public site can’t lead to %s', async (inside) => {
  await expect(open(`https://example.com/${encodeURIComponent(inside)}`)).rejects.toThrow(
    'Private network addresses are not allowed.',
  );
});

test('but to another public one', async () => {
  expect(await open(`https://example.com/${encodeURIComponent('http://example.org/')}`)).toBe('reached');
});

test('what everybody looks up leads to no stranger by itself', async () => {
  expect(await open('https://example.com/out')).toBe('reached');
  // The same redirect passed one line above; here the starting site alone makes the difference, as
  // no `mayLead` is given.
  await expect(open('https://www.bahn.de/out')).rejects.toThrow('It leads on to https://example.org/');
  // Nor does what an owner allowed lead on to what they didn't.
  const toForum = (next: string) => next.startsWith('https://example.com/');
  await expect(open('https://example.com/out', toForum)).rejects.toThrow(
    'It leads on to https://example.org/',
  );
});
