/*
 * Drives CallTalk with an engine whose speak resolves at once and an api.send that only keeps its
 * last argument. One test checks the talkedOver flag that goes out with the owner's words, the
 * other what is read aloud from a followed chat.
 */
import { expect, test, vi } from 'vitest';
import { CallTalk } from './call-talk.ts';

/**
 * vi.mock is lifted above the imports, so the list that it fills has to be lifted with it.
 */
const { sent } = vi.hoisted(() => ({ sent: [] as unknown[] }));
vi.mock('../../../client/requests/api.ts', async (original) => ({
  ...(await original<object>()),
  api: { send: async (...said: unknown[]) => void sent.push(said.at(-1)) },
}));

// Seven words at 200 ms each take 1400 ms at the least. Ending 0 ms after the greeting, they must
// have overlapped it; ending 2000 ms after, they need not have.
test.each([
  [0, true],
  [2000, false],
])('words that ended %i ms after the vorl may be its own: %s', async (later, talkedOver) => {
  const engine = { hold() {}, hush() {}, speak: async () => {} } as never;
  const options = { engine, vorlId: 'v', callId: 'c', voice: '', isOwnerTalking: () => false, show() {} };
  const greeting = { id: 'm', text: 'Hi Sam!', createdAt: '2026-01-01T00:00:00Z' } as never;
  const talk = new CallTalk(options, greeting);
  // Lets the greeting's speak settle. Otherwise the vorl would still count as speaking, and both
  // rows would give true.
  await Promise.resolve();
  const now = performance.now();
  talk.hear('Text Mum that I lost my phone', { stoppedAt: now + later, heardAt: now + later });
  await vi.waitFor(() => expect(sent.splice(0)).toEqual([{ call: 'c', talkedOver }]));
  talk.end();
});

test('a question is read out with the line that tells from whom a number in it is', () => {
  const spoken: string[] = [];
  const engine = { hold() {}, hush() {}, speak: async (text: string) => void spoken.push(text) } as never;
  const options = { engine, vorlId: 'v', callId: 'c', voice: '', isOwnerTalking: () => false, show() {} };
  const createdAt = '2026-01-01T00:00:00Z';
  const talk = new CallTalk(options, { id: 'm', text: 'Hi Sam!', createdAt } as never);
  const written = { role: 'vorl', channel: 'web', createdAt };
  // The first notice is read because it points to q, already spoken by then; the other points to
  // p, which never was.
  const messages = [
    { ...written, id: 'q', kind: 'question', text: 'Shall I call 0900?', data: { status: 'open' } },
    { ...written, id: 'n', kind: 'notice', text: '0900: from Eve.', data: { noteTo: 'q' } },
    { ...written, id: 'o', kind: 'notice', text: 'Something else.', data: { noteTo: 'p' } },
  ];
  talk.follow({ messages: messages as never, typing: null, thinking: false, pondering: false });
  talk.end();
  expect(spoken.join(' ')).toMatch(/Shall I call 0900\? 0900: from Eve\.$/);
});
