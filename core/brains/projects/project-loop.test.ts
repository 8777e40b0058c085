/*
 * Runs whole projects against a scripted brain and checks what the store holds once the runtime is
 * idle. Each test builds a runtime with kelvoWith, begins a project through work, and compares the
 * stored task, document or activity with what the script should lead to. What the brain was asked
 * is read from the recorded requests, mostly by way of notes. Time comes from the runtime's own
 * clock, which a script moves forward while it answers; only the retry test fakes timers. The
 * origin matters throughout: a project of the owner has to hand in a document, one of a vorl just
 * ends with its words.
 */
import { expect, test, vi } from 'vitest';
import {
  type TestRuntime,
  type TestRuntimeOptions,
  testRuntime,
} from '../../../tests/fixtures/test-runtime.ts';
import { calling, testTool } from '../../../tests/fixtures/test-tool.ts';
import { MINUTE_MS } from '../../foundation/clock.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';
import { ModelError } from '../../models/model.ts';
import { ScriptedProvider, type ScriptedReply, type ScriptHandler } from '../../models/scripted-provider.ts';
import type { NewTask } from '../../runtime/work/projects.ts';

/**
 * A list is answered in order; a handler gets the request and its index, which suits endless
 * scripts and those that depend on the kind of job.
 */
function kelvoWith(script: ScriptedReply[] | ScriptHandler, options: TestRuntimeOptions = {}): TestRuntime {
  const brain = new ScriptedProvider(
    typeof script === 'function' ? { handler: script } : { replies: script },
  );
  return testRuntime({ brain, ...options });
}

/** Works on a project to its end. One of a helper's kind has nothing to hand in. */
async function work({ runtime, vorl, store }: TestRuntime, more: Partial<NewTask> = {}): Promise<Task> {
  // What is passed in more wins over these defaults, so a test can change the origin, goal or
  // mode.
  const { id } = runtime.projects.begin({
    vorlId: vorl.id,
    title: 'Flats',
    goal: 'Find flats',
    origin: 'vorl',
    ...more,
  });
  // Work goes on in the background after begin, so the project is read afresh once nothing runs
  // any more.
  await runtime.lifecycle.idle();
  const task = store.getTask(id);
  if (!task) throw new Error('The project is gone.');
  return task;
}

/** The runtime notes that the brain was given on the way. */
function notes({ brain }: TestRuntime): string[] {
  // Looks at the last request alone, whose transcript carries the earlier notes along as long as
  // it wasn't compacted. A note written after that request would not be seen.
  const transcript = brain.requests.at(-1)?.transcript ?? [];
  return transcript.flatMap((entry) => (entry.role === 'note' ? [entry.text] : []));
}

// Each reply becomes a draft. The first two draw a note each; after the third no note is left, so
// the best draft is handed in. The document keeps its heading, the result goes without it.
test('work that stays in the replies is asked for twice, then handed in from the longest of them', async () => {
  const kelvo = kelvoWith([
    { text: 'Working on it.' },
    { text: '# Flats\n\nThree good ones in Porto.' },
    { text: 'All done!' },
  ]);
  const task = await work(kelvo, { origin: 'owner' });
  expect(notes(kelvo).map((note) => note.slice(0, 30))).toEqual([
    'Before you finish, hand in you',
    "You haven't handed in your wor",
  ]);
  expect(task).toMatchObject({ status: 'completed', result: 'Three good ones in Porto.' });
  expect(kelvo.store.getDocumentForTask(task.id)?.body).toBe('# Flats\n\nThree good ones in Porto.');
});

// Three ways through the same ending. "Sent!" after a communicate call is a mere note, so it
// completes at once. After a workspace call the same shortcut is closed, and a text with a heading
// is no note, so both of these end up as a document.
test.each([
  ['communicate', 'Sent!', null],
  ['workspace', 'Three good ones in Porto.', 'Three good ones in Porto.'],
  ['communicate', '# Flats\n\nThree good ones in Porto.', '# Flats\n\nThree good ones in Porto.'],
] as const)('who had something done (%s) wants no document that says “%s”', async (effect, text, body) => {
  const { tool } = testTool({ name: 'act', effect });
  // Only the first request calls the tool; all later ones get the same text, however often the
  // brain is asked to hand in.
  const kelvo = kelvoWith((_, at) => (at === 0 ? calling('act') : { text }), { tools: [tool] });
  const { id } = await work(kelvo, { origin: 'owner' });
  // A project that waits for approval is idle too, so its cards are decided here and the runtime
  // is awaited a second time. Without pending cards the loop does nothing.
  for (const card of kelvo.store.listApprovals(kelvo.vorl.id, 'pending'))
    kelvo.runtime.approvals.decide(card.id, 'approve');
  await kelvo.runtime.lifecycle.idle();
  expect(kelvo.store.getTask(id)?.status).toBe('completed');
  expect(kelvo.store.getDocumentForTask(id)?.body ?? null).toBe(body);
});

// The owner's project is asked twice for its work and fails at the third empty reply. The vorl's
// is asked once and fails at the second, so the last reply in the script goes unused. Having
// merely looked doesn't count as something done.
test.each(['owner', 'vorl'] as const)('a brain without a word fails a project of the %s', async (origin) => {
  const { tool } = testTool({ name: 'look' });
  const script = [calling('look'), { text: '' }, { text: '' }, { text: '' }];
  const kelvo = kelvoWith(script, { tools: [tool] });
  const task = await work(kelvo, { origin });
  expect(task).toMatchObject({ status: 'failed', error: expect.stringContaining("didn't write anything") });
  expect(kelvo.store.getDocumentForTask(task.id)).toBeNull();
});

test('a project that sets the same alarm at each step sets one, and its work may stand in JSON', async () => {
  const alarm = { toolCalls: [{ name: 'set_alarm', input: { label: 'Viewing', time: 'in 2 hours' } }] };
  // The \n is a real line break inside a JSON string, which strict JSON forbids, and a sentence
  // and a code fence surround it. The body has to be found all the same.
  const written = '{"title": "Flats", "short version": "Three.", "body": "Three in\nPorto."}';
  const kelvo = kelvoWith([alarm, alarm, { text: `Here it is:\n\`\`\`json\n${written}\n\`\`\`` }]);
  expect(
    await work(kelvo, { ownerRequest: 'Find a flat, and remind me in 2 hours of the viewing' }),
  ).toMatchObject({
    status: 'completed',
    result: 'Three in\nPorto.',
  });
  // Two steps asked for the alarm, yet one routine exists.
  expect(kelvo.store.listRoutines(kelvo.vorl.id)).toHaveLength(1);
});

// The first brain calls a tool that doesn't exist until the limit of senseless rounds is reached.
// The second writes text, but machine talk counts as no words at all, so it fails like a silent
// one.
test.each([
  ['calls that make no sense', calling('fly'), 'kept getting its tools wrong'],
  ['JSON', { text: '{"name": "flats"}' }, "didn't write anything"],
])('a brain that has only %s fails a project', async (_, reply, error) => {
  const task = await work(
    kelvoWith(() => reply),
    { origin: 'owner' },
  );
  expect(task).toMatchObject({ status: 'failed', error: expect.stringContaining(error) });
});

// The reply is the same in each case and claims three deeds, none of which happened. The goal
// decides which claim gets a correction, and a story may claim what it likes, so its text has to
// come through unchanged.
test.each([
  ['Compare flats and email Bob the list', /\n\nNothing was actually sent/],
  ['Remind me at 5 to call Bob', /\n\nNo alarm or reminder was actually set/],
  ['Cancel my gym contract', /\n\nNothing was actually done/],
  ['Write a story about a letter', /^I've sent it, the contract is cancelled, and the alarm is set\.$/],
])('a project with the goal "%s" tells what it left undone', async (goal, expected) => {
  const kelvo = kelvoWith([{ text: "I've sent it, the contract is cancelled, and the alarm is set." }]);
  expect((await work(kelvo, { goal })).result).toMatch(expected);
});

// With a document in the store, the closing reply becomes the result in place of the document's
// summary, and no remark about unsent mail is added.
test('a guide that was handed in needed no mail to be sent', async () => {
  const guide = { name: 'hand_in', input: { title: 'Vienna', body: 'Begin at the Karlskirche.' } };
  const kelvo = kelvoWith([{ toolCalls: [guide] }, { text: 'Here is your guide.' }]);
  const { result } = await work(kelvo, { origin: 'owner', goal: 'Write a guide to Vienna' });
  expect(result).toBe('Here is your guide.');
});

// Two blocked calls make 2, the look that runs sets the count back to 0, two more make 2 again and
// the last one 3. That is why it takes four steps.
test('blocked actions stop the project after three in a row', async () => {
  const look = testTool({ name: 'look' });
  const harm = testTool({ name: 'harm', effect: 'communicate' });
  const replies = [calling('harm', 'harm'), calling('look'), calling('harm', 'harm'), calling('harm')];
  const kelvo = kelvoWith(replies, { tools: [look.tool, harm.tool] });
  // A rule of level never blocks the tool outright, so no approval card comes between and the
  // project doesn't wait.
  const never = { id: 'rule_1', vorlId: kelvo.vorl.id, effect: null, app: null, tool: 'harm', match: null };
  kelvo.store.insertRule({ ...never, level: 'never', note: '', createdAt: '' });
  expect(await work(kelvo)).toMatchObject({
    status: 'failed',
    steps: 4,
    error: "I stopped after 3 blocked or declined actions in a row. Tell me how you'd like me to proceed.",
  });
  expect(harm.run).not.toHaveBeenCalled();
  // Its transcript answers every call, also the last.
  const [{ id } = expect.fail()] = kelvo.store.listTasks(kelvo.vorl.id);
  // The failure is thrown only after the results were appended, so no call is left without an
  // answer.
  expect(kelvo.store.getTaskTranscript(id).at(-1)).toMatchObject({
    results: [{ name: 'harm', isError: true }],
  });
});

// The first reply was cut off in the middle of a call, so its text isn't kept for joining and the
// call is answered as failed. The second has no call: its text is kept and the third is added to
// it. Being the second cut-off in a row, it also brings the note on length.
test('a reply that was cut off goes on, but not for ever', async () => {
  const cutOff = { text: 'Once upon a time', stopReason: 'max_tokens' } as const;
  const kelvo = kelvoWith([{ ...calling('look'), ...cutOff }, cutOff, { text: ' there was a flat.' }]);
  expect(await work(kelvo)).toMatchObject({ result: 'Once upon a time there was a flat.' });
  expect(notes(kelvo).map((note) => note.slice(0, 27))).toEqual([
    'Your last reply was cut off',
    'Your replies keep getting c',
  ]);

  // Five cut-offs in a row are put up with; the sixth ends the project, hence 6 steps.
  const endless = kelvoWith(() => cutOff);
  expect(await work(endless)).toMatchObject({ steps: 6, error: 'My replies kept getting cut off.' });
});

test('a project is told to wrap up, then that its time is up, and ends with what it has', async () => {
  const look = testTool({ name: 'look' });
  const kelvo: TestRuntime = kelvoWith(
    () => {
      // Each reply costs 4 minutes: the wrap-up note follows the first, and after the third the 12
      // minutes are up. Requests four to seven go out without tools, and after these four last
      // replies the project ends with its latest words.
      kelvo.clock.advance(4 * MINUTE_MS);
      return { text: 'One flat so far.', ...calling('look') };
    },
    { tools: [look.tool] },
  );
  const task = await work(kelvo);
  expect(notes(kelvo).map((note) => note.slice(0, 75))).toEqual([
    "Kelvo runtime note: you've been working for 4 min, which is long enough. Wr",
    'Kelvo runtime note: your time is up (12 min). Write the final answer now fr',
  ]);
  expect(task.result).toMatch(/^One flat so far\.\n\n\(I ran out of time/);
  expect(kelvo.brain.requests.map(({ tools }) => tools.length > 0)).toEqual([
    true,
    true,
    true,
    false,
    false,
    false,
    false,
  ]);
});

// The work was handed in with the first reply, and the brain then goes on calling tools until its
// last replies are used up. The document's summary is the result, without the remark about time.
test('one that handed in before its time was up has its document for a result', async () => {
  const kelvo: TestRuntime = kelvoWith(({ meta }, at) => {
    if (meta?.job !== 'task') return null;
    kelvo.clock.advance(4 * MINUTE_MS);
    const flats = { title: 'Flats', summary: 'Three flats in Porto.', body: '# Flats' };
    return { toolCalls: [at === 0 ? { name: 'hand_in', input: flats } : { name: 'list_tasks', input: {} }] };
  });
  expect(await work(kelvo, { origin: 'owner' })).toMatchObject({
    status: 'completed',
    result: 'Three flats in Porto.',
  });
});

// Eleven minutes would bring a reminder, as four do above. They are taken off because the step was
// cut off, and the lost step isn't counted either.
test('the time of steps that its owner’s messages cut off doesn’t count', async () => {
  const kelvo: TestRuntime = kelvoWith(({ meta, signal }, at) => {
    if (meta?.job === 'conversation') return { text: 'Hi!' };
    if (at > 0) return { text: 'Three flats.' };
    kelvo.clock.advance(11 * MINUTE_MS);
    kelvo.send('Hello?');
    // The owner's message aborts the signal of the running request; throwing here is how the
    // scripted brain gives up as a real one would.
    signal?.throwIfAborted();
    return null;
  });
  expect(await work(kelvo)).toMatchObject({ result: 'Three flats.', steps: 1 });
  expect(notes(kelvo)).toEqual([]);
});

// The project points to the owner's message through originRef, and that message carries the wish
// to think. After 9 minutes the second request still ends in tool results, so no reminder was
// added.
test('one that its owner asked to think through gets more time', async () => {
  const kelvo: TestRuntime = kelvoWith(({ meta }, at) => {
    if (meta?.job !== 'task') return null;
    kelvo.clock.advance(9 * MINUTE_MS);
    return at > 2 ? { text: 'Done.' } : calling('list_tasks');
  });
  const asked = kelvo.send('Think it through', { think: true });
  await kelvo.runtime.lifecycle.idle();
  await work(kelvo, { origin: 'owner', originRef: asked.id, mode: 'active' });
  const [first, second] = kelvo.brain.requests.filter(({ meta }) => meta?.job === 'task');
  expect(first).toMatchObject({ effort: 'medium', system: expect.stringContaining('take your time') });
  expect(second?.transcript.at(-1)?.role).toBe('tool_results');
});

test('a brain that stumbles is asked again, one that is gone ends the project', async () => {
  // Only the timeouts are faked, since these are what the pauses between attempts rest on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const work = async (failures: number, error = new ModelError('The brain is asleep.', true)) => {
    const kelvo = kelvoWith((_, at) => {
      if (at < failures) throw error;
      return { text: 'Good morning.' };
    });
    const input = { vorlId: kelvo.vorl.id, title: 'x', goal: 'x', origin: 'vorl' } as const;
    const { id } = kelvo.runtime.projects.begin(input);
    // Moves on by the wait that the error itself asks for, or else by 15 seconds, within which
    // three retries fit.
    await vi.advanceTimersByTimeAsync(error.waitMs ?? 15_000);
    return kelvo.store.getTask(id);
  };
  try {
    // Failed attempts aren't steps: the fourth succeeds and counts as the first. With four
    // failures, further below, no retry is left.
    expect(await work(3)).toMatchObject({ status: 'completed', steps: 1 });
    const busyForAnHour = new ModelError('Busy.', false, undefined, 3_600_000);
    expect(await work(1, busyForAnHour)).toMatchObject({ status: 'completed' });
    expect(await work(4)).toMatchObject({
      status: 'failed',
      error: "I couldn't reach my model: The brain is asleep.",
    });
  } finally {
    // Stands in finally so that a failed expectation doesn't leave later tests with fake timers.
    vi.useRealTimers();
  }
});

test('a long project goes on from a summary', async () => {
  // Five characters 2000 times make 10,000, which brings the session close to the limit of 12,000
  // set below in a single call.
  const read = testTool({ name: 'read', run: async () => ({ content: 'word '.repeat(2000) }) });
  const kelvo = kelvoWith(
    ({ meta }, at) =>
      meta?.job === 'summarize' ? { text: 'Read a lot.' } : at === 0 ? calling('read') : null,
    { tools: [read.tool], config: { compactAtChars: 12_000 } },
  );
  const task = await work(kelvo);
  expect(task.status).toBe('completed');
  const transcript = kelvo.brain.requests.at(-1)?.transcript;
  // The summary replaces all that came before, so the brief and the summary share one single
  // entry.
  expect(transcript).toHaveLength(1);
  expect(transcript?.[0]).toMatchObject({
    text: expect.stringMatching(/^Continue this project\.\n\nIt's [\s\S]*Find flats[\s\S]*Read a lot\.$/),
  });
});

// The chat comes first, because the brief for such research quotes what the owner said there.
test('research on its own only looks, remembers and suggests', async () => {
  const write = testTool({ name: 'write', effect: 'workspace' });
  const kelvo = kelvoWith([{ text: 'Nothing to suggest right now.' }], { tools: [write.tool] });
  kelvo.send('I want to move to Porto');
  await kelvo.runtime.lifecycle.idle();
  await work(kelvo, { origin: 'proactive' });
  const { meta, tools, transcript } = kelvo.brain.requests.at(-1) ?? {};
  expect(meta?.job).toBe('proactive');
  expect(tools?.map(({ name }) => name)).not.toContain('write');
  expect(tools?.map(({ name }) => name)).not.toContain('hand_in');
  expect(transcript?.[0]).toMatchObject({ text: expect.stringContaining('- I want to move to Porto') });
});
