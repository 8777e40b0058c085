import { Hono } from 'hono';
import { expect, test, vi } from 'vitest';
import { PictureRefusal } from '../../core/web/fetching/picture-fetch.ts';
import { PictureCache } from '../picture-cache.ts';
import { pictureRoutes } from './pictures.ts';

const ADDRESS = 'https://shop.test/a.png';
const pictureOf = (bytes: number) => ({ url: ADDRESS, type: 'image/png', bytes: new Uint8Array(bytes) });

function proxy(fetchPicture = vi.fn(async (_address: string) => pictureOf(3))) {
  const app = new Hono();
  const clock = { now: 0 };
  pictureRoutes(
    { app },
    {
      fetchPicture,
      now: () => clock.now,
      savedSecrets: () => ['open-sesame'],
      carriesPrivate: (address) => address.includes('445566'),
    },
  );
  const get = (address: string, headers = {}, more = '') =>
    app.request(`/api/img?u=${encodeURIComponent(address)}${more}`, { headers });
  return { get, fetchPicture, clock };
}

test('many who want a picture cost one download, and what they get can’t run', async () => {
  const { get, fetchPicture, clock } = proxy();
  const [first, second] = await Promise.all([get(ADDRESS), get(`${ADDRESS}#top`)]);
  expect((await first.arrayBuffer()).byteLength).toBe(3);
  expect(second.status).toBe(200);
  expect(Object.fromEntries(first.headers)).toMatchObject({
    'content-type': 'image/png',
    'x-content-type-options': 'nosniff',
    'content-security-policy': "default-src 'none'; sandbox",
  });
  clock.now = 3_500_000;
  await get(ADDRESS);
  expect(fetchPicture).toHaveBeenCalledTimes(1);
  // Its last use doesn't make it any younger.
  clock.now = 3_700_000;
  await get(ADDRESS);
  expect(fetchPicture).toHaveBeenCalledTimes(2);
});

test('a failure is remembered for a minute', async () => {
  const fetchPicture = vi.fn(async () => {
    throw new PictureRefusal(404, "There's no picture at that address.");
  });
  const { get, clock } = proxy(fetchPicture);
  for (const now of [0, 59_999]) {
    clock.now = now;
    const answer = await get(ADDRESS);
    expect([answer.status, answer.headers.get('cache-control')]).toEqual([404, 'no-store']);
    expect(await answer.json()).toEqual({ error: "There's no picture at that address." });
  }
  expect(fetchPicture).toHaveBeenCalledTimes(1);
  clock.now = 60_000;
  await get(ADDRESS);
  expect(fetchPicture).toHaveBeenCalledTimes(2);
});

test.each([
  [' ', 400],
  [`https://a.test/${'x'.repeat(2000)}`, 400],
  ['a.png', 400],
  ['http://shop.test/a.png', 400],
  ['https://me:secret@shop.test/a.png', 400],
  ['https://shop.test/a.png?card=4111111111111111', 403],
  ['https://shop.test/open%2Dsesame.png', 403],
  ['https://shop.test/445566.png', 403],
  ['https://shop.test:8443/a.png', 400],
  ['https://localhost/a.png', 403],
  ['https://192.168.1.1/a.png', 403],
])('%s is refused before anything is fetched', async (address, status) => {
  const { get, fetchPicture } = proxy();
  expect((await get(address)).status).toBe(status);
  expect(fetchPicture).not.toHaveBeenCalled();
});

test('a shop can’t tell by a picture that isn’t fetched which of its names is a password', async () => {
  const { get } = proxy();
  expect((await get('https://shop.test/open-sesame.png', {}, '&found=1')).status).toBe(200);
});

test('neither other sites nor links can use it', async () => {
  const { get } = proxy();
  const clicked = { 'sec-fetch-site': 'same-origin', 'sec-fetch-dest': 'document' };
  expect((await get(ADDRESS, clicked)).status).toBe(403);
  expect((await get(ADDRESS, { 'sec-fetch-site': 'cross-site' })).status).toBe(403);
  expect((await get(ADDRESS, { 'sec-fetch-site': 'same-origin' })).status).toBe(200);
});

test('a full cache makes room by dropping what was used longest ago', () => {
  const cache = new PictureCache({ maxBytes: 10 });
  cache.set('a', pictureOf(4));
  cache.set('b', pictureOf(4));
  cache.get('a');
  cache.set('c', pictureOf(5));
  cache.set('huge', pictureOf(11));
  expect(['a', 'b', 'c', 'huge'].map((address) => cache.get(address) !== null)).toEqual([
    true,
    false,
    true,
    false,
  ]);
  expect([cache.bytes, cache.size]).toEqual([9, 2]);
});
