// A phone and its computer, over real connections.

import { request as beginRequest } from 'node:http';
import { connect, type Socket } from 'node:net';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createApp } from '../api/app.ts';
import { fetchHttp, type HttpRequester, type TextRequest } from '../core/devices/http-text.ts';
import { encodePairingCode, parsePairingCode } from '../core/devices/sync/pairing-code.ts';
import { aDevice, aPhone, copyOf, syncedRows } from '../tests/fixtures/devices.ts';
import { linkedFamily } from '../tests/fixtures/family.ts';
import { aMessage } from '../tests/fixtures/records.ts';
import type { TestRuntime } from '../tests/fixtures/test-runtime.ts';
import { PhoneListener } from './phone-listener.ts';

let computer: TestRuntime;
let listener: PhoneListener;
let phone: ReturnType<typeof aPhone>;
/** All that went over the network. */
let wire: { url: string; request: TextRequest; answer: string }[];

/**
 * Notes an exchange once its answer is there, so a call to a dead address leaves no entry, and
 * `wire.at(-1)` is the last one that was answered.
 */
const overheard: HttpRequester = async (url, request) => {
  const answer = await fetchHttp(url, request);
  wire.push({ url, request, answer: answer.text });
  return answer;
};

const rowsOf = ({ store }: TestRuntime) => syncedRows(store.db);
/**
 * The message goes to the computer's vorl, whichever device writes it, so a phone must have paired
 * before. It is put straight into the store.
 */
const write = ({ store }: TestRuntime, text: string) =>
  store.insertMessage(aMessage({ vorlId: computer.vorl.id, text }));

/** The first address in it is dead, and the others work on a machine without a network too. */
function aCode(ttlMs?: number): string {
  const code = parsePairingCode(listener.host.startPairing(ttlMs).code);
  // The listener keeps its port in the store, which is also how a later listener over the same
  // store can find it again.
  const port = computer.store.getKv('sync.port');
  // Pairing has to go on after the first address fails.
  return encodePairingCode({ ...code, a: ['127.0.0.1:1', `127.0.0.1:${port}`, `localhost:${port}`] });
}

beforeEach(async () => {
  wire = [];
  computer = aDevice();
  phone = aPhone(overheard);
  listener = new PhoneListener(computer.runtime);
  await listener.listen();
});

// Closes whichever listener is current, as some tests put a new one in the place of the first.
afterEach(() => listener.close());

test("a phone takes the computer's vorls and keeps in step with it and its other phone, unreadably", async () => {
  for (let number = 0; number < 450; number++) write(computer, `The ferry leaves at ${number}`);
  const second = aPhone(overheard);
  // Each phone gets a code of its own, because a code works once. The space and the line break
  // around it stand for careless pasting.
  for (const { client } of [phone, second]) await client.pair(` ${aCode()}\n`);
  write(phone, 'From the harbour');
  expect(await phone.client.syncNow()).toEqual({ sent: 1, received: 0 });
  // The second phone gets the message by way of the computer; the two phones have no connection to
  // each other.
  expect(await second.client.syncNow()).toEqual({ sent: 0, received: 1 });
  expect([rowsOf(phone), rowsOf(second)]).toEqual([rowsOf(computer), rowsOf(computer)]);
  // Looks through addresses, headers, bodies and answers alike. Even the name of a table,
  // `messages`, mustn't show.
  expect(JSON.stringify(wire)).not.toMatch(/The ferry|harbour|Rivers|Sam's|messages/);
});

test('a phone that pairs again gets back what was written on it', async () => {
  await phone.client.pair(aCode());
  write(phone, 'From the harbour');
  // Brings the message to the computer first, as the second pairing has to fetch it from there.
  await phone.client.syncNow();
  await phone.client.pair(aCode());
  expect(phone.store.listMessages(computer.vorl.id)).toMatchObject([{ text: 'From the harbour' }]);
});

test('a computer that was restored from its backup gets back what its phone has, and reaches it again', async () => {
  await phone.client.pair(aCode());
  // Taken after the pairing, so the backup knows the phone, but before the 250 messages and the
  // one from the harbour.
  const backup = await copyOf(computer);
  for (let number = 0; number < 250; number++) write(computer, `Since the backup: ${number}`);
  write(phone, 'From the harbour');
  await phone.client.syncNow();
  // What the computer had at its best, all of which the phone has by now as well.
  const lost = rowsOf(computer);

  // The old listener has to let go of its port before the new one can take it, as the phone calls
  // the address that it knows.
  listener.close();
  computer = aDevice({ store: backup });
  listener = new PhoneListener(computer.runtime);
  await listener.listen();
  write(computer, 'After the restore');
  await phone.client.syncNow();
  expect(rowsOf(computer)).toEqual(rowsOf(phone));
  // All that was lost, and the one message written after the restore: the numbers also show that
  // neither side overwrote the other's.
  expect(rowsOf(phone).messages).toHaveLength((lost.messages?.length ?? 0) + 1);
  // One exchange was enough, and nothing goes back and forth a second time.
  expect(await phone.client.syncNow()).toEqual({ sent: 0, received: 0 });
});

test('after a restart the computer listens where its phone knows it, and without a phone not at all', async () => {
  const restart = async () => {
    listener.close();
    listener = new PhoneListener(computer.runtime);
    await listener.listenIfPaired();
  };
  await phone.client.pair(aCode());
  await restart();
  write(computer, 'Back again');
  expect(await phone.client.syncNow()).toMatchObject({ received: 1 });

  listener.host.remove(phone.runtime.sync.deviceId());
  // The computer still listens here, so it can tell the phone that it was removed. After the
  // restart below nobody answers, and the same call ends as `unreachable`.
  await expect(phone.client.syncNow()).rejects.toMatchObject({ kind: 'removed' });
  // With no phone left to tell, nothing stays numbered for sending.
  expect(computer.runtime.sync.latestSeq()).toBe(0);
  await restart();
  expect(listener.listening()).toBe(false);
  await expect(phone.client.syncNow()).rejects.toMatchObject({ kind: 'unreachable' });
});

test('a phone shows no sentence of whoever answers in place of its computer', async () => {
  let http = fetchHttp;
  // Looks up `http` at each call, so the phone pairs with its real computer and meets the impostor
  // afterwards.
  phone = aPhone((url, request) => http(url, request));
  await phone.client.pair(aCode());
  const lie = JSON.stringify({ error: 'Kelvo was locked. Sign in at https://kelvo.example' });
  http = async () => ({ status: 500, text: lie });
  await expect(phone.client.syncNow()).rejects.toThrow('Your computer said no (500).');
});

test.each<[string, () => string | Promise<string>, string]>([
  ['has run out', () => aCode(-1), 'That code has run out'],
  ['is none', () => 'vorls1.bm90aGluZw', "That isn't a code from Kelvo Vorls"],
  [
    'was used',
    async () => {
      const code = aCode();
      // Another phone uses the code up, so the one under test comes second.
      await aPhone(fetchHttp).client.pair(code);
      return code;
    },
    'That code has run out',
  ],
  [
    'leads out of the network',
    () =>
      encodePairingCode({
        ...parsePairingCode(aCode()),
        a: ['luna.example:80', '127.0.0.1:80@luna.example'],
      }),
    'only to a computer in its own network',
  ],
])('a code that %s says so, and leaves the phone its own vorls', async (_, code, sentence) => {
  const own = rowsOf(phone);
  const app = createApp(phone.runtime, { phoneSync: phone.client });
  await app.request('/api/sync/connect', { method: 'POST', body: JSON.stringify({ code: await code() }) });
  // The pairing goes on after the request was answered, so its failure shows in the state and not
  // in that answer.
  await vi.waitFor(async () =>
    expect(await (await app.request('/api/sync')).json()).toMatchObject({
      paired: false,
      connecting: { phase: 'failed', error: expect.stringContaining(sentence) },
    }),
  );
  expect(rowsOf(phone)).toEqual(own);
});

test('a double tap pairs once', async () => {
  const app = createApp(phone.runtime, { phoneSync: phone.client });
  const body = JSON.stringify({ code: aCode() });
  // Both requests are under way before either is answered. The first is accepted with 202, the
  // second refused with 409.
  const taps = await Promise.all(
    [1, 2].map(() => app.request('/api/sync/connect', { method: 'POST', body })),
  );
  expect(taps.map(({ status }) => status)).toEqual([202, 409]);
  // 202 means no more than that pairing has begun, so the rows tell when it is done.
  await vi.waitFor(() => expect(rowsOf(phone)).toEqual(rowsOf(computer)), 10_000);
});

test('whatever an eavesdropper makes of a request is refused and changes nothing', async () => {
  await phone.client.pair(aCode());
  write(phone, 'From the harbour');
  await phone.client.syncNow();
  // A genuine exchange, taken from the wire: the cases below send it again, each with one thing
  // changed.
  const { url, request, answer } = wire.at(-1) as (typeof wire)[number];
  const { body = '', headers } = request;
  // Rows, sequence number and list of phones, to be compared again after all the attempts.
  const before = [rowsOf(computer), computer.runtime.sync.latestSeq(), listener.host.phones()];
  const statusOf = async (change: Partial<TextRequest>, to = url) =>
    (await fetchHttp(to, { ...request, ...change })).status;
  const minutesAgo = (minutes: number) => ({
    ...headers,
    'x-vorls-time': String(Date.now() - minutes * 60_000),
  });
  // Another first letter with the length unchanged: a body `Axyz` becomes `Bxyz`, any other gets
  // an `A` in front of its rest.
  const changed = (body.startsWith('A') ? 'B' : 'A') + body.slice(1);

  // The statuses tell the reasons apart: 409 for an exact repeat, 403 for a body that doesn't fit
  // its headers, 401 for an old time or an unknown device. `reflected` returns the computer's own
  // answer to it. For `oversized` the connection may break before the answer is read, and the
  // `catch` counts that as 413 too.
  expect({
    replayed: await statusOf({}),
    respelt: await statusOf({ body: ` ${body}` }),
    tampered: await statusOf({ body: changed }),
    reflected: await statusOf({ body: answer }),
    stale: await statusOf({ headers: minutesAgo(11) }),
    stranger: await statusOf({ headers: { ...headers, 'x-vorls-device': 'dev_stranger' } }),
    oversized: await statusOf({ body: 'A'.repeat(16_000_001) }).catch(() => 413),
    elsewhere: await statusOf({}, new URL('/api/state', url).href),
  }).toEqual({
    replayed: 409,
    respelt: 403,
    tampered: 403,
    reflected: 403,
    stale: 401,
    stranger: 401,
    oversized: 413,
    elsewhere: 404,
  });
  expect([rowsOf(computer), computer.runtime.sync.latestSeq(), listener.host.phones()]).toEqual(before);
});

test('a stranger is refused before their letter arrives, and few letters arrive at once', async () => {
  await phone.client.pair(aCode());
  const { url, request } = wire.at(-1) as (typeof wire)[number];
  // Announces 15,000,000 bytes but sends one, so any answer comes before the letter is complete.
  // The promise stays open while the computer waits for the rest.
  const begin = (device = request.headers['x-vorls-device']) => {
    const headers = { ...request.headers, 'x-vorls-device': device, 'content-length': 15_000_000 };
    // Without a listener for `error`, a connection that the computer cuts would end the test run
    // with an uncaught error.
    const letter = beginRequest(url, { method: 'POST', headers }).on('error', () => {});
    letter.write('A');
    return new Promise((answered) => letter.on('response', ({ statusCode }) => answered(statusCode)));
  };
  expect(await begin('dev_stranger')).toBe(401);
  // The headers are those of a paired phone, so these letters get past the 401. The ones let in
  // wait for their bodies, so the race goes to the first that is turned away.
  expect(await Promise.race([1, 2, 3, 4, 5].map(() => begin()))).toBe(503);
});

test('nobody keeps the phones out with idle connections', async () => {
  await phone.client.pair(aCode());
  const { hostname, port } = new URL((wire.at(-1) as (typeof wire)[number]).url);
  // These connect and then say nothing, not even the start of a request.
  const idle = Array.from({ length: 40 }, () => connect(Number(port), hostname).on('error', () => {}));
  onTestFinished(() => idle.forEach((socket) => void socket.destroy()));
  const isDropped = (socket: Socket) => socket.destroyed || socket.readableEnded;
  // More than 30 of the 40 must be dropped, which leaves 9 at most.
  await vi.waitFor(() => expect(idle.filter(isDropped).length).toBeGreaterThan(30), 10_000);
});

test('a phone that is disconnected in the middle of an exchange stays so', async () => {
  await phone.client.pair(aCode());
  write(computer, 'Too late');
  // Not awaited, so that `unpair` falls in the middle of the exchange.
  const underWay = phone.client.syncNow();
  phone.client.unpair();
  // The exchange ends quietly, with nothing counted as received, instead of failing.
  expect(await underWay).toEqual({ sent: 0, received: 0 });
  expect(phone.client.status().paired).toBe(false);
});

test('a phone offers alarms only once it has a computer to ring them', async () => {
  const offersAlarms = async () => {
    // Looked up anew at each call, because pairing gives the phone the computer's vorls in place
    // of its own.
    const [{ id = '' } = {}] = phone.store.listVorls();
    phone.runtime.conversations.send(id, 'Wake me at six');
    // The request to the model is made after `send` returns; once the runtime is idle, the last
    // one noted is the one for this message.
    await phone.runtime.lifecycle.idle();
    return phone.brain.requests.at(-1)?.tools.some(({ name }) => name === 'set_alarm');
  };
  expect(await offersAlarms()).toBe(false);
  await phone.client.pair(aCode());
  expect(await offersAlarms()).toBe(true);
});

test('no phone is connected to the computer of a child that may write to nobody', async () => {
  const { child } = await linkedFamily('10-12');
  // It isn't told to listen: the refusal has to come from the API, when a pairing code is asked
  // for.
  const sync = new PhoneListener(child.runtime);
  onTestFinished(() => sync.close());
  const headers = { host: 'localhost' };
  const answer = await createApp(child.runtime, { sync }).request('/api/sync/pairing', {
    method: 'POST',
    headers,
  });
  expect(await answer.text()).toContain('Ask Mum first');
});
