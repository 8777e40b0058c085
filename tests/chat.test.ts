/*
 * Checks that each message from the owner gets its answer once, even if messages overlap or the
 * server goes down in between. Every test has its own server, brain and vorl, set up before it and
 * shared through the variables below. A test holds the brain's answer back, acts while the vorl is
 * still waiting, then releases it and compares the whole chat. Holds and scripted answers have to
 * be set before the request they are meant for.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Message, Vorl } from '../core/foundation/vocabulary/records.ts';
import { startServer, type TestServer } from './server.ts';
import { type StandInBrain, startStandInBrain } from './stand-ins/brain.ts';

let brain: StandInBrain;
let kelvo: TestServer;
let chat: string;

beforeEach(async () => {
  brain = await startStandInBrain();
  kelvo = await startServer(brain.env);
  const { vorl } = await kelvo.json<{ vorl: Vorl }>('POST', '/api/onboard', { ownerName: 'Sam' });
  chat = `/api/vorls/${vorl.id}/messages`;
  // Vitest runs the returned function after the test. The server goes first, while its brain is
  // still there.
  return async () => {
    await kelvo[Symbol.asyncDispose]();
    await brain.close();
  };
});

const send = (text: string) => kelvo.json<Message>('POST', chat, { text });

/** What was said, by whom. */
async function said(): Promise<string[]> {
  const messages = await kelvo.json<Message[]>('GET', chat);
  return messages.map(({ role, text }) => `${role}: ${text}`);
}

test('what the owner writes while the vorl answers is answered next, together and once', async () => {
  const events = await kelvo.events();
  const held = brain.holds();
  await send('Are you there?');
  // Only once the brain has the first request do the next messages count as written during the
  // answer.
  await held.asked;
  await send('I have a question.');
  await send('What is a vorl?');
  brain.says('A small companion.');
  held.release('Yes!');
  await events.reply();
  await events.reply();
  await send('Thanks.');
  await events.reply();

  expect(await said()).toEqual([
    'owner: Are you there?',
    'owner: I have a question.',
    'owner: What is a vorl?',
    'vorl: Yes!',
    'vorl: A small companion.',
    'owner: Thanks.',
    expect.stringMatching(/^vorl: /),
  ]);
  // One request for the first message, one for the two that waited together, and one for the
  // thanks.
  expect(brain.requests).toHaveLength(3);
});

test.each(['stop', 'kill'] as const)(
  'a reply cut off by a %s is given after the next start, once',
  async (end) => {
    const cutOff = brain.holds();
    await send('Hello?');
    await cutOff.asked;
    await kelvo[end]();

    // Set before the start, because the server asks again by itself, without a new message.
    const next = brain.holds();
    await kelvo.start();
    await next.asked;
    const events = await kelvo.events();
    next.release('Hello!');
    await events.reply();
    // A cut-off reply that was given twice would appear as an extra line in the chat below.
    brain.says('Anything else?');
    await send('Thanks.');
    await events.reply();
    expect(await said()).toEqual(['owner: Hello?', 'vorl: Hello!', 'owner: Thanks.', 'vorl: Anything else?']);
  },
);
