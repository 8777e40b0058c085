import { expect, test } from 'vitest';
import { aMessage } from '../../../tests/fixtures/records.ts';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { calling, testTool } from '../../../tests/fixtures/test-tool.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';

const HOUR_MS = 3_600_000;

const saying = (...texts: string[]) => new ScriptedProvider({ replies: texts.map((text) => ({ text })) });

test('new messages stay behind the old ones', async () => {
  const { runtime, clock, send, chat } = testRuntime({ brain: saying('Two', 'Four') });
  send('One');
  await runtime.idle();
  clock.advance(-HOUR_MS);
  send('Three');
  await runtime.idle();
  expect(chat().map(({ text }) => text)).toEqual(['One', 'Two', 'Three', 'Four']);
});

test('a group that was made before it answers, and is unread until it is read', async () => {
  const { runtime, clock, owner, vorl } = testRuntime({ brain: saying('Here!') });
  const mo = runtime.createVorl(owner.id, { vorlName: 'Mo' });
  const { id } = runtime.groups.create(owner.id, [vorl.id, mo.id]);
  clock.advance(HOUR_MS / 2);
  runtime.groups.markRead(id);
  clock.advance(-HOUR_MS);
  runtime.sendGroupMessage(id, '@Mo?');
  await runtime.idle();
  expect(runtime.groups.summary(id)).toMatchObject({ last: { text: 'Here!' }, unread: 1 });
  expect(runtime.groups.markRead(id).unread).toBe(0);
});

test('the card of a declined approval says so', async () => {
  const { tool } = testTool({ name: 'send', effect: 'communicate' });
  const brain = new ScriptedProvider({ replies: [calling('send')] });
  const { runtime, clock, vorl, chat } = testRuntime({ brain, tools: [tool] });
  runtime.startTask({ vorlId: vorl.id, title: 'Write', goal: 'Write', origin: 'vorl' });
  clock.advance(-HOUR_MS);
  await runtime.idle();
  const card = () => chat().find(({ kind }) => kind === 'approval')?.data;
  runtime.decideApproval(String(card()?.approvalId), 'deny');
  expect(card()?.status).toBe('denied');
});

test('a start answers a message that was cut off, also behind an answered one', async () => {
  const { runtime, store, brain, vorl } = testRuntime();
  store.insertMessage(aMessage({ vorlId: vorl.id, text: 'Cut off', data: { pending: true } }));
  store.insertMessage(aMessage({ vorlId: vorl.id, text: 'Answered', data: { pending: false } }));
  runtime.recover();
  await runtime.idle();
  const asked = brain.requests.flatMap(({ transcript }) => transcript.filter(({ role }) => role === 'user'));
  expect(asked).toMatchObject([{ text: 'Cut off' }]);
});
