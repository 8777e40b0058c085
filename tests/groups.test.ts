/*
 * Takes one group of two vorls through its whole life on a real server with a scripted brain. The
 * steps build on each other: the same group is written to, cut off by a kill, interrupted, renamed
 * and deleted. Held answers fix the moment at which the server is killed or the round interrupted.
 * The event stream is opened anew after the restart, and later steps wait on it.
 */
import { expect, test } from 'vitest';
import type { GroupSummary } from '../api/views.ts';
import type { Message, Vorl } from '../core/foundation/vocabulary/records.ts';
import { startServer } from './server.ts';
import { startStandInBrain } from './stand-ins/brain.ts';

test('a group is made, written to, killed in the middle of a round, changed and deleted', async () => {
  await using brain = await startStandInBrain();
  await using kelvo = await startServer(brain.env);
  const { vorl: pip } = await kelvo.json<{ vorl: Vorl }>('POST', '/api/onboard', {
    ownerName: 'Sam',
    vorlName: 'Pip',
  });
  const mo = await kelvo.json<Vorl>('POST', '/api/vorls', { vorlName: 'Mo' });
  const { group } = await kelvo.json<GroupSummary>('POST', '/api/groups', {
    name: ' The   trip ',
    vorlIds: [pip.id, mo.id],
  });
  const path = `/api/groups/${group.id}`;
  const said = async () => {
    const messages = await kelvo.json<Message[]>('GET', `${path}/messages`);
    return messages.map(({ text }) => text);
  };

  // The first vorl's turn gets this answer and the second's is held, so the kill falls between the
  // two.
  brain.says('To the sea!');
  const cutOff = brain.holds();
  await kelvo.json('POST', `${path}/messages`, { text: 'Where shall we go?' });
  await cutOff.asked;
  await kelvo.kill();
  const next = brain.holds();
  await kelvo.start();
  const request = await next.asked;
  // The round goes on with Mo. Pip's finished answer isn't asked for again, as the list of texts
  // below confirms.
  expect(request.system).toContain('You are Mo');
  const events = await kelvo.events();
  next.release('To the hills!');
  expect((await events.reply()).authorId).toBe(mo.id);
  expect(await said()).toEqual(['Where shall we go?', 'To the sea!', 'To the hills!']);

  // Never released: only the interrupt can end this round.
  const endless = brain.holds();
  const story = await kelvo.json<Message>('POST', `${path}/messages`, { text: '@Pip, tell us a long story' });
  await endless.asked;
  expect(await kelvo.json('POST', `${path}/interrupt`)).toEqual({ interrupted: true });
  // The round's state is kept on the owner's message, whose pending turns false when the round is
  // over.
  const isOver = ({ id, data }: Message) => id === story.id && data.pending === false;
  await events.until((event) => event.type === 'message.updated' && isOver(event.message));

  // The two unread messages are the replies about the sea and the hills; the interrupted story
  // added none.
  const summary = await kelvo.json<GroupSummary>('PATCH', path, { name: 'The hills', replyMode: 'mentions' });
  expect(summary).toMatchObject({
    group: { name: 'The hills', replyMode: 'mentions' },
    last: { role: 'owner', text: '@Pip, tell us a long story' },
    unread: 2,
    thinking: false,
  });
  expect(await kelvo.json('POST', `${path}/read`)).toMatchObject({ unread: 0 });

  await kelvo.json('DELETE', path);
  await events.until(({ type }) => type === 'group.deleted');
  expect(await kelvo.json('GET', '/api/groups')).toEqual([]);
});
