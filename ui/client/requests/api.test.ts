/*
 * Tests the API client from the outside: a fake transport records what would be sent and returns a
 * prepared answer, so no server is needed. Each test sets the token or the answer, calls the
 * client, then looks at the recorded address, headers and body or at the error. The fake is set up
 * afresh before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { LINK_KEY_HEADER } from '../../../core/foundation/text/address-pass.ts';
import { attachmentUrl } from '../../chat/attachments/addresses.ts';
import { setTransport } from '../transport.ts';
import { api } from './api.ts';

let sent: { url: string; init?: RequestInit }[];
let answer: Response;

beforeEach(() => {
  sent = [];
  // The empty text of this answer makes `request` return null. Having no body, it can also serve
  // several calls in one test.
  answer = new Response(null, { status: 204 });
  setTransport({
    async fetch(url, init) {
      sent.push({ url, init });
      return answer;
    },
    events: () => {
      throw new Error('No stream here');
    },
    beacon() {},
  });
  keepToken(null);
  // Vitest runs the returned function after the test, which takes the fake localStorage away
  // again.
  return () => vi.unstubAllGlobals();
});

/**
 * Gives the same token for whatever key is asked.
 */
const keepToken = (token: string | null) => vi.stubGlobal('localStorage', { getItem: () => token });

test('an id from the address stays one part of the path', async () => {
  expect(await api.warm('..\\account/signout?')).toBeNull();
  // The backslash, slash and question mark become %5C, %2F and %3F, so the id can't reach another
  // route or start a query.
  expect(sent[0]?.url).toBe('/api/vorls/..%5Caccount%2Fsignout%3F/warm');
});

test('the access token goes along as a header, and in the address of a stream', async () => {
  await api.chats();
  expect(sent[0]?.init?.headers).toEqual({});
  expect(api.eventsUrl()).toBe('/api/events');

  // These characters go into the header as they are, but must be encoded in a query, where a plain
  // plus would be read as a space.
  keepToken('a+b/c=');
  await api.send('pip', 'hi', { think: true });
  expect(sent[1]?.init?.headers).toEqual({
    authorization: 'Bearer a+b/c=',
    'content-type': 'application/json',
  });
  expect(sent[1]?.init?.body).toBe('{"text":"hi","think":true}');
  expect(api.eventsUrl()).toBe('/api/events?token=a%2Bb%2Fc%3D');
  // The client remembers this key from the response, so the link built after the next call carries
  // a pass instead of the token.
  answer = new Response(null, { headers: { [LINK_KEY_HEADER]: 'key' } });
  await api.chats();
  expect(attachmentUrl('att_1')).toMatch(/^\/api\/attachments\/att_1\?pass=\w{32}$/);
});

// Three cases: a JSON error keeps its fields, a page that isn't JSON falls back to the status
// text, and with neither the fixed sentence is used.
test.each([
  [
    Response.json({ error: 'Wait a bit.', kind: 'rest', retryAfterSeconds: 30 }, { status: 429 }),
    { message: 'Wait a bit.', status: 429, kind: 'rest', retryAfterSeconds: 30 },
  ],
  [
    new Response('<h1>Bad gateway</h1>', { status: 502, statusText: 'Bad Gateway' }),
    { message: 'Bad Gateway', status: 502 },
  ],
  [new Response('', { status: 500 }), { message: "That didn't work.", status: 500 }],
])('a refusal tells what is known of it', async (response, error) => {
  answer = response;
  await expect(api.state()).rejects.toMatchObject(error);
});
