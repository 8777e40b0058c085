/*
 * Throws random requests at the routes the app has registered and expects no answer of 500 or more
 * and no logged error. Addresses are filled with ids of stored things or with awkward values,
 * bodies with mostly right fields, so that many requests get past the first checks. The rounds
 * share one store, so what earlier requests created or deleted shapes the later ones.
 */
import { expect, test } from 'vitest';
import { silentLogger } from '../core/foundation/logger.ts';
import { testRuntime } from '../tests/fixtures/test-runtime.ts';
import { seededRandom } from '../ui/kit/seeds.ts';
import { createApp } from './app.ts';

const ROUNDS = 60;

/**
 * For words in a path that aren't the name of the table with their ids; other words are tried as
 * they stand.
 */
const TABLES: Record<string, string> = {
  groups: 'chat_groups',
  members: 'vorls',
  folders: 'folder_grants',
  calls: 'messages',
  shop: 'entitlements',
  hooks: 'triggers',
  connect: 'messages',
  accounts: 'messages',
};

const NASTY = [
  ...['', ' ', '\0', '\ud800', "'; --", '../..', '%', '"*', 'NaN', '1.5', '-1', '1e999', '__proto__'],
  ...['x'.repeat(100), '💜'.repeat(15_000), null, true, 0, -1.5, 1e308, [], [null], {}, { a: { b: [] } }],
];

const QUERY = ['limit', 'before', 'after', 'status', 'q', 'secret'];

/** What the fields of all bodies may hold when they are right. */
const RIGHT: Record<string, unknown[]> = {
  ownerName: ['Sam'],
  vorlName: ['Pip'],
  name: ['Mo'],
  text: ['Hello', 'my password is hunter2'],
  content: ['Likes tea'],
  kind: ['fact', 'preference'],
  tone: ['warm'],
  look: [{ shape: 'cat', items: { head: 'head.crown' } }],
  proactive: [{ quietHours: { start: '99:99', end: '00:00' } }],
  responsibilities: [['Cook']],
  country: ['Portugal', 'ZA'],
  currency: ['EUR'],
  locale: ['pt-PT', 'xx-invalid-!'],
  timezone: ['Nowhere/Land'],
  call: [null],
  think: [true],
  decision: ['approve', 'deny'],
  remember: ['always'],
  answer: ['Yes'],
  emoji: ['👍'],
  rating: [1, -1],
  level: ['ask'],
  effect: ['read'],
  match: [{ to: ['a@b.test'] }],
  title: ['News'],
  instructions: ['Read the news'],
  schedule: [
    { kind: 'cron', expr: '0 9 * * *' },
    { kind: 'cron', expr: 'x' },
    { kind: 'once', at: 'soon' },
  ],
  status: ['active', 'paused'],
};

test('no input makes the API fail', async () => {
  const failures: unknown[] = [];
  // Logged errors count too, so a failure that was caught and logged is found even when the answer
  // looks fine.
  const log = { ...silentLogger, error: (...failure: unknown[]) => void failures.push(failure) };
  const { runtime, store, addTask } = testRuntime({ log });
  const app = createApp(runtime);
  addTask();

  // A fixed seed makes the draws the same in each run.
  const random = seededRandom(1);
  const oneOf = (things: unknown[]) => things[Math.floor(random() * things.length)];
  // `encodeURIComponent` throws on a lone surrogate, hence `toWellFormed`.
  const text = (value: unknown) => encodeURIComponent(String(value).toWellFormed().slice(0, 1000));

  /** Most things are stored in tables that are called as in the path. */
  const idIn = (kind: string) => {
    const table = TABLES[kind] ?? kind;
    // A word that names no table yields no row here, which keeps the query below from failing; the
    // caller then takes an awkward value.
    if (!store.db.get("SELECT 1 FROM pragma_table_info(?) WHERE name = 'id'", table)) return undefined;
    return store.db.get<{ id: string }>(`SELECT id FROM ${table} ORDER BY created_at DESC`)?.id;
  };
  const addressOf = (route: string) => {
    const path = route.replace(
      /(\w+)\/:\w+/g,
      (_, kind) => `${kind}/${text((random() < 0.9 && idIn(kind)) || oneOf(NASTY))}`,
    );
    return `${path}?${QUERY.map((name) => `${name}=${text(oneOf(NASTY))}`).join('&')}`;
  };
  const body = () => {
    // Leaves out about one field in ten, so missing fields are tried as well.
    const fields = Object.entries(RIGHT).filter(() => random() < 0.9);
    return JSON.stringify(
      Object.fromEntries(fields.map(([name, right]) => [name, oneOf(random() < 0.95 ? right : NASTY)])),
    );
  };

  // Middleware added with `use` is listed under the method `ALL`.
  const routes = app.routes.filter(({ method }) => method !== 'ALL');
  for (let round = 0; round < ROUNDS; round += 1) {
    for (const { method, path } of routes) {
      const isRead = method === 'GET';
      const answer = await app.request(addressOf(path), { method, body: isRead ? null : body() });
      if (answer.status >= 500) failures.push([method, path]);
      // Event streams don't end by themselves.
      await answer.body?.cancel();
    }
  }
  expect(failures).toEqual([]);
});
