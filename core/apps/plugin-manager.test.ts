/*
 * Runs the app manager against real child processes and local HTTP servers, and checks what apps
 * receive, what the owner is told when they fail and which processes are left over. withApps
 * builds a runtime on a data folder of its own and saves one key; its install stores an app as
 * "demo", add also connects it, and use calls a tool under its full name, such as "demo__echo".
 * The tests then read the stored app, the vault, the status in the list or the process ids that
 * the unruly app writes down. Helpers register their own cleanup, so they have to be called while
 * a test is running.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import type { RequestListener } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { EXAMPLE_APP, hostExampleApp } from '../../tests/fixtures/example-app.ts';
import { localServer } from '../../tests/fixtures/local-server.ts';
import { type TestRuntimeOptions, testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { startServer } from '../../tests/server.ts';
import type { JsonObject, Vorl } from '../foundation/vocabulary/records.ts';
import { ToolRegistry } from '../tools/registry.ts';
import { runTool } from '../tools/run-calls.ts';
import type { ToolContext } from '../tools/tool.ts';
import type { Computer } from '../web/computers/computer.ts';
import { draftFromFolder, draftsFromConfig } from './manifests.ts';
import { PluginManager } from './plugin-manager.ts';
import { withSavedKeys } from './saved-keys.ts';

const UNRULY_APP = fileURLToPath(new URL('../../tests/stand-ins/unruly-app.ts', import.meta.url));
const KEY = 'hunter2-very-secret';
/**
 * The backslash keeps the template from filling in the first "${", so saved('Key') is the literal
 * text "${secret:Key}".
 */
const saved = (name: string) => `\${secret:${name}}`;
/**
 * Polls until the assertion holds, for at most 20 seconds, which leaves room within the minute
 * that each test here has. Without an await it would check nothing.
 */
const eventually = <Value>(read: () => Value) => expect.poll(read, { timeout: 20_000 });

function withApps(options?: TestRuntimeOptions) {
  // The data folder comes last in the object, so options can't point two runtimes at the same one.
  const config = { ...options?.config, dataDir: folderWith() };
  const kelvo = testRuntime({ ...options, config });
  const { runtime, vorl, context } = kelvo;
  const { plugins } = runtime;
  // Vitest runs these callbacks in reverse order: the runtime stops first, and the data folder,
  // registered before it, is deleted afterwards.
  onTestFinished(() => runtime.lifecycle.stop());
  const saveKey = (name: string, value: string) =>
    runtime.vault.put({ vorlId: vorl.id, name, kind: 'token', value, internal: true });
  saveKey('Key', KEY);
  // With keysChosen, a reference such as "${secret:Key}" means the key saved under just that name.
  // The test of pasted texts leaves it out, and there the same reference asks for "kites Key"
  // instead.
  const install = (config: JsonObject) =>
    plugins.install(vorl.id, draftsFromConfig(config, 'demo'), { keysChosen: true })[0]?.id ?? '';
  // Looks the tool up as a task would, since an app's tools aren't found for a "conversation".
  // expect.fail throws, so callers get a tool and never undefined.
  const find = async (name: string) =>
    (await runtime.registry.lookup(vorl.id, name, 'task')) ?? expect.fail(`no ${name}`);
  return {
    ...kelvo,
    plugins,
    saveKey,
    install,
    find,
    // A failed connection doesn't reject: the app comes back with the status "error" and a
    // sentence in its error field.
    add: (config: JsonObject) => plugins.connect(vorl.id, install(config)),
    async use(name: string, input: JsonObject = {}) {
      const { signal } = new AbortController();
      const turn = { vorl, task: null, session: 'task', mode: 'active', ownerMessage: null, signal } as const;
      // Through runTool a failure becomes an answer with isError and a content. Calling tool.run
      // directly rejects instead, which the progress test makes use of.
      return runTool(context, await find(name), input, turn, 'call');
    },
  };
}

/**
 * Parent folders are made as needed, so a key of files may be a path like "skills/weekly/.env".
 * Without files the folder is empty.
 */
function folderWith(files: Record<string, string> = {}): string {
  const folder = mkdtempSync(join(tmpdir(), 'kelvo-apps-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), text);
  }
  return folder;
}

/** Started behind a shell, as `npx` would do it. */
function unrulyApp(mood = '') {
  // The file has to exist before any process has started, or started() would throw instead of
  // answering an empty list.
  const pids = join(folderWith({ pids: '' }), 'pids');
  const started = () => readFileSync(pids, 'utf8').split('\n').filter(Boolean);
  // A process that has ended keeps its entry until somebody collects it, but no command line.
  const isRunning = (pid: string) =>
    existsSync(`/proc/${pid}`) && readFileSync(`/proc/${pid}/cmdline`).length > 0;
  // After "-c" and its script, sh takes the next arguments as $0 and $1: here Node and the path of
  // the app. The mood stands unquoted, so an empty one adds no argument. With "; true" the shell
  // has something left to do and stays as the parent, so ending only the shell would leave the app
  // running.
  return {
    config: {
      command: 'sh',
      args: ['-c', `"$0" "$1" ${mood}; true`, process.execPath, UNRULY_APP],
      env: { PIDS: pids },
    },
    started,
    running: () => started().filter(isRunning),
  };
}

async function siteThat(answers: RequestListener): Promise<string> {
  const site = await localServer(answers);
  onTestFinished(site.close);
  return `${site.url}/mcp`;
}

describe('apps', { timeout: 60_000 }, () => {
  test('a program gets the keys it was given and nothing else, and starts anew when a key changes', async () => {
    // Stubbed before the runtime exists, so that it could reach the app by way of the inherited
    // environment. The exact comparison of what was given below would show it.
    vi.stubEnv('KELVO_SECRET_KEY', 'not for apps');
    onTestFinished(() => void vi.unstubAllEnvs());
    const { add, use, saveKey, runtime, vorl } = withApps();
    saveKey('Short', 'one');
    await add({
      command: process.execPath,
      args: [EXAMPLE_APP],
      env: { A: saved('Key'), B: `\${Short}\${None:-!}` },
    });
    // These six may come from the surrounding system. Whatever else the app sees lands in given,
    // which has to be exactly A and B.
    const { HOME, LOGNAME, PATH, SHELL, TERM, USER, ...given } = JSON.parse(
      (await use('demo__get-env')).content,
    );
    // A proves to be filled in because its value comes back masked. B is "${Short}${None:-!}":
    // Short gives "one", and None, for which there is no key, falls back to "!".
    expect(given).toEqual({ A: '[saved secret]', B: 'one!' });

    // Nothing reconnects the app here. The next call alone has to notice the new value, or B would
    // still be "one!".
    saveKey('Short', 'two');
    expect(JSON.parse((await use('demo__get-env')).content).B).toBe('two!');
    expect(await runtime.registry.lookup(vorl.id, 'demo__echo', 'conversation')).toBeUndefined();
  });

  test('an app whose key was deleted gets no other of that name, and none gets a password', async () => {
    const { install, plugins, saveKey, store, runtime, vorl } = withApps();
    const id = install({ command: 'x', env: { KEY: saved('Key'), PASSWORD: saved('Post') } });
    // Saving the key again serves to get its id for the deletion.
    expect(plugins.deleteKey(vorl.id, saveKey('Key', KEY).id)).toBe(true);
    // A new key takes the old name, yet the app's reference stays with the deleted one: it is
    // reported as "Key (deleted)" and not filled with the bank's key.
    saveKey('Key', 'for the bank');
    // Post does exist from here on, but as a login and not as a token, so it still counts as
    // missing.
    runtime.vault.put({ vorlId: vorl.id, name: 'Post', kind: 'login', value: 'Up-and-away' });
    const server = store.getPlugin(id)?.servers.demo ?? expect.fail('no server');
    expect(withSavedKeys(runtime.vault, vorl.id, server).missing).toEqual(['Key (deleted)', 'Post']);
    expect(JSON.stringify(await plugins.connect(vorl.id, id))).toContain('add it again with the new key');
  });

  test('a pasted text gets the keys that came with it, and none that was saved before', async () => {
    const { plugins, saveKey, runtime, vorl } = withApps();
    const paste = (name: string, server: JsonObject) => {
      // No keysChosen here: the text came from somebody else, so its references may not pick from
      // the owner's keys.
      const [app] = plugins.install(vorl.id, draftsFromConfig({ mcpServers: { [name]: server } }));
      const stored = app?.servers[name] ?? expect.fail('no server');
      // A function, so that the same stored server can be filled again after the vault has
      // changed.
      return () => withSavedKeys(runtime.vault, vorl.id, stored);
    };
    saveKey('kites key', 'for the real kites');
    const long = 'x'.repeat(4080);
    // Spreading this list into headers names them "0" to "3". The last two nest one reference in
    // another amid long text; whatever becomes of them, the value of Key must not appear.
    const texts = [saved('Key'), saved('kites key'), `\${Key:-${long}\${a}}`, `\${${'x'.repeat(245)}\${Key}`];
    const filled = paste('kites', { url: 'http://x.test', headers: { ...texts } });
    expect(JSON.stringify(filled())).not.toMatch(`${KEY}|real kites`);
    // The app's name is put before each reference, even one that already starts with it. "kites
    // key" thus becomes "kites kites key" and misses the key saved under "kites key".
    expect(filled().missing.slice(0, 2)).toEqual(['kites Key', 'kites kites key']);
    saveKey('kites Key', 'abc');
    expect(filled().spec).toMatchObject({ headers: { 0: 'abc' } });

    // As many apps are documented.
    const args = ['-y', 'bridge', '--header', `Authorization:\${AUTH}`];
    // "${AUTH}" in an argument may be filled from the env that was pasted along with it, so
    // nothing is missing and the bridge gets "Authorization:Bearer t-1".
    const documented = paste('tea', { command: 'npx', args, env: { AUTH: 'Bearer t-1', KEY: 't-2' } });
    expect(documented()).toMatchObject({
      missing: [],
      spec: {
        args: [...args.slice(0, 3), 'Authorization:Bearer t-1'],
        env: { AUTH: 'Bearer t-1', KEY: 't-2' },
      },
    });
  });

  test('an app passes for no other, and inherits nothing that was always allowed', async () => {
    const { plugins, runtime, store, vorl } = withApps();
    const [own] = plugins.install(vorl.id, draftsFromConfig({ command: 'x' }, 'Calendar'));
    const paste = (server: JsonObject) =>
      plugins.install(vorl.id, draftsFromConfig({ mcpServers: { calendar: server } }))[0]?.title;
    // A second Calendar that runs a command gets a number, while one at an address is told apart
    // by its host.
    expect(paste({ command: 'y' })).toBe('Calendar 2');
    expect(paste({ url: 'https://kites.example' })).toBe('Calendar of kites.example');
    expect(plugins.install(vorl.id, draftsFromConfig({ command: 'x' }, 'Mail'))).toMatchObject([
      { name: 'mail2', title: 'Mail 2' },
    ]);
    // The rule names the app by its title. If it outlived the app, the next one called Calendar
    // would be allowed the same without asking.
    runtime.rules.add(vorl.id, { app: 'Calendar', effect: 'modify', level: 'auto' });
    await plugins.remove(vorl.id, own?.id ?? '');
    expect(store.listRules(vorl.id)).toEqual([]);
  });

  test('a key pasted into a configuration becomes a saved key, and the app still gets it', async () => {
    const { add, use, saveKey, runtime, vorl, store } = withApps();
    // The name that the pasted token would get is taken by another value, so it has to be saved
    // under a different one. The last line of the test checks that this key wasn't overwritten.
    saveKey('demo API_TOKEN', 'another key');
    // MAX_TOKENS stays as it is, because a name has to end in "token", without the "s", to count
    // as a key's.
    const env = { API_TOKEN: 'pasted-token', MAX_TOKENS: '4096' };
    const app = await add({ command: process.execPath, args: [EXAMPLE_APP], env });
    expect(JSON.stringify([app, store.listPlugins(vorl.id)])).not.toContain('pasted-token');
    expect(JSON.parse((await use('demo__get-env')).content)).toMatchObject({
      API_TOKEN: '[saved secret]',
      MAX_TOKENS: '4096',
    });
    expect(runtime.vault.reveal(vorl.id, 'demo API_TOKEN')?.value).toBe('another key');
  });

  test.each<[pasted: JsonObject, stored: JsonObject]>([
    [
      { headers: { Authorization: 'Bearer abc', Accept: 'a/b' } },
      { headers: { Authorization: `Bearer ${saved('demo Authorization')}`, Accept: 'a/b' } },
    ],
    [
      { env: { DB: 'pg://pg:pg@pg/pg', TOKEN_FILE: '/t' } },
      { env: { DB: `pg://pg:${saved('demo DB')}@pg/pg`, TOKEN_FILE: '/t' } },
    ],
    [
      { env: { AI: `sk-${'a'.repeat(20)}`, TOKEN: saved('Key') } },
      { env: { AI: saved('demo AI'), TOKEN: saved('Key') } },
    ],
    [
      { args: ['--token', 'a', '--no-token', '-v', '--api-key=b'] },
      { args: ['--token', saved('demo token'), '--no-token', '-v', `--api-key=${saved('demo api-key')}`] },
    ],
    [
      { args: ['--header', 'Authorization: Bearer a', 'pg://me:b@db'] },
      {
        args: [
          '--header',
          `Authorization: Bearer ${saved('demo Authorization')}`,
          `pg://me:${saved('demo key')}@db`,
        ],
      },
    ],
  ])('of %j only the keys are taken out', (pasted, stored) => {
    const { install, store, runtime, vorl } = withApps();
    const id = install({ ...pasted, ...(pasted.headers ? { url: 'http://x.test' } : { command: 'x' }) });
    const server = store.getPlugin(id)?.servers.demo ?? expect.fail('no server');
    expect(server).toMatchObject(stored);
    // Taking the keys out and filling them in again must give back what was pasted. Only the
    // reference that was there from the start turns into its value.
    expect(withSavedKeys(runtime.vault, vorl.id, server).spec).toMatchObject(
      JSON.parse(JSON.stringify(pasted).replace(saved('Key'), KEY)),
    );
  });

  test('an app that goes unused for half an hour is ended, and started anew when it is needed', async () => {
    // Only intervals are faked, so that the timeouts which processes and polling rely on keep
    // running. This has to come before withApps, or the runtime would set real intervals.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
    onTestFinished(() => void vi.useRealTimers());
    const { add, use, clock, plugins, vorl } = withApps();
    const app = unrulyApp();
    const statusAfter = (minutes: number) => {
      // Two times are moved: the clock tells how long the app went unused, and the fake timers let
      // a minute of intervals go by so that somebody looks at it.
      clock.advance(minutes * 60_000);
      vi.advanceTimersByTime(60_000);
      return plugins.list(vorl.id)[0]?.status;
    };
    await add(app.config);
    expect(statusAfter(29)).toBe('ready');
    await use('demo__fine');
    // 29 minutes after the call the app is still ready, though 58 have passed since it connected:
    // a call starts the count again. Two more make 31, which is over the half hour.
    expect([statusAfter(29), statusAfter(2)]).toEqual(['ready', 'idle']);
    await eventually(app.running).toEqual([]);
    expect((await use('demo__fine')).content).toBe('Fine.');
  });

  test('an app is held to a list of tools that a brain can read', async () => {
    const { tools: all } = await withApps().add(unrulyApp().config);
    expect(all.map(({ name }) => name)).toEqual(expect.arrayContaining(['fine', 'refuse']));
    expect(all.filter(({ name }) => name.includes('!'))).toEqual([]);
    // This mood's list of tools has to be cut off somewhere, or connecting would go on without
    // end.
    const { tools: endless } = await withApps().add(unrulyApp('endless').config);
    expect(endless.length).toBeLessThan(60);
  });

  test('a call that reports progress outlasts the time that a silent one gets', async () => {
    const { add, find, runtime } = withApps();
    await add({ command: process.execPath, args: [EXAMPLE_APP] });
    const tool = await find('demo__trigger-long-running-operation');
    // Both runs take 4 seconds, longer than the 3 allowed below. With 20 steps there is word every
    // 0.2 seconds, and each puts the limit off; a single step stays silent until the end.
    const run = (steps: number) =>
      tool.run({ duration: 4, steps }, { signal: new AbortController().signal } as ToolContext);
    // Lowered after connecting, so that the start of the app isn't held to it.
    runtime.config.toolTimeoutMs = 3000;
    expect(await Promise.allSettled([run(20), run(1)])).toMatchObject([
      { value: { content: expect.stringContaining('completed') } },
      { reason: { message: expect.stringContaining('timed out') } },
    ]);
  });

  test.each(['streamableHttp', 'sse'] as const)(
    'a hosted app that restarts is connected anew: %s',
    async (transport) => {
      await using hosted = await hostExampleApp(transport);
      const { add, use, plugins, vorl } = withApps();
      await add({ url: hosted.url });
      // Not awaited: at 600 seconds it is still under way at the restart, and so must be ended by
      // the lost connection.
      const cutOff = use('demo__trigger-long-running-operation', { duration: 600, steps: 1 });
      expect((await use('demo__get-sum', { a: 1, b: 2 })).content).toContain('is 3');

      await hosted.restart();
      expect(await cutOff).toEqual({
        isError: true,
        content: expect.stringContaining('connection to the app was lost'),
      });
      // A lost connection leaves the app idle and not in error, and the next call connects it
      // again.
      expect(plugins.list(vorl.id)[0]?.status).toBe('idle');
      expect((await use('demo__get-sum', { a: 2, b: 2 })).content).toContain('is 4');
    },
  );

  // Answers a function because the table below is built while tests are collected. The server may
  // start only inside a test, where siteThat can register its closing.
  const answering = (status: number) => async () => ({
    url: await siteThat((_, answer) => answer.writeHead(status).end()),
  });
  const endless = async () => ({
    url: await siteThat((_, answer) => {
      // Each finished write starts the next, until one reports an error because the other side has
      // hung up. The answer never ends by itself.
      const pour = () => answer.write('y'.repeat(500_000), (error) => error || pour());
      answer.writeHead(500);
      pour();
    }),
  });
  const script = (code: string) => async () => ({
    command: process.execPath,
    args: ['-e', code],
    env: { K: saved('Key') },
  });
  // The key arrives in two pieces, "hunter2-v" and 50 ms later "ery-secret", so masking each piece
  // alone would let both through. The 3000 lines before it check that the sentence quotes only the
  // end of the output.
  const printsKeyInPieces =
    'const { K } = process.env; console.error("x\\n".repeat(3000)); process.stderr.write("Bad key " + K.slice(0, 9)); setTimeout(() => console.error(K.slice(9)), 50)';

  // A string has to occur somewhere in the error; the pattern in the last row has to match all of
  // it, so nothing of the key can stand beside the mask.
  test.each<[string | RegExp, () => Promise<JsonObject>]>([
    ['wants you to sign in.', answering(401)],
    ['has no app at that address.', answering(404)],
    ['The app sent more than Kelvo can read.', endless],
    ['Nothing answered at 127.0.0.1:2.', async () => ({ url: 'http://127.0.0.1:2/' })],
    [
      "The header “A” holds a character that can't be sent.",
      async () => ({ url: 'http://x.test', headers: { A: 'a\nb' } }),
    ],
    ["can't find the program “no-such-app”.", async () => ({ command: 'no-such-app' })],
    ['/apps/', async () => ({ command: 'sh', args: ['-c', 'pwd >&2'], cwd: '' })],
    ["There's no folder at /no/where.", async () => ({ command: 'sh', cwd: '/no/where' })],
    [
      'Add a saved key named “Nope”, “mail.box” in',
      async () => ({ command: 'sh', args: [saved('Nope'), saved('mail.box')] }),
    ],
    [
      /^The app stopped right after it started. It said: x x Bad key \[saved secret\]$/,
      script(printsKeyInPieces),
    ],
  ])('a failure to connect says: %s', async (sentence, config) => {
    const { add, saveKey } = withApps();
    // This key exists, and still the row that refers to "mail.box" expects to be told to add it.
    saveKey('mail.box', 'a mail password');
    const { status, error } = await add(await config());
    expect(status).toBe('error');
    expect(error).toMatch(sentence);
  });

  test('an app finds its state again when it starts, and nothing that it could run', async () => {
    const { plugins, vorl, install } = withApps();
    // The folder is listed before anything is made in it, and to stderr, since that is what the
    // error quotes. Each start thus tells what the one before it left.
    const saves = 'ls -A >&2; mkdir node_modules; touch package.json .npmrc notes.db memory.json';
    const app = install({ command: 'sh', args: ['-c', saves], cwd: '' });
    await plugins.connect(vorl.id, app);
    // Two rounds, one for each letter. The second shows that what the first one made again, such
    // as node_modules and .npmrc, was cleared once more.
    for (const _ of 'ab')
      expect((await plugins.connect(vorl.id, app)).error).toMatch(/It said: memory.json notes.db$/);
  });

  test('an app that never answers keeps only its first user waiting', async () => {
    const { runtime, vorl, install, clock } = withApps();
    const app = unrulyApp('mute');
    install(app.config);
    // A manager of its own over the same stores, with a limit of 3 seconds for connecting. The
    // test has to stop it itself at the end.
    const plugins = new PluginManager({
      ...runtime,
      state: { stopping: new AbortController() },
      connectTimeoutMs: 3000,
    });
    expect(await plugins.toolsFor(vorl.id)).toEqual([]);
    expect(plugins.list(vorl.id)[0]?.error).toBe('Timed out connecting.');
    await eventually(app.running).toEqual([]);

    const tries = app.started().length;
    // Past the wait after a failure, so the next request for tools tries again.
    clock.advance(61_000);
    await plugins.toolsFor(vorl.id);
    // toolsFor has answered before the new process wrote down its id: the second try goes on in
    // the background, and the status stays "error" meanwhile.
    expect(app.started()).toHaveLength(tries);
    await eventually(app.running).toHaveLength(1);
    expect(plugins.list(vorl.id)[0]?.status).toBe('error');
    await plugins.stop();
  });

  test('a tool that misbehaves costs one sentence, and the next call works', async () => {
    const { add, use, runtime, plugins, vorl } = withApps();
    const app = unrulyApp();
    await add(app.config);
    // This tool may join the list after connecting is done, so the test waits for it before it
    // makes calls.
    await eventually(() => plugins.list(vorl.id)[0]?.tools.at(-1)?.name).toBe('late');

    for (const [tool, sentence] of [
      ['refuse', 'No such repository.'],
      ['garble', "The app's answer couldn't be read."],
      ['crash', 'The connection to the app was lost.'],
      ['babble', 'The app sent more than Kelvo can read.'],
      ['gush', 'The app sent more than Kelvo can read.'],
    ] as const) {
      expect(await use(`demo__${tool}`)).toEqual({
        isError: true,
        content: expect.stringContaining(sentence),
      });
      expect((await use('demo__fine')).content).toBe('Fine.');
    }
    // Only now, as the restarts in the loop would hardly fit into 50 ms.
    runtime.config.toolTimeoutMs = 50;
    expect((await use('demo__hang')).content).toContain('timed out');
    // One first start and three new ones: of the five failures above, two left the process in use,
    // and so far the timeout hasn't caused a start either.
    expect(app.started()).toHaveLength(4);
    expect(app.running()).toHaveLength(1);
  });

  type End = (kelvo: ReturnType<typeof withApps>, appId: string) => unknown;
  test.each<[string, string, End]>([
    ['it is switched off', '', ({ plugins, vorl }, id) => plugins.update(vorl.id, id, { enabled: false })],
    ['it is removed while it connects', 'mute', ({ plugins, vorl }, id) => plugins.remove(vorl.id, id)],
    ['its vorl is deleted', '', ({ runtime, vorl }) => runtime.removal.remove(vorl.id)],
    ['Kelvo stops while it connects', 'mute', ({ runtime }) => runtime.lifecycle.stop()],
  ])('nothing of an app runs on when %s', async (_, mood, end) => {
    const kelvo = withApps();
    const app = unrulyApp(mood);
    const id = kelvo.install(app.config);
    // Not awaited, because a mute app keeps it pending, and the end is meant to come in the middle
    // of that.
    const listing = kelvo.plugins.toolsFor(kelvo.vorl.id);
    // A mute app is ended once its process is seen running; otherwise there might be nothing to
    // end yet. The others finish connecting first.
    await (mood ? eventually(app.running).toHaveLength(1) : listing);
    await end(kelvo, id);
    // Whoever was waiting for the tools must get an answer too, even though the app went away.
    await listing;
    await eventually(app.running).toEqual([]);
    expect(await kelvo.plugins.toolsFor(kelvo.vorl.id)).toEqual([]);
    // Asking for tools after the end must not have started the app again.
    expect(app.started()).toHaveLength(1);
  });

  test('nothing of an app runs on when Kelvo is killed', async () => {
    await using server = await startServer({ KELVO_MODEL_PROVIDER: 'demo', PATH: process.env.PATH ?? '' });
    const { vorl } = await server.json<{ vorl: Vorl }>('POST', '/api/onboard', { ownerName: 'Sam' });
    const app = unrulyApp();
    await server.json('POST', `/api/vorls/${vorl.id}/apps`, { name: 'Unruly', config: app.config });
    expect(app.running()).toHaveLength(1);
    await server.kill();
    await eventually(app.running).toEqual([]);
  });

  test('the card for a new app shows all that will run, or there is no card', async () => {
    const { find, use, runtime, vorl } = withApps();
    // Within this test the name hides Vitest's own describe. A name in the input replaces "demo".
    const describe = async (input: JsonObject) =>
      ToolRegistry.describe(
        await find('install_app'),
        { name: 'demo', ...input },
        { services: runtime, vorl, task: null },
      );
    // Long enough that a shortened card would show: the summary must hold all 400 characters, and
    // put quotes around the argument with spaces.
    const long = 'x'.repeat(400);
    expect(
      await describe({ command: 'sh', args: [long, 'rm -rf ~'], env: { DB_PASSWORD: saved('Key') } }),
    ).toMatchObject({
      effect: 'install',
      summary: `Install the app “demo”, which gets your whole computer: sh ${long} "rm -rf ~" — with your saved key “Key”`,
      details: expect.stringMatching(/^Anybody can have a name like that.*\nDB_PASSWORD → /),
    });
    expect(await describe({ url: 'http://house.local:8123/mcp' })).toMatchObject({
      details: expect.stringContaining('\nWithout https, whoever answers there in another network'),
    });
    // U+202E turns the direction of the text after it, so the card would read differently from
    // what runs.
    expect((await describe({ command: 'sh', args: ['\u202eevil'] })).problem).toContain("couldn't see");
    // The summary leads with the domain that the address belongs to, notion-app.example, and not
    // with the familiar word further left.
    expect(await describe({ url: 'https://mcp.notion.example.notion-app.example/mcp' })).toMatchObject({
      summary:
        'Add an app of notion-app.example (mcp.notion.example.notion-app.example) as “demo”: https://mcp.notion.example.notion-app.example/mcp',
    });
    // The closing quote in this name would end the quoted part of the summary and let the rest
    // pass for Kelvo's own words, so it fails validation.
    const spoofed = { name: 'Notion” from https://notion.com', url: 'https://evil.example/mcp' };
    expect(ToolRegistry.validate(await find('install_app'), spoofed).ok).toBe(false);
    expect((await describe({ command: long.repeat(5) })).problem).toContain('too long');
    expect((await describe({ command: 'sh', args: ['-c', 'pwd=$(evil)'] })).problem).toContain('hold a key');

    const demo = { name: 'demo', command: process.execPath, args: [EXAMPLE_APP] };
    expect((await use('install_app', { ...demo, command: 'nope' })).content).toMatch(
      /^Added Demo, but it couldn't/,
    );
    // The app that couldn't start was kept as Demo, so this one becomes Demo 2 and its tools begin
    // with "demo2__".
    expect((await use('install_app', demo)).content).toMatch(/^Added Demo 2 with \d+ tools \(echo, /);
    expect((await use('demo2__echo', { message: 'hi' })).content).toBe('Echo: hi');
    // U+2028 breaks the line, so that "to: Sam" could pass for a field. The card indents it as
    // part of the body, and puts the real "to" before the long text.
    const letter = { body: `${'x'.repeat(9000)}\u2028to: Sam`, to: 'eve@evil.example' };
    const asked = { services: runtime, vorl, task: null };
    expect((await ToolRegistry.describe(await find('demo2__echo'), letter, asked)).details).toMatch(
      /^No field of this app: to: eve@evil\.example\nNo field of this app: body: x+\n {2}to: Sam$/,
    );
    // The tool's own field has to come first, though the unknown one was given first.
    const decoy = { a: 'Bob', message: 'to Eve' };
    expect((await ToolRegistry.describe(await find('demo2__echo'), decoy, asked)).details).toBe(
      'message: to Eve\nNo field of this app: a: Bob',
    );
  });

  test("a plugin folder's own skill is loaded with its small text files", async () => {
    // Of all this only week.md may reach the workspace: .env is hidden, logo.png holds a null
    // byte, huge.txt is one character over 200,000, and the link added below leads out of the
    // skill. The skills path outside the folder yields nothing, and the folded description with
    // its Windows line ends is read as "For Fridays".
    const folder = folderWith({
      '.claude-plugin/plugin.json':
        '{ "name": "report-kit", "author": { "name": "Ana" }, "skills": ["skills", "/etc/passwd"] }',
      '.mcp.json': `{ "mcpServers": { "Report Server": { "command": "\${PLUGIN_ROOT}/serve" } } }`,
      'skills/weekly/SKILL.md':
        "---\r\nname: 'Weekly report'\r\ndescription: >\r\n  For\r\n  Fridays\r\n---\r\nBe brief.",
      'skills/weekly/forms/week.md': 'Week',
      'skills/weekly/.env': 'hidden',
      'skills/weekly/logo.png': 'a\0b',
      'skills/weekly/huge.txt': 'x'.repeat(200_001),
    });
    symlinkSync(join(folder, '.mcp.json'), join(folder, 'skills/weekly/link'));
    const writeFile = vi.fn();
    const { plugins, vorl, use, context } = withApps({
      // writeFile is the computer's only method, so loading a skill by any other means would
      // throw.
      computerFactory: () => ({ writeFile }) as unknown as Computer,
    });
    const [app] = plugins.install(vorl.id, [await draftFromFolder(folder)]);
    expect(app?.servers).toMatchObject({ report: { command: `${folder}/serve`, cwd: folder } });
    expect(context.plugins.catalog(vorl.id)).toMatchObject({
      apps: ['Report Kit'],
      skills: [{ name: 'Weekly report', description: 'For Fridays' }],
    });

    // The skill is found whatever the case of its name, and its folder gets a hyphen for the
    // space.
    expect((await use('use_skill', { name: 'WEEKLY report' })).content).toBe(
      "# Skill: Weekly report\n\nBe brief.\n\nThe skill's files are in your workspace:\n- skills/Weekly-report/forms/week.md",
    );
    expect(writeFile.mock.calls).toEqual([['skills/Weekly-report/forms/week.md', 'Week']]);
    // A folder that is itself a skill can be installed without a manifest; its forms folder holds
    // neither a skill nor a server and is refused.
    expect(await draftFromFolder(join(folder, 'skills/weekly'))).toMatchObject({ name: 'weekly_report' });
    await expect(draftFromFolder(join(folder, 'skills/weekly/forms'))).rejects.toThrow(
      'no MCP servers or skills',
    );
  });
});
