// What a first sync costs the chat, and what a pass costs that finds nothing new.

import { join } from 'node:path';
import { fetchHttp } from '../../core/devices/http-text.ts';
import { type Pairing, SyncHost } from '../../core/devices/sync/host.ts';
import { openStore, type Store } from '../../core/foundation/storage/store.ts';
import type { Vorl } from '../../core/foundation/vocabulary/records.ts';
import { aDevice, aPhone, lanTo } from '../fixtures/devices.ts';
import { aMessage } from '../fixtures/records.ts';
import { startServer, type TestServer } from '../server.ts';
import { StandInAccounts } from '../stand-ins/accounts.ts';
import { startStandInBrain } from '../stand-ins/brain.ts';

const FIRST_SYNC = 20_000;
const SLOWEST_REPLY_MS = 2000;
/**
 * How much longer a pass may take with the long journal: beside 2 ms with the short one, 3 ms
 * still passes and 3.1 ms doesn't.
 */
const MOST_TIMES = 1.5;
const ROUNDS = 300;
const SAM = { email: 'sam@example.com', password: 'rain on the roof' };

await firstSyncs();
await emptyPasses();

async function firstSyncs(): Promise<void> {
  await using brain = await startStandInBrain();
  await using accounts = await new StandInAccounts().listen();
  await using desk = await startServer({ ...brain.env, ...accounts.env });
  await using laptop = await startServer({ ...brain.env, ...accounts.env });
  const { vorl } = await desk.json<{ vorl: Vorl }>('POST', '/api/onboard', { ownerName: 'Sam' });
  // The messages are written straight into the database file, so the server is stopped meanwhile
  // and starts again with them in place.
  await desk.stop();
  const store = openStore(join(desk.dataDir, 'kelvo.db'));
  fill(store, vorl.id, FIRST_SYNC);
  store.close();
  await desk.start();

  console.log(`A first sync of ${FIRST_SYNC} messages`);
  // The order matters: the laptop signs in to the account that this sign-up creates, and can only
  // bring down what the desk has sent up.
  await chatDuring('up to the account', desk, () => desk.json('POST', '/api/account/signup', SAM));
  await chatDuring('down to a computer', laptop, () => laptop.json('POST', '/api/account/signin', SAM));
  const { code } = await desk.json<Pairing>('POST', '/api/sync/pairing');
  await chatDuring('over to a phone', desk, () => aPhone(fetchHttp).client.pair(code));
}

/**
 * Runs the sync and a chat side by side. Each message waits for the reply to the one before, so
 * the number of replies also depends on how fast they come.
 */
async function chatDuring(what: string, kelvo: TestServer, sync: () => Promise<unknown>): Promise<void> {
  await using events = await kelvo.events();
  const begin = performance.now();
  // Zero means that the sync still runs, and the loop below ends on any other value. It is set in
  // finally, so a sync that fails ends the loop too.
  let tookMs = 0;
  const syncing = sync().finally(() => {
    tookMs = performance.now() - begin;
  });
  const replies: number[] = [];
  while (!tookMs) {
    const [chat] = await kelvo.json<{ vorl: Vorl }[]>('GET', '/api/chats').catch(() => []);
    // The laptop has no chat until the sync brings one. Until then, or when the request fails, the
    // loop asks again and counts no reply.
    if (!chat) continue;
    const asked = performance.now();
    await kelvo.json('POST', `/api/vorls/${chat.vorl.id}/messages`, { text: 'Still there?' });
    // Messages that arrive through the sync raise the same event, so those marked as synced are
    // passed over. Otherwise an old reply would stop the clock.
    await events.until(
      (event) => event.type === 'message.created' && !event.synced && event.message.role === 'vorl',
    );
    replies.push(performance.now() - asked);
  }
  await syncing;
  const slowest = Math.max(...replies);
  // Without replies the slowest is minus infinity, which would pass the limit, so at least one
  // reply is required.
  report(
    replies.length > 0 && slowest <= SLOWEST_REPLY_MS,
    `${what}: ${(tookMs / 1000).toFixed(1)} s; ${replies.length} replies meanwhile, the slowest in ${slowest.toFixed(0)} ms`,
  );
}

async function emptyPasses(): Promise<void> {
  console.log('A pass with nothing new, at 1,000 and at 200,000 messages');
  const installs = [await inStepWith(1000), await inStepWith(200_000)];
  for (const way of ['account', 'phone'] as const) {
    const times = installs.map((): number[] => []);
    // In turns, so that whatever else this machine does slows both alike.
    for (let round = 0; round < ROUNDS; round++) {
      for (const [at, install] of installs.entries()) {
        const begin = performance.now();
        await install[way].syncNow();
        times[at]?.push(performance.now() - begin);
      }
    }
    // After sorting, index 150 of 300 is the upper of the two middle times, so a few slow passes
    // hardly move the result.
    const [young = 0, old = 0] = times.map((all) => all.sort((a, b) => a - b)[ROUNDS / 2]);
    report(old <= young * MOST_TIMES, `with the ${way}: ${young.toFixed(2)} ms and ${old.toFixed(2)} ms`);
  }
}

/** A computer with an account and a phone. Its old messages count as sent: what is measured is the long journal. */
async function inStepWith(messages: number) {
  // A single round of key derivation keeps the sign-up short. It happens before the clock starts,
  // so it doesn't touch the result.
  const { runtime, store, vorl } = aDevice({
    account: { http: new StandInAccounts().http, kdfIterations: 1 },
  });
  const host = new SyncHost({ sync: runtime.sync, name: () => 'Desk', addresses: () => ['desk'] });
  const phone = aPhone(lanTo(() => host));
  await runtime.account.signUp(SAM.email, SAM.password);
  await phone.client.pair(host.startPairing().code);
  for (const each of [store, phone.store]) fill(each, vorl.id, messages);
  // These marks are read after the filling. Read earlier, they would lie before the new messages,
  // and the first passes would have to send them.
  store.setKv('account.push', String(runtime.sync.latestSeq()));
  // Each direction has its own journal: what the phone pulls is counted in the computer's numbers,
  // what it pushes in its own.
  phone.store.db.run(
    'UPDATE sync_peers SET pull_seq = ?, push_seq = ?',
    runtime.sync.latestSeq(),
    phone.runtime.sync.latestSeq(),
  );
  return { account: runtime.account, phone: phone.client };
}

function fill(store: Store, vorlId: string, messages: number): void {
  // One transaction for the whole batch spares a commit for each message.
  store.transaction(() => {
    for (let number = 0; number < messages; number++) {
      const text = `Message ${number}, about the garden, the ferry and what else there is to do this week.`;
      // One minute apart, oldest first: of three messages, the first is three minutes old and the
      // last one minute.
      const createdAt = new Date(Date.now() - (messages - number) * 60_000).toISOString();
      store.insertMessage(aMessage({ vorlId, text, createdAt, role: number % 2 ? 'vorl' : 'owner' }));
    }
  });
}

function report(isGood: boolean, line: string): void {
  console.log(`  ${line}${isGood ? '' : '  TOO SLOW'}`);
  // Sets the exit code without leaving, so the remaining measurements still run and are printed.
  if (!isGood) process.exitCode = 1;
}
