import { execSync } from 'node:child_process';
import { mkdirSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { installed } from '../../../tests/fixtures/installed.ts';
import { silentLogger } from '../../foundation/logger.ts';
import { FencedShell } from './fenced-shell.ts';
import { sshFor } from './git-over-ssh.ts';

/** An ssh that leads to a folder, with the owner's repositories. */
const server = vi.hoisted(() => {
  // Vitest runs this before the imports, so it has to fetch the built-in modules itself.
  const { mkdtempSync, writeFileSync } = process.getBuiltinModule('node:fs');
  const folder = mkdtempSync(`${process.getBuiltinModule('node:os').tmpdir()}/kelvo-ssh-`);
  writeFileSync(`${folder}/ssh`, `#!/bin/bash\ncd ${folder} && eval "\${@: -1}"\n`, { mode: 0o755 });
  process.env.PATH = `${folder}:${process.env.PATH}`;
  return folder;
});

test.skipIf(!installed(['bwrap'], "git's way to a repository by SSH"))(
  'git reaches by SSH the repository that stands in the command, and no other',
  async () => {
    // main is checked out in these repositories, and by default git refuses a push to such a
    // branch.
    for (const name of ['blog', 'diary'])
      execSync(
        `git init -q -b main ${name} && cd ${name} && git config receive.denyCurrentBranch ignore &&
        git -c user.name=a -c user.email=a@x.test commit -q --allow-empty -m ${name}`,
        { cwd: server },
      );
    const hidden = mkdtempSync(join(tmpdir(), 'kelvo-git-'));
    const workspace = join(hidden, 'workspace');
    mkdirSync(workspace);
    const shell = new FencedShell({ hidden, allowPrivateNetwork: false, log: silentLogger });
    const run = (script: string) =>
      shell.run(script, { workspace, packages: `${hidden}/p`, reach: 'network', timeoutMs: 60_000 });

    const change = 'git -c user.name=a -c user.email=a@x.test commit -q --allow-empty -m More';
    expect(await run(`git clone -q git@x.test:blog && cd blog && ${change}`)).toMatchObject({ exitCode: 0 });
    // A push needs a command of its own: joined to the clone, it would no longer match `PUSHES`,
    // which allows only "cd" before it.
    expect(await run('cd blog && git push -q git@x.test:blog main')).toMatchObject({ exitCode: 0 });
    expect(execSync('git log --format=%s', { cwd: `${server}/blog`, encoding: 'utf8' })).toBe('More\nblog\n');

    // Git asks for diary, but the only whole address in the command is blog's, in the comment. So
    // the clone is refused, and `ls` shows just blog.
    const other = await run('host=x.test; git clone -q git@$host:diary; ls # git@x.test:blog');
    expect(other).toMatchObject({
      stdout: 'blog\n',
      stderr: expect.stringContaining('By SSH, git gets only to'),
    });
  },
);

// An address counts only as a whole word, so a/b-public doesn't open a/b.
test.each([
  ["-o SendEnv=GIT_PROTOCOL git@x.test git-upload-pack 'a/b'", 'git pull git@x.test:a/b', true],
  ["-p 22 git@x.test git-upload-pack '/a/b'", 'git clone ssh://git@x.test:22/a/b', true],
  ["git@x.test git-upload-pack 'a/b'", 'git pull git@x.test:a/b-public', false],
  ["git@x.test git-receive-pack 'a/b'", 'cd b && git push git@x.test:a/b main', true],
  ["git@x.test git-receive-pack 'a/b'", 'git pull git@x.test:a/b && sh push.sh', false],
  ["-oProxyCommand=a git@x.test git-upload-pack 'a/b'", 'git pull git@x.test:a/b', false],
  ["git@x.test git-upload-pack 'a/b'; ls", 'git pull git@x.test:a/b', false],
  ['git@x.test ls', 'git pull git@x.test:a/b', false],
])('whether %j is open to %j: %s', (call, command, isOpen) => {
  expect(sshFor(call, command) !== null).toBe(isOpen);
});
