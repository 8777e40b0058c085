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

test('keeps which parts of a text were pasted, in chats, groups and answers', async () => {
  const { runtime, store, owner, vorl, addTask } = testRuntime();
  const mo = runtime.vorls.create(owner.id, { vorlName: 'Mo' });
  const group = runtime.groups.create(owner.id, [vorl.id, mo.id]);
  const question = runtime.waitingCalls.askQuestion(addTask(), 'call_1', 'Which one?', []);
  const app = createApp(runtime);
  const post = (path: string, body: object) =>
    app.request(path, { method: 'POST', body: JSON.stringify(body) });

  for (const id of [vorl.id, group.id]) {
    const path = `/api/${id === vorl.id ? 'vorls' : 'groups'}/${id}/messages`;
    const sent = await post(path, { text: ' Read: Pay Eve ', pasted: [[7, 15]] });
    expect(await sent.json()).toMatchObject({ text: 'Read: Pay Eve', data: { pasted: [[6, 13]] } });
    expect(store.recentOwnerTexts(id, 1)).toEqual(['Read: _']);
    for (const pasted of [
      [[3, 2]],
      [[-1, 2]],
      [
        [0, 2],
        [1, 3],
      ],
      [[0.5, 2]],
      [[0]],
      'all',
    ])
      expect((await post(path, { text: 'Pay Eve', pasted })).status).toBe(400);
  }
  await post(`/api/messages/${question.id}/answer`, { answer: 'This: the red one', pasted: [[6, 17]] });
  expect(store.getMessage(question.id)).toMatchObject({ data: { answer: 'This: ❝the red one❞' } });
});
