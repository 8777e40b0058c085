/*
 * Tries the cloud and voice routes, and the setup behind them, against a service that is started
 * once and shared by all tests here. Each call of kelvo() builds a runtime, setup and app of its
 * own, so keys and budgets don't carry over, while the service's list of requests does. Some tests
 * go through call, as the page would; others use the cloud object directly, to step in while it
 * works or to start it again on the same store.
 */
import { afterAll, expect, test } from 'vitest';
import { Vault } from '../../core/foundation/storage/vault.ts';
import type { CloudEnvironment } from '../../core/models/cloud/cloud-choice.ts';
import { createCloudSetup, restoreCloud } from '../../core/models/cloud/cloud-setup.ts';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { ACCOUNT_KEY, SECRETS, startStandInCloud } from '../../tests/stand-ins/cloud.ts';
import { createApp } from '../app.ts';

const services = await startStandInCloud();
afterAll(() => services[Symbol.asyncDispose]());

function kelvo(more: CloudEnvironment = {}) {
  const { runtime, store, owner } = testRuntime();
  // Spread last, so a test's own values win over those of the service.
  const env = { ...services.env, ...more };
  const cloud = createCloudSetup({ runtime, env });
  const app = createApp(runtime, { cloud });
  /** The status and the body in one text. */
  const call = async (method: string, path: string, body?: object, type = 'application/json') => {
    // Bytes are sent as they are, for recordings, and anything else as JSON. Without a body this
    // stays undefined, because `JSON.stringify(undefined)` gives undefined.
    const sent = body instanceof Uint8Array ? (body as Uint8Array<ArrayBuffer>) : JSON.stringify(body);
    const answer = await app.request(`/api${path}`, {
      method,
      body: sent,
      headers: { 'content-type': type },
    });
    return `${answer.status} ${await answer.text()}`;
  };
  return { runtime, store, owner, env, cloud, call };
}

test('an account key brings the hosted brain and its voice to a device', async () => {
  const { call, cloud } = kelvo();
  expect(await call('GET', '/cloud/key')).toMatch(/^409.*Add your Vedid Iruze code first/);
  expect(await call('POST', '/cloud/restore', { key: 'some-other-key-1' })).toMatch(
    /^400.*"\[saved secret\] opens/,
  );
  expect(await call('POST', '/cloud/restore', { key: ACCOUNT_KEY })).toMatch(/^200/);
  expect(cloud.state()).toMatchObject({ service: 'vorls', enabled: true, voice: true });
  // The same status as before the restore, but for another reason: the code is there now, and what
  // is missing is a key, which the next request makes.
  expect(await call('GET', '/cloud/key')).toMatch(/^409.*This account has no key yet/);
  expect(await call('POST', '/cloud/key/new')).toBe(`200 {"key":"${ACCOUNT_KEY}"}`);

  await call('DELETE', '/settings/cloud/key');
  // Removing the code takes the voice along with the brain.
  expect(cloud.state()).toMatchObject({ service: null, enabled: false, voice: false });
});

test('a guardian ends the cloud brain at once, and it stays off', async () => {
  const { runtime, cloud, env, owner } = kelvo();
  await cloud.useKey(ACCOUNT_KEY);
  // Set before the event is sent, so that a listener that asks about it finds the new answer.
  runtime.family.managed = () => true;
  runtime.bus.emit({ type: 'owner.updated', ownerId: owner.id, what: 'policy' });

  await expect(cloud.update({ enabled: true })).rejects.toThrow('A guardian manages this device');
  // A code can still be saved on a managed device, but neither that nor a new start through
  // restoreCloud brings the brain back.
  await cloud.saveKey(SECRETS.hosted);
  await restoreCloud({ runtime, env });
  expect(runtime.router.cloud).toBeNull();
});

test('a code that is removed while it is tested is not turned on', async () => {
  const { runtime, cloud } = kelvo();
  await cloud.saveKey(SECRETS.hosted);
  // Not awaited yet, so that the code is removed while the update is still under way.
  const turningOn = cloud.update({ enabled: true });
  cloud.removeKey();
  await expect(turningOn).rejects.toThrow('Add your Vedid Iruze code first.');
  // The error alone isn't enough: the late end of the update must not leave a cloud in the router
  // either.
  expect(runtime.router.cloud).toBeNull();
});

test('a code that the vault cannot open turns the brain off at the start', async () => {
  const { runtime, store, cloud, env } = kelvo();
  await cloud.useKey(ACCOUNT_KEY);
  // On the same store but with another key, so it can't open what the first vault saved.
  const vault = new Vault(store, new Uint8Array(32).fill(1), runtime.clock);
  // The start has to get through this without throwing, and to report the brain as off although it
  // was on when saved.
  expect((await restoreCloud({ runtime: { ...runtime, vault }, env })).state().enabled).toBe(false);
});

test("the installation decides about own keys, and its key can't be changed from the app", async () => {
  const closed = kelvo({ KELVO_CLOUD_OWN_KEY: '', OPENAI_API_KEY: SECRETS.openai });
  // The environment holds a key, yet no service is chosen, and saving that same key by hand is
  // refused too.
  expect(closed.cloud.state().service).toBeNull();
  await expect(closed.cloud.saveKey(SECRETS.openai)).rejects.toThrow("That's an OpenAI key.");

  const { call } = kelvo({ OPENAI_API_KEY: SECRETS.openai });
  // Given a plain string, `toMatch` looks for it anywhere in the answer, so the other fields don't
  // matter here.
  expect(await call('GET', '/settings/cloud?models=1')).toMatch('"models":["gpt-5.6-luna","gpt-5.6-terra"]');
  expect(await call('PUT', '/settings/cloud/key', { key: SECRETS.openai })).toMatch(/^400.*already set/);
  // A key from the environment can't be removed here any more than it can be replaced, though the
  // status differs: 409 and not 400.
  expect(await call('DELETE', '/settings/cloud/key')).toMatch(/^409/);
});

test("the own key's voice is paid from the budget and stops at its end", async () => {
  const { call, cloud, runtime } = kelvo({ OPENAI_API_KEY: SECRETS.openai });
  const hear = (bytes: number, type = 'audio/wav; rate=16000') =>
    call('POST', '/voice/transcribe', new Uint8Array(bytes), type);
  const say = () =>
    call('POST', '/voice/speak', { text: 'a'.repeat(2000), voice: 'sage', accent: 'British' });

  // Having a key doesn't turn the voice on by itself; the update below does.
  expect(await say()).toMatch(/^502.*isn't turned on/);
  await cloud.update({ voice: true });
  expect(await hear(10, 'text/plain')).toMatch(/^415/);
  // Nothing at all and one byte more than 4,000,000 get the same status.
  for (const bytes of [0, 4_000_001]) expect(await hear(bytes)).toMatch(/^413/);
  // One minute of sound: 16,000 samples a second of two bytes each make 32,000 bytes a second,
  // after a WAV header of 44 bytes.
  expect(await hear(44 + 32_000 * 60)).toBe('200 {"text":"Hello there"}');
  expect(await say()).toBe('200 sound');
  // The calls are awaited one by one, so the service's last request is the one that speaking made.
  expect(JSON.parse(services.asked.at(-1)?.body ?? '')).toMatchObject({
    model: 'gpt-4o-mini-tts',
    response_format: 'wav',
    instructions: expect.stringMatching('Use a British English accent.'),
  });
  // Compared within a small margin, as sums of fractions are seldom exact. The amount comes from
  // the one recording and the one text that got through.
  expect(runtime.router.budget().spentThisMonthUsd).toBeCloseTo(0.046, 5);

  // The new budget of 0.04 is below the 0.046 already spent, so the next request is refused at
  // once.
  await call('PATCH', '/settings/budget', { monthlyBudgetUsd: 0.04 });
  expect(await say()).toMatch(/^502.*budget is used up/);
});
