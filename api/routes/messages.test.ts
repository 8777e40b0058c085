import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { createApp } from '../app.ts';

test('feedback on a message of a group goes to the vorl that wrote it, and shows in its activity', async () => {
  const { runtime, owner, vorl } = testRuntime();
  const mo = runtime.vorls.create(owner.id, { vorlName: 'Mo' });
  const group = runtime.groups.create(owner.id, [vorl.id, mo.id]);
  const { id } = runtime.writing.postMessage({ vorlId: group.id, authorId: mo.id, text: 'Take the train.' });
  const app = createApp(runtime);

  const body = JSON.stringify({ rating: -1, comment: 'Too slow' });
  const given = await app.request(`/api/messages/${id}/feedback`, { method: 'POST', body });
  expect([given.status, await given.json()]).toMatchObject([
    201,
    { vorlId: mo.id, messageId: id, rating: -1 },
  ]);
  const latest = await app.request(`/api/vorls/${mo.id}/activity?limit=1.5`);
  expect(await latest.json()).toMatchObject([{ type: 'feedback' }]);
});
