// A project whose Kelvo is killed: a second one opens the database that the first left behind.

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { HeldBrain } from '../../../tests/fixtures/held-brain.ts';
import {
  type TestRuntime,
  type TestRuntimeOptions,
  testRuntime,
} from '../../../tests/fixtures/test-runtime.ts';
import { calling, testTool } from '../../../tests/fixtures/test-tool.ts';
import { openStore } from '../../foundation/storage/store.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';
import { ScriptedProvider, type ScriptedReply } from '../../models/scripted-provider.ts';
import type { Tool } from '../../tools/tool.ts';

/**
 * Matches a part of the text only, so the wording around it may change.
 */
const OUTCOME_UNKNOWN = expect.stringContaining('its outcome is unknown');
/**
 * A promise that never settles keeps a tool in mid-run until the database is closed under it.
 */
const never = () => new Promise<never>(() => undefined);

let folder: string;
/**
 * Reassigned by open, so after killAndReopen this is the second runtime, and the helpers below
 * read from that one.
 */
let kelvo: TestRuntime;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'kelvo-crash-'));
});
afterEach(() => {
  // Closes the store of the latest runtime before its folder goes; killAndReopen has closed the
  // earlier one.
  kelvo.store.close();
  rmSync(folder, { recursive: true });
});

function open(options: TestRuntimeOptions): void {
  // The path is the same within a test, so a second open finds the rows that the first one wrote.
  kelvo = testRuntime({ store: openStore(join(folder, 'kelvo.db')), ...options });
}

/** A helper's project: its last words are its result, and nothing has to be handed in. */
function startProject(replies: ScriptedReply[], tools: Tool[] = []): Task {
  open({ brain: new ScriptedProvider({ replies }), tools });
  return start();
}

function start(): Task {
  // This origin gets no task card, but a result card is still posted when the project ends.
  const work = { title: 'Tidy up', goal: 'Tidy up', origin: 'vorl', ownerRequest: 'Tidy up' } as const;
  return kelvo.runtime.projects.begin({ vorlId: kelvo.vorl.id, ...work });
}

/** Nothing of the old process writes any more once its database is closed. */
function killAndReopen(replies: ScriptedReply[], tools: Tool[] = []): void {
  // The old runtime isn't stopped first: a proper stop would put the project back to 'queued', and
  // these tests need the state that a kill leaves.
  kelvo.store.close();
  open({ brain: new ScriptedProvider({ replies }), tools });
  kelvo.runtime.services.recover();
}

const stored = ({ id }: Task) => kelvo.store.getTask(id);
const resultCards = () => kelvo.chat().filter(({ kind }) => kind === 'result');
/**
 * Reads the first request that the current brain got. After a reopen that shows what the resumed
 * project is told about its unfinished calls; it is undefined if the brain was never asked.
 */
const toolResults = () =>
  kelvo.brain.requests[0]?.transcript.flatMap((entry) =>
    entry.role === 'tool_results' ? entry.results : [],
  );
const pendingApproval = async () =>
  vi.waitFor(() => {
    const [approval] = kelvo.store.listApprovals(kelvo.vorl.id, 'pending');
    // waitFor tries again for as long as this throws, so the error only surfaces when no approval
    // turns up in time.
    if (!approval) throw new Error('Nothing was asked yet.');
    return approval;
  });

test('while it thinks: it thinks again', async () => {
  const brain = new HeldBrain('task');
  open({ brain });
  const task = start();
  // Waits until the brain has really been asked; killed any earlier, the project would be in
  // another state.
  await vi.waitFor(() => expect(brain.thinking).toBe(1));

  killAndReopen([{ text: 'All tidy.' }]);
  await kelvo.runtime.lifecycle.idle();
  // One step, not two: the thought that was cut off isn't counted.
  expect(stored(task)).toMatchObject({ status: 'completed', result: 'All tidy.', steps: 1 });
  expect(resultCards()).toHaveLength(1);
});

test('while a tool runs: it looks what became of it, and does not run it again', async () => {
  const clean = testTool({ name: 'clean', run: never });
  const task = startProject([calling('clean')], [clean.tool]);
  await vi.waitFor(() => expect(clean.run).toHaveBeenCalledOnce());

  // A fresh mock, so its calls are those of the second runtime alone.
  const again = testTool({ name: 'clean' });
  killAndReopen([{ text: 'It was clean already.' }], [again.tool]);
  await kelvo.runtime.lifecycle.idle();
  expect(toolResults()).toMatchObject([{ name: 'clean', content: OUTCOME_UNKNOWN, isError: true }]);
  expect(again.run).not.toHaveBeenCalled();
  expect(stored(task)).toMatchObject({ status: 'completed', result: 'It was clean already.' });
});

test('while an approved action runs: it may have happened, so it never happens again', async () => {
  const send = testTool({ name: 'send', effect: 'communicate', run: never });
  const task = startProject([calling('send')], [send.tool]);
  kelvo.runtime.approvals.decide((await pendingApproval()).id, 'approve');
  // By now the approval is stored as approved and the tool has begun, which is the state that must
  // not lead to a second run.
  await vi.waitFor(() => expect(send.run).toHaveBeenCalledOnce());

  const again = testTool({ name: 'send', effect: 'communicate' });
  killAndReopen([{ text: "I couldn't see whether it went out." }], [again.tool]);
  await kelvo.runtime.lifecycle.idle();
  // The new runtime remembers nothing of what was begun. The stored approval is what makes it
  // answer the call instead of running it.
  expect(toolResults()).toMatchObject([{ name: 'send', content: OUTCOME_UNKNOWN, isError: true }]);
  expect(again.run).not.toHaveBeenCalled();
  expect(stored(task)?.status).toBe('completed');
});

test('while it waits for an approval: the card still works', async () => {
  const first = testTool({ name: 'send', effect: 'communicate' });
  const task = startProject([calling('send')], [first.tool]);
  const approval = await pendingApproval();

  const send = testTool({ name: 'send', effect: 'communicate' });
  killAndReopen([{ text: 'Sent.' }], [send.tool]);
  await kelvo.runtime.lifecycle.idle();
  // The runtime goes idle although the project isn't finished: waiting for the owner is no work in
  // progress.
  expect(stored(task)?.status).toBe('waiting');

  // The id comes from the first runtime, the decision is made in the second, and so the second
  // one's tool runs.
  kelvo.runtime.approvals.decide(approval.id, 'approve');
  await kelvo.runtime.lifecycle.idle();
  expect(send.run).toHaveBeenCalledOnce();
  expect(first.run).not.toHaveBeenCalled();
  expect(stored(task)?.status).toBe('completed');
});

test('after asking, but before it could wait: what it asked is taken back, since nobody would hear the answer', async () => {
  const send = testTool({ name: 'send', effect: 'communicate' });
  const slow = testTool({ name: 'slow', run: never });
  const script = {
    toolCalls: [...calling('send').toolCalls, ask('Tea or coffee?'), ...calling('slow').toolCalls],
  };
  startProject([script], [send.tool, slow.tool]);
  const approval = await pendingApproval();
  await vi.waitFor(() => expect(slow.run).toHaveBeenCalledOnce());

  killAndReopen([{ text: 'Let me ask that again.' }], [send.tool, slow.tool]);
  await kelvo.runtime.lifecycle.idle();
  // The old card can't be approved any more, otherwise the message could go out for a call that
  // nobody follows.
  expect(() => kelvo.runtime.approvals.decide(approval.id, 'approve')).toThrow('already decided');
  const asked = kelvo.chat().filter((card) => card.kind === 'approval' || card.kind === 'question');
  expect(asked.map(({ data }) => data.status)).toEqual(['cancelled', 'closed']);
  expect(send.run).not.toHaveBeenCalled();
});

test('an ordinary stop cuts it off, and the next start goes on', async () => {
  const untilStopped: Tool['run'] = (_, { signal }) =>
    new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
  const clean = testTool({ name: 'clean', run: untilStopped });
  const task = startProject([calling('clean')], [clean.tool]);
  await vi.waitFor(() => expect(clean.run).toHaveBeenCalledOnce());
  await kelvo.runtime.lifecycle.stop();
  // A stop is no cancelling: the project is queued again, so that recover can take it up.
  expect(stored(task)?.status).toBe('queued');

  killAndReopen([{ text: 'All tidy.' }], [clean.tool]);
  await kelvo.runtime.lifecycle.idle();
  expect(toolResults()).toMatchObject([{ name: 'clean', content: OUTCOME_UNKNOWN }]);
  // The same mock serves both runtimes, so one call in total shows that the second didn't repeat
  // it.
  expect(clean.run).toHaveBeenCalledOnce();
  expect(stored(task)?.status).toBe('completed');
});

test('a cancelled project does not come back', async () => {
  const slow = testTool({ name: 'slow', run: never });
  const task = startProject([calling('slow')], [slow.tool]);
  await vi.waitFor(() => expect(slow.run).toHaveBeenCalledOnce());
  kelvo.runtime.projects.cancel(task.id);

  // The script is empty because the brain must not be asked at all; the last line checks that.
  killAndReopen([], [slow.tool]);
  await kelvo.runtime.lifecycle.idle();
  expect(stored(task)?.status).toBe('cancelled');
  expect(kelvo.brain.requests).toHaveLength(0);
});

test("another device's project is left to that device", async () => {
  open({});
  // One running and one queued project, neither begun by this runtime. That the brain gets no
  // request shows that recover leaves both alone.
  kelvo.addTask({ status: 'running' });
  kelvo.addTask({ status: 'queued' });
  kelvo.runtime.services.recover();
  await kelvo.runtime.lifecycle.idle();
  expect(kelvo.brain.requests).toHaveLength(0);
});

function ask(question: string) {
  return { name: 'ask_owner', input: { question } };
}
