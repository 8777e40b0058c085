// Where the server listens, and under which names it answers.

import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import { type AddressInfo, isIPv6 } from 'node:net';
import { createAdaptorServer } from '@hono/node-server';
import type { Hono } from 'hono';
import { noteOwnPort } from '#platform/network';
import { errorMessage } from '../core/foundation/text/text.ts';
import type { ServerConfig } from '../core/runtime/start-up/config.ts';

type Listening = Pick<ServerConfig, 'host' | 'port'>;

export async function listen(app: Hono, { host, port }: Listening): Promise<Server> {
  const server = createAdaptorServer({ fetch: app.fetch }) as Server;
  server.on('request', dropWhatIsUnread);
  try {
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(port, host, resolve);
    });
    noteOwnPort((server.address() as AddressInfo).port);
    return server;
  } catch (error) {
    throw new Error(whyNot(error, { host, port }), { cause: error });
  }
}

/** The rest of a body that was read only in part would block its connection, and the next request on it would fail. */
function dropWhatIsUnread(request: IncomingMessage, response: ServerResponse): void {
  response.once('finish', () => request.removeAllListeners('data').resume());
}

function whyNot(error: unknown, { host, port }: Listening): string {
  if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE')
    return `Kelvo can't listen on ${host}, port ${port} (${errorMessage(error)}).`;
  return (
    `Port ${port} is taken. If Kelvo runs already, open ${addressFor(host, port)}; ` +
    'otherwise choose another port with KELVO_PORT.'
  );
}

/** What the owner opens in a browser on this computer. */
export function serverAddress(server: Server): string {
  const { address, port } = server.address() as AddressInfo;
  return addressFor(address, port);
}

function addressFor(host: string, port: number): string {
  const isHere = ['127.0.0.1', '0.0.0.0', '::1', '::'].includes(host);
  return `http://${isHere ? 'localhost' : asName(host)}:${port}`;
}

/** Null for any name. Otherwise no others than these and this computer's addresses: a web site could bring its own. */
export function namesOf({ allowedHosts, host }: ServerConfig): string[] | null {
  const isEach = ['0.0.0.0', '::'].includes(host);
  return (
    allowedHosts && [...allowedHosts, 'localhost', '127.0.0.1', '[::1]', ...(isEach ? [] : [asName(host)])]
  );
}

/** An address as a browser writes it. */
function asName(host: string): string {
  return isIPv6(host) ? `[${host}]` : host;
}
