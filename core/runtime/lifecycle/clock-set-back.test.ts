/*
 * Sets the test clock back after records have been stamped, and checks that order, unread counts,
 * approval cards and waiting don't suffer from it; one test looks at messages cut off before a
 * recovery instead. The tests build a runtime of their own, let `lifecycle.idle` tick until
 * nothing is left to do, and then read the chat or the store. Time moves only through
 * `clock.advance`, so an advance shows no effect until the next `idle`.
 */
import { expect, test } from 'vitest';
import { aMessage } from '../../../tests/fixtures/records.ts';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { calling, testTool } from '../../../tests/fixtures/test-tool.ts';
import { HOUR_MS, MINUTE_MS } from '../../foundation/clock.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';

const saying = (...texts: string[]) => new ScriptedProvider({ replies: texts.map((text) => ({ text })) });

test('new messages stay behind the old ones', async () => {
  const { runtime, clock, send, chat } = testRuntime({ brain: saying('Two', 'Four') });
  send('One');
  await runtime.lifecycle.idle();
  // "Three" is now stamped an hour before "One" and "Two". Sorted by time alone, the chat would
  // read Three, Four, One, Two.
  clock.advance(-HOUR_MS);
  send('Three');
  await runtime.lifecycle.idle();
  expect(chat().map(({ text }) => text)).toEqual(['One', 'Two', 'Three', 'Four']);
});

test('a group that was made before it answers, and is unread until it is read', async () => {
  const { runtime, clock, owner, vorl } = testRuntime({ brain: saying('Here!') });
  const mo = runtime.vorls.create(owner.id, { vorlName: 'Mo' });
  const { id } = runtime.groups.create(owner.id, [vorl.id, mo.id]);
  // Half an hour forward for the read mark, then an hour back: the answer is stamped 30 minutes
  // before the group was made and an hour before the mark, and must still count as unread.
  clock.advance(HOUR_MS / 2);
  runtime.groups.markRead(id);
  clock.advance(-HOUR_MS);
  runtime.groups.send(id, '@Mo?');
  await runtime.lifecycle.idle();
  expect(runtime.groups.summary(id)).toMatchObject({ last: { text: 'Here!' }, unread: 1 });
  expect(runtime.groups.markRead(id).unread).toBe(0);
});

test('the card of a declined approval says so', async () => {
  const { tool } = testTool({ name: 'send', effect: 'communicate' });
  const brain = new ScriptedProvider({ replies: [calling('send')] });
  const { runtime, clock, vorl, chat } = testRuntime({ brain, tools: [tool] });
  runtime.projects.begin({ vorlId: vorl.id, title: 'Write', goal: 'Write', origin: 'vorl' });
  clock.advance(-HOUR_MS);
  await runtime.lifecycle.idle();
  const card = () => chat().find((message) => message.kind === 'approval')?.data;
  runtime.approvals.decide(String(card()?.approvalId), 'deny');
  expect(card()?.status).toBe('denied');
});

test('a start answers a message that was cut off, also behind an answered one', async () => {
  const { runtime, store, brain, vorl } = testRuntime();
  // The message that waits is not the last one, so a recovery that looked only at the end of the
  // chat would miss it.
  store.insertMessage(aMessage({ vorlId: vorl.id, text: 'Cut off', data: { pending: true } }));
  store.insertMessage(aMessage({ vorlId: vorl.id, text: 'Answered', data: { pending: false } }));
  runtime.services.recover();
  await runtime.lifecycle.idle();
  // The lists must have the same length, so this also proves that the brain was asked once.
  expect(brain.requests.map(({ transcript }) => transcript.at(-1))).toMatchObject([
    { role: 'note', text: expect.stringMatching(/Now answer this .*\n"Cut off"$/) },
  ]);
});

test('work that waits for the owner to be away goes on, and still waits while they write', async () => {
  const { runtime, clock, store, vorl, send } = testRuntime();
  const later = async (ms: number) => {
    clock.advance(ms);
    await runtime.lifecycle.idle();
  };
  const research = () => store.listTasks(vorl.id).filter(({ origin }) => origin === 'proactive');
  const unread = () => store.unprocessedFeedback(1);
  runtime.vorls.update(vorl.id, { proactive: { enabled: true }, instructions: 'Watch the ferry.' });
  send('Hello');
  await runtime.lifecycle.idle();

  // The first "Hello" now lies two days ahead of the clock, and the waits below have to count from
  // "Hello again".
  clock.advance(-48 * HOUR_MS);
  send('Hello again');
  runtime.reactions.giveFeedback(vorl.id, { rating: 1 });
  await runtime.lifecycle.idle();
  await later(MINUTE_MS);
  expect(unread()).toHaveLength(1);
  await later(MINUTE_MS);
  expect(unread()).toEqual([]);
  expect(research()).toEqual([]);
  // With the two single minutes before, this makes 15 minutes since the owner last wrote.
  await later(13 * MINUTE_MS);
  expect(research()).toHaveLength(1);
});

test('a call on which the owner has gone quiet is asked after, said goodbye to, and dropped', async () => {
  const { runtime, clock, vorl, send, chat } = testRuntime({ brain: saying('Hi', 'Yes?', 'There?', 'Bye') });
  send('Hello');
  await runtime.lifecycle.idle();
  clock.advance(-HOUR_MS);
  const { call } = runtime.calls.open(vorl.id);
  const channel = `call:${call.data.callId}`;
  send('Listen', { channel });
  // Thirty rounds of 20 seconds, each with its own tick, as the silence is only noticed when a
  // tick looks at the clock.
  for (let waited = 0; waited < 10 * MINUTE_MS; waited += 20_000) {
    await runtime.lifecycle.idle();
    clock.advance(20_000);
  }
  const spoken = chat().filter((message) => message.channel === channel);
  expect(spoken.slice(1).map(({ text }) => text)).toEqual(['Listen', 'Yes?', 'There?', 'Bye']);
  expect(chat().find(({ id }) => id === call.id)?.data).toMatchObject({ endedBy: 'dropped' });
});
