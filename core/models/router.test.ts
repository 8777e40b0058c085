/*
 * Runs the router against scripted brains, a store in memory and a clock moved by hand, so
 * choices, costs and months can be checked without a model. Most tests send a request through the
 * router and then look at the answer, at what the providers were asked, or at the usage in the
 * store. The ids of tool calls are tested directly on hand-made answers.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { ManualClock } from '../foundation/clock.ts';
import { openStore, type Store } from '../foundation/storage/store.ts';
import type { ModelToolCall, TranscriptEntry } from '../foundation/vocabulary/records.ts';
import { ModelGate } from './gate.ts';
import { ModelError, type TurnResult } from './model.ts';
import { ModelRouter, uniqueCallIds } from './router.ts';
import { ScriptedProvider } from './scripted-provider.ts';

const request = { system: '', tools: [], transcript: [{ role: 'user', text: 'Hi' }] as TranscriptEntry[] };
const nobody = { vorlId: null, taskId: null };

let store: Store;
let clock: ManualClock;
let brain: ScriptedProvider;
let boost: ScriptedProvider;

beforeEach(() => {
  store = openStore(':memory:');
  // One minute before June in UTC, so a test can reach the next month with a small step.
  clock = new ManualClock('2026-05-31T23:59:00Z');
  brain = new ScriptedProvider({ id: 'ollama' });
  // One call costs as much as the whole budget of 5 that the tests give, so a single answer uses
  // it up.
  boost = new ScriptedProvider({ id: 'anthropic', paid: true, costPerCall: 5 });
  return () => store.close();
});

const routerWith = (monthlyBudgetUsd: number) =>
  new ModelRouter({ local: brain, boost, monthlyBudgetUsd, store, clock });

const failing = (error: Error) =>
  new ScriptedProvider({
    handler: () => {
      throw error;
    },
  });

// The text has 36,000 characters, so the first try is refused. While refusing, the provider lowers
// its context from 65,536 to 4096; the router sees the smaller number, cuts the request to it, and
// the second try is short enough.
test('a request that was too long is cut to what the refusal tells, and sent again', async () => {
  let context = 65_536;
  const small = new ScriptedProvider({
    handler: ({ transcript }) => {
      if (JSON.stringify(transcript).length < 20_000) return { text: 'Hi' };
      context = 4096;
      throw new ModelError('Too long.', false);
    },
  });
  // The scripted provider has no contextTokens of its own, so it is added here. It reads the
  // variable on each call, which lets the handler change it midway.
  Object.assign(small, { contextTokens: () => context });
  const router = new ModelRouter({ local: small, monthlyBudgetUsd: 0, store, clock });
  const transcript: TranscriptEntry[] = [{ role: 'user', text: 'bla '.repeat(9000) }];
  expect(await router.run('conversation', { ...request, transcript }, nobody)).toMatchObject({ text: 'Hi' });
  expect(small.requests).toHaveLength(2);
});

describe('who answers', () => {
  test('the boost takes projects that ask for it, and nothing else', () => {
    const router = routerWith(5);
    expect(router.pick('task', { boost: true })).toBe(boost);
    expect(router.pick('task', {})).toBe(brain);
    expect(router.pick('conversation', { boost: true })).toBe(brain);
  });

  test('when the budget is spent, paid brains rest until the next month', async () => {
    const router = routerWith(5);
    // Spends 5 of 5. The boost then gives way to the free brain without an error.
    await router.run('task', request, { ...nobody, boost: true });
    expect(router.budget()).toEqual({ monthlyBudgetUsd: 5, spentThisMonthUsd: 5, remainingUsd: 0 });
    expect(router.pick('task', { boost: true })).toBe(brain);

    // With a paid brain nothing free is left to fall back on, so the same empty budget is now an
    // error.
    router.setCloud(new ScriptedProvider({ paid: true }));
    await expect(router.run('conversation', request, nobody)).rejects.toMatchObject({
      message: expect.stringContaining('budget is used up'),
      retryable: false,
    });

    // Reaches midnight of 1 June. Nothing is reset: the usage written in May just lies before the
    // new start of the month.
    clock.advance(60_000);
    expect(router.budget().spentThisMonthUsd).toBe(0);
    expect(await router.run('conversation', request, nobody)).toMatchObject({ text: 'Done.' });
  });

  test('the brain stands in for a boost that refuses, not for one that is busy', async () => {
    const router = routerWith(5);
    // The error isn't retryable, so the brain answers. Only its call is in the usage, because a
    // call that throws never gets as far as being recorded.
    router.setBoost(failing(new ModelError('Claude API key is invalid.', false)));
    expect(await router.run('task', request, { ...nobody, boost: true })).toMatchObject({ text: 'Done.' });
    expect(store.usageSummary('')).toMatchObject([{ provider: 'ollama', calls: 1 }]);

    // A retryable error goes to the caller, who may try the boost again later.
    router.setBoost(failing(new ModelError('Claude is rate limited.', true)));
    await expect(router.run('task', request, { ...nobody, boost: true })).rejects.toThrow(
      'Claude is rate limited.',
    );
  });
});

test('what a call used is recorded for its vorl and project, and the brain is told its job', async () => {
  // The three kinds of input are stored as one sum, 10 + 3 + 2 = 15. A budget of 0 doesn't matter
  // here, as the brain isn't paid.
  brain.push({ usage: { inputTokens: 10, cacheReadTokens: 3, cacheWriteTokens: 2, outputTokens: 4 } });
  await routerWith(0).run('task', request, { vorlId: 'vorl_1', taskId: 'task_1' });
  expect(store.usageSummary('')).toEqual([
    { provider: 'ollama', model: 'scripted-1', calls: 1, inputTokens: 15, outputTokens: 4, costUsd: 0 },
  ]);
  expect(brain.requests[0]?.meta).toEqual({ job: 'task', vorlId: 'vorl_1', taskId: 'task_1' });
});

test('only a chat counts as a conversation at the gate, and only the local brain has one', async () => {
  const gate = new ModelGate({ slots: 2 });
  const seen: unknown[] = [];
  // Reads the gate while the call is still running, then returns null so that the provider gives
  // its usual answer.
  const handler = () => {
    const { conversation, background } = gate.state;
    seen.push([conversation, background]);
    return null;
  };
  const router = new ModelRouter({
    local: new ScriptedProvider({ handler }),
    monthlyBudgetUsd: 0,
    store,
    clock,
    gate,
  });
  await router.run('conversation', request, nobody);
  await router.run('summarize', request, nobody);
  // The cloud now answers conversations, but it isn't the local brain, so its call passes the gate
  // uncounted.
  router.setCloud(new ScriptedProvider({ handler }));
  await router.run('conversation', request, nobody);
  expect(seen).toEqual([
    [1, 0],
    [0, 1],
    [0, 0],
  ]);
});

describe('ids of tool calls', () => {
  const call = (id: string): ModelToolCall => ({ id, name: 'remember', input: {} });
  const answer = (provider: string, ...toolCalls: ModelToolCall[]): TurnResult => ({
    stopReason: 'tool_use',
    text: '',
    progress: [],
    toolCalls,
    message: { role: 'assistant', text: '', toolCalls, native: { provider, model: 'm', data: toolCalls } },
    usage: { inputTokens: 0, outputTokens: 0, cacheReadTokens: 0, cacheWriteTokens: 0 },
    model: 'm',
  });
  // The id "0" is taken before the new answer arrives, as with a server that counts its calls from
  // zero in every answer.
  const earlier: TranscriptEntry[] = [{ role: 'assistant', text: '', toolCalls: [call('0')] }];

  // "0" is taken by the transcript, the first "a" is free and stays, the second repeats it, and
  // the last is empty: three new ids and one old one.
  test('empty and repeated ones are replaced, in the message as well', () => {
    const { toolCalls, message } = uniqueCallIds(
      answer('ollama', call('0'), call('a'), call('a'), call('')),
      earlier,
    );
    const ids = toolCalls.map(({ id }) => id);
    expect(ids).toEqual([
      expect.stringMatching(/^call_/),
      'a',
      expect.stringMatching(/^call_/),
      expect.stringMatching(/^call_/),
    ]);
    expect(new Set(ids).size).toBe(4);
    expect(message.toolCalls).toEqual(toolCalls);
    expect(message.native).toBeDefined();
  });

  // "0" is taken and has to change, which drops the blocks that still hold it. "1" is free, so the
  // answer comes back as it was.
  test("a changed answer of Claude loses its stored blocks, an unchanged one doesn't", () => {
    expect(uniqueCallIds(answer('anthropic', call('0')), earlier).message.native).toBeUndefined();
    expect(uniqueCallIds(answer('anthropic', call('1')), earlier).message.native).toBeDefined();
  });
});

test('a call nested 20,000 deep is unreadable, and the calls beside it stay', async () => {
  // Each of the 10,000 repeats opens an object and an array, which makes 20,000 levels and 80,000
  // characters of JSON.
  const deep = JSON.parse(`${'{"a":['.repeat(10_000)}${']}'.repeat(10_000)}`);
  const plain = { name: 'remember', input: { about: { tea: ['green'] } } };
  brain.push({ toolCalls: [{ name: 'remember', input: deep }, plain] });
  const { toolCalls, message } = await routerWith(5).run('task', request, nobody);
  expect(toolCalls).toMatchObject([{ parseError: expect.any(String) }, plain]);
  // So short a message proves that the deep input is gone from the stored entry and its native
  // data too, not only from the list of calls.
  expect(JSON.stringify(message).length).toBeLessThan(500);
});
