/*
 * Runs the shell examples of the README against a real server with a scripted brain, first the one
 * that sets it up, then the one that talks, ten times over.
 */
import { execFile } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import type { Message } from '../core/foundation/vocabulary/records.ts';
import { installed } from './fixtures/installed.ts';
import { startServer } from './server.ts';
import { startStandInBrain } from './stand-ins/brain.ts';

const readme = readFileSync('README.md', 'utf8');
/**
 * Only blocks that call curl count, and the first two are taken by position, so their order in the
 * README matters.
 */
const [welcome = '', talk = ''] = Array.from(
  readme.matchAll(/```sh\n(.*?)```/gs),
  ([, script]) => script ?? '',
).filter((script) => script.includes('curl'));

const curl = installed(['curl'], "the README's example");

test.skipIf(!curl)("the README's example leads from the first run to the tenth message", async () => {
  await using brain = await startStandInBrain();
  await using kelvo = await startServer(brain.env);
  // Without blocking: the brain answers from this process.
  const run = (script: string) =>
    promisify(execFile)('sh', ['-c', script.replaceAll('localhost:4545', new URL(kelvo.url).host)]);

  await run(welcome);
  // Opened before the first question, so that no reply to it is missed.
  const events = await kelvo.events();
  const numbers = Array.from({ length: 10 }, (_, i) => i + 1);
  for (const number of numbers) {
    brain.says(`Answer ${number}`);
    await run(talk.replace('Hello, Pip!', `Question ${number}`));
    await events.reply();
  }

  // Without its line of data, curl sends a GET, which reads the chat.
  const { stdout } = await run(talk.replace(/^.* -d .*$/m, ''));
  const chat = JSON.parse(stdout) as Message[];
  expect(chat.map(({ text }) => text)).toEqual(numbers.flatMap((n) => [`Question ${n}`, `Answer ${n}`]));
  const remembered = brain.requests
    .at(-1)
    ?.messages.map(({ content }) => content)
    .join('\n');
  // The newline comes from the join, so "Answer 10" would not pass for it.
  expect(remembered).toContain('Answer 1\n');
});
