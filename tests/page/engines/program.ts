// What leading a browser takes: its program, and a socket that carries numbered commands.

import { spawn } from 'node:child_process';
import { setTimeout as pause } from 'node:timers/promises';

/** A window with an empty profile. */
export interface BrowserWindow extends AsyncDisposable {
  go(url: string): Promise<void>;
  /** Calls the function in the page, where it sees nothing of the test but these values. */
  run<Values extends unknown[], Result>(
    action: (...values: Values) => Result,
    ...values: Values
  ): Promise<Awaited<Result>>;
  /** Whether the page that was told to print does so. */
  isPrinting(): boolean;
}

export interface Program {
  /** Waits for words of its error output. */
  says(words: RegExp): Promise<string>;
  /** Resolves when it is gone. */
  end(): Promise<void>;
}

export function startProgram(path: string, args: string[], env: Record<string, string> = {}): Program {
  const child = spawn(path, args, { env: { ...process.env, ...env }, stdio: ['ignore', 'ignore', 'pipe'] });
  const gone = new Promise<void>((resolve) => child.once('error', () => resolve()).once('close', resolve));
  let [said, isGone] = ['', false];
  child.stderr.on('data', (data) => (said += data));
  // Also for a test that ran out of time.
  const stop = () => child.kill();
  process.once('exit', stop);
  void gone.then(() => {
    isGone = true;
    process.off('exit', stop);
  });
  return {
    async says(words) {
      for (;;) {
        const [all, part] = words.exec(said) ?? [];
        if (all !== undefined) return part ?? all;
        if (isGone) throw new Error(`${path} ended: ${said}`);
        await pause(20);
      }
    },
    end() {
      stop();
      return gone;
    },
  };
}

// biome-ignore lint/suspicious/noExplicitAny: each command answers in its own form
export type Ask = (method: string, params?: object) => Promise<any>;

interface Command {
  id: number;
  method: string;
  params: object;
}

interface Message {
  id?: number;
  method?: string;
  // biome-ignore lint/suspicious/noExplicitAny: each message has its own
  params?: any;
  result?: unknown;
  error?: string | { message: string };
  message?: string;
}

interface Wrapping {
  pack?(command: Command): object;
  unpack?(message: Message): Message;
}

export async function connect(
  address: string,
  { pack = (command) => command, unpack = (message) => message }: Wrapping = {},
): Promise<Ask> {
  const socket = new WebSocket(address);
  const waiting: PromiseWithResolvers<unknown>[] = [];
  socket.onmessage = ({ data }) => {
    const { id = -1, error, message, result } = unpack(JSON.parse(data));
    const words = typeof error === 'object' ? error.message : (message ?? error);
    if (error) waiting[id]?.reject(new Error(words));
    else waiting[id]?.resolve(result);
  };
  await new Promise((resolve, reject) => Object.assign(socket, { onopen: resolve, onerror: reject }));
  return (method, params = {}) => {
    const answer = Promise.withResolvers<unknown>();
    const id = waiting.push(answer) - 1;
    socket.send(JSON.stringify(pack({ id, method, params })));
    return answer.promise;
  };
}

/** The call as text. Its result comes back as JSON. */
export const callOf = (action: unknown, values: unknown[]): string =>
  `(async () => JSON.stringify(await (${action})(...${JSON.stringify(values)})))()`;

export function resultOf(json: string | undefined, trouble: string | false | undefined) {
  if (trouble) throw new Error(trouble);
  return json === undefined ? undefined : JSON.parse(json);
}
