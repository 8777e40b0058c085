/*
 * Runs real shell commands through `runProgram` and checks the outcome it gives. Where a test must
 * know that background programs are gone too, the command first opens a socket to a server in the
 * test. What the shell starts afterwards inherits that socket, so it closes only when the last of
 * them has ended. The Windows cases change `process.platform` and put small scripts or empty files
 * in the place of programs.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { findBash, type ProgramOptions, runProgram } from './processes.ts';

const run = (command: string, options: Partial<ProgramOptions> = {}) =>
  runProgram('bash', ['-c', command], { timeoutMs: 60_000, ...options });

test('a program gets its input, folder and environment, and tells how it ended', async () => {
  const command = 'read word; echo "$word $PWD $PLACE"; echo oops >&2; exit 3';
  const options = { timeoutMs: 60_000, input: 'hello\n', cwd: '/', env: { PLACE: 'here' } };
  expect(await runProgram('sh', ['-c', command], options)).toEqual({
    exitCode: 3,
    stdout: 'hello / here\n',
    stderr: 'oops\n',
    timedOut: false,
  });
  // The shell ends itself with signal 11, for which Node reports no exit code; `exitOf` makes 128
  // + 11 = 139 of it.
  expect(await run('kill -SEGV $$')).toMatchObject({ exitCode: 128 + 11 });
});

/** A command that keeps a connection to the test open for as long as anything of it runs. */
async function connectedCommand() {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const connected = once(server, 'connection').then(([socket]) => {
    server.close();
    // The socket has to be read, or its end goes unnoticed and 'close' never comes. Closing the
    // server before this leaves the open connection alone.
    return (socket as Socket).resume();
  });
  // Only bash knows `/dev/tcp`. `exec` opens descriptor 3 in the shell itself, so that later
  // children hold it too.
  return { connect: `exec 3<>/dev/tcp/127.0.0.1/${(server.address() as AddressInfo).port}`, connected };
}

test('what it left in the background ends with it', async () => {
  const { connect, connected } = await connectedCommand();
  const outcome = run(`${connect}; sleep 600 & echo started`);
  // This listens before the outcome is awaited, or the event could pass unheard.
  const ended = once(await connected, 'close');
  expect(await outcome).toMatchObject({ exitCode: 0, stdout: 'started\n' });
  // If `sleep` lived on, the socket would stay open and the test would run into its own time
  // limit.
  await ended;
});

test('an abort ends all of it', async () => {
  const { connect, connected } = await connectedCommand();
  const abort = new AbortController();
  const outcome = run(`${connect}; sleep 600 | sleep 600`, { signal: abort.signal });
  const ended = once(await connected, 'close');
  abort.abort();
  expect(await outcome).toMatchObject({ exitCode: null, timedOut: false });
  await ended;
  // With a signal that was aborted before the call, nothing is started at all, hence the empty
  // output.
  expect(await run('echo started', { signal: abort.signal })).toMatchObject({ exitCode: null, stdout: '' });
});

/** A folder with stand-ins for what Windows brings, in a process that takes itself for one there. */
async function onWindows(programs: Record<string, string>): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'kelvo-windows-'));
  for (const [path, script] of Object.entries(programs)) {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), script, { mode: 0o755 });
  }
  const { platform } = process;
  // `process.platform` is read-only, so it is redefined rather than assigned, and put back when
  // the test is over, also after a failure.
  Object.defineProperty(process, 'platform', { value: 'win32' });
  onTestFinished(async () => {
    Object.defineProperty(process, 'platform', { value: platform });
    vi.unstubAllEnvs();
    await rm(folder, { recursive: true });
  });
  return folder;
}

test.runIf(process.platform === 'linux')('on Windows too, the time-out ends all of it', async () => {
  // `endTree` passes `/pid`, the number, `/t` and `/f`, so `$2` is the process. Its children are
  // read from `/proc`, which is why this test needs Linux.
  const endTree = '#!/bin/sh\nkill -KILL $(cat /proc/$2/task/$2/children) $2';
  vi.stubEnv('PATH', `${await onWindows({ taskkill: endTree })}:${process.env.PATH}`);
  const { connect, connected } = await connectedCommand();
  const outcome = run(`${connect}; sleep 600 | sleep 600`, { timeoutMs: 1000 });
  await once(await connected, 'close');
  expect(await outcome).toMatchObject({ exitCode: null, timedOut: true });
});

test.each([
  ['in its usual place', 'Git/bin/bash.exe', { PROGRAMFILES: '' }],
  ['beside the Git on the path', 'Git/bin/bash.exe', { PATH: 'Git/cmd' }],
  ['but never Windows’ own', 'System32/bash.exe', { PATH: 'System32' }],
])('on Windows, Git’s shell is found %s', async (_where, path, places) => {
  const folder = await onWindows({ [path]: '', 'Git/cmd/git.exe': '' });
  // Cleared first, so that a Git or bash installed on this computer can't be the one that is
  // found.
  for (const name of ['PATH', 'PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'])
    vi.stubEnv(name, undefined);
  for (const [name, place] of Object.entries(places)) vi.stubEnv(name, join(folder, place));
  // From `Git/cmd` on the path, `../bin` leads to `Git/bin/bash.exe`. From `System32` the same
  // step leads to a folder that isn't there, so the answer is null.
  expect(findBash()).toBe(path.startsWith('Git') ? join(folder, path) : null);
});

test('the time-out ends it and keeps what it said', async () => {
  expect(await run('echo waiting; sleep 600', { timeoutMs: 300 })).toMatchObject({
    exitCode: null,
    timedOut: true,
  });
});

test('its last output is kept also when Kelvo stalls just as it ends', async () => {
  // Blocks the whole event loop: the value stays 0 and nobody wakes the wait, so only the time
  // ends it.
  const stall = (ms: number) => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);
  // The end of another program makes Node hear of this one's end before it has read the output.
  const other = spawn('echo');
  // 1100 ms outlast the 1000 ms that `exitOf` grants the last output, so its timer is already due
  // when the loop turns again.
  other.on('exit', () => setImmediate(stall, 1100));
  const outcome = new Promise((resolve) => {
    other.stdout.once('data', () => {
      resolve(run('echo last'));
      stall(200);
    });
  });
  stall(200);
  expect(await outcome).toMatchObject({ exitCode: 0, stdout: 'last\n' });
});

test('of a long output its start and end are kept', async () => {
  const { stdout } = await run('seq 100000', { maxOutputChars: 20 });
  // `seq` prints 588895 characters. Half of 20 is kept at either end, 10 and 10, which leaves
  // 588875 omitted.
  expect(stdout).toBe('1\n2\n3\n4\n5\n\n… [588875 characters omitted] …\n99\n100000\n');
});

test('a program that is missing is told, not thrown', async () => {
  expect(await runProgram('no-such-program', [], { timeoutMs: 1000 })).toMatchObject({
    exitCode: null,
    stderr: expect.stringContaining('ENOENT'),
  });
});
