import { expect, test, vi } from 'vitest';
import { CallTalk } from './call-talk.ts';

const { sent } = vi.hoisted(() => ({ sent: [] as unknown[] }));
vi.mock('../../../client/requests/api.ts', async (original) => ({
  ...(await original<object>()),
  api: { send: async (...said: unknown[]) => void sent.push(said.at(-1)) },
}));

test.each([
  [0, true],
  [2000, false],
])('words that ended %i ms after the vorl may be its own: %s', async (later, talkedOver) => {
  const engine = { hold() {}, hush() {}, speak: async () => {} } as never;
  const options = { engine, vorlId: 'v', callId: 'c', voice: '', isOwnerTalking: () => false, show() {} };
  const greeting = { id: 'm', text: 'Hi Sam!', createdAt: '2026-01-01T00:00:00Z' } as never;
  const talk = new CallTalk(options, greeting);
  await Promise.resolve();
  const now = performance.now();
  talk.hear('Text Mum that I lost my phone', { stoppedAt: now + later, heardAt: now + later });
  await vi.waitFor(() => expect(sent.splice(0)).toEqual([{ call: 'c', talkedOver }]));
  talk.end();
});
