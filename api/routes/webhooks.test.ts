/*
 * Runs a trigger from end to end through the app: it is created with the API token, then fired
 * from a host that isn't on the allowed list, with no token. A wrong secret gets 403. The right
 * one gets 202 and a task, and of the 300,000 characters sent the store keeps the first 20,000 as
 * its payload.
 */
import { expect, test } from 'vitest';
import type { Trigger } from '../../core/foundation/vocabulary/records.ts';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { createApp } from '../app.ts';

test('another system starts a project with a secret alone, however much it sends', async () => {
  const { runtime, store, vorl } = testRuntime();
  const app = createApp(runtime, { apiToken: 'token', allowedHosts: ['localhost'] });
  const body = JSON.stringify({ title: 'Doorbell', instructions: 'Say who is there.' });
  const made = await app.request(`/api/vorls/${vorl.id}/triggers?token=token`, {
    method: 'POST',
    headers: { host: 'localhost' },
    body,
  });
  const { id, secret } = (await made.json()) as Trigger;
  const fire = (given: string) =>
    app.request(`/hooks/${id}`, {
      method: 'POST',
      headers: { host: 'anywhere.test', 'x-kelvo-secret': given },
      body: 'x'.repeat(300_000),
    });

  expect((await fire('guess')).status).toBe(403);
  const fired = await fire(secret);
  const { taskId } = await fired.json();
  expect(fired.status).toBe(202);
  expect(store.getTask(taskId)?.origin).toBe('trigger');
  expect(store.getKv(`trigger-payload:${taskId}`)).toBe('x'.repeat(20_000));
});
