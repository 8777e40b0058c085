/*
 * Runs whole projects against a scripted brain and a clock moved by hand, to see when a waiting
 * project goes on. The cases are a question together with a timer, a helper's work, and two
 * projects that wait for each other. Each test lets the runtime become idle before it looks, since
 * the work goes on in the background.
 */
import { expect, test } from 'vitest';
import { type TestRuntime, testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { HOUR_MS } from '../../foundation/clock.ts';
import type { JsonObject, Task } from '../../foundation/vocabulary/records.ts';
import { ScriptedProvider, type ScriptedReply } from '../../models/scripted-provider.ts';

const use = (name: string, input: JsonObject) => ({ name, input });

function kelvoWith(...replies: ScriptedReply[]): TestRuntime {
  return testRuntime({ brain: new ScriptedProvider({ replies }) });
}

/**
 * The record returned is the one from before the run, so a test reads the task's present status
 * from the store by its id.
 */
async function work({ runtime, vorl }: TestRuntime, title = 'Tidy up'): Promise<Task> {
  const task = runtime.projects.begin({ vorlId: vorl.id, title, goal: title, origin: 'trigger' });
  await runtime.lifecycle.idle();
  return task;
}

/** What the tools told the brain, step by step. */
function told({ brain }: TestRuntime): string[][] {
  // Only the last request counts. Where several tasks share the brain, this is the transcript of
  // whichever asked last.
  const transcript = brain.requests.at(-1)?.transcript ?? [];
  return transcript.flatMap((entry) =>
    entry.role === 'tool_results' ? [entry.results.map(({ content }) => content)] : [],
  );
}

test('a project that sleeps and asks goes on when it has both, the time and the answer', async () => {
  const asks = use('ask_owner', { question: 'Tea or coffee?', options: ['Tea', 'Coffee'] });
  // Both calls come in one reply, so the project waits for two results at once. 12:00 at +01:00 is
  // the same moment as the 12:00 WEST expected below.
  const kelvo = kelvoWith({ toolCalls: [asks, use('wait_until', { until: '2026-09-29T12:00:00+01:00' })] });
  const { id } = await work(kelvo);
  const question = kelvo.chat().at(-1);
  expect(question).toMatchObject({ kind: 'question', data: { status: 'open', options: ['Tea', 'Coffee'] } });

  const answer = (words: string, vorlId = kelvo.vorl.id) =>
    kelvo.runtime.waitingCalls.answerQuestion(question?.id ?? '', words, vorlId);
  // The order matters, as each answer meets the card the one before it left: blank words and
  // another vorl are refused and leave it open, " Tea " is taken and trimmed, and "Coffee" comes
  // too late.
  expect([answer('  '), answer('Tea', 'vorl_other'), answer(' Tea '), answer('Coffee')]).toEqual([
    false,
    false,
    true,
    false,
  ]);
  await kelvo.runtime.lifecycle.idle();
  // The answer settled one call of two. The timer is still pending, so the project must not go on
  // yet.
  expect(kelvo.store.getTask(id)?.status).toBe('waiting');

  kelvo.clock.advance(2 * HOUR_MS);
  await kelvo.runtime.lifecycle.idle();
  expect(told(kelvo)).toEqual([
    [
      'The owner answered (verbatim): """Tea"""',
      "It's now Tuesday, 29 September 2026 at 12:00 WEST. Time to continue.",
    ],
  ]);
});

test('a project collects what its helpers found', async () => {
  const kelvo = testRuntime({
    brain: new ScriptedProvider({
      // Parent and helper share this one brain, so the handler tells them apart by the brief, and
      // the parent's steps by how much follows it: nothing yet means delegate, two entries mean
      // wait for the helper.
      handler: ({ transcript }) => {
        const [brief, ...rest] = transcript;
        if (brief?.role === 'user' && brief.text.includes("You're a helper")) return { text: 'Three flats.' };
        const ids = kelvo.store.listTasks(kelvo.vorl.id).filter(({ parentId }) => parentId);
        if (rest.length === 0)
          return { toolCalls: [use('delegate', { title: 'Flats', goal: 'Look for flats' })] };
        if (rest.length === 2) {
          return { toolCalls: [use('wait_for_tasks', { task_ids: ids.map(({ id }) => id) })] };
        }
        return null;
      },
    }),
  });
  const { id } = await work(kelvo);
  const [helper] = kelvo.store.listTasks(kelvo.vorl.id).filter(({ parentId }) => parentId === id);
  // Index 0 holds what delegate returned, index 1 what the wait returned.
  expect(told(kelvo)[1]).toEqual([`${helper?.id} "Flats" — completed:\nThree flats.`]);
  // Two tasks finish here, but the chat gets a single result.
  expect(kelvo.chat().filter(({ kind }) => kind === 'result')).toHaveLength(1);
});

test('projects that wait for each other are told so, instead of waiting for ever', async () => {
  const kelvo = kelvoWith();
  const [first, second] = [kelvo.addTask({ title: 'First' }), kelvo.addTask({ title: 'Second' })];
  kelvo.brain.push(
    { toolCalls: [use('wait_for_tasks', { task_ids: [second.id] })] },
    { toolCalls: [use('wait_for_tasks', { task_ids: [first.id] })] },
  );
  for (const { id } of [first, second]) kelvo.store.setKv(`here:${id}`, '1');
  await kelvo.runtime.lifecycle.idle();
  // Neither could finish first if each wait held out for the other's end, so two completed tasks
  // show that the loop was noticed.
  expect([first, second].map(({ id }) => kelvo.store.getTask(id)?.status)).toEqual([
    'completed',
    'completed',
  ]);
});
