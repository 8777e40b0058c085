// How soon Kelvo answers after its start, and how much memory it holds when nothing happens.

import { execFileSync } from 'node:child_process';
import { sleep } from '../../core/foundation/clock.ts';
import type { Vorl } from '../../core/foundation/vocabulary/records.ts';
import { startServer } from '../server.ts';
import { startStandInBrain } from '../stand-ins/brain.ts';

/**
 * An odd number leaves one time in the middle: of nine sorted times, index 4 has four on either
 * side.
 */
const STARTS = 9;
const SETTLE_MS = 5000;

await using brain = await startStandInBrain();
await using kelvo = await startServer(brain.env);
const { vorl } = await kelvo.json<{ vorl: Vorl }>('POST', '/api/onboard', { ownerName: 'Sam' });

const times: number[] = [];
for (let start = 0; start < STARTS; start += 1) {
  // The server already runs when the loop begins, so each round stops it first, before the clock
  // starts.
  await kelvo.stop();
  const begin = performance.now();
  await kelvo.start();
  await kelvo.json('GET', '/api/health');
  times.push(performance.now() - begin);
}
const half = times.sort((a, b) => a - b)[Math.floor(STARTS / 2)];
console.log(`half of the starts within ${half?.toFixed(0)} ms`);

/**
 * Opened before the message is sent, so that the reply can't come while nobody listens.
 */
const events = await kelvo.events();
await kelvo.json('POST', `/api/vorls/${vorl.id}/messages`, { text: 'Hello!' });
await events.reply();
await sleep(SETTLE_MS);
/**
 * The empty heading after "rss=" leaves just the number, in kilobytes: 150000 is printed as 150
 * MB.
 */
const kilobytes = execFileSync('ps', ['-o', 'rss=', '-p', String(kelvo.pid)], { encoding: 'utf8' });
console.log(`${Math.round(Number(kilobytes) / 1000)} MB held after a first reply`);
