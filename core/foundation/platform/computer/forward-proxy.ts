// A door to the network for other programs: they say where they want to go, and we make the connection.

import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer, type IncomingMessage, request, type Server, type ServerResponse } from 'node:http';
import { type AddressInfo, connect, isIP, type Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import { checkedLookup } from './network.ts';
import { endableAsGroup, endGroup } from './processes.ts';

export interface ForwardProxyOptions {
  /**
   * Is asked about every site before its name is looked up, which could tell something by itself, and about the one that a
   * tunnel is then used for.
   */
  whyClosed?(site: string): string | null;
  /** Is asked about every numeric address before it is connected to; a sentence refuses it. */
  refusalFor(address: string, port: number): string | null;
  /** What to speak to in place of a site, for who asks for a program; null refuses it. */
  programFor?(asked: string): ServedProgram | null;
  /** A unix socket to listen on. Without one the proxy takes a free port of 127.0.0.1. */
  socketPath?: string;
}

export interface ServedProgram {
  /** It and its arguments */
  words: string[];
  env: Record<string, string>;
  user?: { uid: number; gid: number };
  onFailure(stderr: string): void;
}

/** With this header, a tunnel leads to a program: what is asked for, in base64. */
export const FOR_PROGRAM = 'x-kelvo-program';

export interface ForwardProxy {
  /** 0 on a unix socket. */
  port: number;
  /** Also ends every connection that goes through it. */
  close(): Promise<void>;
}

/** Marks an answer as the proxy's own, not the site's: "refused" or "unreachable". */
const OWN_ANSWER = 'x-kelvo-proxy';
const HOP_HEADERS = /^(?:proxy-.*|connection|keep-alive|host)$/i;

class Refusal extends Error {}

type Dial = (url: URL) => Promise<Socket>;

/** Passes on plain HTTP, and tunnels everything else (CONNECT). */
export async function openForwardProxy({
  whyClosed,
  refusalFor,
  programFor,
  socketPath,
}: ForwardProxyOptions): Promise<ForwardProxy> {
  const sockets = new Set<Socket>();
  const keep = (socket: Socket) => {
    sockets.add(socket);
    // A side that breaks off is closed, which ends the other one too.
    return socket.on('error', () => {}).on('close', () => sockets.delete(socket));
  };
  const dial: Dial = async (url) => {
    const reason = whyClosed?.(url.hostname);
    if (reason) throw new Refusal(reason);
    const socket = keep(checkedConnection(url, refusalFor));
    await once(socket, 'connect');
    return socket;
  };

  // An upload may take as long as it takes.
  const server = createServer({ requestTimeout: 0 }, (asked, answer) => passOn(asked, answer, dial));
  server.on('connection', keep).on('connect', async (asked, caller, head) => {
    const asksFor = asked.headers[FOR_PROGRAM];
    if (programFor && asksFor) {
      const program = programFor(Buffer.from(String(asksFor), 'base64').toString());
      return program ? speakTo(program, caller, head) : void caller.destroy();
    }
    const site = await tunnel(asked, caller, head, dial);
    if (site && whyClosed) await onlyTo(asked.url ?? '', { caller, site, server, whyClosed });
    else if (site) join(caller, site);
  });
  server.listen(socketPath ? { path: socketPath } : { host: '127.0.0.1', port: 0 });
  await once(server, 'listening');
  return {
    port: socketPath ? 0 : (server.address() as AddressInfo).port,
    async close() {
      const closed = new Promise((resolve) => server.close(resolve));
      for (const socket of sockets) socket.destroy();
      await closed;
    },
  };
}

function checkedConnection(url: URL, refusalFor: ForwardProxyOptions['refusalFor']): Socket {
  const host = url.hostname.replace(/^\[|\]$/g, '');
  const port = Number(url.port || 80);
  const lookup = checkedLookup(host, port, (address) => {
    const refusal = refusalFor(address, port);
    if (refusal) throw new Refusal(refusal);
  });
  return connect({ host, port, lookup, allowHalfOpen: true });
}

async function passOn(asked: IncomingMessage, answer: ServerResponse, dial: Dial): Promise<void> {
  try {
    const url = URL.parse(asked.url ?? '', tunnelledTo.get(asked.socket));
    if (url?.protocol !== 'http:') throw new Refusal('This proxy takes whole http addresses, and CONNECT.');
    const site = await dial(url);
    if (answer.destroyed) return void site.destroy();
    answer.on('close', () => site.destroy());

    const reply = await new Promise<IncomingMessage>((resolve, reject) => {
      const headers = [...endToEnd(asked), 'Host', url.host, 'Connection', 'close'];
      const sent = { method: asked.method, path: url.pathname + url.search, headers };
      const passed = request({ ...sent, createConnection: () => site }, resolve);
      asked.pipe(passed.on('error', reject).on('close', () => reject(new Error('No answer.'))));
    });
    answer.writeHead(reply.statusCode ?? 502, endToEnd(reply));
    reply.on('error', () => answer.destroy()).pipe(answer);
  } catch (error) {
    const { status, headers, text } = failure(error);
    answer.writeHead(status, headers).end(text);
  }
}

async function tunnel(asked: IncomingMessage, caller: Duplex, head: Buffer, dial: Dial) {
  try {
    const site = await dial(new URL(`http://${asked.url}`));
    if (caller.destroyed) return void site.destroy();
    caller.write('HTTP/1.1 200 Connection Established\r\n\r\n');
    if (head.length > 0) caller.unshift(head);
    return site;
  } catch (error) {
    const { status, headers, text } = failure(error);
    const lines = Object.entries(headers).map(([name, value]) => `${name}: ${value}\r\n`);
    caller.resume().end(`HTTP/1.1 ${status} Not Connected\r\n${lines.join('')}\r\n${text}`);
  }
}

function speakTo({ words, env, user, onFailure }: ServedProgram, caller: Duplex, head: Buffer): void {
  const [program = '', ...args] = words;
  const child = spawn(program, args, { env, ...user, ...endableAsGroup() });
  let stderr = '';
  child.stderr.on('data', (text) => {
    stderr = (stderr + text).slice(-MOST_TOLD);
  });
  child
    .on('error', (error) => onFailure(error.message))
    .on('exit', (code) => code && onFailure(stderr.trim()));
  caller.write('HTTP/1.1 200 Connection Established\r\n\r\n');
  if (head.length > 0) caller.unshift(head);
  caller.on('close', () => endGroup(child)).pipe(child.stdin.on('error', () => {}));
  child.stdout.pipe(caller);
}

const MOST_TOLD = 2000;

function join(caller: Duplex, site: Socket): void {
  caller.on('close', () => site.destroySoon()).pipe(site);
  site.on('error', () => caller.destroy()).pipe(caller);
}

/** Where plain requests in a tunnel go. */
const tunnelledTo = new WeakMap<Duplex, string>();

interface Tunnel {
  caller: Duplex;
  site: Socket;
  server: Server;
  whyClosed: NonNullable<ForwardProxyOptions['whyClosed']>;
}

/** One server can hold a million sites: which of them a program means, it says once it is connected. */
async function onlyTo(address: string, { caller, site, server, whyClosed }: Tunnel): Promise<void> {
  const { hostname, origin } = new URL(`http://${address}`);
  try {
    const greeting = await firstRecord(caller);
    caller.unshift(greeting);
    if (greeting[0] === TLS) {
      const name = siteGreeted(greeting) ?? (isIP(hostname.replace(/[[\]]/g, '')) ? hostname : '');
      if (name !== hostname && whyClosed(name)) throw new Refusal(name);
      join(caller, site);
    } else {
      site.destroy();
      tunnelledTo.set(caller, origin);
      server.emit('connection', caller);
    }
  } catch {
    // It broke off, or greets another site: the refusal was told already.
    caller.destroy();
    site.destroy();
  }
}

/** Or the first bytes of what is no TLS. */
async function firstRecord(caller: Duplex): Promise<Buffer> {
  let read = Buffer.alloc(0);
  while (read.length < 5 || (read[0] === TLS && read.length < 5 + read.readUInt16BE(3))) {
    const more: Buffer | null = caller.read();
    if (more) read = Buffer.concat([read, more]);
    else await once(caller, 'readable', { signal: AbortSignal.timeout(GREETING_MS) });
    if (caller.readableEnded || caller.destroyed) throw new Error('It said nothing.');
  }
  return read;
}

const GREETING_MS = 60_000;
/** How a record with a greeting begins. */
const TLS = 22;

/** The name in a TLS greeting; null when it has none there. */
function siteGreeted(greeting: Buffer): string | null {
  // More of it would follow in another record.
  if (greeting.readUIntBE(6, 3) + 9 > greeting.length) throw new Refusal('Greet in one record.');
  // Its kind, length and version, and 32 random bytes stand before the lists of what the caller can do.
  let at = 5 + 1 + 3 + 2 + 32;
  at += 1 + greeting.readUInt8(at);
  at += 2 + greeting.readUInt16BE(at);
  at += 1 + greeting.readUInt8(at);
  for (at += 2; at + 4 <= greeting.length; at += 4 + greeting.readUInt16BE(at + 2)) {
    if (greeting.readUInt16BE(at) === 0)
      return greeting.toString('latin1', at + 9, at + 9 + greeting.readUInt16BE(at + 7));
  }
  return null;
}

/** Names and values in turn, as they were written, without those that speak only of the way to the proxy. */
function endToEnd({ rawHeaders }: IncomingMessage): string[] {
  return rawHeaders.filter((_, at) => !HOP_HEADERS.test(rawHeaders[at - (at % 2)] ?? ''));
}

function failure(error: unknown) {
  const isRefused = error instanceof Refusal;
  const { code = 'no answer' } = error as NodeJS.ErrnoException;
  return {
    status: isRefused ? 403 : 502,
    headers: {
      'content-type': 'text/plain; charset=utf-8',
      [OWN_ANSWER]: isRefused ? 'refused' : 'unreachable',
    },
    text: `${isRefused ? error.message : `That address can't be reached (${code}).`}\n`,
  };
}
