// What a chat costs when the database is small, and when 199,000 messages of other chats lie around it.

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { newId } from '../../core/foundation/identifiers.ts';
import { openStore, type Store } from '../../core/foundation/storage/store.ts';

const CHAT = 'vorl_measured';
const CHAT_MESSAGES = 1000;
const OTHER_CHATS = 10;
const LARGE = 200_000;

const ROUNDS = 30;
const TIMES_A_ROUND = 50;

const folder = mkdtempSync(join(tmpdir(), 'kelvo-bench-'));
try {
  const small = chatAmong(0);
  const large = chatAmong(LARGE - CHAT_MESSAGES);

  print('', '1,000 messages', '200,000 messages', 'that is');
  compare('storing a message', (store) => storeMessage(store, CHAT));
  compare('reading the newest page', (store) => store.listMessages(CHAT));
  compare('searching for a word', (store, time) => store.searchMessages(CHAT, query(1, time), 40));
  compare('searching for three words', (store, time) => store.searchMessages(CHAT, query(3, time), 40));

  function compare(what: string, work: (store: Store, time: number) => void): void {
    let [before, after] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
    // The quickest round counts: in the others this machine had something else to do.
    for (let round = 0; round < ROUNDS; round += 1) {
      before = Math.min(
        before,
        millisecondsEach((time) => work(small, time)),
      );
      after = Math.min(
        after,
        millisecondsEach((time) => work(large, time)),
      );
    }
    print(what, `${before.toFixed(3)} ms`, `${after.toFixed(3)} ms`, `${(after / before).toFixed(2)} times`);
  }

  small.close();
  large.close();
} finally {
  rmSync(folder, { recursive: true });
}

function chatAmong(otherMessages: number): Store {
  const store = openStore(join(folder, `${otherMessages}.db`));
  for (let chat = 0; chat < OTHER_CHATS; chat += 1) {
    fill(store, `vorl_other${chat}`, otherMessages / OTHER_CHATS);
  }
  fill(store, CHAT, CHAT_MESSAGES);
  return store;
}

function fill(store: Store, chat: string, messages: number): void {
  store.transaction(() => {
    for (let i = 0; i < messages; i += 1) storeMessage(store, chat);
  });
}

function storeMessage(store: Store, chat: string): void {
  store.insertMessage({
    id: newId('msg'),
    vorlId: chat,
    role: 'owner',
    kind: 'text',
    text: Array.from({ length: 20 }, () => word(Math.random())).join(' '),
    data: {},
    channel: 'web',
    taskId: null,
    createdAt: new Date().toISOString(),
  });
}

/** Kelvo searches for what a message is about: it leaves out the hundred or so words of everyday chat. */
function query(length: number, time: number): string {
  const evenlySpread = Array.from({ length }, (_, i) => (time / TIMES_A_ROUND + i / length) % 1);
  return evenlySpread.map((place) => `"${word(place, 100)}"`).join(' OR ');
}

/** Some words come up all the time and most are rare, as in a language. */
function word(place: number, commonest = 1): string {
  return `w${Math.floor(commonest * (10_000 / commonest) ** place)}`;
}

function millisecondsEach(work: (time: number) => void): number {
  const start = performance.now();
  for (let time = 0; time < TIMES_A_ROUND; time += 1) work(time);
  return (performance.now() - start) / TIMES_A_ROUND;
}

function print(what: string, ...values: string[]): void {
  console.log(what.padEnd(26) + values.map((value) => value.padStart(18)).join(''));
}
