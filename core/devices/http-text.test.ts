/*
 * Runs fetchHttp against a real local server, to show that it hands a redirect back unfollowed and
 * gives up on an endless answer.
 */
import { expect, test } from 'vitest';
import { localServer } from '../../tests/fixtures/local-server.ts';
import { fetchHttp } from './http-text.ts';

test("a service can't pass a request on to another address", async () => {
  const asked: unknown[] = [];
  await using server = await localServer(({ url }, answer) => {
    asked.push(url);
    // A followed 307 would repeat the POST at the new address, and asked would hold a second
    // entry.
    answer.writeHead(url === '/relay' ? 307 : 200, { location: '/api/account/signout' }).end();
  });
  const url = `${server.url}/relay`;
  const { status } = await fetchHttp(url, { method: 'POST', headers: {}, body: '{}', timeoutMs: 20_000 });
  expect([status, asked]).toEqual([307, ['/relay']]);
});

test('a service that never stops talking is cut off', async () => {
  await using server = await localServer((_, answer) => {
    // Each finished write starts the next, until one fails because the connection has closed.
    const talk = (failed?: Error | null) => void (failed || answer.write(Buffer.alloc(1_000_000), talk));
    talk();
  });
  const asked = fetchHttp(server.url, { method: 'GET', headers: {}, timeoutMs: 60_000 });
  await expect(asked).rejects.toThrow('too long');
});
