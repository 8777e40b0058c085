import { beforeEach, expect, test, vi } from 'vitest';
import { createApp } from '../../../api/app.ts';
import { aDevice, aMomentLater, copyOf, syncedRows } from '../../../tests/fixtures/devices.ts';
import type { TestRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { StandInAccounts } from '../../../tests/stand-ins/accounts.ts';
import { silentLogger } from '../../foundation/logger.ts';
import { noticeCopy } from '../../runtime/devices/copied-folder.ts';
import type { HttpRequester } from '../http-text.ts';

const EMAIL = 'sam@example.com';
const PASSWORD = 'rain on the roof';
/**
 * A new computer already has a vorl, so signing in to an account with rows is refused as
 * `has-data` without this.
 */
const REPLACE = { replace: true };

let service: StandInAccounts;
let desk: TestRuntime;
let laptop: TestRuntime;
let recoveryKey: string;

/**
 * One iteration keeps deriving keys from passwords quick. The default is read at each call, so it
 * is the service of the present test, and passing undefined gives it too.
 */
const computer = (http = service.http) => aDevice({ account: { http, kdfIterations: 1 } });
const rowsOf = ({ store }: TestRuntime) => syncedRows(store.db);
/**
 * Hands out the service's own list, not a copy: reversing it or pushing to it changes what the
 * computers will fetch.
 */
const stored = () => service.accounts.get(EMAIL)?.changes ?? [];

beforeEach(async () => {
  service = new StandInAccounts();
  // The message is written before signing up, so it goes out with the first pass, which `signUp`
  // waits for.
  [desk, laptop] = [computer(), computer()];
  desk.runtime.writing.postMessage({ vorlId: desk.vorl.id, text: 'The ferry leaves at six' });
  ({ recoveryKey } = await desk.runtime.account.signUp(EMAIL, PASSWORD));
});

test("a computer's own vorls give way to the account's only when the owner says so", async () => {
  const own = rowsOf(laptop);
  // The service has already let the laptop in when the choice turns out to be missing. Its token
  // is given back, so the account still counts one device below.
  await expect(laptop.runtime.account.signIn(EMAIL, PASSWORD)).rejects.toMatchObject({ kind: 'has-data' });
  expect(rowsOf(laptop)).toEqual(own);
  expect((await desk.runtime.account.devices()).devices).toHaveLength(1);

  // The space and the capitals are there on purpose: the email is normalized before keys are
  // derived from it.
  await laptop.runtime.account.signIn(' SAM@example.com', PASSWORD, REPLACE);
  expect(rowsOf(laptop)).toEqual(rowsOf(desk));
});

test('neither the service nor the disk holds a password, a key or a word of the chat', async () => {
  await desk.runtime.account.setVault({ code: 'open sesame' });
  await laptop.runtime.account.signIn(EMAIL, PASSWORD, REPLACE);
  expect(await laptop.runtime.account.getVault()).toEqual({ code: 'open sesame' });
  // All that the computers sent to the service, so a word found in it would have left a computer
  // unsealed.
  const heard = service.heard.join('\n');
  for (const words of [PASSWORD, recoveryKey, 'open sesame', 'ferry', 'Rivers', 'Lisbon'])
    expect(heard).not.toContain(words);
  // The token does travel as it is, in a header, but on disk it may only stand sealed by the
  // vault.
  const token = /Bearer ([\w-]+)/.exec(heard)?.[1];
  expect(JSON.stringify(desk.store.listKv(''))).not.toContain(token);
});

test('the recovery key, however it was copied, opens the account after a change of password', async () => {
  // Changing the password wraps the data key anew for the password alone. The copy wrapped for the
  // recovery key stays, which is why that key still opens the account.
  await desk.runtime.account.changePassword(PASSWORD, 'a forgotten one');
  // Copied by hand: small letters, spaces for dashes, "o" for 0 and "l" for 1. `parseRecoveryKey`
  // has to undo all of it.
  const copied = recoveryKey.toLowerCase().replaceAll('-', ' ').replaceAll('0', 'o').replaceAll('1', 'l');
  await laptop.runtime.account.recoverAccount(EMAIL, copied, 'a brand new one', REPLACE);
  expect(rowsOf(laptop)).toEqual(rowsOf(desk));
  // Recovering signs out the other devices, so the desk's token no longer works.
  await expect(desk.runtime.account.syncNow()).rejects.toMatchObject({ kind: 'signed-out' });
  await expect(computer().runtime.account.signIn(EMAIL, 'a forgotten one')).rejects.toThrow("didn't match");
  await computer().runtime.account.signIn(EMAIL, 'a brand new one', REPLACE);
});

test('a new password signs out the other computers, which sign in again with it and lose nothing', async () => {
  const { account } = laptop.runtime;
  await account.signIn(EMAIL, PASSWORD, REPLACE);
  await desk.runtime.account.changePassword(PASSWORD, 'only I know it');
  // The laptop doesn't know yet that it was signed out, so this message is waiting there when its
  // next pass fails.
  laptop.runtime.writing.postMessage({ vorlId: desk.vorl.id, text: 'Written meanwhile' });
  await expect(account.syncNow()).rejects.toMatchObject({ kind: 'signed-out' });
  // The failed pass deletes the token and the data key but keeps the email. `needsSignIn` is
  // worked out from just that.
  expect(account.status()).toMatchObject({ signedIn: false, needsSignIn: true, email: EMAIL });

  // The email is the one it had, so the laptop counts as coming back: it is told what the account
  // lacks, not that it has vorls of its own.
  const changes = { kind: 'has-changes', message: expect.stringContaining('1 message added or changed') };
  await expect(account.signIn(EMAIL, 'only I know it')).rejects.toMatchObject(changes);
  await account.signIn(EMAIL, 'only I know it', { takeOver: true });
  await desk.runtime.account.syncNow();
  expect(desk.chat().at(-1)?.text).toBe('Written meanwhile');

  // Signed out once more, but now with nothing unsent, so no choice is needed. `catchUp` takes in
  // the refusal without throwing.
  await desk.runtime.account.signOutDevice(laptop.runtime.sync.deviceId());
  await account.catchUp();
  await account.signIn(EMAIL, 'only I know it');
  expect(account.signedIn).toBe(true);
});

test('what somebody deleted on a computer after it was signed out stays in the account', async () => {
  const { account, removal } = laptop.runtime;
  await account.signIn(EMAIL, PASSWORD, REPLACE);
  const before = rowsOf(desk);
  await desk.runtime.account.signOutDevice(laptop.runtime.sync.deviceId());
  await removal.remove(desk.vorl.id);
  await account.catchUp();
  const changes = { kind: 'has-changes', message: expect.stringContaining('1 vorl deleted') };
  await expect(account.signIn(EMAIL, PASSWORD)).rejects.toMatchObject(changes);
  // Replacing starts the laptop over from the account's rows, so the deletion made there isn't
  // passed on.
  await account.signIn(EMAIL, PASSWORD, REPLACE);
  await desk.runtime.account.syncNow();
  expect([rowsOf(laptop), rowsOf(desk)]).toEqual([before, before]);
});

test('a computer that was restored from its backup signs in again and gets back its own later messages', async () => {
  await laptop.runtime.account.signIn(EMAIL, PASSWORD, REPLACE);
  const backup = await copyOf(desk);
  // Reads `desk` when it is called, so after the restore below it writes on the restored computer.
  const say = (text: string) => desk.runtime.writing.postMessage({ vorlId: desk.vorl.id, text });
  say('After the backup');
  await desk.runtime.account.syncNow();

  // After these calls the restored store has no working sign-in but still knows its email, as the
  // status below shows.
  noticeCopy(backup, null, 'first', silentLogger);
  noticeCopy(backup, 'a later one', 'next', silentLogger);
  desk = aDevice({ store: backup, account: { http: service.http, kdfIterations: 1 } });
  expect(desk.runtime.account.status()).toMatchObject({ signedIn: false, needsSignIn: true, email: EMAIL });
  // Needs no choice: the backup holds nothing that the account lacks. The later message comes back
  // although this computer wrote it.
  await desk.runtime.account.signIn(EMAIL, PASSWORD);
  expect(desk.chat().at(-1)?.text).toBe('After the backup');
  say('And on');
  for (const { runtime } of [desk, laptop]) await runtime.account.syncNow();
  expect(rowsOf(laptop)).toEqual(rowsOf(desk));
});

test('a new account gets all the vorls, also those that came from an earlier one', async () => {
  await laptop.runtime.account.signIn(EMAIL, PASSWORD, REPLACE);
  // The desk's rows reached the laptop through the first account. Deleting that account makes them
  // the laptop's own; otherwise they would count as already known and not be sent to the next one.
  await laptop.runtime.account.deleteAccount(PASSWORD);
  await laptop.runtime.account.signUp('new@example.com', PASSWORD);
  const third = computer();
  await third.runtime.account.signIn('new@example.com', PASSWORD, REPLACE);
  expect(rowsOf(third)).toEqual(rowsOf(desk));
});

test('a vorl that the service hands out a page before its owner still arrives', async () => {
  // With one row to a page and the order turned round, the message arrives in an earlier pass over
  // the pages than the vorl it belongs to.
  service.pageSize = 1;
  stored().reverse();
  await laptop.runtime.account.signIn(EMAIL, PASSWORD, REPLACE);
  expect(rowsOf(laptop)).toEqual(rowsOf(desk));
});

test('rows that the service replays, redates, moves, deletes or makes up change nothing', async () => {
  const [, old] = stored();
  if (!old) throw new Error('The vorl was not pushed.');
  aMomentLater();
  // Makes the stored row out of date, so that replaying it unchanged, the first forgery, would
  // bring back the old name if it were believed.
  desk.runtime.vorls.update(desk.vorl.id, { name: 'Pop' });
  await desk.runtime.account.syncNow();
  const before = [rowsOf(desk), desk.runtime.sync.latestSeq()];

  // Later than anything the computers write, so a forged row would win if its time alone decided.
  const at = '2099-01-01T00:00:00.000Z';
  const forgeries: object[] = [
    {},
    { at },
    { at: [old.change.at] },
    { at, op: 'del' },
    { at, op: 'del', body: undefined },
    { id: 'vorl_other' },
    { at, body: undefined },
    { at, body: 'A'.repeat(200) },
  ];
  // Each forgery is the real row with some fields replaced. The journal's latest number is
  // compared as well, so that a row taken in without a visible effect would show.
  stored().push(...forgeries.map((forged) => ({ change: { ...old.change, ...forged }, token: '' })));
  await desk.runtime.account.syncNow();
  expect([rowsOf(desk), desk.runtime.sync.latestSeq()]).toEqual(before);
});

test('what is deleted on one computer goes on the other too', async () => {
  await laptop.runtime.account.signIn(EMAIL, PASSWORD, REPLACE);
  aMomentLater();
  await desk.runtime.removal.remove(desk.vorl.id);
  // The desk goes first: its pass sends the deletion, which the laptop then fetches.
  for (const { runtime } of [desk, laptop]) await runtime.account.syncNow();
  expect(rowsOf(laptop)).toMatchObject({ vorls: [], messages: [] });
});

test('a pass that outlives its sign-in leaves the next one alone', async () => {
  const http = vi.fn(service.http);
  const { account } = computer(http).runtime;
  await account.signIn(EMAIL, PASSWORD, REPLACE);
  // `asked` tells that the pass has sent its request, and `slow` holds back the answer until
  // another account is signed in.
  const [asked, slow] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  // Holds up the next request alone; those of signing out and signing up go straight through.
  http.mockImplementationOnce((url, request) => {
    asked.resolve();
    return slow.promise.then(() => service.http(url, request));
  });
  const late = account.syncNow();
  await asked.promise;
  await account.signOut();
  await account.signUp('new@example.com', PASSWORD);
  slow.resolve();
  await expect(late).rejects.toMatchObject({ kind: 'signed-out' });
  // The late failure belongs to a token that is no longer stored, so it is neither noted as a
  // problem nor ends the new sign-in.
  expect(account.status()).toMatchObject({ signedIn: true, problem: null });
});

const says =
  (status: number, text: string): HttpRequester =>
  async () => ({ status, text });
/**
 * Has the full length, so it is refused by the service with 401. The half key in the table fails
 * in parsing, with 400.
 */
const WRONG_KEY = '0000-0000-0000-0000-0000-0000-00';

test.each<[string, string, object, HttpRequester | undefined, number, object]>([
  ['a wrong password', 'signin', { password: 'not this one' }, undefined, 401, { kind: 'wrong' }],
  ['a wrong recovery key', 'recover', { recoveryKey: WRONG_KEY }, undefined, 401, { kind: 'wrong' }],
  ['half a recovery key', 'recover', { recoveryKey: '0000-0000-0000' }, undefined, 400, { kind: 'invalid' }],
  ['a short password', 'signup', { password: 'seven 7' }, undefined, 400, { kind: 'invalid' }],
  ['a taken email', 'signup', {}, undefined, 409, { kind: 'taken' }],
  ['no connection', 'signin', {}, () => Promise.reject(new Error()), 503, { kind: 'offline' }],
  ["a hotel's page in place of the service", 'signup', {}, says(200, '<html>'), 503, { kind: 'offline' }],
  [
    'too many tries',
    'signin',
    {},
    says(429, '{"error":"Slowly.","retryAfterSeconds":30}'),
    429,
    { kind: 'rest', error: 'Slowly.', retryAfterSeconds: 30 },
  ],
])('%s is refused, and says so', async (_, route, typed, http, status, refusal) => {
  const { runtime } = computer(http);
  const body = JSON.stringify({ email: EMAIL, password: PASSWORD, replace: true, ...typed });
  // Goes through the API, so it also checks how a problem becomes a status and a body.
  const answer = await createApp(runtime).request(`/api/account/${route}`, { method: 'POST', body });
  expect([answer.status, await answer.json()]).toMatchObject([status, refusal]);
  expect(runtime.account.signedIn).toBe(false);
  // `replace` was sent along each time, so this shows that a refused request hasn't cleared the
  // computer's own vorl.
  expect(runtime.store.listVorls()).toHaveLength(1);
});
