// A real Kelvo for tests: a process of its own on a free port, whose data outlives its restarts.

import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { EventView } from '../api/views.ts';
import type { Message } from '../core/foundation/vocabulary/records.ts';

const MAIN = fileURLToPath(new URL('../server/main.ts', import.meta.url));

export interface TestServer extends AsyncDisposable {
  /** Stays the same when it is started again. */
  readonly url: string;
  readonly pid: number | undefined;
  readonly dataDir: string;
  /** Its log, over all its starts. */
  readonly printed: string;
  start(): Promise<void>;
  /** Ends it as its owner would; answers the exit code. */
  stop(): Promise<number | null>;
  /** Ends it as a power cut would. */
  kill(): Promise<void>;
  /** What the API answers; throws what it refuses. */
  json<Answer = unknown>(method: string, path: string, body?: unknown): Promise<Answer>;
  /** Everything that happens from now on. */
  events(): Promise<LiveEvents>;
}

export interface LiveEvents extends AsyncDisposable {
  /** The next event that fits; those before it are gone. */
  until(fits: (event: EventView) => boolean): Promise<EventView>;
  /** The next text that a vorl writes. */
  reply(): Promise<Message>;
}

/**
 * Started with these variables and no others, and `through` a command that ends by running its arguments. Fails with
 * what it printed when it doesn't come up.
 */
export async function startServer(env: Record<string, string>, through: string[] = []): Promise<TestServer> {
  const dataDir = await mkdtemp(join(tmpdir(), 'kelvo-test-'));
  let server: ChildProcess;
  let url = '';
  let printed = '';

  async function start(): Promise<void> {
    const port = url ? new URL(url).port : '0';
    const [program = '', ...args] = [...through, process.execPath, MAIN];
    server = spawn(program, args, {
      cwd: dataDir,
      env: { PATH: process.env.PATH, KELVO_DATA_DIR: dataDir, KELVO_PORT: port, ...env },
    });
    for (const output of [server.stdout, server.stderr]) output?.on('data', (text) => (printed += text));
    url = await addressOf(server);
  }

  async function end(signal: NodeJS.Signals): Promise<number | null> {
    const hasEnded = server.exitCode !== null || server.signalCode !== null;
    if (!hasEnded && server.kill(signal)) await once(server, 'exit');
    return server.exitCode;
  }

  async function dispose(): Promise<void> {
    await end('SIGKILL');
    await rm(dataDir, { recursive: true });
  }

  await start().catch(async (error) => {
    await dispose();
    throw error;
  });
  return {
    get url() {
      return url;
    },
    get pid() {
      return server.pid;
    },
    dataDir,
    get printed() {
      return printed;
    },
    start,
    stop: () => end('SIGTERM'),
    kill: async () => void (await end('SIGKILL')),
    async json(method, path, body) {
      const answer = await fetch(url + path, {
        method,
        body: body === undefined ? null : JSON.stringify(body),
      });
      const text = await answer.text();
      if (!answer.ok) throw new Error(`${method} ${path}: ${answer.status} ${text}`);
      return text && JSON.parse(text);
    },
    events: () => follow(`${url}/api/events`),
    [Symbol.asyncDispose]: dispose,
  };
}

/** The address that the server prints when it is ready. */
function addressOf(server: ChildProcess): Promise<string> {
  let printed = '';
  return new Promise((resolve, reject) => {
    const read = (text: string) => {
      printed += text;
      const [, address] = /Open (\S+)/.exec(printed) ?? [];
      if (address) resolve(address);
    };
    server.stdout?.setEncoding('utf8').on('data', read);
    server.stderr?.setEncoding('utf8').on('data', read);
    server.on('close', () => reject(new Error(printed.trim())));
  });
}

async function follow(url: string): Promise<LiveEvents> {
  const connection = new AbortController();
  const { body } = await fetch(url, { signal: connection.signal });
  // Read from the start: Node cancels an answer's body that nobody reads once its garbage is collected.
  const texts = body?.pipeThrough(new TextDecoderStream() as ReadableWritablePair<string, Uint8Array>);
  const events = readEvents(texts as ReadableStream<string>);

  async function until(fits: (event: EventView) => boolean): Promise<EventView> {
    for (;;) {
      const { value, done } = await events.next();
      if (done) throw new Error('The server closed its event stream.');
      if (fits(value)) return value;
    }
  }

  return {
    until,
    async reply() {
      const isReply = (event: EventView) =>
        event.type === 'message.created' && event.message.role === 'vorl' && event.message.kind === 'text';
      return ((await until(isReply)) as { message: Message }).message;
    },
    [Symbol.asyncDispose]: async () => connection.abort(),
  };
}

async function* readEvents(texts: ReadableStream<string>): AsyncGenerator<EventView, void> {
  let unread = '';
  for await (const text of texts) {
    const events = (unread + text).split('\n\n');
    unread = events.pop() ?? '';
    for (const event of events) yield JSON.parse(event.slice(event.indexOf('{')));
  }
}
