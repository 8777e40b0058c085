import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Readable } from 'node:stream';
import { getDefaultEnvironment } from '@modelcontextprotocol/sdk/client/stdio.js';
import { ReadBuffer, serializeMessage } from '@modelcontextprotocol/sdk/shared/stdio.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { JSONRPCMessage } from '@modelcontextprotocol/sdk/types.js';
import { spawn as spawnAnywhere } from 'cross-spawn';
import type { ServerSpec } from '../../../vocabulary/records.ts';
import { endableAsGroup, endGroup, exitOf } from '../processes.ts';

type Program = Extract<ServerSpec, { type: 'stdio' }>;

/** How long a program has to end by itself. */
const GRACE_MS = 1500;
/** Some programs print a banner or a log between their messages; more lines than these in a row are a flood. */
const MOST_STRAY_LINES = 2000;

/** Speaks to a program over its input and output. Unlike the library's, it ends all that the program started. */
export class ProgramTransport implements Transport {
  onmessage?: (message: JSONRPCMessage) => void;
  onclose?: () => void;

  readonly #program: Program;
  readonly #onErrorOutput: (text: string) => void;
  readonly #onFlood: () => void;
  readonly #output = new ReadBuffer();
  #strayLines = 0;
  #running: { child: ChildProcess; ended: Promise<unknown> } | null = null;

  constructor(program: Program, onErrorOutput: (text: string) => void, onFlood: () => void) {
    this.#program = program;
    this.#onErrorOutput = onErrorOutput;
    this.#onFlood = onFlood;
  }

  async start(): Promise<void> {
    const { command, args, env, cwd } = this.#program;
    // On Windows, npx and its like are scripts, which need a shell.
    const child = spawnAnywhere(command, args, {
      cwd: cwd || undefined,
      env: { ...getDefaultEnvironment(), ...env },
      ...endableAsGroup(),
    });
    if (child.pid === undefined) throw (await once(child, 'error'))[0];

    const keeper = endWithThisProcess(child.pid);
    // A program that is gone shows by its exit.
    child.stdin.on('error', () => {});
    readInTurns(child.stdout, (chunk: Buffer) => this.#read(chunk));
    readInTurns(child.stderr.setEncoding('utf8'), this.#onErrorOutput);
    const ended = Promise.allSettled([exitOf(child)]).then(() => {
      keeper.kill('SIGKILL');
      this.#running = null;
      this.onclose?.();
    });
    this.#running = { child, ended };
  }

  async send(message: JSONRPCMessage): Promise<void> {
    if (!this.#running) throw new Error('Connection closed');
    this.#running.child.stdin?.write(serializeMessage(message));
  }

  async close(): Promise<void> {
    if (!this.#running) return;
    const { child, ended } = this.#running;
    child.stdin?.end();
    child.stdout?.destroy();
    endGroup(child, 'SIGTERM');
    const lastResort = setTimeout(() => endGroup(child), GRACE_MS);
    await ended;
    clearTimeout(lastResort);
  }

  #read(chunk: Buffer): void {
    try {
      this.#output.append(chunk);
    } catch {
      this.#onFlood();
      return;
    }
    while (this.#strayLines <= MOST_STRAY_LINES) {
      try {
        const message = this.#output.readMessage();
        if (!message) return;
        this.#strayLines = 0;
        this.onmessage?.(message);
      } catch {
        this.#strayLines += 1;
      }
    }
    this.#onFlood();
  }
}

/** One piece for each turn of the event loop, so that a talkative program leaves time for everything else. */
function readInTurns<Chunk>(stream: Readable, read: (chunk: Chunk) => void): void {
  stream.on('data', (chunk) => {
    stream.pause();
    setImmediate(() => stream.resume());
    read(chunk as Chunk);
  });
}

/** A shell that waits on a pipe from this process, which closes even when Kelvo is killed, and then ends the group. */
function endWithThisProcess(group: number): ChildProcess {
  return spawn('/bin/sh', ['-c', 'read _; kill -s KILL -- "-$0"', String(group)], {
    env: {},
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
    // Where there is no such shell, a program still sees its input end.
  }).on('error', () => {});
}
