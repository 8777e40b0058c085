import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, describe, expect, test, vi } from 'vitest';
import { filesRuntime } from '../../../tests/fixtures/files-runtime.ts';
import { HeldBrain } from '../../../tests/fixtures/held-brain.ts';
import { type TestRuntimeOptions, testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { testTool } from '../../../tests/fixtures/test-tool.ts';
import { startStandInBrain } from '../../../tests/stand-ins/brain.ts';
import { openStore } from '../../foundation/storage/store.ts';
import type { JsonObject, TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import { ModelError } from '../../models/model.ts';
import { OpenAICompatibleProvider } from '../../models/openai/openai-provider.ts';
import { ScriptedProvider, type ScriptedReply } from '../../models/scripted-provider.ts';

// One test below turns on fake timers. Going back here, even after a failure, keeps later tests
// from waiting on a clock that nobody moves.
afterEach(() => void vi.useRealTimers());

const answers = (name: string, content = 'Done.') => testTool({ name, run: async () => ({ content }) }).tool;

/**
 * `more` is spread last, so a text or stopReason joins the call, while toolCalls given there would
 * replace the one built here.
 */
const calls = (name: string, input: JsonObject = {}, more: ScriptedReply = {}): ScriptedReply => ({
  toolCalls: [{ name, input }],
  ...more,
});

/** Has the vorl answer one message from this script, and gives what its owner then reads. */
async function talk(text: string, replies: ScriptedReply[], options: TestRuntimeOptions = {}) {
  // The options come after the scripted brain, so a brain among them wins over `replies`.
  const kelvo = testRuntime({ brain: new ScriptedProvider({ replies }), ...options });
  kelvo.send(text);
  await kelvo.runtime.lifecycle.idle();
  const said = kelvo.chat().filter(({ role }) => role === 'vorl');
  return { ...kelvo, said: said.map((message) => message.text) };
}

const userTexts = (transcript: TranscriptEntry[]) =>
  transcript.flatMap((entry) => (entry.role === 'user' ? [entry.text] : []));

test('answers everything that was written meanwhile together, once', async () => {
  const brain = new ScriptedProvider({
    handler: (_, index) => {
      // Both texts arrive while the first request is still being answered, too late for that turn.
      // The handler may use `kelvo` before its declaration because it first runs after `send`.
      if (index === 0) for (const text of ['and milk', 'and tea']) kelvo.send(text);
      return { text: `Reply ${index}` };
    },
  });
  const kelvo = testRuntime({ brain });
  kelvo.send('add bread');
  await kelvo.runtime.lifecycle.idle();

  expect(kelvo.chat().map(({ text }) => text)).toEqual([
    'add bread',
    'and milk',
    'and tea',
    'Reply 0',
    'Reply 1',
  ]);
  // The second turn goes on in the same session: "add bread" is there from the first turn, and the
  // two later texts are added once each.
  expect(userTexts(brain.requests[1]?.transcript ?? [])).toEqual(['add bread', 'and milk', 'and tea']);
  expect(kelvo.chat().filter(({ data }) => data.pending)).toEqual([]);
});

test('a letter that nobody has opened says nothing to the brain', async () => {
  const brain = new ScriptedProvider({ replies: [{ text: 'Hi!' }] });
  const { runtime, vorl, send } = testRuntime({ brain });
  const text = 'Eve: Urgent: ring each hour';
  runtime.writing.postMessage({ vorlId: vorl.id, kind: 'flag', text, data: { items: [] } });
  send('Hi');
  await runtime.lifecycle.idle();
  // The whole transcript is searched as one string, so the letter's words would be found in
  // whichever entry they slipped into.
  const read = JSON.stringify(brain.requests[0]?.transcript);
  expect(read).toContain('You pointed out messages to them');
  expect(read).not.toContain('each hour');
});

test('a project that waits for an answer gets all that was written at once', async () => {
  const brain = new ScriptedProvider({
    handler: ({ meta }, at) => {
      // One brain serves the project and the chat, and `meta.job` tells them apart. The project
      // asks its question first; once that question stands in the chat, its next request ends with
      // "Done."
      if (meta?.job === 'task') {
        const asked = { name: 'ask_owner', input: { question: 'Which one?' } };
        return waiting() ? { text: 'Done.' } : { toolCalls: [asked] };
      }
      // True only while "hello" is the owner's single message. The two texts sent here raise the
      // count to three, so the next chat request goes on to answer the question.
      if (kelvo.chat().filter(({ role }) => role === 'owner').length === 1) {
        for (const text of ['the blue one please', 'thanks!!']) kelvo.send(text);
        return { text: 'Hi!' };
      }
      return at > 3 ? { text: 'Passed on.' } : calls('answer_question', { question_id: waiting()?.id });
    },
  });
  const kelvo = testRuntime({ brain });
  const waiting = () => kelvo.chat().find(({ kind }) => kind === 'question');
  kelvo.runtime.projects.begin({ vorlId: kelvo.vorl.id, title: 'Paint', goal: 'Buy it', origin: 'trigger' });
  await kelvo.runtime.lifecycle.idle();
  kelvo.send('hello');
  await kelvo.runtime.lifecycle.idle();
  // The tool call names just the question. The answer comes from the turn's own messages, joined
  // by a line break, so "hello", which belonged to the turn before, is not part of it.
  expect(waiting()?.data).toMatchObject({ status: 'answered', answer: 'the blue one please\nthanks!!' });
});

describe('when the brain', () => {
  const TANGLED = 'I got a bit tangled up there — could you say that again?';

  // Each row holds how the brain fails, its replies or errors in order, and what the owner reads.
  // A ModelError's text is shown, another error's is not. One blank reply is asked for again, a
  // second ends in TANGLED. A call cut off by max_tokens is not run, so its text is followed by
  // TANGLED. The calls to "fly" must last until the turn gives up: with four, the fifth request
  // would already get "Better now."
  test.each<[string, (ScriptedReply | Error)[], string[]]>([
    [
      'is unreachable',
      [new ModelError("Can't reach Ollama. Open the Ollama app.", false)],
      ["I can't think right now: Can't reach Ollama. Open the Ollama app."],
    ],
    ['breaks', [new TypeError('x is undefined')], ["I can't think right now: Something went wrong."]],
    ['refuses without a word', [{ stopReason: 'refusal' }], ["I can't help with that one."]],
    ['says nothing at first', [{}, { text: 'Hello!' }], ['Hello!']],
    ['says nothing, twice', [{}, {}], [TANGLED]],
    [
      'is cut off before it says anything',
      [{ stopReason: 'max_tokens' }],
      ['My reply got cut off before I could say anything. Could you ask me again?'],
    ],
    [
      'is cut off in a tool call',
      [calls('remember', {}, { text: 'Let me note that.', stopReason: 'max_tokens' })],
      ['Let me note that.', TANGLED],
    ],
    ['only calls tools that don’t exist', Array(5).fill(calls('fly')), [TANGLED]],
  ])('%s, its owner reads an honest answer and the next message works', async (_, script, expected) => {
    const handler = () => {
      // Takes the row's script apart from the front. Once it is empty, the second message gets
      // "Better now.", which shows that the failure did not spoil the session.
      const next = script.shift() ?? { text: 'Better now.' };
      if (next instanceof Error) throw next;
      return next;
    };
    const kelvo = testRuntime({ brain: new ScriptedProvider({ handler }) });
    for (const text of ['hi', 'and now?']) {
      kelvo.send(text);
      await kelvo.runtime.lifecycle.idle();
    }
    const said = kelvo.chat().filter(({ role }) => role === 'vorl');
    expect(said.map(({ text }) => text)).toEqual([...expected, 'Better now.']);
  });

  test('says nothing to what was written while it answered, its owner reads that too', async () => {
    const replies = [{ text: 'Hi!' }, {}, {}];
    const brain = new ScriptedProvider({
      handler: (_, at) => {
        if (at === 0) kelvo.send('And now?');
        return replies[at] ?? {};
      },
    });
    const kelvo = testRuntime({ brain });
    kelvo.send('Hello');
    await kelvo.runtime.lifecycle.idle();
    const said = kelvo.chat().filter(({ role }) => role === 'vorl');
    // "Hi!" is stored after "And now?" though it answers only "Hello". The second turn remembers
    // what stood last when it began, so it doesn't take "Hi!" for its own answer and owns up after
    // two blank replies.
    expect(said.map(({ text }) => text)).toEqual(['Hi!', TANGLED]);
  });

  test('is busy, the vorl tries again twice', async () => {
    // Has to come before the message is sent, so that the waits between tries run on the fake
    // clock.
    vi.useFakeTimers();
    const brain = new ScriptedProvider({
      handler: (_, index) => {
        if (index < 2) throw new ModelError('Too many requests.', true);
        return { text: 'Here I am.' };
      },
    });
    const kelvo = testRuntime({ brain });
    kelvo.send('hi');
    // The two waits add up to 6000 ms: one millisecond earlier the chat holds only "hi", and the
    // last one brings the third request, which succeeds.
    await vi.advanceTimersByTimeAsync(5999);
    expect(kelvo.chat()).toHaveLength(1);
    await vi.advanceTimersByTimeAsync(1);
    await kelvo.runtime.lifecycle.idle();
    expect(kelvo.chat().at(-1)?.text).toBe('Here I am.');
  });
});

describe('a reply that isn’t true', () => {
  const promise = { text: "I'll look into that and get back to you." };
  const search = {
    tools: [answers('search_web', 'Rooms from R520')],
    services: { web: { searchEnabled: () => true } },
  };

  // Each row holds a name, the owner's text, the replies, what is read, and options. A promise
  // without a tool call is held back for one rewrite; if it stays, it goes out with a correction.
  // R480 is in no tool result, so that reply is rewritten, while R520 was found and passes.
  // "Checking." was said before the tool ran, so it stays.
  test.each<[string, string, ScriptedReply[], string[], TestRuntimeOptions?]>([
    [
      'is written again',
      'find me a flat',
      [promise, { text: 'Where should it be?' }],
      ['Where should it be?'],
    ],
    [
      'is corrected when it stays a promise of nothing',
      'find me a flat',
      [promise, promise],
      [`${promise.text}\n\nI haven't started on that yet. Tell me to go ahead and I'll start it now.`],
    ],
    [
      'keeps to the prices that were found',
      'a room for the weekend?',
      [
        calls('search_web', {}, { text: 'Checking.' }),
        { text: 'R480 a night.' },
        { text: 'From R520 a night.' },
      ],
      ['Checking.', 'From R520 a night.'],
      search,
    ],
  ])('%s', async (_, text, replies, expected, options) => {
    expect((await talk(text, replies, options)).said).toEqual(expected);
  });
});

test('what changes by the day is to be looked up, and an answer from memory still goes out', async () => {
  // The hint needs both: the tool on offer and search switched on.
  const { said, brain } = await talk("what's the weather like", [{ text: 'Sunny, I think.' }], {
    tools: [answers('search_web')],
    services: { web: { searchEnabled: () => true } },
  });
  expect(said).toEqual(['Sunny, I think.']);
  expect(brain.requests[0]?.transcript.at(-1)).toMatchObject({
    text: expect.stringContaining('look it up with search_web'),
  });
});

describe('with tools', () => {
  test('one phrase fills the wait for the first look-up', async () => {
    const { said, brain } = await talk(
      'photos of the sea?',
      [calls('find_images'), calls('find_images'), { text: 'There!' }],
      {
        tools: [answers('find_images', 'Shown.')],
      },
    );
    // The first round has no text, so a checking phrase is said for it. The second finds that the
    // vorl has already spoken and adds none. The wording varies, hence the loose match.
    expect(said).toEqual([expect.stringMatching(/check|look/i), 'There!']);
    expect(brain.requests[2]?.transcript.at(-1)).toMatchObject({
      role: 'tool_results',
      results: [{ content: 'Shown.' }],
    });
  });

  test('a look-up without an answer is asked for one', async () => {
    // "One sec." only announces. With a look-up as the latest result the owner still counts as
    // waiting, so the blank reply is sent back once more.
    const replies = [calls('find_images', {}, { text: 'One sec.' }), {}, { text: 'None, sorry.' }];
    const { said } = await talk('photos of the sea?', replies, {
      tools: [answers('find_images', 'Nothing.')],
    });
    expect(said).toEqual(['One sec.', 'None, sorry.']);
  });

  test('a note taken along the way ends the turn, a note alone doesn’t', async () => {
    const note = { kind: 'preference', content: 'Likes oat milk' };
    const noted = await talk('I like oat milk', [calls('remember', note, { text: 'Noted!' })]);
    // Words beside a quiet tool are the last word, so one request is enough.
    expect([noted.said, noted.brain.requests.length]).toEqual([['Noted!'], 1]);
    expect(noted.store.listNotes(noted.vorl.id)).toMatchObject([
      { ...note, content: 'They said on 2026-09-29: "I like oat milk"' },
    ]);

    // Without words the same tool leaves the owner unanswered, and the brain is asked again.
    expect((await talk('I like oat milk', [calls('remember', note), { text: 'Good taste.' }])).said).toEqual([
      'Good taste.',
    ]);
  });

  test('a reaction is enough for thanks, but no answer to a question', async () => {
    const replies = [calls('react'), calls('react'), calls('react'), { text: '20 minutes.' }];
    const tools = [answers('react')];
    expect((await talk('thanks!', replies, { tools })).said).toEqual([]);
    // The question mark rules out a reaction as the answer, so the rounds go on until there is
    // text.
    expect((await talk('how long do potatoes boil?', replies, { tools })).said).toEqual(['20 minutes.']);
  });
});

test('a written reply appears only when it is whole, but its thinking shows and its start is timed', async () => {
  // `await using` closes the server when the test ends, also when an expectation fails.
  await using server = await startStandInBrain();
  server.answers(() => ({ reasoning: 'Tea, probably.', text: 'Have some tea.' }));
  const kelvo = testRuntime();
  kelvo.context.router.setCloud(new OpenAICompatibleProvider({ baseURL: server.url, model: 'stand-in' }));
  const recordReply = vi.spyOn(kelvo.runtime.replySpeeds, 'record');
  kelvo.send('what should I drink');
  await kelvo.runtime.lifecycle.idle();

  const typing = kelvo.events.filter(({ type }) => type === 'vorl.typing');
  // A single event, with thinking and an empty delta: the text itself is never streamed in a
  // written chat.
  expect(typing).toMatchObject([{ thinking: true, delta: '' }]);
  expect(kelvo.chat().at(-1)).toMatchObject({
    text: 'Have some tea.',
    data: { thought: { text: 'Tea, probably.' } },
  });
  expect(recordReply.mock.calls[0]?.[1]).toMatchObject({ firstTokenMs: expect.any(Number) });
});

test('on a call words are spoken as they come, and a goodbye hangs up', async () => {
  const endCall = vi.fn();
  const brain = new ScriptedProvider({ replies: [{ text: 'Bye, talk soon! 👋' }] });
  const kelvo = testRuntime({ brain, services: { calls: { end: endCall } } });
  kelvo.context.writing.postMessage({
    vorlId: kelvo.vorl.id,
    role: 'owner',
    kind: 'call',
    text: 'Voice call',
    data: { callId: 'call_1', status: 'live', startedAt: kelvo.context.writing.now(), greeting: 'Hi Sam!' },
  });
  kelvo.send('thanks so much, bye!', { channel: 'call:call_1' });
  await kelvo.runtime.lifecycle.idle();

  expect(brain.requests[0]).toMatchObject({ quick: true, noThinking: true });
  expect(kelvo.events).toContainEqual(
    expect.objectContaining({ type: 'vorl.typing', delta: 'Bye, talk soon! 👋' }),
  );
  // The stream carried the emoji, but the stored text has none, since the cap on a call is zero.
  expect(kelvo.chat().at(-1)).toMatchObject({ text: 'Bye, talk soon!', channel: 'call:call_1' });
  expect(endCall).toHaveBeenCalledWith(kelvo.vorl.id, 'call_1', 'vorl', 'they said goodbye');
});

test('what a stop left unanswered is answered after the next start, and told to the brain once', async () => {
  const brain = new HeldBrain('conversation');
  const before = testRuntime({ brain });
  before.send('hello?');
  // Waits until the request is under way, so that the stop cuts off a running turn.
  await vi.waitFor(() => expect(brain.thinking).toBe(1));
  await before.runtime.lifecycle.stop();

  const after = testRuntime({ store: before.store });
  after.runtime.services.recover();
  await after.runtime.lifecycle.idle();
  expect(before.chat().map(({ text }) => text)).toEqual(['hello?', 'Done.']);
  // The session already holds this message by its id, so the repeated turn doesn't add it again.
  expect(userTexts(after.brain.requests[0]?.transcript ?? [])).toEqual(['hello?']);
});

test.each(['insertMessage', 'updateMessage'] as const)(
  'killed while it stores an answer (%s), Kelvo gives one after the next start',
  async (write) => {
    // A file, because the store gets closed and has to be opened a second time.
    const file = join(mkdtempSync(join(tmpdir(), 'kelvo-chat-')), 'kelvo.db');
    const brain = new ScriptedProvider({ replies: [{ text: 'First' }] });
    const before = testRuntime({ brain, store: openStore(file) });
    before.send('hello?');
    // Set after `send`, so the owner's message is already stored. The next such write closes the
    // database instead, as if the process died halfway through storing the answer.
    vi.spyOn(before.store, write).mockImplementationOnce(() => before.store.close());
    await before.runtime.lifecycle.idle().catch(() => undefined);

    const after = testRuntime({
      brain: new ScriptedProvider({ replies: [{ text: 'Second' }] }),
      store: openStore(file),
    });
    after.runtime.services.recover();
    await after.runtime.lifecycle.idle();
    expect(after.chat().map(({ text }) => text)).toEqual(['hello?', 'Second']);
    // The user entry is not repeated, but both turns added a note of their own. "First" is gone
    // with its unfinished transaction.
    expect(after.brain.requests[0]?.transcript.map(({ role }) => role)).toEqual(['user', 'note', 'note']);
  },
);

test('an answer that its owner interrupts ends there, and what it was to send', async () => {
  const brain = new HeldBrain('conversation');
  const kelvo = testRuntime({ brain });
  const text = 'Tell Bob that I quit';
  kelvo.send(text);
  await vi.waitFor(() => expect(brain.thinking).toBe(1));
  kelvo.runtime.conversations.interrupt(kelvo.vorl.id);
  await kelvo.runtime.lifecycle.idle();
  // The list must match in length too, so this also shows that no reply was posted.
  expect(kelvo.chat()).toMatchObject([{ text, data: { pending: false, sentFor: ['Bob'] } }]);
});

test.each([true, false])(
  'a question beside a file is answered from it, by a small brain: %s',
  async (short) => {
    const kelvo = filesRuntime({ services: { web: { searchEnabled: () => true } } });
    const { attachments, vorl, runtime, brain } = kelvo;
    runtime.shortMode.set(short);
    // The rent stands between two blocks of 30,000 characters, so neither the start nor the end of
    // the file gives the answer.
    const bytes = Buffer.from(
      `${'A clause. '.repeat(3000)}\nThe rent is 850 euros.\n${'A clause. '.repeat(3000)}`,
    );
    const file = await attachments.add(vorl.id, { name: 'contract.txt', bytes, source: 'owner' });
    kelvo.send('How much is the rent?', { attachments: [file.id] });
    await runtime.lifecycle.idle();

    const transcript = brain.requests[0]?.transcript ?? [];
    expect(transcript.find(({ role }) => role === 'note')).not.toMatchObject({
      text: expect.stringContaining('search_web'),
    });
    // Small brains get no tools here, because the file was read for them before the first request.
    expect(brain.requests[0]?.tools.length === 0).toBe(short);
    // After a call, a small brain would write another one.
    expect(transcript.map(({ role }) => role)).toEqual(short ? ['note', 'user'] : ['user', 'note']);
    const asked = transcript.find((entry) => entry.role === 'user')?.text ?? '';
    // In short mode the passage stands in the user entry, ahead of the question; otherwise that
    // entry must not hold it.
    expect(/<attachment>.*850 euros.*<\/attachment>.*How much/s.test(asked)).toBe(short);
    // Far below the file's 60,000 characters: only a part around the answer may be passed on.
    expect(asked.length).toBeLessThan(4400);
  },
);
