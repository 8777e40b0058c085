/*
 * Checks how the runtime reaches the web through a fetch function that the device brings. A mock
 * answers in place of the network, so the tests can see which addresses were asked for and with
 * what headers. They cover the ban on private addresses, also behind a redirect, and the region
 * sent with a search.
 */
import { expect, test, vi } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import type { DeviceFetch } from '../../web/fetching/open-address.ts';

/** A phone, on which every site leads on to `leadsTo`. */
function onPhone({ leadsTo, ...config }: { leadsTo?: string; allowPrivateNetwork?: boolean } = {}) {
  // Without `leadsTo` each address gives the page at once; with it, all others redirect there and
  // only that one gives the page.
  const deviceFetch = vi.fn<DeviceFetch>(async (url) =>
    leadsTo && url !== leadsTo
      ? new Response(null, { status: 302, headers: { location: leadsTo } })
      : new Response('<p>Hi', { headers: { 'content-type': 'text/html' } }),
  );
  return { ...testRuntime({ deviceFetch, config: { searchGapMs: 0, ...config } }), deviceFetch };
}

test('a phone fetches by itself, but not from its owner’s network', async () => {
  const { runtime, deviceFetch } = onPhone();
  expect(await runtime.web.fetchHtml('https://shop.test/', undefined, { headers: { 'x-key': '1' } })).toEqual(
    {
      url: 'https://shop.test/',
      status: 200,
      contentType: 'text/html',
      html: '<p>Hi',
    },
  );
  expect(deviceFetch.mock.calls[0]?.[1].headers).toMatchObject({
    'x-key': '1',
    'accept-language': expect.any(String),
  });

  const refusal = 'Private network addresses are not allowed.';
  await expect(runtime.web.fetchUrl('http://192.168.1.1/')).rejects.toThrow(refusal);
  const ledHome = onPhone({ leadsTo: 'http://router/' });
  await expect(ledHome.runtime.web.fetchHtml('https://shop.test/')).rejects.toThrow(refusal);
  // The redirect's target is missing from the calls, so it was refused before anything was sent to
  // it.
  expect(ledHome.deviceFetch.mock.calls.map(([url]) => url)).toEqual(['https://shop.test/']);
  const allowed = onPhone({ leadsTo: 'http://router/', allowPrivateNetwork: true });
  expect((await allowed.runtime.web.fetchUrl('https://shop.test/')).text).toBe('Hi');
});

test('a search is made as in the owner’s country, or in another one', async () => {
  const { runtime, owner, deviceFetch } = onPhone();
  const region = async (country?: string) => {
    // Clears the calls of the search before, so that index 0 below is this one's.
    deviceFetch.mockClear();
    await runtime.web.searchWeb('shoes', 3, undefined, { country });
    return new URL(deviceFetch.mock.calls[0]?.[0] ?? '').searchParams.get('kl');
  };
  runtime.owners.setRegion(owner.id, { country: 'PT', locale: 'pt-PT' });
  // With no country the owner's PT counts. " za " is trimmed and joined to the owner's language,
  // which gives za-pt, and "Narnia" is no country code, so it falls back to pt-pt.
  expect([await region(), await region(' za '), await region('Narnia')]).toEqual(['pt-pt', 'za-pt', 'pt-pt']);
});
