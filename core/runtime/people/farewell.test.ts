/*
 * Checks that a message sent while a vorl's removal waits for an unfinished turn doesn't leave the
 * chat busy for good.
 */
import { setImmediate as aMoment } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';

test('what the owner writes to a vorl that is being deleted keeps nobody else waiting', async () => {
  const asked = Promise.withResolvers<void>();
  const thought = Promise.withResolvers<void>();
  const brain = new ScriptedProvider();
  const { runtime, context, vorl, send } = testRuntime({ brain });
  const runTurn = brain.runTurn.bind(brain);
  brain.runTurn = (request) => {
    asked.resolve();
    // Holds each turn back until thought resolves, so the first is still open when the removal
    // starts.
    return thought.promise.then(() => runTurn(request));
  };

  send('Hello');
  await asked.promise;
  const removal = runtime.resetVorl(vorl.id);
  // Lets pending microtasks run, so the removal is under way before the owner writes again.
  await aMoment();
  send('Wait, are you going?');
  thought.resolve();
  await removal;
  await expect(context.chat.quiet(AbortSignal.timeout(1000))).resolves.toBeUndefined();
});
