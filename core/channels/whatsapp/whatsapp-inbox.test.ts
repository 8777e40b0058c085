/*
 * Pins down how the chat list's time labels become dates against a fixed now, and when a chat's
 * row makes a new inbox item or none.
 */
import { expect, test } from 'vitest';
import { receivedAtOf, whatsappInboxItems } from './whatsapp-inbox.ts';

/** A Wednesday. */
const NOW = new Date(2024, 2, 6, 15, 0);

// 16:00 is still to come, so now is taken, and "Wed" on a Wednesday means a week back. 13 can't be
// a month, so the day is read first; 30 February doesn't exist and falls back to eight days ago.
test.each([
  ['2:30 p.m.', new Date(2024, 2, 6, 14, 30)],
  ['12:10 AM', new Date(2024, 2, 6, 0, 10)],
  ['16:00', NOW],
  ['Yesterday', new Date(2024, 2, 5, 12)],
  ['Wed', new Date(2024, 1, 28, 12)],
  ['13/2/2024', new Date(2024, 1, 13, 12)],
  ['5.3.24', new Date(2024, 2, 5, 12)],
  ['2024-02-30', new Date(2024, 1, 27, 12)],
  ['Gestern', NOW],
])('the list says %j', (text, time) => {
  expect(receivedAtOf(text, NOW)).toEqual(time);
});

test('a chat is a new item when something was written, not when time passes or someone types', () => {
  const chat = { name: '+351 912-345 678', preview: 'Call me', time: '14:05', unread: 1 };
  const item = (change = {}, now = NOW) => whatsappInboxItems([{ ...chat, ...change }], now)[0];
  const tomorrow = new Date(2024, 2, 7, 15, 0);
  expect(item()?.fromAddress).toBe('+351912345678');
  // "Yesterday" seen on the 7th and "14:05" seen on the 6th both mean the 6th, and the id holds
  // only the day.
  expect(item({ time: 'Yesterday' }, tomorrow)?.itemId).toBe(item()?.itemId);
  expect(item({}, tomorrow)?.itemId).not.toBe(item()?.itemId);
  expect(item({ unread: 2 })?.itemId).not.toBe(item()?.itemId);
  expect(item({ preview: 'Ana is typing…' })).toBeUndefined();
  const mums = [chat, chat].map((one) => ({ ...one, name: 'Mum' }));
  expect(new Set(whatsappInboxItems(mums, NOW).map(({ itemId }) => itemId)).size).toBe(2);
  // What the owner said of Mum isn't said of a group that somebody calls so.
  expect(
    whatsappInboxItems(mums.slice(1), NOW, [...mums.slice(1), { ...chat, name: 'Mum ❤️' }])[0]?.from,
  ).toBe('Mum (one of several chats)');
});
