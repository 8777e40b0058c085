/*
 * Checks the words a vorl says unasked, with scripted replies in place of a model. A fitting
 * check-in must land both in the chat and in the brain's transcript, so that the next answer
 * builds on it, and an unfitting one must land in neither. A greeting must reach the transcript
 * once, even when it is asked for twice.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { ScriptedProvider, type ScriptedReply } from '../../models/scripted-provider.ts';
import { openConversation } from '../sessions/compaction.ts';
import { checkInAfterAway } from './first-words.ts';

const never = new AbortController().signal;

test('a check-in is short, and what the owner answers continues the same chat', async () => {
  // 4 + 60 × 17 = 1024 characters, well over the 600 that are posted. The transcript below still
  // holds all of them.
  const long = `Hey!${' Thinking of you.'.repeat(60)}`;
  const kelvo = testRuntime({
    brain: new ScriptedProvider({ replies: [{ text: long }, { text: 'Great!' }] }),
  });
  const message = await checkInAfterAway(kelvo.context, kelvo.vorl.id, never, {
    brief: 'Two days away.',
    awayMs: 172_800_000,
  });
  expect(message).toMatchObject({ kind: 'checkin', data: { reason: 'away', awayMs: 172_800_000 } });
  expect(message?.text).toHaveLength(600);

  kelvo.send('All good here');
  await kelvo.runtime.lifecycle.idle();
  expect(kelvo.brain.requests[1]?.transcript).toMatchObject([
    { role: 'note', text: expect.stringContaining('Two days away.') },
    { role: 'assistant', text: long },
    { role: 'user', text: 'All good here' },
    { role: 'note' },
  ]);
});

// The last two have text as well, so each is dropped for its tool call or its stop reason alone.
test.each<[string, ScriptedReply]>([
  ['nothing', {}],
  ['a tool call', { text: 'Let me see.', toolCalls: [{ name: 'remember', input: {} }] }],
  ['a refusal', { text: 'No.', stopReason: 'refusal' }],
])('a check-in that is %s leaves no trace', async (_, reply) => {
  const { context, vorl, chat } = testRuntime({ brain: new ScriptedProvider({ replies: [reply] }) });
  expect(await checkInAfterAway(context, vorl.id, never, { brief: 'Away.', awayMs: 1 })).toBeNull();
  expect(chat()).toEqual([]);
  expect((await openConversation(context, vorl)).transcript).toEqual([]);
});

test('the brain knows how it greeted its owner', async () => {
  const { runtime, context, vorl, chat } = testRuntime();
  for (let n = 0; n < 2; n++) {
    runtime.conversations.introduce(vorl.id);
    await openConversation(context, vorl);
  }
  // `toMatchObject` also compares the length of the array, so a second greeting would fail here.
  const { transcript } = await openConversation(context, vorl);
  expect(transcript).toMatchObject([{ role: 'note' }, { role: 'assistant', text: chat()[0]?.text }]);
});
