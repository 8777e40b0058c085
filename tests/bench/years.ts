// What everyday things cost after two years of much use, against two years of little.

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { createApp } from '../../api/app.ts';
import { Session } from '../../core/brains/sessions/session.ts';
import { DAY_MS, HOUR_MS, sleep } from '../../core/foundation/clock.ts';
import { newId } from '../../core/foundation/identifiers.ts';
import { openStore } from '../../core/foundation/storage/store.ts';
import type { MessageKind } from '../../core/foundation/vocabulary/message-kinds.ts';
import type { NewMessage, Note } from '../../core/foundation/vocabulary/records.ts';
import { ScriptedProvider } from '../../core/models/scripted-provider.ts';
import { aNote } from '../fixtures/records.ts';
import { type TestRuntime, testRuntime } from '../fixtures/test-runtime.ts';

const TWO_YEARS_MS = 730 * DAY_MS;
/** Just enough to talk each day, and to fill each list's first page. */
const LITTLE = { messages: 2000, projects: 200 };
/**
 * The counts divide evenly, 2,000 / 200 = 10 messages for a project and 200,000 / 5,000 = 40. The
 * filling loop would round a fraction up for each project and overshoot the total.
 */
const MUCH = { messages: 200_000, projects: 5000 };

/**
 * Bounds the larger install's median divided by the smaller's, so a slow machine alone doesn't
 * fail a comparison.
 */
const MOST_TIMES = 1.5;
const LONGEST_HOLD_MS = 250;

const WARM_UP = 50;
/**
 * Must stay even: the median is read at index ROUNDS / 2, and a fractional index would find
 * nothing and fall back to 0.
 */
const ROUNDS = 200;

interface Install extends TestRuntime {
  get(path: string): Promise<unknown>;
}

const folder = mkdtempSync(join(tmpdir(), 'kelvo-bench-'));
try {
  const little = installOf(LITTLE);
  const much = installOf(MUCH);
  // printRatio and the heading row rely on this order of the installs: little first, much second.
  const compare = (what: string, time: (kelvo: Install) => Promise<number>) =>
    printRatio(what, [little, much], time);

  print('', '2,000 messages', '200,000 messages', 'that is');
  await compare('the chat list, all unread', ({ get }) => timeOf(() => get('/api/chats')));
  await compare('the approvals list', ({ get, vorl }) =>
    timeOf(() => get(`/api/vorls/${vorl.id}/approvals`)),
  );
  await compare('how close they are', ({ get, vorl }) =>
    timeOf(() => get(`/api/vorls/${vorl.id}/relationship`)),
  );
  await compare('the look for suggestions', timeToLook);
  await compare('picking up a call', timeToPickUp);
  await compare('a reply', timeToAnswer);

  // Comes last because it takes away the vorl that the comparisons above work with. It is held to
  // a fixed limit instead of a ratio.
  const held = await longestHold(() => much.runtime.removal.remove(much.vorl.id));
  report(held <= LONGEST_HOLD_MS, 'longest hold while deleting', '', `${held.toFixed(0)} ms`);
} finally {
  // Runs after a failure too, so the two databases don't stay behind in the temporary folder.
  rmSync(folder, { recursive: true });
}

async function printRatio(what: string, installs: Install[], time: (kelvo: Install) => Promise<number>) {
  const times = installs.map((): number[] => []);
  // In turns, so that whatever else this machine does slows both alike.
  for (let round = 0; round < WARM_UP + ROUNDS; round += 1) {
    for (const [at, kelvo] of installs.entries()) times[at]?.push(await time(kelvo));
  }
  // Drops the 50 warm-up rounds, sorts the other 200 as numbers and takes index 100, so a few very
  // slow rounds don't move the result. Medians of 2 ms and 2.6 ms give a ratio of 1.3, which
  // passes.
  const [little = 0, much = 0] = times.map((all) => all.slice(WARM_UP).sort((a, b) => a - b)[ROUNDS / 2]);
  const ratio = much / little;
  report(
    ratio <= MOST_TIMES,
    what,
    `${little.toFixed(2)} ms`,
    `${much.toFixed(2)} ms`,
    `${ratio.toFixed(2)} times`,
  );
}

/** The tick in which the vorl looks, and finds that it has suggested enough for now. */
async function timeToLook({ runtime, clock, context, vorl }: Install): Promise<number> {
  // Each look gets a fresh suggestion before it, and then the full interval of 60 minutes passes
  // on the test clock. Both stay outside the measured time.
  context.writing.postMessage({ vorlId: vorl.id, ...suggestion() });
  clock.advance(HOUR_MS);
  const time = await timeOf(() => runtime.lifecycle.tick());
  // Lets what the tick set off finish here, or it could run into the next measurement.
  await runtime.lifecycle.idle();
  return time;
}

async function timeToPickUp({ runtime, clock, vorl }: Install): Promise<number> {
  clock.advance(5000);
  // Only the opening is timed. The call is ended afterwards, so that no round starts with the last
  // one's call still open.
  const start = performance.now();
  const { call } = runtime.calls.open(vorl.id);
  const time = performance.now() - start;
  runtime.calls.end(vorl.id, String(call.data.callId));
  await runtime.lifecycle.idle();
  return time;
}

/** What Kelvo adds to the brain's own time. */
async function timeToAnswer({ runtime, clock, send }: Install): Promise<number> {
  clock.advance(5000);
  const answered = Promise.withResolvers<void>();
  // Listens before sending, so a quick reply can't slip by. Later events may call resolve again,
  // which does nothing to a settled promise.
  const stop = runtime.bus.subscribe((event) => {
    if (event.type === 'message.created' && event.message.role === 'vorl') answered.resolve();
  });
  const time = await timeOf(() => {
    send(words(12));
    return answered.promise;
  });
  // Without this each of the 250 rounds would leave one more listener on the bus.
  stop();
  await runtime.lifecycle.idle();
  return time;
}

async function timeOf(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

async function longestHold(work: () => Promise<void>): Promise<number> {
  const delay = monitorEventLoopDelay({ resolution: 1 });
  delay.enable();
  // Gives the monitor time to start before the work; the sleep after the work lets a hold at its
  // very end still be recorded.
  await sleep(10);
  await work();
  await sleep(10);
  delay.disable();
  // The histogram counts in nanoseconds: 180,000,000 becomes 180 ms.
  return delay.max / 1e6;
}

/** One chat with its calls and suggestions, and for each project a note, an approval and what the brain was told. */
function installOf({ messages, projects }: typeof MUCH): Install {
  const brain = new ScriptedProvider({ handler: () => ({ text: words(20) }) });
  const kelvo = testRuntime({ brain, store: openStore(join(folder, `${messages}.db`)) });
  const { runtime, store, clock, vorl, context } = kelvo;
  runtime.vorls.update(vorl.id, { proactive: { enabled: true, intervalMinutes: 60, quietHours: null } });
  const post = (message: Omit<NewMessage<MessageKind>, 'vorlId'>) =>
    context.writing.postMessage({ vorlId: vorl.id, ...message });
  for (let project = 0; project < projects; project += 1) {
    // One transaction for each project, since committing every message by itself would make the
    // filling far slower.
    store.transaction(() => {
      for (let i = 0; i < messages / projects; i += 1) {
        // Moves the clock 8.76 hours a message in the small install and about 5.3 minutes in the
        // large one, so both histories span the same two years.
        clock.advance(TWO_YEARS_MS / messages);
        post({ role: i % 2 === 0 ? 'owner' : 'vorl', text: words(20) });
      }
      addProject(kelvo, project % 2 === 0 ? 'preference' : 'fact');
      // Leaves only the transaction's callback, not the loop. Projects 0, 7, 14 and so on go
      // further, which makes 29 calls in the small install and 715 in the large one.
      if (project % 7 !== 0) return;
      post({
        role: 'owner',
        kind: 'call',
        text: 'Voice call',
        data: { callId: newId('call'), status: 'ended', startedAt: context.writing.now(), greeting: 'Hey!' },
      });
      post(suggestion());
    });
  }
  const app = createApp(runtime);
  // Reads the whole body, so the timing includes writing out the answer.
  return { ...kelvo, get: async (path) => (await app.request(path)).text() };
}

function addProject({ store, context, vorl, addTask }: TestRuntime, noteKind: Note['kind']): void {
  const { id: taskId, createdAt } = addTask({ status: 'completed', result: words(300) });
  // Ties the session, note and approval to one task and its time of creation.
  const of = { vorlId: vorl.id, taskId, createdAt };
  context.writing.recordActivity(vorl.id, taskId, 'tool', words(10), {
    tool: 'search_web',
    output: words(150),
  });
  const session = Session.create(context, { ...of, kind: 'task', system: words(600), tools: [] });
  session.append({ role: 'user', text: words(600) });
  store.insertNote(aNote({ ...of, kind: noteKind, content: words(12), updatedAt: createdAt }));
  store.insertApproval({
    id: newId('apr'),
    ...of,
    callId: newId('call'),
    tool: 'mail_send',
    app: 'mail',
    effect: 'communicate',
    kind: 'ask',
    summary: words(10),
    details: words(80),
    reason: words(10),
    source: 'default',
    note: null,
    status: 'approved',
    decidedAt: createdAt,
  });
}

function suggestion(): Omit<NewMessage<'suggestion'>, 'vorlId'> {
  return { kind: 'suggestion', text: words(20), data: { status: 'dismissed', title: words(3) } };
}

/** Some words come up all the time and most are rare, as in a language. */
function words(length: number): string {
  // The exponent is uniform, so about half the words fall between w1 and w99 and the rest spread
  // over w100 to w9999: 0 gives w1, 0.5 gives w100.
  return Array.from({ length }, () => `w${Math.floor(10_000 ** Math.random())}`).join(' ');
}

function report(isMet: boolean, what: string, ...values: string[]): void {
  print(what, ...values, ...(isMet ? [] : ['too slow']));
  // Sets the exit code without exiting, so the remaining comparisons still run and the folder is
  // still removed.
  if (!isMet) process.exitCode = 1;
}

function print(what: string, ...values: string[]): void {
  console.log(what.padEnd(28) + values.map((value) => value.padStart(18)).join(''));
}
