/*
 * Runs the text and page fetchers against two local servers whose routes redirect, flood, stall or
 * lie about their type. `site` is asked in most tests, while `other` sends back the request
 * headers it got as JSON, so that a test can see what a redirect carried along. Both start before
 * the first test and end after the last, and `read` allows private networks because they run on
 * this machine. The server's list of asked paths and `hungUp` show what happened on the far side
 * of a fetch.
 */
import { once } from 'node:events';
import { createGzip } from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { noteOwnPort } from '#platform/network';
import { html, type WebSite, webSite } from '../../../tests/stand-ins/web-site.ts';
import { fetchForVorl, fetchHtmlForVorl } from './guarded-fetch.ts';

/**
 * 80,000 characters, so a single piece is already longer than the 40,000 that a text may have.
 */
const PIECE = 'endless '.repeat(10_000);
let hungUp: Promise<unknown>;
let site: WebSite;
let other: WebSite;

beforeAll(async () => {
  other = await webSite({ '/': (response, { headers }) => response.end(JSON.stringify(headers)) });
  site = await webSite({
    '/page': html('<title>A</title><p>First&nbsp;<b>words</b>'),
    '/old': (response) =>
      response.writeHead(200, { 'content-type': 'text/html; charset=iso-8859-1' }).end(Buffer.from([0xe9])),
    '/moved': (response) => response.writeHead(302, { location: '/page' }).end('elsewhere'),
    '/away': (response) => response.writeHead(301, { location: other.url }).end(),
    '/circle': (response) => response.writeHead(302, { location: '/circle' }).end(),
    '/to-file': (response) => response.writeHead(302, { location: 'file:///etc/passwd' }).end(),
    '/endless': (response) => {
      // Set before anything is sent, so the test can wait afterwards for the fetcher to drop the
      // connection.
      hungUp = once(response, 'close');
      response.writeHead(200, { 'content-type': 'text/plain' });
      const send = () => {
        // Stops when the buffer is full; `drain` starts it again, so it goes on for as long as
        // somebody reads.
        while (response.write(PIECE));
      };
      response.on('drain', send);
      send();
    },
    '/bomb': (response) => {
      response.writeHead(200, { 'content-type': 'text/plain', 'content-encoding': 'gzip' });
      // 100 MB of one letter shrink to a small fraction of that, so counting the bytes on the wire
      // would not bound the unpacked text.
      createGzip()
        .on('error', () => {})
        .end(Buffer.alloc(100_000_000, 'a'))
        .pipe(response);
    },
    '/silent': () => {},
    '/drip': (response) => response.writeHead(200, { 'content-type': 'text/plain' }).write('a'),
    '/picture': (response) => response.writeHead(200, { 'content-type': 'image/png' }).end('…'),
    '/liar': (response) => response.writeHead(200, { 'content-type': 'text/html' }).end('\x7fELF\0\0'),
  });
});
afterAll(async () => {
  await site[Symbol.asyncDispose]();
  await other[Symbol.asyncDispose]();
});

const here = { allowPrivateNetwork: true };
const read = (path: string, options = {}) => fetchForVorl(site.url + path, { ...here, ...options });

test('a page is read as text, an API’s answer as it is, and each under its final address', async () => {
  expect(await read('/moved')).toMatchObject({ url: `${site.url}/page`, status: 200, text: 'First words' });
  // The route sends the single byte 0xE9: é in ISO-8859-1, but broken UTF-8. Ignoring the charset
  // in the header would fail here.
  expect(await read('/old')).toMatchObject({ text: 'é' });
  expect(await read('/none')).toMatchObject({ status: 404, text: 'Not here.' });
  expect(await fetchHtmlForVorl(`${site.url}/page`, here)).toMatchObject({
    html: expect.stringContaining('<b>words</b>'),
  });
});

test('a key goes to the asked site, not to where it leads', async () => {
  const headers = { 'x-key': 'secret' };
  expect((await fetchHtmlForVorl(other.url, { ...here, headers })).html).toContain('secret');
  // The two servers differ in their port and so in their origin, which is enough to drop the key.
  // The browser headers still have to arrive.
  const redirected = await fetchHtmlForVorl(`${site.url}/away`, { ...here, headers });
  expect(redirected.html).toContain('accept-language');
  expect(redirected.html).not.toContain('secret');
});

test('of an answer without an end only the start is taken', async () => {
  const { text } = await read('/endless');
  expect(text).toMatch(/^endless.{39000,40000}only a part of the page\.\]$/s);
  expect(text.length).toBeLessThanOrEqual(40_000);
  await hungUp;
  expect((await read('/bomb')).text.length).toBeLessThanOrEqual(40_000);
});

// '/liar' passes the check of its type and fails only once its body is decoded and shows NUL
// characters; the others fail before a body is read.
test.each([
  ['/circle', 'The address only leads on to others.'],
  ['/to-file', 'Only http and https addresses can be fetched.'],
  ['/picture', 'That address holds no text (image/png).'],
  ['/liar', 'That address holds no text, whatever the site says.'],
])('%s is refused: %s', async (path, message) => {
  await expect(read(path)).rejects.toThrow(message);
});

// '/drip' sends its headers and one letter, so the time limit has to cover the body as well as the
// wait for an answer.
test.each(['/silent', '/drip'])('%s is given up in time', async (path) => {
  await expect(read(path, { timeoutMs: 500 })).rejects.toThrow('The site took too long to answer.');
});

test('whoever asked can stop it', async () => {
  const abort = new AbortController();
  // Not awaited yet, so that the abort meets a fetch that is still under way.
  const reading = read('/silent', { signal: abort.signal });
  abort.abort(new Error('Stopped.'));
  await expect(reading).rejects.toThrow('Stopped.');
});

test('Kelvo itself is out of reach, also where private networks are allowed', async () => {
  await using kelvo = await webSite({ '/api/owner': html('Sam') });
  const { port } = new URL(kelvo.url);
  noteOwnPort(Number(port));
  await using lure = await webSite({
    '/': (response) => response.writeHead(302, { location: `${kelvo.url}/api/owner` }).end(),
  });
  // Three ways to write the loopback address: by name, as a shortened hexadecimal number and as
  // IPv4 inside IPv6.
  const spelled = ['localhost', '0x7f.1', '[::ffff:127.0.0.1]'].map((host) => `http://${host}:${port}/`);
  for (const address of [lure.url, ...spelled])
    await expect(fetchForVorl(address, here), address).rejects.toThrow('Kelvo itself');
  expect(kelvo.asked).toEqual([]);
});

test('the owner’s own network is out of reach', async () => {
  // Earlier tests have asked this server too, so the count before is compared with the count
  // after.
  const asked = site.asked.length;
  for (const address of [`${site.url}/page`, 'http://localhost:1/', 'http://[::ffff:127.0.0.1]:1/'])
    await expect(fetchForVorl(address)).rejects.toThrow('Private network addresses are not allowed.');
  expect(site.asked).toHaveLength(asked);
});
