/*
 * Sends two requests over one raw connection, the first with a body of which the handler reads 10
 * bytes. A raw socket is used because both must share the connection, which an ordinary client
 * might not do.
 */
import { once } from 'node:events';
import { type AddressInfo, connect } from 'node:net';
import { text } from 'node:stream/consumers';
import { Hono } from 'hono';
import { expect, onTestFinished, test } from 'vitest';
import { readStart } from '../core/foundation/read-start.ts';
import { listen } from './listen.ts';

test('a body that is read only in part doesn’t cost the request behind it', async () => {
  const app = new Hono();
  app.post('/', async (c) => c.text(`read ${(await readStart(c.req.raw, 10)).bytes.length}`));
  app.get('/', (c) => c.text('still here'));
  // Port 0 lets the system choose a free one.
  const server = await listen(app, { host: '127.0.0.1', port: 0 });
  onTestFinished(() => void server.close());

  const socket = connect((server.address() as AddressInfo).port, '127.0.0.1');
  await once(socket, 'connect');
  const body = 'x'.repeat(500_000);
  socket.write(`POST / HTTP/1.1\r\nHost: localhost\r\nContent-Length: ${body.length}\r\n\r\n${body}`);
  // `Connection: close` makes the server end the connection, without which `text(socket)` would
  // wait on.
  socket.write('GET / HTTP/1.1\r\nHost: localhost\r\nConnection: close\r\n\r\n');
  expect(await text(socket)).toMatch(/read 10.*still here/s);
});
