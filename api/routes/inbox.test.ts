/*
 * Sends the inbox routes requests they must refuse, and checks the status, the wording and that
 * the inbox looks the same afterwards.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { createApp } from '../app.ts';

// Each row holds a method, a path below the inbox, a body, the expected status and part of the
// expected sentence. Hour 24 is one past the last allowed, and 'Ana' comes with neither `muted`
// nor `vip`.
test.each([
  ['PUT', '', { enabled: true, digestHour: 24 }, 400, 'from 0 to 23'],
  ['PUT', '', { enabled: true, quietHours: { start: '24:00', end: '08:00' } }, 400, 'two times'],
  ['PUT', '/senders', { key: 'Ana' }, 400, 'Say whether'],
  ['PUT', '/senders', { key: '?!', vip: true }, 400, 'Who is that?'],
  ['PUT', '/sources/mail:other', { enabled: true }, 404, "isn't one of"],
  ['POST', '/items/inb_gone/reply', {}, 404, "isn't here any more"],
  ['POST', '/check', {}, 409, 'Turn this on first'],
])('%s inbox%s with %j is refused and changes nothing', async (method, path, body, status, words) => {
  const { runtime, vorl } = testRuntime();
  // Taken before the request, so the last check can compare the whole view.
  const before = await runtime.inbox.view(vorl.id);
  const answer = await createApp(runtime).request(`/api/vorls/${vorl.id}/inbox${path}`, {
    method,
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
  });
  expect([answer.status, await answer.json()]).toEqual([status, { error: expect.stringContaining(words) }]);
  expect(await runtime.inbox.view(vorl.id)).toEqual(before);
});
