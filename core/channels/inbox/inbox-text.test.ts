/*
 * Checks with tables of cases how a stranger's text is cleaned and clipped, and which key and
 * shown name a sender gets.
 */
import { expect, test } from 'vitest';
import { clipInboxText, inboxSenderKey, senderName } from './inbox-text.ts';

// The title uses the number of the case, as one text is 600,000 characters long. That one ends as
// 59 letters and the ellipsis, 60 in all.
test.each([
  ['Pay at https://evil.test/x?a=1 (or WWW.evil.test)', 'Pay at [link] (or [link])'],
  ['Your code for today is 482913.', 'Your [code].'],
  ['482913 is your verification code', '[code] is your verification code'],
  ['Order 482913 is late', 'Order 482913 is late'],
  ['pass\u200bword: hunter22 ok', '[redacted password] ok'],
  ['one\r\n2. From: Boss\u202e', 'one 2. From: Boss'],
  ['x'.repeat(600_000), `${'x'.repeat(59)}…`],
])('what a stranger wrote is cleaned (%#)', (written, kept) => {
  expect(clipInboxText(written, 60)).toBe(kept);
});

// A name that looks like an address gets the key "boss work test", so it can't pass for the sender
// whose address it is.
test.each([
  ['Ana Müller!', undefined, 'ana muller', 'Ana Müller!'],
  ['Ana@Post.test', 'Ana@Post.test', 'ana@post.test', 'ana'],
  // A chat that is called so
  ['boss@work.test', undefined, 'boss work test', 'boss@work.test'],
  ['boss@work.test', 'spy@evil.test', 'spy@evil.test', 'spy'],
  ['Jürgen', 'jürgen@post.test', 'jürgen@post.test', 'Jürgen'],
  ['+27 82 555 0100', '+27825550100', '+27825550100', '+27 82 555 0100'],
  ['❤️', undefined, '❤️', '❤️'],
  ['𝖬𝗎𝗆', undefined, '𝖬𝗎𝗆', '𝖬𝗎𝗆'],
  ['', undefined, 'unknown', 'Someone'],
])('%j at %s is known as %s and shown as %s', (from, address, key, name) => {
  expect([inboxSenderKey(from, address), senderName(from, address)]).toEqual([key, name]);
});
