import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { ManagedSetup, StatusView } from '../api/views.ts';
import type { Message, Task, Vorl } from '../core/foundation/vocabulary/records.ts';
import { startServer, type TestServer } from './server.ts';
import { startStandInBrain } from './stand-ins/brain.ts';
import { SECRETS, startStandInCloud } from './stand-ins/cloud.ts';
import { standInOllama } from './stand-ins/ollama.ts';

/** Makes a vorl; answers a way to ask it something and get its reply or notice. */
async function firstVorl(kelvo: TestServer): Promise<() => Promise<string>> {
  const { vorl } = await kelvo.json<{ vorl: Vorl }>('POST', '/api/onboard', { ownerName: 'Sam' });
  return async () => {
    // Opens the event stream before the message is posted, so that the answer can't come too early
    // to be seen. Any message that isn't the owner's counts, because a refusal arrives as a notice
    // and not as a reply.
    await using events = await kelvo.events();
    await kelvo.json('POST', `/api/vorls/${vorl.id}/messages`, { text: 'Who thinks?' });
    const answer = await events.until(
      (event) => event.type === 'message.created' && event.message.role !== 'owner',
    );
    return (answer as { message: Message }).message.text;
  };
}

test('a chosen brain is downloaded across a restart, and stays the one in use', async () => {
  await using ollama = await standInOllama({ version: '0.19.1' });
  await using kelvo = await startServer(ollama.env);
  const setup = () => kelvo.json<ManagedSetup>('GET', '/api/setup');
  const choose = (model: string) => kelvo.json('POST', '/api/setup/model', { model });

  // The request itself is refused while Ollama is down, for a malformed name and for a version
  // that is too old. An unknown but well-formed name is accepted, and its failure shows up later
  // in the polled setup.
  await expect(choose('qwen3.5:2b')).rejects.toThrow(/409.*Ollama isn't running/);
  await ollama.start();
  await expect(choose('a b')).rejects.toThrow(/400.*model: That isn't a model name/);
  await expect(choose('gemma4:12b')).rejects.toThrow('Natural needs a newer Ollama (0.20 or later).');
  await choose('no-such-brain');
  await expect
    .poll(setup)
    .toMatchObject({ model: 'qwen3.5', download: { error: "Couldn't find that brain to download." } });

  await choose('qwen3.5:2b');
  // The pull must have reached Ollama before the server is killed, or there would be no download
  // to cut off.
  await expect.poll(() => ollama.pulls).toContain('qwen3.5:2b');
  ollama.deliver(25);
  await kelvo.kill();
  await kelvo.start();
  // The download isn't taken up again by itself: the setup reports it as stopped until the model
  // is chosen once more.
  expect((await setup()).download).toMatchObject({
    model: 'qwen3.5:2b',
    error: expect.stringMatching('stopped'),
  });

  await choose('qwen3.5:2b');
  // Nothing more is delivered between the second choice and this check, so the expected 1e9 bytes
  // rest on the deliver(25) from before the kill.
  await expect.poll(setup).toMatchObject({ ready: false, download: { completedBytes: 1e9, done: false } });
  ollama.deliver(100);
  await expect.poll(setup).toMatchObject({ ready: true });
  await kelvo.stop();
  await kelvo.start();
  expect(await setup()).toMatchObject({ model: 'qwen3.5:2b', ready: true, download: null, shortMode: false });
  expect(await (await firstVorl(kelvo))()).toBe('This is kelvo/qwen3.5:2b thinking.');

  // The server isn't restarted here, so short mode must follow what Ollama reports now. Just
  // before, the same setup said shortMode: false.
  ollama.gpuShare = 0.4;
  expect(await setup()).toMatchObject({ shortMode: true, recommended: 'qwen3.5:4b' });
});

test('keys hold over a restart, wrong ones change nothing, and none is ever in the clear', async () => {
  await using cloud = await startStandInCloud();
  await using kelvo = await startServer({ KELVO_MODEL_PROVIDER: 'demo', ...cloud.env });
  const ask = await firstVorl(kelvo);
  const status = () => kelvo.json<StatusView>('GET', '/api/status');
  const shown: string[] = [];
  // Never rejects: it answers the error as text, or 'accepted' if the request went through, which
  // then fails the caller's match. Each answer is also kept in shown, to be searched for keys at
  // the end.
  const refusal = async (method: string, path: string, body: object) => {
    shown.push(await kelvo.json(method, `/api/settings/${path}`, body).then(() => 'accepted', String));
    return shown.at(-1);
  };

  await kelvo.json('PUT', '/api/settings/claude', { key: SECRETS.claude });
  await kelvo.json('PUT', '/api/settings/cloud/key', { key: SECRETS.openai });
  // The key alone isn't enough: the cloud can't be switched on until a monthly budget is set, so
  // the same request succeeds two lines further down.
  expect(await refusal('PATCH', 'cloud', { enabled: true })).toMatch('Set a monthly budget first');
  await kelvo.json('PATCH', '/api/settings/budget', { monthlyBudgetUsd: 0.1 });
  await kelvo.json('PATCH', '/api/settings/cloud', { enabled: true });
  // Compared as a whole after the refused changes and a restart, so a refusal that altered even
  // one field of the status would show.
  const working = await status();
  expect(working).toMatchObject({
    model: { provider: 'openai', model: 'gpt-5.6-luna', local: { ok: true }, boost: { ok: true } },
    claude: { source: 'saved' },
  });

  // Changes only one word of the key, so it keeps its form and has to be turned down by the
  // service. The search at the end looks for both words.
  const wrong = (secret: string) => ({ key: secret.replace('right', 'wrong') });
  expect(await refusal('PUT', 'claude', wrong(SECRETS.claude))).toMatch("Claude says that key isn't valid.");
  expect(await refusal('PUT', 'cloud/key', wrong(SECRETS.openai))).toMatch(
    "OpenAI says that key isn't valid.",
  );
  expect(await refusal('PUT', 'cloud/key', wrong(SECRETS.hosted))).toMatch(
    "[saved secret] isn't known here.",
  );
  expect(await refusal('PUT', 'cloud/key', { key: SECRETS.claude })).toMatch(
    "doesn't look like a Vedid Iruze",
  );
  expect(await refusal('PATCH', 'cloud', { model: 'gpt-0' })).toMatch("isn't available to this key.");
  await kelvo.stop();
  await kelvo.start();
  expect(await status()).toEqual(working);

  expect(await ask()).toBe('This is gpt-5.6-luna in the cloud.');
  // The first reply has used up the budget of 0.1 dollars, so the second question gets a notice.
  // With the other key in place the next one is answered again, under the same budget.
  expect(await ask()).toMatch('The monthly model budget is used up.');
  await kelvo.json('PUT', '/api/settings/cloud/key', { key: SECRETS.hosted });
  expect(await ask()).toBe('This is vorls in the cloud.');
  cloud.isUsedUp = true;
  expect(await ask()).toMatch('[saved secret] has used up this month.');

  // Takes in the files that SQLite keeps beside the database, such as its write-ahead log, where
  // recent writes may still be. Reading as latin1 turns each byte into one character, so none is
  // lost to decoding.
  const files = readdirSync(kelvo.dataDir).filter((name) => name.startsWith('kelvo.db'));
  const stored = files.map((name) => readFileSync(join(kelvo.dataDir, name), 'latin1')).join();
  // Shows that message texts can be found in these bytes at all; otherwise the search for keys
  // could pass by reading nothing useful.
  expect(stored).toContain('has used up this month');
  // Compares only the matched piece, so a failure prints a few characters and not the whole
  // database.
  for (const text of [stored, kelvo.printed, shown.join(), JSON.stringify(await status())])
    expect(text.match(/(right|wrong)-(key|code)/)?.[0]).toBeUndefined();
});

test('after a restart a saved Claude key does the projects, at a price, and the chat stays at home', async () => {
  await using cloud = await startStandInCloud();
  await using brain = await startStandInBrain();
  await using kelvo = await startServer({ ...brain.env, ...cloud.env });
  const { vorl } = await kelvo.json<{ vorl: Vorl }>('POST', '/api/onboard', { ownerName: 'Sam' });
  await kelvo.json('PUT', '/api/settings/claude', { key: SECRETS.claude });
  await kelvo.json('PATCH', '/api/settings/budget', { monthlyBudgetUsd: 5 });
  await kelvo.json('PATCH', `/api/vorls/${vorl.id}`, { boost: true });
  // From here on the key, the budget and the boost have to come from what was stored.
  await kelvo.stop();
  await kelvo.start();

  // Set before the message is sent, so the brain at home answers the chat by starting a project.
  // The result then comes from Claude, the spending rises above zero, and the first request at
  // home holds the owner's words.
  brain.calls('start_task', { title: 'Bikes', goal: 'Think about bikes' });
  await kelvo.json('POST', `/api/vorls/${vorl.id}/messages`, { text: 'Please think about bikes for me' });
  await expect
    .poll(() => kelvo.json<Task[]>('GET', `/api/vorls/${vorl.id}/tasks`))
    .toMatchObject([{ status: 'completed', result: 'Claude has done it.' }]);
  expect((await kelvo.json<StatusView>('GET', '/api/status')).budget.spentThisMonthUsd).toBeGreaterThan(0);
  expect(brain.requests[0]?.words).toContain('Please think about bikes');
});
