import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test } from 'vitest';
import { fetchHttp } from './http-text.ts';

test("a service can't pass a request on to another address", async () => {
  const asked: unknown[] = [];
  await using server = createServer(({ url }, answer) => {
    asked.push(url);
    answer.writeHead(url === '/relay' ? 307 : 200, { location: '/api/account/signout' }).end();
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/relay`;
  const { status } = await fetchHttp(url, { method: 'POST', headers: {}, body: '{}', timeoutMs: 20_000 });
  expect([status, asked]).toEqual([307, ['/relay']]);
});
