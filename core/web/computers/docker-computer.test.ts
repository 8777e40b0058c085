/*
 * Exercises DockerComputer with a shell script in the place of the docker program. Before each
 * test, the script is copied into a new temporary folder that goes first on PATH, where spawning
 * `docker` finds it. The tests then judge by what the methods return and by the `run` lines in
 * that folder's `calls` file, so the count of started containers begins anew with each test.
 */
import { once } from 'node:events';
import { copyFileSync, mkdtempSync, readFileSync } from 'node:fs';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { beforeEach, expect, test } from 'vitest';
import { DockerComputer } from './docker-computer.ts';

const STAND_IN = fileURLToPath(new URL('../../../tests/stand-ins/docker.sh', import.meta.url));
const SETTINGS = { vorlId: 'vrl_1', image: 'node:22', network: 'none', memory: '2g', cpus: '2' };
/**
 * Read once, before a test changes it. Each test's folder thus goes before the original PATH, and
 * the empty folder that the last test sets can't leak into another.
 */
const { PATH } = process.env;
let docker: string;

beforeEach(() => {
  docker = mkdtempSync(join(tmpdir(), 'kelvo-docker-'));
  copyFileSync(STAND_IN, join(docker, 'docker'));
  process.env.PATH = docker + delimiter + PATH;
});

const starts = () => readFileSync(join(docker, 'calls'), 'utf8').match(/^run .*/gm) ?? [];

test('commands and files share the workspace of one container', async () => {
  const computer = new DockerComputer(SETTINGS);
  const [written, listed] = await Promise.all([
    computer.writeFile('/workspace/a/$(id).txt', 'hällo'),
    computer.listFiles('.', 1).then(() => 'listed'),
  ]);
  // "ä" takes two bytes in UTF-8, so five letters make 6 bytes. `$(id)` has to stay as it is: no
  // shell may expand a file's name.
  expect([written, listed]).toEqual([{ path: 'a/$(id).txt', bytes: 6 }, 'listed']);
  expect(await computer.exec('cat a/*; exit 3', { timeoutMs: 60_000 })).toEqual({
    exitCode: 3,
    stdout: 'hällo',
    stderr: '',
    timedOut: false,
  });
  expect(await computer.listFiles('.', 2)).toEqual([
    { path: 'a', type: 'dir', size: 0 },
    { path: 'a/$(id).txt', type: 'file', size: 6 },
  ]);
  expect(await computer.readFile('a/$(id).txt')).toBe('hällo');
  await expect(computer.readFile('../etc/passwd')).rejects.toThrow('is outside the workspace');
  expect(starts()).toEqual([
    expect.stringMatching(/--name kelvo-vrl_1 .*--network none --memory 2g --cpus 2 node:22 sleep infinity$/),
  ]);
});

test('new settings count from the next start, and the files stay', async () => {
  await new DockerComputer(SETTINGS).writeFile('kept', 'x');
  await new DockerComputer(SETTINGS).exec('true', { timeoutMs: 60_000 });
  expect(starts()).toHaveLength(1);
  // Another memory limit changes the container's label, so it is removed and run again, while the
  // volume with "kept" is mounted anew.
  const roomier = new DockerComputer({ ...SETTINGS, memory: '4g' });
  expect(await roomier.readFile('kept')).toBe('x');
  expect(starts()).toHaveLength(2);

  await roomier.reset();
  await expect(roomier.readFile('kept')).rejects.toThrow('There\'s no file "kept"');
});

test('a command ends inside too when its time is over or it is stopped', async () => {
  const computer = new DockerComputer(SETTINGS);
  const stubborn = `trap '' TERM; echo begun; while :; do sleep 0.1; done`;
  const [own, late] = await Promise.all([
    // What others are stopped for doesn't touch it.
    computer.exec('sleep 1.5; exit 124', { timeoutMs: 60_000 }),
    computer.exec(stubborn, { timeoutMs: 1000 }),
  ]);
  // 124 is also what the `timeout` program exits with, so a command's own 124 must not pass for a
  // time-out.
  expect(own).toMatchObject({ exitCode: 124, timedOut: false });
  expect(late).toMatchObject({ exitCode: null, timedOut: true, stdout: 'begun\n' });

  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const abort = new AbortController();
  // The shell and its `sleep` both hold descriptor 3, so the socket closes on our side once both
  // have ended, not just the docker client.
  const command = `exec 3<>/dev/tcp/127.0.0.1/${port}; sleep 600`;
  const outcome = computer.exec(command, { timeoutMs: 600_000, signal: abort.signal });
  // Stopping before the command runs would reject while the container starts, which is another
  // case.
  const [socket] = (await once(server, 'connection')) as [Socket];
  server.close();
  abort.abort();
  await once(socket.resume(), 'close');
  expect(await outcome).toMatchObject({ exitCode: null, timedOut: false });
});

test('a workspace that goes waits for no download', async () => {
  const computer = new DockerComputer({ ...SETTINGS, image: 'far-away' });
  const abort = new AbortController();
  const stopped = computer.exec('true', { timeoutMs: 60_000, signal: abort.signal });
  const waiting = computer.exec('true', { timeoutMs: 60_000 });
  // It rejects during `reset`, before the expectation below listens, and Node would report an
  // unhandled rejection.
  waiting.catch(() => undefined);
  await expect.poll(starts).toHaveLength(1);
  abort.abort();
  await expect(stopped).rejects.toThrow('Stopped');
  await computer.reset();
  await expect(waiting).rejects.toThrow("Docker couldn't start the workspace");
});

test('a Docker that does not answer is told in its own words', async () => {
  // Spawning fails for each docker call, but the failures of `inspect` and `rm` are passed over,
  // so the message comes from `run`.
  process.env.PATH = mkdtempSync(join(tmpdir(), 'kelvo-empty-'));
  await expect(new DockerComputer(SETTINGS).exec('true', { timeoutMs: 1000 })).rejects.toThrow(
    "Docker couldn't start the workspace: spawn docker ENOENT",
  );
});
