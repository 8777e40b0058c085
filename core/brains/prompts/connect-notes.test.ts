/*
 * Checks which guidance connectNote picks for what the owner wrote and for the state of WhatsApp
 * and email. Each row lays a text and a few changes over a situation where nothing is connected,
 * and the notes are recognised mostly by their opening words, so rewording the start of a note
 * breaks rows here. The last test covers two notes at once.
 */
import { expect, test } from 'vitest';
import { type ConnectNoteInput, connectNote } from './connect-notes.ts';

/**
 * WhatsApp is null here, which means unavailable and not just switched off, so a row without
 * whatsapp can't get a WhatsApp note.
 */
const nothing: ConnectNoteInput = {
  ownerTexts: [],
  recent: [],
  whatsapp: null,
  emailConnected: false,
  emailReadable: false,
  canSignIn: true,
  webmail: [],
};
const whatsapp = { on: true, state: 'ok' };
const mail = { emailConnected: true, emailReadable: true };

test.each<[string, Partial<ConnectNoteInput>, RegExp | null]>([
  ["tell mum I'm late", { whatsapp }, /^WhatsApp is on/],
  [
    'let the boss know',
    { whatsapp: { on: true, state: 'not_signed_in' } },
    /^WhatsApp is switched on .* not signed in/,
  ],
  ['tell me a joke and let me know', { whatsapp }, null],
  ["do you have What's App?", { whatsapp: { on: false, state: '' } }, /^WhatsApp isn't switched on/],
  ['any unread?', { whatsapp: { on: false, state: '' } }, null],
  ['write to ana@mail.test', mail, /^Email is connected/],
  ['write to ana@mail.test', {}, null],
  [
    'send an e-mail',
    { ...mail, emailReadable: false },
    /^Their email is signed in on the web, so you can send/,
  ],
  ['check my inbox', {}, /^Email isn't connected yet.*service "email"/],
  ['check my inbox', { canSignIn: false }, /secure window/],
  [
    'check my inbox',
    { webmail: ['Gmail (mail.google.com)'] },
    /in your browser: Gmail \(mail.google.com\)\./,
  ],
  ['log in to my bank', {}, /^To get signed in to a website/],
  ['log in to my bank', { canSignIn: false }, null],
])('%j with %j', (text, situation, note) => {
  // The situation is spread last, so a row's changes win over the defaults.
  const said = connectNote({ ...nothing, ownerTexts: [text], ...situation });
  if (note) expect(said).toMatch(note);
  else expect(said).toBeNull();
});

test('the WhatsApp guidance already says how to sign in to a website', () => {
  // "texted" in the recent chat is enough for the WhatsApp note, while the bank asks for the
  // website note.
  const texts = { recent: ['Ana texted'], ownerTexts: ['log in to my bank'] };
  // "a bank" stands in the website note and not in the WhatsApp one, so its absence shows that the
  // second note was left out.
  expect(connectNote({ ...nothing, ...texts, whatsapp })).not.toContain('a bank');
  // The switched-off note says nothing of signing in to websites, so both are expected, a blank
  // line apart. The s flag lets the dot run across those line breaks.
  expect(
    connectNote({ ...nothing, ...texts, recent: ['WhatsApp?'], whatsapp: { on: false, state: '' } }),
  ).toMatch(/^WhatsApp isn't switched on.*\n\nTo get signed in to a website/s);
});
