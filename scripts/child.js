import { spawn } from 'node:child_process';
import { constants } from 'node:os';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));

let toldToEnd = false;

/** Whether somebody ended us while a program ran, as with Ctrl+C. */
export const isToldToEnd = () => toldToEnd;

/**
 * Runs a program to its end as if it had been called instead of us: it gets our signals, we answer its exit code.
 *
 * @param {string} program
 * @param {string[]} args
 * @param {import('node:child_process').SpawnOptions} [options]
 * @returns {Promise<number>}
 */
export function handOver(program, args, options) {
  const tools = join(root, 'node_modules', '.bin');
  const env = { ...process.env, PATH: tools + delimiter + process.env.PATH };
  // Before the program begins: on a busy machine it may be told to stop before our next line runs.
  const parent = process.ppid;
  const isWindows = process.platform === 'win32';
  // There, Ctrl+C reaches the program by itself, and what we pass on would end it on the spot.
  /** @param {NodeJS.Signals} signal */
  const pass = (signal) => {
    toldToEnd = true;
    if (!isWindows) child.kill(signal);
  };
  const signals = /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP']);
  for (const signal of signals) process.on(signal, pass);
  const child = spawn(program, args, { cwd: root, env, stdio: 'inherit', ...options });

  // npm calls us through a shell, which dies of npm's signals without passing them on.
  const isOrphan = () => process.env.npm_lifecycle_event && process.ppid !== parent;
  const watch = setInterval(() => {
    if (!isOrphan()) return;
    toldToEnd = true;
    child.kill('SIGTERM');
  }, 500).unref();

  return new Promise((resolve, reject) => {
    child.on('error', reject);
    child.on('exit', (code, signal) => {
      clearInterval(watch);
      for (const name of signals) process.off(name, pass);
      resolve(code ?? 128 + constants.signals[signal ?? 'SIGTERM']);
    });
  });
}
