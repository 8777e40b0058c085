/*
 * Speaks raw HTTP to a guarded proxy over plain sockets, to see what it lets through. Many tests
 * go both ways a client can use it: a request with the full address, and a CONNECT tunnel with the
 * request inside. `proxy` opens one for the running test and returns a function that sends a text
 * and collects the whole reply.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { networkInterfaces } from 'node:os';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { noteOwnPort } from '#platform/network';
import { webSite } from '../../../tests/stand-ins/web-site.ts';
import { openGuardedProxy } from './guarded-proxy.ts';

/** Sends a text to a new proxy, and gives all that comes back. */
async function proxy(allowPrivateNetwork: boolean) {
  const { port, close } = await openGuardedProxy({ allowPrivateNetwork });
  // Tied to the test that calls it, so the proxy is closed even when an expectation fails.
  onTestFinished(close);
  return (sent: string) => {
    const socket = connect(port, '127.0.0.1');
    socket.write(sent);
    // Resolves only when the connection ends, which is why `post` asks for `Connection: close`.
    return text(socket);
  };
}

const post = (address: string, host: string) =>
  `POST ${address} HTTP/1.1\r\nHost: ${host}\r\nProxy-Authorization: x\r\nConnection: close\r\nContent-Length: 5\r\n\r\nhello`;
const plainly = (host: string) => post(`http://${host}/echo?a=1`, host);
/**
 * The inner request follows at once, without waiting for the tunnel to be confirmed, so the proxy
 * must not lose bytes that come early.
 */
const tunnelled = (host: string) => `CONNECT ${host} HTTP/1.1\r\n\r\n${post('/echo?a=1', host)}`;

test.each([plainly, tunnelled])('a request and its answer pass, %o', async (way) => {
  await using site = await webSite({
    '/echo': async (response, request) =>
      response.writeHead(201, { 'set-cookie': ['a=1', 'b=2'] }).end(`heard ${await text(request)}`),
  });
  const host = `localhost:${new URL(site.url).port}`;

  expect(await (await proxy(false))(way(host))).toMatch(/^HTTP\/1.1 403.*Private network addresses/s);
  expect(site.asked).toEqual([]);

  const send = await proxy(true);
  expect(await send(way(host))).toMatch(/201.*a=1.*b=2.*heard hello/s);
  expect(site.asked).toEqual(['/echo?a=1']);
  // Port 1 is allowed by the rules here, but nothing is expected to listen there, so the failure
  // comes from the connection itself.
  expect(await send(way('127.0.0.1:1'))).toMatch(/^HTTP\/1.1 502.*ECONNREFUSED/s);
});

test("no spelling leads to Kelvo's own port, also where private networks are allowed", async () => {
  // Without a host it listens on all interfaces, so each of the machine's own addresses would
  // really reach it.
  const kelvo = createServer((_, response) => response.end('let in')).listen(0);
  onTestFinished(() => void kelvo.close());
  await once(kelvo, 'listening');
  const { port } = kelvo.address() as AddressInfo;
  noteOwnPort(port);

  const own = Object.values(networkInterfaces()).flatMap((each = []) =>
    each.map(({ address, family }) => (family === 'IPv6' ? `[${address}]` : address)),
  );
  const odd = 'LocalHost 127.1 127.9.9.9 2130706433 0x7f.1 0 [::] [::1] [::ffff:127.0.0.1] [::ffff:0:0]';
  const send = await proxy(true);
  // The port is written with a leading zero as well, one more spelling that must not slip past a
  // comparison of texts.
  for (const host of [...own, ...odd.split(' ')]) {
    for (const way of [plainly, tunnelled])
      expect(await send(way(`${host}:0${port}`)), host).toMatch(/^HTTP\/1.1 403.*Kelvo itself/s);
  }
});

test.each([
  ['nothing', ''],
  ['no HTTP', 'SSH-2.0\r\n\r\n'],
  ['a status that there is not', 'HTTP/1.1 007 Odd\r\nContent-Length: 0\r\n\r\n'],
  ['a header that does not fit', 'HTTP/1.1 200 OK\r\nTrailer: a\r\nContent-Length: 0\r\n\r\n'],
  ['a switch that nobody asked for', 'HTTP/1.1 101 On\r\nConnection: upgrade\r\nUpgrade: x\r\n\r\n'],
])('a site that answers with %s counts as not reached', async (_, answer) => {
  // Written straight to the socket, past Node's own response, which would add a proper status line
  // and headers.
  await using site = await webSite({ '/echo': (response) => void response.socket?.end(answer) });
  expect(await (await proxy(true))(plainly(new URL(site.url).host))).toMatch(/^HTTP\/1.1 502/);
});

test('closing ends the connections that go through it', async () => {
  await using site = await webSite({});
  const { port, close } = await openGuardedProxy({ allowPrivateNetwork: true });
  const socket = connect(port, '127.0.0.1');
  socket.write(`CONNECT ${new URL(site.url).host} HTTP/1.1\r\n\r\n`);
  // Waits for the proxy's reply, so that the tunnel stands before it is closed.
  await once(socket, 'data');
  // Awaited together, so the listener for 'close' is in place before that event can come.
  await Promise.all([close(), once(socket, 'close')]);
});
