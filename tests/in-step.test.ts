// Two real servers of one account, on a bad day.

import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test, vi } from 'vitest';
import type { Message, Note, Task, Vorl } from '../core/foundation/vocabulary/records.ts';
import { seededRandom } from '../ui/kit/seeds.ts';
import { syncedRows } from './fixtures/devices.ts';
import { startServer, type TestServer } from './server.ts';
import { StandInAccounts } from './stand-ins/accounts.ts';
import { type Answerer, type StandInBrain, startStandInBrain } from './stand-ins/brain.ts';

const STEPS = 60;
/**
 * With 60 steps the kills fall on 20, 40 and 60, which together with the first two starts makes
 * five.
 */
const KILL_EVERY = 20;
const PATIENCE = { timeout: 60_000, interval: 50 };
/** Nearly all of its time goes into five starts of a server, each of which takes a crowded machine ten seconds. */
const FOR_FIVE_STARTS = { timeout: 300_000 };
const SAM = { email: 'sam@example.com', password: 'rain on the roof' };

/** Says which computer it thinks for, and makes a project of every errand. */
const brainOf =
  (computer: number): Answerer =>
  ({ kind, words, tools, toolResults }) => {
    // Leaves every other kind of request to the brain's own default answer.
    if (kind !== 'talk') return undefined;
    // A request that offers hand_in comes from a project. An errand passes through here in three
    // parts: the chat calls start_task, then with the tool's result it says "0 heard Errand 4",
    // and the project ends with "Done on 0".
    if (tools.includes('hand_in')) return `Done on ${computer}`;
    if (!words.startsWith('Errand') || toolResults.length > 0) return `${computer} heard ${words}`;
    return { toolCalls: [{ name: 'start_task', input: { title: words, goal: words } }] };
  };

function rowsOf({ dataDir }: TestServer) {
  // Opened read-only, because the server is still using this database.
  using db = new DatabaseSync(join(dataDir, 'kelvo.db'), { readOnly: true });
  return syncedRows({ all: (sql) => db.prepare(sql).all() });
}

test(
  'under edits, deletions, cut connections and kills two computers end equal, and do each thing once',
  FOR_FIVE_STARTS,
  async () => {
    const service = new StandInAccounts();
    await using accounts = await service.listen();
    await using firstBrain = await startStandInBrain();
    await using secondBrain = await startStandInBrain();
    firstBrain.answers(brainOf(0));
    secondBrain.answers(brainOf(1));
    // Declared after the accounts and the brains, so the servers are disposed of before the
    // services they talk to.
    await using running = new AsyncDisposableStack();
    const start = async ({ env }: StandInBrain) =>
      running.use(await startServer({ ...env, ...accounts.env }));
    const [first, second] = await Promise.all([start(firstBrain), start(secondBrain)]);
    const { vorl } = await first.json<{ vorl: Vorl }>('POST', '/api/onboard', { ownerName: 'Sam Rivers' });
    // The account has to exist before the second computer can sign in to it.
    await first.json('POST', '/api/account/signup', SAM);
    await second.json('POST', '/api/account/signin', SAM);

    // Two separate sequences: how many connections are made depends on timing, and drawing the
    // cuts from the first would shift which deeds are chosen.
    const [random, weather] = [seededRandom(7), seededRandom(8)];
    // Gives undefined for an empty list, but still draws a number, so the order of deeds doesn't
    // depend on what the lists hold.
    const oneOf = <Thing>(things: Thing[]) => things[Math.floor(random() * things.length)];
    const pip = `/api/vorls/${vorl.id}`;
    const chatOn = (kelvo: TestServer) => kelvo.json<Message[]>('GET', `${pip}/messages?limit=500`);
    const sync = (kelvo: TestServer) => kelvo.json('POST', '/api/account/sync');
    // Filled in as the deeds are done, and compared at the end with what both computers agree on.
    const expected = { replies: [] as string[], results: [] as string[], alarms: [] as string[] };

    /** One at a time on each computer, so that each has a reply of its own. */
    async function say(kelvo: TestServer, computer: number, text: string): Promise<void> {
      // Waits until no message on this computer is pending, or two questions could be answered
      // together in a single reply.
      await vi.waitUntil(async () => !(await chatOn(kelvo)).some(({ data }) => data.pending), PATIENCE);
      await kelvo.json('POST', `${pip}/messages`, { text });
      expected.replies.push(`${computer} heard ${text}`);
    }

    /** Does something to one of a list, which the other computer may be taking away at this moment. */
    async function toOneOf(
      kelvo: TestServer,
      ids: string[],
      method: string,
      path: (id: string) => string,
      body?: object,
    ) {
      const id = oneOf(ids);
      // Skips an empty list. A 404 is accepted, as the thing may have been deleted through the
      // other computer; another error fails the test.
      if (id)
        await kelvo.json(method, path(id), body).catch((error) => expect(String(error)).toContain('404'));
    }
    const notes = async (kelvo: TestServer) =>
      (await kelvo.json<Note[]>('GET', `${pip}/notes`)).map(({ id }) => id);
    const guests = async (kelvo: TestServer) =>
      (await kelvo.json<{ vorl: Vorl }[]>('GET', '/api/chats'))
        .map(({ vorl }) => vorl.id)
        .filter((id) => id !== vorl.id);

    // The first has to remain the question, since the steps that end in a kill pick it by its
    // index.
    const deeds: ((kelvo: TestServer, computer: number, step: number) => Promise<unknown>)[] = [
      (kelvo, computer, step) => say(kelvo, computer, `Question ${step}`),
      (kelvo, computer, step) => {
        // An errand counts twice: as a project with its result here, and as a reply in the chat
        // through say.
        expected.results.push(`Errand ${step}: Done on ${computer}`);
        return say(kelvo, computer, `Errand ${step}`);
      },
      (kelvo, _, step) => {
        expected.alarms.push(`⏰ Alarm ${step}`);
        // Two seconds ahead, so it comes due while later steps, syncs or a kill are going on.
        const schedule = { kind: 'once', at: new Date(Date.now() + 2000).toISOString() };
        return kelvo.json('POST', `${pip}/routines`, {
          title: 'Alarm',
          instructions: `[alarm] Alarm ${step}`,
          schedule,
        });
      },
      (kelvo, _, step) => kelvo.json('PATCH', pip, { instructions: `Wish ${step}` }),
      (kelvo, _, step) =>
        kelvo.json('POST', `${pip}/notes`, { kind: 'fact', content: `Secret${step} matters` }),
      async (kelvo, _, step) =>
        toOneOf(kelvo, await notes(kelvo), 'PATCH', (id) => `${pip}/notes/${id}`, {
          content: `Mended ${step}`,
        }),
      async (kelvo) => toOneOf(kelvo, await notes(kelvo), 'DELETE', (id) => `${pip}/notes/${id}`),
      (kelvo, _, step) => kelvo.json('POST', '/api/vorls', { vorlName: `Guest${step}x` }),
      async (kelvo, _, step) =>
        toOneOf(kelvo, await guests(kelvo), 'POST', (id) => `/api/vorls/${id}/notes`, {
          kind: 'fact',
          content: `Aside ${step}`,
        }),
      async (kelvo, _, step) =>
        toOneOf(kelvo, await guests(kelvo), 'PATCH', (id) => `/api/vorls/${id}`, {
          instructions: `Wish ${step}`,
        }),
      async (kelvo) => toOneOf(kelvo, await guests(kelvo), 'DELETE', (id) => `/api/vorls/${id}`),
    ];

    // Of eight equally likely numbers, 0 cuts before, 1 cuts after and the other six find nothing
    // and become null, so about one in four is cut.
    service.cuts = () => (['before', 'after'] as const)[Math.floor(weather() * 8)] ?? null;
    for (let step = 1; step <= STEPS; step++) {
      const computer = Math.round(random());
      const kelvo = computer ? second : first;
      const isKilled = step % KILL_EVERY === 0;
      await (isKilled ? deeds[0] : oneOf(deeds))?.(kelvo, computer, step);
      // Started but not awaited, so that the kill can strike in the middle of it. The catch is
      // attached at once, because a sync that is cut off is expected here and mustn't end the
      // test.
      const pass = random() < 0.5 || isKilled ? sync(kelvo).catch(() => 'cut off') : null;
      if (isKilled) await kelvo.kill().then(kelvo.start);
      await pass;
    }

    service.cuts = () => null;
    await vi.waitFor(async () => {
      // The first passes on what it has, the second takes that and adds its own, and the first
      // then fetches the rest.
      for (const kelvo of [first, second, first]) await sync(kelvo);
      const texts = (await chatOn(second)).map(({ text }) => text);
      const projects = await second.json<Task[]>('GET', `${pip}/tasks`);
      expect({
        replies: texts.filter((text) => text.includes(' heard ')).sort(),
        results: projects.map(({ title, result }) => `${title}: ${result}`).sort(),
        alarms: texts.filter((text) => text.startsWith('⏰')).sort(),
      }).toEqual({
        replies: expected.replies.sort(),
        results: expected.results.sort(),
        alarms: expected.alarms.sort(),
      });
      // One message for each project: a result that both computers announced would make the chat
      // longer than the list.
      expect(texts.filter((text) => text.startsWith('Done on'))).toHaveLength(projects.length);
      expect(rowsOf(second)).toEqual(rowsOf(first));
    }, PATIENCE);
    // The service only carries the data: no numbered text, nor the owner's full name, nor the end
    // of the password may appear in what it heard.
    expect(service.heard.join('\n')).not.toMatch(
      /(Question|Errand|Alarm|Wish|Mended|Aside) \d|Sam Rivers|on the roof/,
    );
  },
);
