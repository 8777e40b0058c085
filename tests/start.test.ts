/*
 * Starts Kelvo servers with differing environments and checks what a start says, refuses, loads
 * and leaves readable. One demo server is shared by the tests about a taken port, a data folder in
 * use and foreign host names. The other tests start their own with a changed environment and let
 * "await using" dispose of it. The shared server has to stay without an owner, because one test
 * compares its whole state with an empty one.
 */
import { statSync } from 'node:fs';
import { chmod, mkdir, mkdtempDisposable, readdir } from 'node:fs/promises';
import { type IncomingMessage, request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Vorl } from '../core/foundation/vocabulary/records.ts';
import { startServer, type TestServer } from './server.ts';
import { SECRETS } from './stand-ins/cloud.ts';

/**
 * Spread first wherever it is combined with other settings, so a test can replace the provider, as
 * the case with "magic" does.
 */
const demo = { KELVO_MODEL_PROVIDER: 'demo' };
let kelvo: TestServer;

beforeAll(async () => {
  kelvo = await startServer(demo);
});
afterAll(() => kelvo[Symbol.asyncDispose]());

// Before the last two, Kelvo may warn of what the computer lacks.
test.concurrent.each([
  [{ KELVO_MODEL_PROVIDER: 'magic' }, /^KELVO_MODEL_PROVIDER must be .* \(got "magic"\)\.$/],
  [{ KELVO_DATA_DIR: '/dev/null/data' }, /^Kelvo can't write to the folder \/dev\/null\/data\. .*$/],
  [{ KELVO_SECRET_KEY: 'damaged' }, /^KELVO_SECRET_KEY must be 32 bytes, base64-encoded\.$/],
  [{ KELVO_PORT: '99999' }, /Kelvo can't listen on 127\.0\.0\.1, port 99999 .*$/],
])('a start with %j ends with one clear sentence', async (env, sentence) => {
  // The start itself must reject. Patterns that run from ^ to $ without the m flag also fail if
  // anything stands before or after the sentence.
  await expect(startServer({ ...demo, ...env })).rejects.toThrow(sentence);
});

test('a second start finds the port taken and says where Kelvo is', async () => {
  const { port } = new URL(kelvo.url);
  // Takes the port of the shared server but not its data folder, so the port is what the two
  // starts compete for.
  const start = startServer({ ...demo, KELVO_PORT: port });
  await expect(start).rejects.toThrow(`If Kelvo runs already, open ${kelvo.url}`);
});

test('a second start over the same data waits, and then says how both can run', async () => {
  // The reverse of the test before: the data folder is shared and no port is asked for. The
  // pattern wants the waiting line first and the advice on the line right after it.
  const start = startServer({ ...demo, KELVO_DATA_DIR: kelvo.dataDir });
  await expect(start).rejects.toThrow(
    /Waiting for another Kelvo .*\nThe other Kelvo still runs\. Close it, or .*$/,
  );
});

test('no other user of the computer looks into the data, also where that was possible before', async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), 'kelvo-open-'));
  await mkdir(join(folder.path, 'attachments'));
  // A folder fresh from mkdtemp is open to its owner alone, so it has to be opened up by hand to
  // stand for one that others could read.
  await chmod(folder.path, 0o755);
  await using server = await startServer({ ...demo, KELVO_DATA_DIR: folder.path });
  // The empty name joins to the folder itself, so it is checked along with its entries. The mask
  // keeps the bits of group and others: 0o755 leaves 0o055, while 0o700 leaves 0.
  const modes = ['', ...(await readdir(folder.path))].map(
    (name) => statSync(join(folder.path, name)).mode & 0o077,
  );
  expect(new Set(modes)).toEqual(new Set([0]));
  await server.stop();
});

test('it starts where a program has no home, as in some containers', async () => {
  // Makes homedir throw unless HOME is set. Named imports of a built-in module keep the old
  // function until syncBuiltinESMExports has run.
  const noHome = `import os from 'node:os'; import { syncBuiltinESMExports } from 'node:module';
    os.homedir = () => process.env.HOME ?? (() => { throw new Error('no home') })(); syncBuiltinESMExports();`;
  // The --import option runs this module before the program's own. NODE_OPTIONS is split at
  // spaces, so the source has to be encoded to stay one argument.
  const NODE_OPTIONS = `--import=data:text/javascript,${encodeURIComponent(noHome)}`;
  await using server = await startServer({ ...demo, NODE_OPTIONS });
  expect(server.url).toContain('localhost');
});

test('a web site that calls this computer by its own name learns nothing', async () => {
  const { port } = new URL(kelvo.url);
  // Connects to this computer each time and changes only the Host header, as happens when a
  // foreign name is made to resolve to it.
  const ask = async (host: string) => {
    const answer = await new Promise<IncomingMessage>((resolve) => {
      request({ port, path: '/api/state', headers: { host } }, resolve).end();
    });
    return [answer.statusCode, await text(answer)];
  };
  expect(await ask('evil.test')).toEqual([403, expect.stringContaining('evil.test')]);
  // To a browser that is no safe place, and doesn't tell who led there.
  expect(await ask('0.0.0.0')).toEqual([403, expect.stringContaining('0.0.0.0')]);
  // The loopback address with its port is accepted. The exact body holds only as long as no test
  // onboards an owner on the shared server.
  expect(await ask(`[::1]:${port}`)).toEqual([200, '{"owner":null,"vorls":[]}']);
});

test('it ends at once when told to, though a page still listens', async () => {
  await using server = await startServer(demo);
  // The event stream is left open on purpose, so that stop has a live connection to deal with.
  await server.events();
  expect(await server.stop()).toBe(0);
});

test('where commands cannot be fenced in, the log says so at the start', async () => {
  // Hides the shared server within this test. With this PATH no helper program can be found by its
  // name. The log is polled, as the line may come after the start has resolved.
  await using kelvo = await startServer({ KELVO_MODEL_PROVIDER: 'demo', PATH: '/nowhere' });
  await expect.poll(() => kelvo.printed).toContain('A script that a vorl writes can do all that Kelvo can');
});

test('without a service behind it, the owner is told so, and not to check the connection', async () => {
  // Leaves out the demo settings that the other starts use, so no provider is named.
  await using server = await startServer({});
  await server.json('POST', '/api/onboard', { ownerName: 'Sam' });
  const signIn = { email: 'sam@home.test', password: 'a long password' };
  await expect(server.json('POST', '/api/account/signin', signIn)).rejects.toThrow(
    'without an account service',
  );
  const code = { key: SECRETS.hosted };
  await expect(server.json('PUT', '/api/settings/cloud/key', code)).rejects.toThrow('without a hosted brain');
  await server.json('POST', '/api/family/invite', { childName: 'Cat', ageBand: '6-9' });
  // Unlike the two calls above, a refresh does not reject: it resolves, and the reason stands in
  // its problem field.
  expect(await server.json('POST', '/api/family/refresh')).toMatchObject({
    problem: expect.stringContaining('without a family service'),
  });
});

test('a first reply loads nothing of mail, the inbox, Slack or WhatsApp that only their use needs', async () => {
  // The hook writes the address of each module to stderr and then hands it on unchanged, so
  // loading goes on as usual.
  const tellLoads = `import { registerHooks } from 'node:module';
    registerHooks({ load: (url, context, next) => (console.error('loads', url), next(url, context)) });`;
  const NODE_OPTIONS = `--import=data:text/javascript,${encodeURIComponent(tellLoads)}`;
  await using server = await startServer({ ...demo, NODE_OPTIONS });
  const { vorl } = await server.json<{ vorl: Vorl }>('POST', '/api/onboard', { ownerName: 'Sam' });
  // Listening starts before the message is sent, so the finished reply cannot slip by unheard.
  await using events = await server.events();
  await server.json('POST', `/api/vorls/${vorl.id}/messages`, { text: 'Hello' });
  await events.until((event) => event.type === 'message.updated' && !event.message.data.pending);

  // The lookbehind drops all up to the channels folder, so a line ending in
  // /core/channels/mail/mail-service.ts yields mail/mail-service.ts.
  const loaded = server.printed.match(/(?<=^loads .*\/core\/channels\/).*/gm) ?? [];
  const onlyForUse =
    /^(?:mail\/(?:reading|transports)|inbox\/(?:passes|triage)|whatsapp\/page|slack)\/|-tools\.ts$/;
  // Shows that the hook did report modules. Without this, an empty list would pass the next check.
  expect(loaded).toContain('mail/mail-service.ts');
  expect(loaded.filter((file) => onlyForUse.test(file))).toEqual([]);
});
