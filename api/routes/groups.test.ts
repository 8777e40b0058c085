/*
 * Walks one group through its life over the real routes of an app built on a test runtime: create,
 * add a member, rename, delete. The steps build on each other, so their order matters.
 */
import { expect, test } from 'vitest';
import type { Group, Vorl } from '../../core/foundation/vocabulary/records.ts';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { createApp } from '../app.ts';
import type { GroupSummary } from '../views.ts';

test('a group is made, changed and deleted', async () => {
  const { runtime, owner, vorl } = testRuntime();
  const [mo, zoe] = ['Mo', 'Zoe'].map((vorlName) => runtime.vorls.create(owner.id, { vorlName })) as [
    Vorl,
    Vorl,
  ];
  const app = createApp(runtime);
  // Gives the status with the parsed body. The cast is for convenience: a refused request carries
  // `{ error }` instead of a summary.
  const ask = async (method: string, path: string, body?: object) => {
    const answer = await app.request(`/api/groups${path}`, { method, body: body && JSON.stringify(body) });
    return [answer.status, await answer.json()] as [number, GroupSummary];
  };

  // Mo is sent twice and must appear once.
  const [status, made] = await ask('POST', '', { vorlIds: [vorl.id, mo.id, mo.id] });
  expect([status, made.members.map(({ name }) => name)]).toEqual([201, ['Pip', 'Mo']]);
  const path = `/${made.group.id}`;
  // With two members left, taking one out must be refused, so this has to run before Zoe joins.
  expect(await ask('DELETE', `${path}/members/${mo.id}`)).toEqual([409, { error: expect.any(String) }]);
  const [, grown] = await ask('POST', `${path}/members`, { vorlId: zoe.id });
  expect(grown.members).toHaveLength(3);
  const [, renamed] = await ask('PATCH', path, { name: 'Team', replyMode: 'mentions' });
  expect(renamed.group).toMatchObject<Partial<Group>>({ name: 'Team', replyMode: 'mentions' });
  await ask('DELETE', path);
  // Deletion is proved by asking for the group again.
  expect(await ask('GET', path)).toEqual([404, { error: 'Group not found.' }]);
});
