/*
 * These tests pin down which messages stand in a chat, when the time is told above one, and where
 * a run of messages ends. They share a message builder whose defaults are plain words from a vorl
 * at 05:00 UTC, so a case names only what differs. Days are counted in the zone set before the
 * tests, which is put back afterwards.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { setOwnerTimeZone } from '../../kit/words/times.ts';
import { endsRun, hasStamp, shownMessages } from './shown-messages.ts';

beforeAll(() => setOwnerTimeZone('Asia/Tokyo'));
afterAll(() => setOwnerTimeZone());

const message = (more: Partial<Message> = {}) =>
  ({
    ...{ role: 'vorl', kind: 'text', text: 'Hi', data: {}, channel: 'web' },
    ...{ createdAt: '2026-03-01T05:00:00Z', ...more },
  }) as Message;

test('a project has one card, and what was said in a call or in no words has no place', () => {
  const file = { id: 'att_12345678', name: 'a.pdf' };
  const shown = [
    message({ kind: 'task', data: { taskId: 'going on' } }),
    message({ kind: 'result', data: { taskId: 'done' } }),
    message({ text: ' ', data: { attachments: [file] } }),
  ];
  // The task is hidden although its result comes later in the list, so results have to be gathered
  // before anything is filtered.
  const hidden = [
    message({ kind: 'task', data: { taskId: 'done' } }),
    message({ channel: 'call:msg_1' }),
    message({ text: ' ' }),
  ];
  expect(shownMessages([...hidden, ...shown])).toEqual(shown);
});

test.each([
  ['2026-03-01T05:59:00Z', false],
  ['2026-03-01T06:00:00Z', true],
])('after a message at 05:00, the time is told again at %s: %s', (createdAt, isTold) => {
  expect(hasStamp(message({ createdAt }), message())).toBe(isTold);
});

test('the time is told again after midnight where the owner lives', () => {
  // In Tokyo, nine hours ahead of UTC, these are 23:59 and 00:00 of the next day. One minute is
  // far below an hour, so only the change of day can bring the time back.
  const [evening, night] = ['2026-03-01T14:59:00Z', '2026-03-01T15:00:00Z'];
  expect(hasStamp(message({ createdAt: night }), message({ createdAt: evening }))).toBe(true);
});

test.each<[string, Partial<Message>, boolean]>([
  ['more words', { kind: 'checkin' }, false],
  ['the owner', { role: 'owner' }, true],
  ['another vorl of a group', { authorId: 'vrl_2' }, true],
  ['a card', { kind: 'question' }, true],
  ['an answer to something else', { data: { replyTo: { id: 'msg_1' } } }, true],
  ['words much later', { createdAt: '2026-03-01T09:00:00Z' }, true],
])('before %s, a run of messages ends: %s', (_, next, ends) => {
  expect(endsRun(message(), message(next))).toBe(ends);
});
