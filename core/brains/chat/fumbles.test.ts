/*
 * Runs whole chat turns against a scripted brain and checks what the owner finally reads when a
 * tiny brain answers with broken calls, wrapped words or repeats. Each test queues replies or
 * gives a handler, sends a message, waits until the runtime is idle and only then reads the chat
 * or the recorded requests. The cases pull against each other: wrapped speech must be unpacked,
 * while JSON that was asked for must arrive untouched.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { calling } from '../../../tests/fixtures/test-tool.ts';
import { ScriptedProvider, type ScriptedReply } from '../../models/scripted-provider.ts';

// Rows made of calls need two replies, since isLostInCalls gives up after two senseless rounds,
// which are four transcript entries.
test.each<[string, ScriptedReply[]]>([
  ['JSON', [{ text: '{"why": "unexpected"}\n{"emoji": "❌"}' }]],
  ['half a call', [{ text: '{"name": "tools", "function": {"type": "plan"}}' }]],
  ['the name of a tool', [{ text: 'set_alarm' }]],
  ['a call that nobody can read', [{ text: '({name: "Add it up", arguments: ["165 euros"]}' }]],
  ['JSON beside its calls', [{ ...calling('say'), text: '{"response": "{}"}' }, calling('say')]],
  [
    'the error of its last call',
    [calling('say'), { text: '{"name": "error", "message": "Invalid input for say: text"}' }],
  ],
  ['calls of nothing, again and again', [calling('say'), calling('answer_question')]],
])('a tiny brain that answers with %s is talked to without tools', async (_, replies) => {
  const brain = new ScriptedProvider({ replies: [...replies, { text: 'Hi Sam!' }] });
  const kelvo = testRuntime({ brain });
  kelvo.send('hello');
  await kelvo.runtime.lifecycle.idle();
  expect(kelvo.chat().map(({ text }) => text)).toEqual(['hello', 'Hi Sam!']);
  // The failed rounds must be gone from the last request, or the brain would copy them.
  expect(brain.requests.at(-1)).toMatchObject({
    tools: [],
    transcript: [{ role: 'user', text: 'hello' }, { role: 'note' }],
  });

  // A later turn must not bring the dropped calls back either.
  kelvo.send('thanks');
  await kelvo.runtime.lifecycle.idle();
  const roles = brain.requests.at(-1)?.transcript.map(({ role }) => role);
  expect(roles).toEqual(['user', 'note', 'assistant', 'user', 'note']);
});

// The first call lacks a question_id, so it counts as a wrapper although a tool has that name.
test.each<ScriptedReply>([
  { toolCalls: [{ name: 'answer_question', input: { latest_message: 'Hi Sam!' } }] },
  { toolCalls: [{ name: 'final_answer', input: { answer: 'Hi Sam!' } }] },
  { text: '{"response": "Hi Sam!"}' },
  { text: '["Hi Sam!"]' },
])('what a tiny brain wraps in %j is its answer', async (reply) => {
  const kelvo = testRuntime({ brain: new ScriptedProvider({ replies: [reply] }) });
  kelvo.send('hello');
  await kelvo.runtime.lifecycle.idle();
  expect(kelvo.chat().at(-1)?.text).toBe('Hi Sam!');
});

// A lone word in a list or as a "message" stays data, and the last row is kept because the
// question says JSON.
test.each([
  ['The smallest settings file with port 8080?', '{"port": 8080}'],
  ['An empty one?', '{}'],
  ['What does the server say when all is well?', '{"message": "ok"}'],
  ['One colour as a list?', '["red"]'],
  ['What does an answer look like in JSON?', '{"answer": "Yes!"}'],
])('%s %s is an answer', async (asked, text) => {
  // The handler repeats itself, so a text like {} that is asked for again without tools comes back
  // the same and then counts.
  const kelvo = testRuntime({ brain: new ScriptedProvider({ handler: () => ({ text }) }) });
  kelvo.send(asked);
  await kelvo.runtime.lifecycle.idle();
  expect(kelvo.chat().at(-1)?.text).toBe(text);
});

// The field is a message with spaces, but the call's name isn't one for an answer, so its words
// aren't shown.
test('what an unknown tool should have posted is no answer', async () => {
  const post = { toolCalls: [{ name: 'demo__post', input: { message: 'Lunch is at one' } }] };
  const replies = [post, { text: "I can't post that." }];
  const kelvo = testRuntime({ brain: new ScriptedProvider({ replies }) });
  kelvo.send("Post 'Lunch is at one' with the Demo app");
  await kelvo.runtime.lifecycle.idle();
  expect(kelvo.chat().at(-1)?.text).toBe("I can't post that.");
});

test('what a small brain finds in its chat and says again is asked for anew', async () => {
  // The second reply shares five of its six words with the first, and the fourth echoes the
  // owner's own question, so both are skipped.
  const replies = ['I wake you at 7, Sam!', 'I wake you at 8, Sam!', 'Eight.', 'And a crab?', 'Ten.'];
  const brain = new ScriptedProvider({ replies: replies.map((text) => ({ text })) });
  const kelvo = testRuntime({ brain });
  kelvo.runtime.shortMode.set(true);
  for (const text of ['hello', 'How many legs has a spider?', 'And a crab?']) {
    kelvo.send(text);
    await kelvo.runtime.lifecycle.idle();
  }
  const said = kelvo.chat().filter(({ role }) => role === 'vorl');
  expect(said.map(({ text }) => text)).toEqual(['I wake you at 7, Sam!', 'Eight.', 'Ten.']);
});
