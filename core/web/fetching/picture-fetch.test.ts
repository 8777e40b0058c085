/*
 * Serves made-up pictures from a local site and checks what `fetchPictureForVorl` returns, or
 * which status and sentence it refuses with. `options` suits that site, which is private and
 * speaks plain http; single tests override one option to provoke a refusal.
 */
import { expect, test } from 'vitest';
import { webSite } from '../../../tests/stand-ins/web-site.ts';
import { fetchPictureForVorl } from './picture-fetch.ts';

const PNG = Buffer.from('\x89PNG\r\n\x1a\n…', 'latin1');
/**
 * The four zero bytes stand where the pattern for WebP accepts anything.
 */
const WEBP = Buffer.from('RIFF\0\0\0\0WEBPVP8 ', 'latin1');

const options = { allowPrivateNetwork: true, httpsOnly: false, maxBytes: 1_000_000 };

function picture(bytes: Uint8Array | string, type = 'image/png') {
  return webSite({ '/': (response) => response.writeHead(200, { 'content-type': type }).end(bytes) });
}

// The type that the site states is wrong or vague in the last two rows, and the bytes decide.
test.each([
  [PNG, 'image/png', 'image/png'],
  [WEBP, 'image/jpeg', 'image/webp'],
  [WEBP, 'application/octet-stream', 'image/webp'],
])('a picture’s kind is read from its bytes (%#)', async (bytes, said, type) => {
  await using site = await picture(bytes, said);
  const found = await fetchPictureForVorl(site.url, options);
  expect(found).toEqual({ url: `${site.url}/`, type, bytes: new Uint8Array(bytes) });
});

// The first two rows send the same SVG: under its own type it fails on the header, as image/png
// only on its bytes. The third is one byte over `maxBytes`.
test.each([
  ['<svg onload="alert(1)">', 'image/svg+xml', 415, "That isn't a kind of picture I show"],
  ['<svg onload="alert(1)">', 'image/png', 415, "That isn't really a picture"],
  [Buffer.alloc(1_000_001), 'image/png', 413, 'That picture is too big (over 1 MB).'],
  ['', 'image/png', 502, 'The site sent an empty picture.'],
])('%o as %s is refused with %i', async (bytes, type, status, message) => {
  await using site = await picture(bytes, type);
  await expect(fetchPictureForVorl(site.url, options)).rejects.toMatchObject({
    status,
    message: expect.stringContaining(message),
  });
});

test('what keeps a picture away is told', async () => {
  await using site = await webSite({
    '/broken': (response) => response.writeHead(500).end(),
    '/slow': () => {},
  });
  // Turns a refusal into a pair that can be compared. A fetch that succeeds gives the picture
  // itself, which matches none of the pairs.
  const refusal = (path: string, more = {}) =>
    fetchPictureForVorl(site.url + path, { ...options, ...more }).catch(({ status, message }) => [
      status,
      message,
    ]);
  expect(await refusal('/none')).toEqual([404, "There's no picture at that address."]);
  expect(await refusal('/broken')).toEqual([502, "The site didn't give the picture (it answered 500)."]);
  expect(await refusal('/slow', { timeoutMs: 500 })).toEqual([
    504,
    'The site took too long to send the picture (over 0.5 seconds).',
  ]);
  // The site's address is plain http, so it is turned down before any request, and that error has
  // no sentence of its own here.
  expect(await refusal('/', { httpsOnly: true })).toEqual([
    502,
    "I couldn't reach the site that has the picture.",
  ]);
  expect(await refusal('/', { allowPrivateNetwork: false })).toEqual([
    403,
    "That address is on a private network, so I won't fetch it.",
  ]);
});
