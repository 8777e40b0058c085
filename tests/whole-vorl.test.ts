// A vorl that has everything: mail, an inbox, an app, a folder, files, a browser, a workspace, WhatsApp, a group.

import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { draftsFromConfig } from '../core/apps/manifests.ts';
import { conversationFrame } from '../core/brains/chat/chat-frame.ts';
import { taskFrame } from '../core/brains/projects/project-session.ts';
import { connectNote } from '../core/brains/prompts/connect-notes.ts';
import { FakeMail } from '../core/channels/mail/transports/fake-mail.fixture.ts';
import { slackApi, socketMode } from '../core/channels/slack/slack-api.ts';
import { SlackChannel } from '../core/channels/slack/slack-channel.ts';
import { AttachmentStore } from '../core/files/attachments.ts';
import { MINUTE_MS } from '../core/foundation/clock.ts';
import { silentLogger as log } from '../core/foundation/logger.ts';
import { WEB_ADDRESSES } from '../core/foundation/runtime-config.ts';
import { openStore, type Store } from '../core/foundation/storage/store.ts';
import type { JsonObject } from '../core/foundation/vocabulary/records.ts';
import { ScriptedProvider } from '../core/models/scripted-provider.ts';
import type { VorlRuntime } from '../core/runtime/runtime.ts';
import { hasMet } from '../core/tools/policy/known-people.fixture.ts';
import { BrowserPool } from '../core/web/browser/browser-pool.ts';
import { FencedShell } from '../core/web/computers/fenced-shell.ts';
import { LocalComputer } from '../core/web/computers/local-computer.ts';
import { EXAMPLE_APP } from './fixtures/example-app.ts';
import { testRuntime } from './fixtures/test-runtime.ts';
import { chromiumPath } from './page/chromium.ts';
import { APP_TOKEN, BOT_TOKEN, startSlack } from './stand-ins/slack.ts';
import { whatsappLookAlike } from './stand-ins/whatsapp.ts';

const SAM = 'sam@fastmail.com';

type Call = [name: string, input: JsonObject];

async function vorlWithEverything() {
  // Links in the temporary path are resolved, so that this path equals the one that programs
  // report.
  const home = realpathSync(mkdtempSync(join(tmpdir(), 'kelvo-home-')));
  // The data folder and the shared papers lie side by side under one home. Removing a vorl must
  // empty the one and leave the other alone.
  const dataDir = join(home, 'kelvo', 'data');
  const papers = join(home, 'Papers');
  for (const folder of [dataDir, papers]) mkdirSync(folder, { recursive: true });
  writeFileSync(join(papers, 'lease.txt'), 'Signed.');
  vi.stubEnv('HOME', home);
  const site = await whatsappLookAlike();
  site.looks({ chats: [{ name: 'Bob', unread: 1, messages: ['Hi'] }] });

  /** What the brain calls at its next step in a chat or project; after that it only talks. */
  const nextCalls: Call[] = [];
  // The first request that offers tools takes the whole queue, so all queued calls are made in one
  // step. Requests without tools get plain text and leave the queue as it is.
  const brain = new ScriptedProvider({
    handler: ({ tools }) => {
      const calls = tools.length > 0 ? nextCalls.splice(0) : [];
      return calls.length > 0
        ? { toolCalls: calls.map(([name, input]) => ({ name, input })) }
        : { text: 'There you are.' };
    },
  });
  const store = openStore(':memory:');
  const shell = new FencedShell({ hidden: dataDir, allowPrivateNetwork: false, log });
  const attachments = new AttachmentStore({ store, dataDir });
  const webAddresses = { ...WEB_ADDRESSES, whatsapp: `${site.url}/` };
  const kelvo = testRuntime({
    brain,
    store,
    attachments,
    config: { dataDir, allowPrivateNetwork: true, webAddresses },
    browser: new BrowserPool({ dataDir, log, executablePath: chromiumPath, allowPrivateNetwork: true }),
    // Workspaces lie inside the data folder, so the deletion test sees their files when it lists
    // that folder.
    computerFactory: (id) => new LocalComputer(join(dataDir, 'vorls', id, 'workspace'), shell),
  });
  const { runtime, owner, vorl, clock } = kelvo;
  // The runtime stops first, since its browser may still be on the site and its programs may still
  // write to the home. The folder goes last, with retries for files that are slow to be released.
  onTestFinished(async () => {
    await runtime.lifecycle.stop();
    await site[Symbol.asyncDispose]();
    vi.unstubAllEnvs();
    rmSync(home, { recursive: true, maxRetries: 5 });
  });

  const post = new FakeMail(() => clock.now());
  // Set before the account is added, so that adding it already goes to the fake mailbox.
  runtime.mail.accounts.setTransport(post.factory);
  await runtime.mail.accounts.add(vorl.id, { address: SAM, password: 'secret-1' });
  await runtime.sharedFolders.addGrant(vorl.id, papers, 'readwrite');
  runtime.whatsapp.setEnabled(vorl.id, true, true);
  // The data folder among its arguments tells this app from those of other tests.
  const drafts = draftsFromConfig(
    { command: process.execPath, args: [EXAMPLE_APP, 'stdio', dataDir] },
    'demo',
  );
  for (const { id } of runtime.plugins.install(vorl.id, drafts)) await runtime.plugins.connect(vorl.id, id);
  const mo = runtime.vorls.create(owner.id, { vorlName: 'Mo' });
  const group = runtime.groups.create(owner.id, [vorl.id, mo.id]);

  return { ...kelvo, attachments, dataDir, papers, site, box: post.box(SAM), nextCalls, mo, group };
}

describe.skipIf(!chromiumPath)('a vorl that has everything', { timeout: 240_000 }, () => {
  test('is offered every tool that its prompts name', async () => {
    const { runtime, context, brain, vorl, group, addTask } = await vorlWithEverything();
    // Must be the first thing that asks the brain, because the group's frame is read below from
    // requests[0].
    runtime.groups.send(group.id, 'Hello');
    await runtime.lifecycle.idle();
    const chat = await conversationFrame(context, vorl);
    const asked = { ownerTexts: ['Text Bob, and check my email'], recent: [], canSignIn: true, webmail: [] };
    // Builds the notes for both states, connected and not, so that the tools named in either are
    // checked.
    const connectNotes = [true, false].map((isReady) =>
      connectNote({
        ...asked,
        whatsapp: { on: true, state: isReady ? 'signed_in' : 'not_signed_in' },
        emailConnected: isReady,
        emailReadable: isReady,
      }),
    );
    // The chat and project frames are built directly. The group's is the request that the brain
    // really received.
    const frames = {
      chat: { ...chat, system: [chat.system, ...connectNotes, context.relay.note(vorl.id)].join('\n') },
      group: brain.requests[0] ?? expect.fail('Nobody answered.'),
      project: await taskFrame(context, addTask(), vorl),
      research: await taskFrame(
        context,
        addTask({ id: 'task_2', origin: 'proactive', mode: 'background' }),
        vorl,
      ),
    };
    // Switched on only after the other frames are built, so it shapes just the short chat.
    runtime.shortMode.set(true);
    const shortChat = await conversationFrame(context, vorl);

    for (const [where, { system, tools }] of Object.entries({ ...frames, shortChat })) {
      const told = [system, ...tools.map(({ description }) => description)].join('\n');
      // Finds lower-case words joined by underscores, such as files_read or set_alarm, so ordinary
      // prose is not taken for a tool.
      const named = told.match(/\b[a-z]+(?:_[a-z]+)+\b/g) ?? [];
      // Prompts write parameters in the same style as tools, so the names of input properties
      // count as offered too.
      const offered = tools.flatMap(({ name, inputSchema }) => [
        name,
        ...Object.keys(inputSchema.properties ?? {}),
      ]);
      // The frame's name stands on both sides, so that a failure tells which prompt named what.
      expect([where, named.filter((name) => !offered.includes(name))]).toEqual([where, []]);
    }
  });

  // Fills the store, the disk and the process list, proves that they are filled, and only then
  // deletes the vorl and looks for what is left.
  test('leaves nothing behind when it is deleted in the middle of its work', async () => {
    const kelvo = await vorlWithEverything();
    const { runtime, store, clock, vorl, mo, group, dataDir, nextCalls, send } = kelvo;
    const { id } = vorl;
    // Connected before any work begins, so that cards from all of it can reach Slack.
    const slack = await inSlack(runtime);
    // Returns as soon as the brain has taken the calls, not when they are done. The caller decides
    // whether to wait for idle or to go on while they run.
    const startProject = async (...calls: Call[]) => {
      nextCalls.push(...calls);
      const trigger = runtime.triggers.create(id, { title: 'Letters', instructions: 'See to it' });
      runtime.triggers.fire(trigger.id, trigger.secret, 'A letter came');
      await expect.poll(() => nextCalls).toEqual([]);
    };

    runtime.play.setEnabled(true);
    runtime.inbox.updateSettings(id, { enabled: true, quietHours: null });
    runtime.vault.put({ vorlId: id, name: 'Key', kind: 'token', value: 'hunter2-very-secret' });
    runtime.rules.add(id, { tool: 'fetch_url', level: 'never' });
    runtime.learning.lessons.add(id, 'They like short answers in the morning.');
    const file = await kelvo.attachments.add(id, { name: 'a.txt', bytes: Buffer.from('A'), source: 'owner' });
    runtime.writing.postMessage({ vorlId: id, role: 'owner', text: 'We rent a flat.' });
    // All six calls are made in answer to the one message sent below, and each leaves its traces
    // in another part of the vorl.
    nextCalls.push(
      ['remember', { kind: 'fact', content: 'They rent a flat' }],
      ['set_alarm', { label: 'Tea', schedule: { kind: 'cron', expr: '0 17 * * *' } }],
      ['mail_send', { to: ['kim@friends.test'], subject: 'Lease', body: 'Signed.' }],
      ['files_read', { path: 'Papers/lease.txt' }],
      ['whatsapp_unread', {}],
      ['contact_vorl', { to: 'Mo', message: 'The lease is signed.' }],
    );
    // Makes Kim someone the vorl knows before it is told to write to that address.
    hasMet(store, vorl, { kim: 'kim@friends.test' });
    send('Tell kim@friends.test that the lease is signed', { attachments: [file.id] });
    await runtime.lifecycle.idle(120_000);
    runtime.groups.send(group.id, 'Hello, you two');
    await runtime.lifecycle.idle();
    runtime.writing.markRead(id);
    runtime.reactions.giveFeedback(id, { rating: 1 });

    // The project hands in a document, puts a question to the owner and tries a command that needs
    // the network, so that its removal also has to deal with unfinished business.
    await startProject(
      ['browser_open', { url: kelvo.site.url }],
      ['write_file', { path: 'draft.txt', content: 'Dear Kim' }],
      [
        'hand_in',
        { title: 'Letter', summary: 'To Kim', body: 'Dear Kim, the lease is signed, and all is well.' },
      ],
      ['ask_owner', { question: 'Shall it go out?' }],
      ['run_command', { command: 'curl https://friends.test' }],
    );
    await runtime.lifecycle.idle(120_000);
    // Three rounds of 20 minutes move the test clock on by an hour, with a new urgent mail before
    // each, so that timed looks at the inbox find something.
    for (let look = 0; look < 3; look++) {
      kelvo.box.deliver({ from: 'ana@friends.test', subject: 'Urgent: the deadline is near' });
      clock.advance(20 * MINUTE_MS);
      await runtime.lifecycle.idle(120_000);
    }
    // The process id becomes the fraction of the seconds: with id 4321 the command is "sleep
    // 600.4321", which ps can tell from any other sleep. It outlasts the test's time limit, so
    // waiting for idle here would not end in time.
    await startProject(['run_command', { command: `sleep 600.${process.pid}` }]);
    runtime.calls.open(id);
    await slack.flush();

    // The ww flag keeps ps from cutting long command lines, in which the data folder may stand far
    // to the right.
    const processes = () =>
      execFileSync('ps', ['-eww', '-o', 'args'], { encoding: 'utf8' })
        .split('\n')
        .filter((line) => line.includes(dataDir) || line.startsWith(`sleep 600.${process.pid}`));
    const files = () => readdirSync(dataDir, { recursive: true, encoding: 'utf8' });
    const activity = store.listActivity({ vorlId: id, limit: 100 });
    // A call that failed may have left nothing to delete, and the checks after the removal would
    // then pass without proof.
    expect(activity.filter(({ data }) => data.isError)).toEqual([]);
    // The sleeping command, the example app and the browser must all be seen running first, or
    // their absence later would say nothing.
    for (const program of [/^sleep/m, /server-everything/, /--user-data-dir/]) {
      await expect.poll(() => processes().join('\n')).toMatch(program);
    }
    expect(tablesWith(store, id)).toEqual(
      expect.arrayContaining(['approvals', 'documents', 'inbox_items', 'mail_watches', 'learning_signals']),
    );

    // Subscribed just before the removal, so the list holds none of the events from the work
    // above.
    const told: string[] = [];
    runtime.bus.subscribe((event) => void told.push(event.type));
    await runtime.removal.remove(id);
    // An open page would ask for the lists of a vorl that is gone.
    expect(told).not.toContain('lists.changed');
    // Polled, because a process that was told to end may stay in the list for a moment.
    await expect.poll(processes).toEqual([]);
    // What all vorls' programs start with stays.
    expect(
      files()
        .filter((file) => !file.startsWith('starts'))
        .sort(),
    ).toEqual(['attachments', 'vorls']);
    // The shared folder belongs to the owner, so its file outlives the vorl that could write
    // there.
    expect(readdirSync(kelvo.papers)).toEqual(['lease.txt']);
    // What it cost stays in the books, its letter to Mo in Mo's chat, and that Slack had its cards, so that it gets no other's.
    expect(tablesWith(store, id)).toEqual(['kv', 'messages', 'usage']);

    // With Mo gone too, it shows what was left without the vorl's id on it.
    await runtime.removal.remove(mo.id);
    await runtime.lifecycle.idle();
    // Every string contains the empty text, so this lists each table that still has a row at all.
    expect(tablesWith(store, '').join(' ')).toBe(
      'activity_days kv owners schema_version sparkles sync_state usage',
    );
    // Whom its owner means by a name is theirs.
    expect(store.db.all('SELECT key FROM kv ORDER BY key')).toEqual([
      { key: `people.${kelvo.owner.id}` },
      { key: 'slack.dm' },
      { key: 'slack.dmUser' },
      { key: 'slack.vorl' },
    ]);
  });
});

/** Has the vorls' cards posted to the owner's Slack. */
async function inSlack(runtime: VorlRuntime): Promise<SlackChannel> {
  const slack = await startSlack();
  const options = { base: slack.url };
  const [api, holdSocket] = [slackApi(BOT_TOKEN, options), socketMode(APP_TOKEN, options)];
  const channel = new SlackChannel({ runtime, api, holdSocket, ownerUserId: 'USAM', log });
  // The channel stops before its server closes, so it does not lose the connection while still at
  // work.
  onTestFinished(async () => {
    await channel.stop();
    await slack[Symbol.asyncDispose]();
  });
  channel.start();
  return channel;
}

/** The tables in which the text stands anywhere. */
function tablesWith({ db }: Store, text: string): string[] {
  // Leaves out SQLite's own tables and the shadow tables behind virtual ones. The fixed order lets
  // callers compare the result with a plain list.
  const tables = db.all<{ name: string }>(
    "SELECT name FROM pragma_table_list WHERE schema = 'main' AND type <> 'shadow' AND name NOT LIKE 'sqlite%' ORDER BY name",
  );
  // Each row is searched as JSON, so an id is found in any column, also inside a longer text. A
  // table name cannot be a bound parameter, so it is written into the query.
  return tables
    .map(({ name }) => name)
    .filter((name) => db.all(`SELECT * FROM ${name}`).some((row) => JSON.stringify(row).includes(text)));
}
