/*
 * Runs `handOver` in real processes, three deep: the test starts an outer Node, which hands over
 * to an inner one that runs the given code. Exit codes and signals are then watched from outside.
 * Tests that send signals first wait for output, since the inner program prints only once its
 * handlers are set.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, test } from 'vitest';

const child = JSON.stringify(new URL('child.js', import.meta.url).href);

/** Starts a Node, as npm does through a shell or not, that hands over to another one, which runs `code`. */
function handOverTo(code: string, { throughShell = false, platform = process.platform as string } = {}) {
  // The platform is replaced before `handOver` is called, because it reads it then.
  const outer = `Object.defineProperty(process, 'platform', { value: '${platform}' });
    const { handOver } = await import(${child});
    process.exitCode = await handOver(process.execPath, ['-e', ${JSON.stringify(code)}]);`;
  const args = ['--input-type=module', '-e', outer];
  // With `npm_lifecycle_event` set, `handOver` also watches whether its parent has gone.
  const env = { ...process.env, npm_lifecycle_event: 'start', KELVO_PORT: '7' };
  // The trailing `true` keeps the shell from replacing itself with Node, so that it stays in
  // between as a parent that can die.
  return throughShell
    ? spawn('sh', ['-c', '"$0" "$@"; true', process.execPath, ...args], { env })
    : spawn(process.execPath, args, { env });
}

const UNTIL_SIGNAL = `process.on('SIGTERM', () => process.exit(5));
  setInterval(() => {}, 1000);
  console.log('ready');`;

test('the program gets our environment, and its exit code is ours', async () => {
  const [exitCode] = await once(handOverTo('process.exit(Number(process.env.KELVO_PORT))'), 'exit');
  expect(exitCode).toBe(7);
});

test('a signal ends the program, in its own way', async () => {
  const node = handOverTo(UNTIL_SIGNAL);
  await once(node.stdout, 'data');
  node.kill('SIGTERM');
  const [exitCode] = await once(node, 'exit');
  expect(exitCode).toBe(5);
});

test('on Windows, where Ctrl+C reaches the program too, it ends in its own way', async () => {
  // SIGTERM goes to the outer Node, which must not pass it on: that would end in 1. The SIGINT
  // sent straight to the printed pid gives 5.
  const node = handOverTo(
    `process.on('SIGTERM', () => process.exit(1)); process.on('SIGINT', () => process.exit(5));
    setInterval(() => {}, 1000); console.log(process.pid);`,
    { platform: 'win32' },
  );
  const [pid] = await once(node.stdout, 'data');
  node.kill('SIGTERM');
  process.kill(Number(pid), 'SIGINT');
  const [exitCode] = await once(node, 'exit');
  expect(exitCode).toBe(5);
});

test('the program ends with the shell that npm started it through', async () => {
  const shell = handOverTo(UNTIL_SIGNAL, { throughShell: true });
  await once(shell.stdout, 'data');
  shell.kill('SIGTERM');
  // The pipe closes only when the last process holding it has ended, so this waits for the program
  // and not just for the shell.
  await once(shell.stdout, 'close');
});
