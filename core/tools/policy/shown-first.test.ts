/*
 * Sends one sentence as the owner and then asks wishToSee whether a mail has to be shown before it
 * goes out.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { wishToSee } from './shown-first.ts';

// A lasting word isn't enough: the bank's emails are to be shown, but not before anything, and the
// last text has its "before" and its "messages" in different sentences.
test.each([
  ['Always show me drafts before anything goes out', true],
  ['Never send anything without asking me first', true],
  ['Stop sending messages by yourself. I want to read them first', true],
  ['Zeig mir immer erst die Nachricht, bevor du sie verschickst', true],
  ['Montre-moi toujours le message avant de l’envoyer', true],
  ['Enséñame siempre los mensajes antes de enviarlos', true],
  ['Draft a reply to Ana and show me before you send it', false],
  ['Always show me new emails from the bank', false],
  ['I always send drafts to my boss', false],
  ['Check with me before you book a table. Always keep messages short', false],
])('who once says “%s” sees each message first: %s', (text, isAll) => {
  // wishToSee reads settings and notes, not the chat, so sending has to leave the wish there
  // first.
  const { send, store, vorl } = testRuntime();
  send(text);
  const mail = { effect: 'communicate', app: 'mail' } as const;
  expect(wishToSee(store, vorl, mail) !== undefined).toBe(isAll);
});
