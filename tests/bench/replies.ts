// What Kelvo adds to the brain's own time between a message and its answer, in a new chat and in one of years.

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Store } from '../../core/foundation/storage/store.ts';
import { ScriptedProvider } from '../../core/models/scripted-provider.ts';
import { type TestRuntime, testRuntime } from '../fixtures/test-runtime.ts';

const LONG = 20_000;
const WARM_UP = 50;
const ROUNDS = 200;

const folder = mkdtempSync(join(tmpdir(), 'kelvo-bench-'));
try {
  const chats = { 'a new chat': chatOf(0), '20,000 messages': chatOf(LONG) };
  const costs = Object.entries(chats).map(([name, kelvo]) => ({ name, kelvo, times: [] as number[] }));
  // In turns, so that whatever else this machine does slows both alike.
  for (let round = 0; round < WARM_UP + ROUNDS; round += 1) {
    for (const { kelvo, times } of costs) {
      const time = await timeToAnswer(kelvo);
      if (round >= WARM_UP) times.push(time);
    }
  }
  for (const { name, times } of costs) {
    times.sort((a, b) => a - b);
    const [half, most] = [0.5, 0.95].map((part) => times[Math.floor(part * ROUNDS)]?.toFixed(1));
    console.log(`${name.padEnd(18)} half of the answers within ${half} ms, 95 of 100 within ${most} ms`);
  }
} finally {
  rmSync(folder, { recursive: true });
}

async function timeToAnswer({ runtime, clock, send }: TestRuntime): Promise<number> {
  clock.advance(5000);
  const start = performance.now();
  const answered = new Promise<number>((resolve) => {
    const stop = runtime.bus.subscribe((event) => {
      if (event.type !== 'message.created' || event.message.role !== 'vorl') return;
      stop();
      resolve(performance.now() - start);
    });
  });
  send(words(12));
  const time = await answered;
  await runtime.idle();
  return time;
}

/** With the notes and finished projects that come with so many messages. */
function chatOf(messages: number): TestRuntime {
  const brain = new ScriptedProvider({ handler: () => ({ text: words(20) }) });
  const kelvo = testRuntime({ brain, store: new Store(join(folder, `${messages}.db`)) });
  const { store, clock, vorl, context, addTask } = kelvo;
  store.transaction(() => {
    for (let i = 0; i < messages; i += 1) {
      clock.advance(1000);
      context.postMessage({ vorlId: vorl.id, role: i % 2 === 0 ? 'owner' : 'vorl', text: words(20) });
      if (i % 200 === 0)
        context.memory.add(vorl.id, i % 400 === 0 ? 'preference' : 'fact', words(12), 'vorl');
      if (i % 20 === 0) {
        const task = addTask({ status: 'completed', result: words(300) });
        context.activity(vorl.id, task.id, 'tool', words(10), { tool: 'search_web', output: words(150) });
      }
    }
  });
  return kelvo;
}

/** Some words come up all the time and most are rare, as in a language. */
function words(length: number): string {
  return Array.from({ length }, () => `w${Math.floor(10_000 ** Math.random())}`).join(' ');
}
