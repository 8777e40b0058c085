import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { constants } from 'node:os';
import { delimiter, join } from 'node:path';

export interface ProgramOptions {
  timeoutMs: number;
  /** Ends the program, as the time-out does. */
  signal?: AbortSignal;
  cwd?: string;
  /** The whole environment; this process's own when left out. */
  env?: Record<string, string>;
  /** Whom the program runs as; only root may choose. */
  user?: { uid: number; gid: number };
  input?: string;
  /** Leaves its input open, with nothing in it. What runs elsewhere for the program can tell by its end that we're gone. */
  keepsInputOpen?: boolean;
  /** How much is kept of each output: its start and its end. */
  maxOutputChars?: number;
}

export interface ProgramOutcome {
  /** As a shell tells it, also of a program that a signal ended. Null when it didn't start, or we ended it. */
  exitCode: number | null;
  stdout: string;
  stderr: string;
  timedOut: boolean;
}

const MAX_OUTPUT_CHARS = 1_000_000;
const LAST_OUTPUT_MS = 1_000;

/** What a short system command prints. */
export function commandOutputSync(program: string, args: string[], timeoutMs: number): string {
  return execFileSync(program, args, {
    timeout: timeoutMs,
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'ignore'],
  });
}

/** The shell that runs scripts; null where there is none. On Windows that is Git's: its own "bash" leads to another system. */
export function findBash(): string | null {
  const { PATH = '', PROGRAMFILES, 'PROGRAMFILES(X86)': olderPrograms, LOCALAPPDATA } = process.env;
  const folders = PATH.split(delimiter).filter(Boolean);
  if (process.platform !== 'win32')
    return folders.some((each) => existsSync(join(each, 'bash'))) ? 'bash' : null;
  const usual = [PROGRAMFILES, olderPrograms, LOCALAPPDATA && join(LOCALAPPDATA, 'Programs')];
  const places = [
    ...usual.flatMap((folder) => (folder ? [join(folder, 'Git/bin')] : [])),
    // Git itself is found through a folder beside that one.
    ...folders.map((folder) => join(folder, '../bin')),
  ];
  return places.map((place) => join(place, 'bash.exe')).find(existsSync) ?? null;
}

/** Starts a program so that `endGroup` can end it with all that it started. */
export const endableAsGroup = () => ({
  // On Windows, each program that a detached one starts would open a window.
  detached: process.platform !== 'win32',
  windowsHide: true,
});

/** Runs a program until it ends; whatever it left running in the background ends with it. */
export async function runProgram(
  program: string,
  args: string[],
  options: ProgramOptions,
): Promise<ProgramOutcome> {
  const { timeoutMs, signal, cwd, env, user, maxOutputChars = MAX_OUTPUT_CHARS } = options;
  const { input, keepsInputOpen = false } = options;
  const stdout = new KeptOutput(maxOutputChars);
  const stderr = new KeptOutput(maxOutputChars);
  let timedOut = false;
  let wasEnded = false;
  let exitCode: number | null = null;

  if (!signal?.aborted) {
    const child = spawn(program, args, {
      cwd,
      env,
      ...user,
      ...endableAsGroup(),
      // Given an input of any kind, bash may take itself for a remote shell and read its start-up files.
      stdio: [input === undefined && !keepsInputOpen ? 'ignore' : 'pipe', 'pipe', 'pipe'],
    });
    child.stdout?.setEncoding('utf8').on('data', (text) => stdout.add(text));
    child.stderr?.setEncoding('utf8').on('data', (text) => stderr.add(text));
    // A program may end without reading its input.
    child.stdin?.on('error', () => {});
    if (!keepsInputOpen) child.stdin?.end(input);

    const end = () => {
      wasEnded = true;
      endGroup(child);
    };
    const timer = setTimeout(() => {
      timedOut = true;
      end();
    }, timeoutMs);
    signal?.addEventListener('abort', end);
    exitCode = await exitOf(child).catch((error) => {
      stderr.add(error.message);
      return null;
    });
    clearTimeout(timer);
    signal?.removeEventListener('abort', end);
  }
  return { exitCode: wasEnded ? null : exitCode, stdout: stdout.text(), stderr: stderr.text(), timedOut };
}

/** Waits for the program and its last output, not for others that hold the output open. */
export async function exitOf(child: ChildProcess): Promise<number> {
  const closed = new Promise((resolve) => child.on('close', resolve));
  const exitCode = await new Promise<number>((resolve, reject) => {
    child.on('exit', (code, signal) => resolve(code ?? 128 + constants.signals[signal as NodeJS.Signals]));
    child.on('error', reject);
  });
  endGroup(child);
  const stopReading = () => {
    child.stdout?.destroy();
    child.stderr?.destroy();
  };
  // After a stall Node runs its timers before it reads what has arrived, so it gets one more turn to read.
  const lastOutput = setTimeout(() => setImmediate(stopReading), LAST_OUTPUT_MS);
  await closed;
  clearTimeout(lastOutput);
  return exitCode;
}

/** A detached program leads a process group of its own, which is ended as a whole. */
export function endGroup(child: ChildProcess, signal: NodeJS.Signals = 'SIGKILL'): void {
  if (child.pid === undefined) return;
  try {
    if (process.platform === 'win32') endTree(child, signal);
    else process.kill(-child.pid, signal);
  } catch {
    child.kill(signal);
  }
}

/** Windows knows no groups, but who started whom for as long as that one runs; and no signal that asks for an end. */
function endTree(child: ChildProcess, signal: NodeJS.Signals): void {
  const hasEnded = child.exitCode !== null || child.signalCode !== null;
  if (hasEnded || signal !== 'SIGKILL') return;
  const words = ['/pid', String(child.pid), '/t', '/f'];
  spawn('taskkill', words, { stdio: 'ignore', windowsHide: true }).on('error', () => child.kill());
}

class KeptOutput {
  readonly #maxChars: number;
  #start = '';
  #end = '';
  #omitted = 0;

  constructor(maxChars: number) {
    this.#maxChars = maxChars;
  }

  add(text: string): void {
    const half = Math.floor(this.#maxChars / 2);
    const room = half - this.#start.length;
    this.#start += text.slice(0, room);
    this.#end += text.slice(room);
    // Cut now and then rather than each time: every cut copies the text.
    if (this.#end.length > this.#maxChars) this.#cutEnd(half);
  }

  text(): string {
    if (this.#start.length + this.#end.length > this.#maxChars) this.#cutEnd(Math.floor(this.#maxChars / 2));
    const gap = this.#omitted > 0 ? `\n… [${this.#omitted} characters omitted] …\n` : '';
    return (this.#start + gap + this.#end).toWellFormed();
  }

  #cutEnd(length: number): void {
    this.#omitted += this.#end.length - length;
    this.#end = this.#end.slice(-length);
  }
}
