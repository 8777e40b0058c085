import { expect, test, vi } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import type { DeviceFetch } from './web-access.ts';

/** A phone, whose own requests end where `leadsTo` says. */
function onPhone({ leadsTo, ...config }: { leadsTo?: string; allowPrivateNetwork?: boolean } = {}) {
  const fetchImpl = vi.fn<DeviceFetch>(async (url) => ({
    url: leadsTo ?? url,
    status: 200,
    contentType: 'text/html',
    text: '<p>Hi',
  }));
  return { ...testRuntime({ fetchImpl, config: { searchGapMs: 0, ...config } }), fetchImpl };
}

test('a phone fetches by itself, but not from its owner’s network', async () => {
  const { runtime, fetchImpl } = onPhone();
  expect(await runtime.web.fetchHtml('https://shop.test/', undefined, { headers: { 'x-key': '1' } })).toEqual(
    {
      url: 'https://shop.test/',
      status: 200,
      contentType: 'text/html',
      html: '<p>Hi',
    },
  );
  expect(fetchImpl.mock.calls[0]?.[2]).toMatchObject({ 'x-key': '1', 'accept-language': expect.any(String) });

  const refusal = 'Private network addresses are not allowed.';
  await expect(runtime.web.fetchUrl('http://192.168.1.1/')).rejects.toThrow(refusal);
  await expect(
    onPhone({ leadsTo: 'http://router/' }).runtime.web.fetchHtml('https://shop.test/'),
  ).rejects.toThrow(refusal);
  const allowed = onPhone({ leadsTo: 'http://router/', allowPrivateNetwork: true });
  expect((await allowed.runtime.web.fetchUrl('https://shop.test/')).text).toBe('<p>Hi');
});

test('a search is made as in the owner’s country, or in another one', async () => {
  const { runtime, owner, fetchImpl } = onPhone();
  const region = async (country?: string) => {
    fetchImpl.mockClear();
    await runtime.web.searchWeb('shoes', 3, undefined, { country });
    return new URL(fetchImpl.mock.calls[0]?.[0] ?? '').searchParams.get('kl');
  };
  runtime.owners.setRegion(owner.id, { country: 'PT', locale: 'pt-PT' });
  expect([await region(), await region(' za '), await region('Narnia')]).toEqual(['pt-pt', 'za-pt', 'pt-pt']);
});
