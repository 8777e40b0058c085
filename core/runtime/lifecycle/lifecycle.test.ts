/*
 * Checks two promises of the lifecycle: a failing step doesn't end the tick, and `stop` leaves no
 * warm-up running.
 */
import { setImmediate as aMoment } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import type { TurnRequest } from '../../models/model.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';
import { untilAborted } from '../../models/wire/until-aborted.ts';

test('a part of the tick that fails keeps no other from its work', async () => {
  const { runtime, store, addTask } = testRuntime();
  const { id } = addTask();
  store.setKv(`here:${id}`, '');
  vi.spyOn(store, 'dueRoutines').mockImplementation(() => {
    throw new Error('a damaged row');
  });
  await runtime.lifecycle.idle();
  expect(store.getTask(id)?.status).toBe('completed');
});

test('a stop ends every warm-up of a brain, also one whose place a call has taken', async () => {
  // Never ends by itself, only through its signal. If `stop` missed one, it would wait for it
  // until the test runs out of time.
  const warm = ({ signal }: TurnRequest) => untilAborted(new Promise<void>(() => {}), signal);
  const { runtime, vorl } = testRuntime({ brain: Object.assign(new ScriptedProvider(), { warm }) });
  runtime.upkeep.warm(vorl.id);
  // Lets the warm-up begin before the call takes its place.
  await aMoment();
  runtime.calls.open(vorl.id);
  await aMoment();
  await runtime.lifecycle.stop();
});
