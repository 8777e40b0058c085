/*
 * Sends requests to apps made by `createApp` and compares the status, and the sentence of a
 * refusal, with what is expected. It covers the guards in the order of origin, token and host,
 * then the checks on a message's body. The apps share one runtime, so the link key and the vorls
 * outlive each single app.
 */
import { describe, expect, test } from 'vitest';
import { LINK_KEY_HEADER, withPass } from '../core/foundation/text/address-pass.ts';
import { testRuntime } from '../tests/fixtures/test-runtime.ts';
import { type CreateAppOptions, createApp } from './app.ts';

const { runtime, vorl } = testRuntime();

/** The status, and the sentence of a refusal. */
async function ask(path: string, request: RequestInit = {}, options?: CreateAppOptions): Promise<string> {
  const answer = await createApp(runtime, options).request(path, request);
  // Refusals are checked as well: the headers are set after the failure has become an answer.
  expect(Object.fromEntries(answer.headers)).toMatchObject({
    'x-frame-options': 'DENY',
    'x-dns-prefetch-control': 'off',
  });
  return answer.ok ? `${answer.status}` : `${answer.status} ${(await answer.json()).error}`;
}

describe('who may ask', () => {
  const NOT_OURS = "403 Only Kelvo's own pages can do that.";
  const NO_TOKEN = '401 Missing or wrong API token.';
  const host = 'localhost:4545';

  test.each([
    [{}, '201'],
    [{ host, origin: `http://${host}` }, '201'],
    [{ host, origin: 'http://localhost:80' }, NOT_OURS],
    [{ host, origin: 'null' }, NOT_OURS],
    [{ 'sec-fetch-site': 'none', origin: 'http://elsewhere.test' }, '201'],
    [{ 'sec-fetch-site': 'cross-site', host, origin: `http://${host}` }, NOT_OURS],
  ])('a change with %j gets %s', async (headers, expected) => {
    const body = JSON.stringify({ vorlName: 'Mo' });
    expect(await ask('/api/vorls', { method: 'POST', headers, body })).toBe(expected);
  });

  // The lower-case `bearer` isn't recognised as a header token, so the one in the query decides.
  test.each([
    ['/api/chats', {}, NO_TOKEN],
    ['/api/chats', { authorization: 'Bearer wrong' }, NO_TOKEN],
    ['/api/chats', { authorization: 'Bearer s3cret' }, '200'],
    ['/api/chats?token=s3cret', { authorization: 'bearer wrong' }, '200'],
    ['/api/health', {}, '200'],
  ])('with a token set, %s with %j gets %s', async (path, headers, expected) => {
    expect(await ask(path, { headers }, { apiToken: 's3cret' })).toBe(expected);
  });

  // The pass belongs to one path with its query: `after=2` breaks it, and so does making it with
  // the token as key. An answer opened by a link doesn't hand out the key.
  test('what the page shows has an address that opens nothing else, and tells nothing of the token', async () => {
    const app = createApp(runtime, { apiToken: 's3cret' });
    const { headers } = await app.request('/api/chats?token=s3cret');
    const link = withPass('/api/chats?after=1', headers.get(LINK_KEY_HEADER) ?? '');
    expect((await app.request(link)).status).toBe(200);
    expect((await app.request(link.replace('after=1', 'after=2'))).status).toBe(401);
    expect((await app.request(withPass('/api/chats', 's3cret'))).status).toBe(401);
    expect((await app.request(link)).headers.has(LINK_KEY_HEADER)).toBe(false);
  });

  // The port, the brackets and the difference in case are taken off before comparing.
  test.each([
    ['kelvo.home:4545', '200'],
    ['[fd00::7]:4545', '200'],
    ['evil.test:4545', '403 This server doesn\'t answer to "evil.test". Add it to KELVO_ALLOWED_HOSTS.'],
  ])('a server called Kelvo.home at fd00::7 asked as %s answers %s', async (host, expected) => {
    const names = { allowedHosts: ['Kelvo.home'], isOwnAddress: (address: string) => address === 'fd00::7' };
    expect(await ask('/api/chats', { headers: { host } }, names)).toBe(expected);
  });
});

// The limit of 600 seconds includes 600 itself, and 600.5 is just over it.
test.each([
  ['400 Expected a JSON body.', '{"text":'],
  ['400 text: Invalid input: expected string, received undefined', '{}'],
  ['400 body: Invalid input: expected object, received array', '[]'],
  ['400 voiceNote.seconds: Too big: expected number to be <=600', noteOf(600.5)],
  ["413 That's more than Kelvo can take at once.", JSON.stringify({ text: 'x'.repeat(1_000_000) })],
])('a message gets "%s"', async (expected, body) => {
  expect(await ask(`/api/vorls/${vorl.id}/messages`, { method: 'POST', body })).toBe(expected);
});

function noteOf(seconds: number): string {
  return JSON.stringify({ text: 'Hi', voiceNote: { seconds, audio: 'att_1' } });
}
