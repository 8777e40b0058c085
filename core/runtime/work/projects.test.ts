/*
 * Drives projects through a full test runtime and checks which of them work, which wait and what
 * is left when they end. `start` queues the work, `vi.waitFor` watches for the moment when a brain
 * or a tool is in the middle of it, and the test then steps in by pausing, cancelling or removing.
 * `idle()` lets the runs settle before statuses and chat are compared. Where a HeldBrain still
 * holds a run that is meant to finish, `letGo()` has to come before `idle()`.
 */
import { expect, test, vi } from 'vitest';
import { HeldBrain } from '../../../tests/fixtures/held-brain.ts';
import { type TestRuntime, testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { calling, testTool } from '../../../tests/fixtures/test-tool.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';
import { ScriptedProvider, type ScriptedReply } from '../../models/scripted-provider.ts';
import type { Computer } from '../../web/computers/computer.ts';
import type { NewTask } from './projects.ts';

const WORK = { title: 'Tidy up', goal: 'Tidy up', origin: 'vorl' } as const;

/**
 * `work` is spread last, so a test can replace the vorl, the origin or the parent. Without it the
 * project has the origin 'vorl', which gets neither the early turn nor the extra place of a
 * routine.
 */
function start({ runtime, vorl }: TestRuntime, work: Partial<NewTask> = {}): Task {
  return runtime.projects.begin({ vorlId: vorl.id, ...WORK, ...work });
}

/**
 * Reads each status afresh, since the record that `begin` returned stays at 'queued'. A project
 * that is no longer stored gives undefined.
 */
const statuses = ({ store }: TestRuntime, tasks: Task[]) => tasks.map(({ id }) => store.getTask(id)?.status);

test('eight projects work at once, three of one vorl, and the others follow in their turn', async () => {
  const brain = new HeldBrain('task');
  const kelvo = testRuntime({ brain });
  const others = ['Bo', 'Cy', 'Di'].map((vorlName) =>
    kelvo.runtime.vorls.create(kelvo.owner.id, { vorlName }),
  );
  const vorls = [kelvo.vorl, ...others];
  // All sixteen are queued before the first scheduling, which comes a microtask later, so one pick
  // sees them in this order. It takes three of the first vorl, skips its fourth, takes three of Bo
  // and two of Cy, and stops at eight.
  const tasks = vorls.flatMap(({ id }) => Array.from({ length: 4 }, () => start(kelvo, { vorlId: id })));
  await vi.waitFor(() => expect(brain.thinking).toBe(8));
  const [three, two] = [
    ['running', 'running', 'running', 'queued'],
    ['running', 'running', 'queued', 'queued'],
  ];
  expect(statuses(kelvo, tasks)).toEqual([...three, ...three, ...two, ...Array(4).fill('queued')]);

  // Each run that ends asks for another scheduling, so a single `idle()` covers the eight that
  // were still queued as well.
  brain.letGo();
  await kelvo.runtime.lifecycle.idle();
  expect(new Set(statuses(kelvo, tasks))).toEqual(new Set(['completed']));
});

test("a routine runs at once, however many projects its owner's message began", async () => {
  const begin = Array.from({ length: 9 }, (_, at) => ({
    name: 'start_task',
    input: { title: `Look ${at}`, goal: 'Look' },
  }));
  const brain = new HeldBrain('task', {
    // The first turn answers with nine calls. Once their results are last in the transcript it
    // answers with text, or the chat would go on starting projects.
    handler: ({ transcript }) =>
      transcript.at(-1)?.role === 'tool_results' ? { text: 'On it.' } : { toolCalls: begin },
  });
  const kelvo = testRuntime({ brain });
  kelvo.send('Find me a good film');
  // Five of the nine calls become projects, and three of those work. The limit of five isn't one
  // of `Projects.begin`, which queues whatever it is given.
  await vi.waitFor(() => expect(brain.thinking).toBe(3));
  const begun = kelvo.store.listTasks(kelvo.vorl.id);
  expect(begun).toHaveLength(5);

  // Three ordinary projects fill the vorl's places, but a routine is measured against one more: 3
  // < 3 + 1, so it starts beside them.
  const warning = start(kelvo, { origin: 'routine' });
  await vi.waitFor(() => expect(statuses(kelvo, [warning])).toEqual(['running']));
  kelvo.runtime.projects.cancel(warning.id);
  brain.letGo();
  await kelvo.runtime.lifecycle.idle();
});

test('a chat has the brain to itself, however many projects work', async () => {
  const brain = new HeldBrain('task', {
    handler: ({ meta }) => ({ text: meta?.job === 'task' ? 'All tidy.' : 'Hello!' }),
  });
  // With the limit for one vorl raised to eight, this vorl alone can take every place that
  // ordinary projects have.
  const kelvo = testRuntime({ brain, config: { maxConcurrentTasksPerVorl: 8 } });
  const tasks = Array.from({ length: 8 }, () => start(kelvo));
  await vi.waitFor(() => expect(brain.thinking).toBe(8));

  kelvo.send('Hi!');
  await vi.waitFor(() => expect(kelvo.chat().at(-1)).toMatchObject({ role: 'vorl', text: 'Hello!' }));
  // The eight held requests aren't listed yet, so the chat's request is the only one here: it got
  // through while they were all still thinking.
  expect(brain.requests.map(({ meta }) => meta?.job)).toEqual(['conversation']);

  brain.letGo();
  await kelvo.runtime.lifecycle.idle();
  // One step each shows that the chat made no project think a second time.
  expect(tasks.map(({ id }) => kelvo.store.getTask(id)?.steps)).toEqual(Array(8).fill(1));
});

test('a paused vorl keeps its projects for later and holds back nobody', async () => {
  const brain = new HeldBrain('task');
  const kelvo = testRuntime({ brain });
  const other = kelvo.runtime.vorls.create(kelvo.owner.id, { vorlName: 'Bo' });
  const task = start(kelvo);
  // The pause has to hit a project that is already running; otherwise the test would only show
  // that a queued one doesn't start.
  await vi.waitFor(() => expect(brain.thinking).toBe(1));
  kelvo.runtime.vorls.pause(kelvo.vorl.id);
  const othersTask = start(kelvo, { vorlId: other.id });
  brain.letGo();
  await kelvo.runtime.lifecycle.idle();
  // The interrupted project is back in the queue and stays there while its vorl is paused. Bo's
  // project, begun later, is picked all the same.
  expect(statuses(kelvo, [task, othersTask])).toEqual(['queued', 'completed']);

  kelvo.runtime.vorls.resume(kelvo.vorl.id);
  await kelvo.runtime.lifecycle.idle();
  expect(statuses(kelvo, [task])).toEqual(['completed']);
});

test('what was cancelled stays so, whatever was going on, and its helpers go with it', async () => {
  // Keeps both `slow` calls open until the test resolves it, so the cancelling falls in the middle
  // of a tool call.
  const { promise, resolve } = Promise.withResolvers<void>();
  const slow = testTool({ name: 'slow', run: () => promise.then(() => ({ content: 'Done.' })) });
  const send = testTool({ name: 'send', effect: 'communicate' });
  // Every answer asks for both tools. A project that went on after its end would show up as
  // another request to the brain or as a card for `send`.
  const brain = new ScriptedProvider({ handler: () => calling('slow', 'send') });
  const kelvo = testRuntime({ brain, tools: [slow.tool, send.tool] });
  const task = start(kelvo);
  const helper = start(kelvo, { parentId: task.id });
  // Two calls, one of the project and one of its helper: both are busy when the parent is
  // cancelled.
  await vi.waitFor(() => expect(slow.run).toHaveBeenCalledTimes(2));

  expect(kelvo.runtime.projects.cancel(task.id)).toMatchObject({ error: 'Cancelled by the owner' });
  expect(kelvo.runtime.projects.cancel(task.id)).toBeNull();
  // The tools give their results only now, after the end. A late result must not bring a cancelled
  // project back.
  resolve();
  await kelvo.runtime.lifecycle.idle();
  expect(statuses(kelvo, [task, helper])).toEqual(['cancelled', 'cancelled']);
  expect(kelvo.store.getTask(helper.id)?.error).toBe('The parent project was cancelled');
  // One request each, from before the cancelling.
  expect(brain.requests).toHaveLength(2);
  expect(kelvo.chat()).toEqual([]);
});

test('a cancelled project cuts off what its owner had approved', async () => {
  const stopped = vi.fn();
  const send = testTool({
    name: 'send',
    effect: 'communicate',
    // This call settles only through its signal, so `stopped` proves that the cancelling reached
    // it.
    run: (_, { signal }) =>
      new Promise((_, reject) => {
        signal.addEventListener('abort', () => {
          stopped();
          reject(signal.reason);
        });
      }),
  });
  const kelvo = testRuntime({
    brain: new ScriptedProvider({ replies: [calling('send')] }),
    tools: [send.tool],
  });
  const task = start(kelvo);
  // The project now waits for the approval. What is approved next is stopped through
  // `actions.stopOf`, not only through the controller of a project's run.
  await kelvo.runtime.lifecycle.idle();
  const [approval] = kelvo.store.listApprovals(kelvo.vorl.id);
  kelvo.runtime.approvals.decide(approval?.id ?? '', 'approve');
  await vi.waitFor(() => expect(send.run).toHaveBeenCalled());

  kelvo.runtime.projects.cancel(task.id);
  await kelvo.runtime.lifecycle.idle();
  expect(stopped).toHaveBeenCalled();
  expect(statuses(kelvo, [task])).toEqual(['cancelled']);
});

test('a project goes with its vorl', async () => {
  const brain = new HeldBrain('task');
  // Only `reset` is there; a call of any other method would throw a TypeError.
  const computer = { reset: async () => undefined } as Computer;
  const kelvo = testRuntime({ brain, computerFactory: () => computer });
  const task = start(kelvo);
  await vi.waitFor(() => expect(brain.thinking).toBe(1));
  await kelvo.runtime.removal.remove(kelvo.vorl.id);
  await kelvo.runtime.lifecycle.idle();
  expect(statuses(kelvo, [task])).toEqual([undefined]);
  // Nobody called `letGo()`, so the thinking ended because the run was aborted.
  expect(brain.thinking).toBe(0);
});

test('a crash ends the project with a word to its owner', async () => {
  const kelvo = testRuntime();
  // The error comes up inside the run and lands in `#afterBreak`, which fails the project because
  // it is no `TaskAborted`.
  vi.spyOn(kelvo.store, 'getSessionForTask').mockImplementation(() => {
    throw new Error('the disk is full');
  });
  const task = start(kelvo, { origin: 'owner' });
  await kelvo.runtime.lifecycle.idle();
  expect(statuses(kelvo, [task])).toEqual(['failed']);
  expect(kelvo.chat().at(-1)).toMatchObject({
    kind: 'result',
    text: 'Something went wrong on my side: the disk is full',
    data: { status: 'failed' },
  });
});

test('the card in the chat shows how it goes, and the result comes with the document', async () => {
  const document = { title: 'Flats', body: '# Flats\n\nThree good ones in Porto.' };
  const replies: ScriptedReply[] = [
    { toolCalls: [{ name: 'ask_owner', input: { question: 'Porto or Lisbon?' } }] },
    { toolCalls: [{ name: 'hand_in', input: document }] },
    { text: 'Three good ones!' },
  ];
  const kelvo = testRuntime({ brain: new ScriptedProvider({ replies }) });
  // The blank title is trimmed to nothing and becomes 'Project', as the card below shows.
  const task = start(kelvo, { origin: 'owner', title: '  ' });
  await kelvo.runtime.lifecycle.idle();
  const [card, question] = kelvo.chat();
  expect(card).toMatchObject({
    kind: 'task',
    text: 'Project',
    data: { status: 'waiting', waitingOn: 'you' },
  });

  kelvo.runtime.waitingCalls.answerQuestion(question?.id ?? '', 'Porto', kelvo.vorl.id);
  await kelvo.runtime.lifecycle.idle();
  // The first message is still the same card: its data was changed in place, while the result
  // arrives as a message of its own.
  expect(kelvo.chat()[0]?.data).toMatchObject({ status: 'completed', waitingOn: null, now: null });
  // The summary leaves out the heading, but the count has it: "Flats" and the five words of the
  // sentence make six.
  expect(kelvo.chat().at(-1)).toMatchObject({
    kind: 'result',
    taskId: task.id,
    text: 'Three good ones!',
    data: { document: { title: 'Flats', summary: 'Three good ones in Porto.', words: 6 } },
  });
});
