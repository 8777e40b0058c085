/*
 * Checks `handOver` with real processes: an outer Node hands over to an inner one, and the tests
 * look at how the outer one ends.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, test } from 'vitest';

const child = JSON.stringify(new URL('child.js', import.meta.url).href);

/** Starts a Node that hands over to another one, which runs `code`. */
function handOverTo(code: string) {
  const outer = `const { handOver } = await import(${child});
    process.exitCode = await handOver(process.execPath, ['-e', ${JSON.stringify(code)}]);`;
  return spawn(process.execPath, ['--input-type=module', '-e', outer], {
    env: { ...process.env, KELVO_PORT: '7' },
  });
}

test('the program gets our environment, and its exit code is ours', async () => {
  const [exitCode] = await once(handOverTo('process.exit(Number(process.env.KELVO_PORT))'), 'exit');
  expect(exitCode).toBe(7);
});

test('a signal ends the program, in its own way', async () => {
  // Code 5 can come only from the inner program's own handler, so it proves that the signal got
  // there.
  const outer = handOverTo(`process.on('SIGTERM', () => process.exit(5));
    setInterval(() => {}, 1000);
    console.log('ready');`);
  // Waits for "ready", as a signal sent before the handler is set would end the program without
  // it.
  await once(outer.stdout, 'data');
  outer.kill('SIGTERM');
  const [exitCode] = await once(outer, 'exit');
  expect(exitCode).toBe(5);
});
