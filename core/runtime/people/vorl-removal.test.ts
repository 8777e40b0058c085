/*
 * Deletes vorls at awkward moments: while a brain is still thinking, with the store closed
 * halfway, and through the API with a long history. Each test holds the deletion at a known point,
 * looks at what is visible or left in between, and then waits for the end.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate as aMoment } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createApp } from '../../../api/app.ts';
import { aMessage } from '../../../tests/fixtures/records.ts';
import { type TestRuntime, testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { openStore } from '../../foundation/storage/store.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';

test('what the owner writes to a vorl that is being deleted keeps nobody else waiting', async () => {
  // `asked` tells the test that the brain's turn has begun, and `thought` keeps that turn open
  // until the test lets it go.
  const asked = Promise.withResolvers<void>();
  const thought = Promise.withResolvers<void>();
  const brain = new ScriptedProvider();
  const { runtime, context, vorl, send } = testRuntime({ brain });
  // Bound before the method is replaced, so the wrapper can still call the real one.
  const runTurn = brain.runTurn.bind(brain);
  brain.runTurn = (request) => {
    asked.resolve();
    return thought.promise.then(() => runTurn(request));
  };

  send('Hello');
  await asked.promise;
  const removal = runtime.removal.remove(vorl.id);
  // The removal starts its work in a later microtask, so without this pause the next message could
  // arrive before the deletion has begun.
  await aMoment();
  send('Wait, are you going?');
  thought.resolve();
  await removal;
  // Rejects after a second if the late message left something that counts as busy.
  await expect(context.state.untilNotBusy(AbortSignal.timeout(1000))).resolves.toBeUndefined();
});

test('a long history goes in slices, and a deletion that was cut off is finished at the next start', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kelvo-'));
  // Kept in a file, since the second runtime has to find what the first one left.
  const open = () => testRuntime({ store: openStore(join(folder, 'kelvo.db')) });
  const first = open();
  const { id } = first.vorl;
  const left = ({ store }: TestRuntime) => store.findMessages(id, {}).length;
  first.store.transaction(() => {
    for (let i = 0; i < 2000; i++) first.store.insertMessage(aMessage({ vorlId: id }));
  });

  const removal = first.runtime.removal.remove(id);
  // Lets the event loop turn until the first slice is gone. Some rows must still be there
  // afterwards, or there would be nothing left to resume.
  while (left(first) === 2000) await aMoment();
  expect(left(first)).toBeGreaterThan(0);
  // Stands in for a crash: the deletion fails at its next use of the store, which is why `removal`
  // rejects.
  first.store.close();
  await expect(removal).rejects.toThrow();

  const second = open();
  second.runtime.services.recover();
  // `recover` returns nothing to wait for, so the event tells when the resumed deletion is
  // through.
  await expect.poll(() => second.events).toContainEqual({ type: 'vorl.deleted', vorlId: id });
  expect([second.store.getVorl(id), left(second), second.store.listKv('deleting:')]).toEqual([null, 0, []]);
  second.store.close();
  rmSync(folder, { recursive: true });
});

test('a vorl is out of sight at once, however long its history', async () => {
  const { runtime, store, vorl } = testRuntime();
  store.transaction(() => {
    for (let i = 0; i < 3000; i++) store.insertMessage(aMessage({ vorlId: vorl.id }));
  });
  const app = createApp(runtime);
  const ask = async (path: string, method?: string) => (await app.request(path, { method })).json();
  await ask(`/api/vorls/${vorl.id}`, 'DELETE');
  // The request has been answered while the row still exists, yet the API already treats the vorl
  // as gone.
  expect(store.getVorl(vorl.id)).not.toBeNull();
  expect(await ask('/api/chats')).toEqual([]);
  expect(await ask(`/api/vorls/${vorl.id}`)).toEqual({ error: 'Vorl not found.' });
  await expect.poll(() => store.getVorl(vorl.id)).toBeNull();
});
