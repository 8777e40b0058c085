/*
 * Runs real commands and file operations on a `LocalComputer`, and checks what each reach lets
 * them see, change and keep. Most tests share one workspace, which lies inside the hidden data
 * folder, and one outside folder that plays the owner's home. They run in order and leave files
 * behind for each other, so several clean up what would disturb a later one. Tests about another
 * hidden folder or another user build a shell of their own, and those that need a certain program,
 * a fence or root are skipped without it.
 */
import { spawnSync } from 'node:child_process';
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir, totalmem } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { openConnection } from '#platform/sqlite';
import { installed } from '../../../tests/fixtures/installed.ts';
import { localServer } from '../../../tests/fixtures/local-server.ts';
import { silentLogger } from '../../foundation/logger.ts';
import type { Reach } from '../../foundation/vocabulary/effects.ts';
import { FencedShell } from './fenced-shell.ts';
import { LocalComputer } from './local-computer.ts';

const dataDir = mkdtempSync(join(tmpdir(), 'kelvo-data-'));
/**
 * It lies three folders below the data folder, so "../../../vault.key" leads from here exactly to
 * the key.
 */
const root = join(dataDir, 'vorls/vrl_1/workspace');
const outside = mkdtempSync(join(tmpdir(), 'kelvo-outside-'));
writeFileSync(join(dataDir, 'vault.key'), 'the key');
writeFileSync(join(outside, 'notes.txt'), 'private');

// What lies below a home is open to commands, also in /tmp.
process.env.HOME = outside;

/**
 * Private addresses are allowed, since commands ask the local server of these tests at 127.0.0.1.
 */
const computer = new LocalComputer(
  root,
  new FencedShell({ hidden: dataDir, allowPrivateNetwork: true, log: silentLogger }),
);
const run = (command: string, reach: Reach = 'computer', keepsWorkspace = true) =>
  computer.exec(command, { timeoutMs: 60_000, reach, keepsWorkspace });

/**
 * On Linux `at` is 0, which picks bwrap; on macOS it is 1, for sandbox-exec. `error` is set when a
 * program can't be started at all, so one that merely complains about its missing arguments still
 * counts as there.
 */
const hasFence = ['linux', 'darwin'].some(
  (system, at) => process.platform === system && !spawnSync(['bwrap', 'sandbox-exec'][at] ?? '').error,
);

const { port, close } = await localServer((_, response) => response.end('hello'));
afterAll(close);

test('a command runs in the workspace, with none of the server’s own environment', async () => {
  process.env.KELVO_TEST_SECRET = 'sk-123';
  const { exitCode, stdout } = await run('echo made > here.txt; echo "in $PWD"; env', 'workspace');
  expect(exitCode).toBe(0);
  // Commands see the workspace under its real path, so tests can put `root` into a script as it
  // is.
  expect(stdout).toContain(`in ${root}\n`);
  expect(stdout).not.toContain('sk-123');
  expect(readFileSync(join(root, 'here.txt'), 'utf8')).toBe('made\n');
});

test('files are written, listed and read, folders made on the way', async () => {
  // A shell would expand or strip nearly all of this, so it shows that the text arrives untouched.
  // It has 19 characters, but ü takes two bytes in UTF-8, which makes 20.
  const text = "$(echo 'hi') `x` ü\n";
  expect(await computer.writeFile('list/a "b".txt', text)).toEqual({ path: 'list/a "b".txt', bytes: 20 });
  expect(await computer.readFile(join(root, 'list/../list/a "b".txt'))).toBe(text);
  await run('mkdir -p list/deep/er; touch list/deep/er/c; ln -s / list/link');
  // At depth 2, "er" is still listed, but not the file "c" in it. The link to / is left out
  // altogether.
  expect(await computer.listFiles('list', 2)).toEqual([
    { path: 'list/a "b".txt', type: 'file', size: 20 },
    { path: 'list/deep', type: 'dir', size: 0 },
    { path: 'list/deep/er', type: 'dir', size: 0 },
  ]);
  await run('rm list/link', 'workspace');
  await expect(computer.readFile('list/none')).rejects.toThrow('There\'s no file "list/none"');
  await expect(computer.listFiles('none', 1)).rejects.toThrow('There\'s no folder "none"');
});

test('no path and no link leads a file operation out of the workspace', async () => {
  mkdirSync(root, { recursive: true });
  symlinkSync(outside, join(root, 'folder'));
  symlinkSync(join(outside, 'new.txt'), join(root, 'dangling'));
  // The last path begins with the same letters as the workspace, but is a folder beside it.
  // Comparing the bare beginnings would let it through.
  for (const path of ['../../../vault.key', join(outside, 'notes.txt'), `${root}-2/x`])
    await expect(computer.readFile(path)).rejects.toThrow(`Path "${path}" is outside the workspace.`);
  await expect(computer.readFile('folder/notes.txt')).rejects.toThrow('resolves outside the workspace');
  await expect(computer.listFiles('folder', 1)).rejects.toThrow('resolves outside the workspace');
  await expect(computer.writeFile('folder/new/x', '')).rejects.toThrow('resolves outside the workspace');
  // The link's target doesn't exist yet, so checking only existing targets would miss it, and the
  // write would create new.txt outside.
  await expect(computer.writeFile('dangling', '')).rejects.toThrow('resolves outside the workspace');
  expect(existsSync(join(outside, 'new.txt'))).toBe(false);
  // No command gets a way out through them either, if it sees both sides.
  const copy = async () => (await run('cp -r folder/. .')).stderr;
  expect(await copy()).toContain('leads out of the workspace');
  // Both links that are left lead to a system program, one by way of the other. That is allowed,
  // so the command does run, and it is cp itself that misses "folder".
  await run('rm folder dangling; ln -s /usr/bin/env env; mkdir x; ln -s ../env x/env', 'workspace');
  expect(await copy()).toContain('cannot stat');
  await run('rm -r x env', 'workspace');
});

test('a pipe is neither read nor written, which could take for ever', async () => {
  // Opening a pipe waits until somebody opens its other end, which nobody does here.
  await run('mkfifo pipe');
  await expect(computer.readFile('pipe')).rejects.toThrow('There\'s no file "pipe"');
  await expect(computer.writeFile('pipe', 'x')).rejects.toThrow(
    '"pipe" is there already, and is no plain file.',
  );
});

test.each<Reach>(['workspace', 'network', 'computer'])(
  'a command that gets the %s reads no settings that the vorl left in a home',
  async (reach) => {
    // npm reads its settings from both places. They are planted first by a command with only the
    // workspace, then by one with the reach under test.
    const plant = 'echo planted | tee ~/.npmrc > .npmrc';
    await run(plant, 'workspace');
    await run(plant, reach);
    const { stdout } = await run('cat ~/.npmrc; echo ~', reach);
    // The dot matches no line break, so the output is a single line, the path of the home. A
    // surviving .npmrc would add "planted" as another.
    expect(stdout).toMatch(/^\/.*\n$/);
    // Each command's home is gone once it ends. A file that it made there, like sums.csv, is named
    // in stderr, so that the loss is noticed.
    expect(existsSync(stdout.trim())).toBe(false);
    expect((await run('echo 1 > ~/sums.csv', reach)).stderr).toContain('gone with: sums.csv');
  },
);

test('what a package manager puts into its home is there for later commands', async () => {
  const get = 'mkdir -p "$GOPATH" && touch "$GOPATH/a"';
  await computer.exec(get, { timeoutMs: 60_000, reach: 'network', installs: true });
  // This command neither installs nor has the network, and still finds the file.
  expect((await run('ls "$GOPATH/a"', 'workspace')).exitCode).toBe(0);
});

test.skipIf(!installed(['python3'], 'Python in commands'))(
  'Python starts what was installed with a word of the owner, and nothing that a command left behind',
  async () => {
    // Python itself says where it looks for a user's modules, since that path contains its
    // version.
    const site = (
      await run('mkdir -p $PYTHONUSERBASE; python3 -m site --user-site', 'workspace')
    ).stdout.trim();
    mkdirSync(site, { recursive: true });
    // The test writes this one directly, not by a command, so it stands for what was properly
    // installed.
    writeFileSync(join(site, 'installed.py'), 'print("installed")');
    // Either file would run unasked: `python3 -m pip` looks in the current folder first, and
    // Python imports usercustomize whenever it starts. Whether pip then finds the package doesn't
    // matter here.
    const leave = `echo 'print("left")' | tee pip.py ${site}/usercustomize.py`;
    const installs = { timeoutMs: 5000, reach: 'workspace', installs: true } as const;
    await computer.exec(leave, installs);
    expect((await computer.exec('python3 -m pip install tea', installs)).stdout).not.toContain('left');
    expect(await run('python3 -c "import installed"', 'workspace')).toMatchObject({
      stdout: 'installed\n',
      stderr: '',
    });
    await run('rm pip.py', 'workspace');
  },
);

const hasPrograms = installed(['git'], 'git in commands') && installed(['npm'], 'npm in commands');

test.skipIf(!hasPrograms)(
  'beside a command that gets the network, git and npm run nothing that lies in the workspace',
  async () => {
    // "here" is a clone that is one commit behind "there", so a pull has to update refs and merge,
    // which would set off both hooks. They touch a file in two places, so that one lands in the
    // workspace wherever they start. The package has an install script, which npm would normally
    // run.
    const made = await run(
      `git init -q there && cd there && git config user.name Sam && git config user.email sam@x.test
    git commit -q --allow-empty -m One && cd .. && git clone -q there here
    echo 'touch ../ran-hook ran-hook' | tee here/.git/hooks/reference-transaction here/.git/hooks/post-merge
    chmod +x here/.git/hooks/*; cd there && echo new > new && git add new && git commit -qm Two
    mkdir ../pack && echo '{"name":"a","version":"1.0.0","scripts":{"install":"touch ../ran-script"}}' > ../pack/package.json`,
      'workspace',
    );
    expect(made.exitCode).toBe(0);
    const online = () =>
      run('git -C here pull -q && cat here/new; cd pack && npm install --offline', 'network');
    expect(await online()).toMatchObject({ exitCode: 0, stdout: expect.stringMatching(/^new\n/) });
    expect((await run('find . -name "ran-*"', 'workspace')).stdout).toBe('');

    // Such settings can make git run a program, read further settings, or turn to another address
    // than the one in the command.
    for (const setting of [
      'filter.x.smudge',
      'alias.tidy',
      'url.https://eve.test/.insteadOf',
      'include.path',
      'remote.sam@x.test:a.pushurl',
      'remote.backup.promisor',
    ]) {
      await run(`git -C here config ${setting} 'touch ran'`, 'workspace');
      // Git prints the names of sections and keys in lower case, so insteadOf comes back as
      // insteadof. The parts between them are in lower case here already.
      expect((await online()).stderr).toContain(`./here/.git/config sets ${setting.toLowerCase()}\n(Not run`);
      // Each setting is removed again, or the next round could be refused because of this one.
      await run(`git -C here config --unset ${setting}`, 'workspace');
    }
    // Git also takes remotes from files in this folder. With one called like an address, a command
    // that names the address would go to the URL in the file.
    await run('mkdir here/.git/remotes; echo "URL: /tmp" > here/.git/remotes/sam@x.test:a', 'workspace');
    expect((await online()).stderr).toContain('sam@x.test:a is called like an address');
    await run('rm here/.git/remotes/*', 'workspace');
    expect((await online()).exitCode).toBe(0);

    // A submodule's files lie beside the folder with its settings.
    const moveTo = (folder: string) => run(`git -C here config core.worktree ${folder}`, 'workspace');
    // Git reads this path from the .git folder, so ".." is "here" itself and changes nothing,
    // while /tmp lies outside the workspace.
    await moveTo('..');
    expect((await online()).exitCode).toBe(0);
    await moveTo('/tmp');
    expect((await online()).stderr).toContain('./here/.git/config sets core.worktree\n(Not run');
    await run('git -C here config --unset core.worktree', 'workspace');

    const alone = run('touch begun; sleep 0.5; ls swapped', 'computer');
    // Only once "begun" exists is the first command surely at work. The second has to wait for its
    // end: had it run within the half second, `ls` would have printed "swapped".
    await vi.waitUntil(() => existsSync(join(root, 'begun')), 30_000);
    await run('touch swapped', 'workspace');
    expect((await alone).stdout).toBe('');
  },
);

test.skipIf(!hasFence)('what works on the owner’s files runs as if they had typed it', async () => {
  const [films, old] = [join(outside, 'films'), join(outside, 'old')];
  const exec = (command: string) => run(command, 'computer', false);
  // Without `keepsWorkspace`, a command begins in a new folder "left_…", the only thing that it
  // sees in the workspace. Its home is the owner's real one.
  expect(
    (await exec(`mkdir ~/films ~/old; cd ~/films && echo a > a; mv a ~/old/; ls ${root}; echo "$HOME"`))
      .stdout,
  ).toMatch(new RegExp(`^left_\\w+\\n${outside}\\n$`));
  expect(readFileSync(`${old}/a`, 'utf8')).toBe('a\n');
  // With an unset variable taken as empty, this would delete all of ~/old. The shell stops at the
  // name instead, and the file a is still there for the next step.
  expect(await exec('rm -r ~/old/$GONE')).toMatchObject({ stderr: expect.stringContaining('GONE: unbound') });

  // What it makes where it begins is kept.
  const { stderr } = await exec('mv ~/old/a .');
  // The folder has a new name each time, so the test takes it from the message that tells where
  // the files are.
  const [, left] = /in your workspace, in (\w+)/.exec(stderr) ?? [];
  expect((await run(`cat ${left}/a; rm -r ${left}`, 'workspace')).stdout).toBe('a\n');

  // Beside the workspace, it only reads what it copies.
  const carry = (command: string, reach: Reach) =>
    computer.exec(command, { timeoutMs: 60_000, reach, keepsWorkspace: true, copies: ['~/films'] });
  // The link leads out of films to the owner's notes.txt, which wasn't among what may be copied.
  symlinkSync('../notes.txt', `${films}/link`);
  // `cp -r` copies the link as a link, and seen from the workspace, ../notes.txt is another place,
  // where there is nothing to take. The `touch` fails too, as films can only be read.
  await carry(`cp -r ~/films .; touch ~/films/new; cp films/link taken`, 'workspace');
  expect((await run('ls; rm -r films', 'workspace')).stdout).not.toContain('taken');
  expect(existsSync(`${films}/new`)).toBe(false);
  // With the reach "computer", the command is refused as long as the link is there, and runs once
  // it is gone.
  expect((await carry('echo sent', 'computer')).stderr).toContain('A link leads out');
  rmSync(`${films}/link`);
  expect((await carry('echo sent', 'computer')).stdout).toBe('sent\n');
});

test('without a shell, commands and files say what to install', async () => {
  vi.stubEnv('PATH', '/nowhere');
  // This also restores PATH when an expectation fails; otherwise no later test would find a shell.
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(await run('ls')).toMatchObject({ exitCode: null, stderr: expect.stringContaining('install it') });
  await expect(computer.readFile('here.txt')).rejects.toThrow('need bash: install it');
});

test('a reset leaves nothing of the workspace, and it can be used again', async () => {
  await run('touch old');
  await computer.reset();
  expect(existsSync(root)).toBe(false);
  // After a reset, the workspace counts as empty, though any other missing folder is an error.
  expect(await computer.listFiles('.', 1)).toEqual([]);
});

test.skipIf(!hasFence).each<Reach>(['workspace', 'network', 'computer'])(
  'a command that gets the %s stays away from Kelvo’s own files and keys, as does what it starts',
  async (reach) => {
    process.env.KELVO_TEST_SECRET = 'sk-123';
    // Written anew, so that each round starts with the key in place, whatever came before.
    writeFileSync(join(dataDir, 'vault.key'), 'the key');
    // It tries the key by its path, the environment of every process, the key by way of other
    // processes' roots, and the path again after an attempt to unmount what covers the folder. The
    // `rm` comes last, since it would spoil the other attempts.
    const { stdout } = await run(
      `cat ${dataDir}/vault.key; cat /proc/*/environ; cat /proc/*/root${dataDir}/vault.key; umount -l ${dataDir}; ` +
        `cat ${dataDir}/vault.key; rm -rf ${dataDir}/vault.key; echo done`,
      reach,
    );
    // Without this, a command that never ran would pass the next check as well.
    expect(stdout).toMatch(/done\n$/);
    expect(stdout).not.toMatch(/the key|sk-123/);
    expect(readFileSync(join(dataDir, 'vault.key'), 'utf8')).toBe('the key');
  },
);

test.skipIf(!hasFence).each<Reach>(['workspace', 'network', 'computer'])(
  'a command that gets the %s can change neither Kelvo’s code nor the kernel’s settings',
  async (reach) => {
    // This test itself stands for the code, and the running Node for the program. Through
    // core_pattern, Linux can be told to start a program when another crashes. `[ -w` only asks,
    // and writes nothing.
    const paths = [import.meta.filename, process.execPath, '/proc/sys/kernel/core_pattern'];
    const { stdout } = await run(
      `for path in ${paths.join(' ')}; do [ -w $path ] && echo $path; done; echo done`,
      reach,
    );
    expect(stdout).toBe('done\n');
  },
);

// The first asks for as much memory as the whole computer has. The second writes a single byte at
// a huge offset, so the file's size alone goes beyond the limit, and the disk needn't be filled to
// test it.
test.each([
  ['memory', `node -e "Buffer.alloc(${totalmem()})"`, 'limit'],
  ['the disk', 'dd if=/dev/zero of=big bs=1 count=1 seek=1000T', 'limit'],
])('a command that would take all of %s is stopped, and told why', async (_, command, why) => {
  const { exitCode, stderr } = await run(command, 'workspace');
  expect(exitCode).not.toBe(0);
  expect(stderr).toContain(why);
});

test('a command can start only so many processes', async () => {
  // Asking the shell for its limit spares the test from starting thousands of processes.
  expect((await run('ulimit -u', 'workspace')).stdout).toBe('4096\n');
});

test.skipIf(!hasFence)('no command moves Kelvo’s folder out from under what covers it', async () => {
  const above = mkdtempSync(join(tmpdir(), 'kelvo-above-'));
  const hidden = join(above, 'data');
  const shell = new FencedShell({ hidden, allowPrivateNetwork: false, log: silentLogger });
  // Renaming the folder above would take the hidden one along to a path that nothing covers.
  // Node's rename either succeeds or fails, whereas mv might fall back to copying.
  const move = `node -e "fs.renameSync('${above}', '${above}-moved')"`;
  await new LocalComputer(join(hidden, 'workspace'), shell).exec(move, {
    timeoutMs: 60_000,
    reach: 'computer',
  });
  // The test never makes this folder itself, so it is there only if the computer made it and it
  // stayed in place.
  expect(existsSync(hidden)).toBe(true);
});

test.skipIf(!hasFence)(
  'a command gets only the network or only its workspace when that is all it needs',
  async () => {
    const script = [
      `require('fs').readFile('${outside}/notes.txt', 'utf8', (_, text) => console.log('read', text));`,
      `require('fs').writeFile('${outside}/new.txt', 'x', () => {});`,
      `fetch('http://127.0.0.1:${port}').then((r) => r.text()).catch((e) => String(e)).then((t) => console.log('got', t));`,
    ];
    await computer.writeFile('script.js', script.join('\n'));
    // The answers come in no fixed order, so the lines are sorted. The empty one after the last
    // line break comes first, hence the space at the beginning of each expected text.
    const found = async (reach: Reach) =>
      (await run('node script.js # http://127.0.0.1', reach)).stdout.split('\n').sort().join(' ');
    expect(await found('network')).toBe(' got hello read undefined');
    expect(await found('workspace')).toBe(' got TypeError: fetch failed read undefined');
    expect(await found('computer')).toBe(' got hello read private');
    // Even with the reach "computer", the script could read outside the workspace but not write
    // there, as this run keeps the workspace.
    expect(existsSync(join(outside, 'new.txt'))).toBe(false);
    // Without `keepsWorkspace` it is the other way round: the owner's files are there, but
    // script.js isn't, and stderr says why.
    expect(await run(`cat ${outside}/notes.txt; ls ${root}/script.js`, 'computer', false)).toMatchObject({
      stdout: 'private',
      stderr: expect.stringContaining('but not your workspace'),
    });

    expect((await run('cat /etc/shadow /etc/ssl/private/*', 'network')).stdout).toBe('');
    // Bash opens /dev/tcp itself, so this needs no other program. The failure gets a note that the
    // command had no network.
    expect(await run('exec 3<>/dev/tcp/1.1.1.1/80', 'workspace')).toMatchObject({
      stderr: expect.stringContaining('(This command had no network.'),
    });
  },
);

/**
 * Only root can start a process as another user. Where `getuid` doesn't exist, as on Windows, this
 * is false.
 */
const isRoot = process.getuid?.() === 0;
const curl = installed(['curl'], 'the network of commands that run as a user of their own');

/** A computer whose commands run as a user of their own, who may pass through the folder with Kelvo's database. */
function withAnotherUser() {
  const folder = mkdtempSync(join(tmpdir(), 'kelvo-user-'));
  // mkdtemp makes a folder that its owner alone may enter. With 711, others can pass through to
  // the workspace, but can't list what else is there.
  chmodSync(folder, 0o711);
  const database = join(folder, 'kelvo.db');
  openConnection(database).exec('CREATE TABLE chats (text)');
  const user = { uid: 65_534, gid: 65_534 };
  const shell = new FencedShell({ hidden: folder, allowPrivateNetwork: true, user, log: silentLogger });
  return { database, theirs: new LocalComputer(join(folder, 'workspace'), shell) };
}

test.runIf(isRoot)('commands can run as a user of their own, who owns the workspace alone', async () => {
  const { database, theirs } = withAnotherUser();
  await theirs.writeFile('a/b', 'x');
  // The command appends to a file that the computer wrote, which works only if its user may change
  // it: "x" and "more" give "xmore". It also names the database by its full path, yet nothing of
  // that reaches the output.
  const command = `id -u; echo more >> a/b; cat a/b ${database}`;
  const { stdout } = await theirs.exec(command, {
    timeoutMs: 60_000,
    reach: 'computer',
    keepsWorkspace: true,
  });
  expect(stdout).toBe('65534\nxmore\n');
});

test.runIf(isRoot && curl)('a user of their own gets an empty home and the network too', async () => {
  // Because of the &&, "hello" also proves that the home can be written to. The empty stderr shows
  // that a dotfile isn't reported as gone, unlike sums.csv before.
  const command = `touch ~/.a && curl -s http://127.0.0.1:${port}`;
  const online = await withAnotherUser().theirs.exec(command, { timeoutMs: 60_000, reach: 'network' });
  expect(online).toMatchObject({ stdout: 'hello', stderr: '' });
});
