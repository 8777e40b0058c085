import { expect, test } from 'vitest';
import { mailCardView, relayCardView } from './mail-and-relay.ts';

const mail = (data: Record<string, unknown>) => mailCardView({ text: 'Rent', data }, 'en-GB');

test('a sent mail shows what went out and whether an answer came', () => {
  const data = {
    to: ['ada@post.test', 7],
    from: 'me@post.test',
    body: 'Hello',
    rejected: ['bo@post.test'],
    watch: { status: 'watching', until: '2026-09-29T12:00:00Z' },
    news: 'something new',
  };
  expect(mail(data)).toMatchObject({
    kind: 'sent',
    note: 'Email sent',
    email: {
      headers: [
        { label: 'From', value: 'me@post.test' },
        { label: 'To', value: 'ada@post.test' },
      ],
      body: 'Hello',
    },
    status: { text: 'Waiting for a reply · until Tue 29 Sept', tone: 'waiting' },
    rejected: ['bo@post.test'],
  });
});

test.each([
  [{ news: 'reply', heard: { from: 'Ada', automated: true } }, 'An automatic message came back'],
  [{ news: 'reply', heard: { snippet: 'Yes' } }, 'Reply received'],
  [{ news: 'expired', heard: { from: 'Ada' } }, 'No answer'],
  [{ reply: true }, 'Reply sent'],
])('the mail card of %o is headed "%s"', (data, note) => {
  expect(mail(data).note).toBe(note);
});

test('a wait tells what is awaited, an unknown state nothing', () => {
  const waiting = (watch: unknown) => mail({ news: 'waiting', subject: 'the keys', watch }).status;
  expect(waiting({ status: 'watching', until: 'Friday' })?.text).toBe('Waiting for the keys · until Friday');
  expect(waiting({ status: 'heard' })).toEqual({ text: 'Answered', tone: 'done' });
  expect(waiting({ status: 'lost' })).toBeNull();
  expect(waiting(null)).toBeNull();
});

const relay = { from: { id: 'v1', name: 'Pip' }, to: { id: 'v2', name: 'Mo' } };

test.each([
  [{ kind: 'message' }, 'Message to Mo'],
  [{ kind: 'message', direction: 'got' }, 'Message from Pip'],
  [{ kind: 'pass_on', direction: 'got' }, 'Passed on by Pip'],
  [{ kind: 'done', direction: 'got', status: 'completed' }, 'Pip finished a project'],
  [{ kind: 'done', direction: 'got', status: 'lost' }, "Pip couldn't finish a project"],
  [{ kind: 'gossip' }, undefined],
  [{ kind: 'message', to: { id: 'v2', name: ' ' } }, undefined],
])('a relay with %o is headed "%s"', (fields, note) => {
  expect(relayCardView({ text: '', data: { relay: { ...relay, ...fields } } })?.note).toBe(note);
});
