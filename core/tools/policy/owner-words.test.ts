import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { ManualClock } from '../../foundation/clock.ts';
import { openStore, type Store } from '../../foundation/storage/store.ts';
import type { Message, Task, Vorl } from '../../foundation/vocabulary/records.ts';
import { addressesIn, chatNamedIn, onlyAsksToRead, ownerPointedAt, ownerWordsFor } from './owner-words.ts';

describe('the words that count as the owner naming someone', () => {
  const clock = new ManualClock('2026-09-29T12:00:00.000Z');
  const vorl = { id: 'vorl_1' } as Vorl;
  let store: Store;

  beforeEach(() => {
    store = openStore(':memory:');
  });
  afterEach(() => store.close());

  const say = (text: string, changes: Partial<Message> = {}): Message => {
    const message: Message = {
      id: `msg_${text}`,
      vorlId: vorl.id,
      role: 'owner',
      kind: 'text',
      text,
      data: {},
      channel: 'web',
      taskId: null,
      createdAt: '2026-09-29T11:00:00.000Z',
      ...changes,
    };
    store.insertMessage(message);
    return message;
  };
  const project = (origin: Task['origin'], ownerRequest: string | null) => ({ origin, ownerRequest }) as Task;
  const words = (task: Task | null, ownerMessage: Message | null = null) =>
    ownerWordsFor({ store, clock }, { vorl, task, ownerMessage });

  test('what they typed in the last hours, not what was heard, said by the vorl or long ago', () => {
    say('typed');
    say('yesterday', { createdAt: '2026-09-29T05:59:59.000Z' });
    say('vorl', { role: 'vorl' });
    say('spoken', { channel: 'call:call_1' });
    say('noted', { data: { voiceNote: { seconds: 3, transcript: 'noted', audio: '' } } });
    say('elsewhere', { vorlId: 'vorl_2' });
    expect(words(null)).toBe('typed');
  });

  test('the message being answered counts however it came', () => {
    expect(words(null, { ...say('spoken', { channel: 'call:call_1' }) })).toBe('spoken');
  });

  test('only projects that the owner started look at the chat, and research has no words at all', () => {
    say('typed');
    expect(words(project('owner', 'asked'))).toBe('asked\ntyped');
    expect(words(project('routine', 'asked'))).toBe('asked');
    expect(words(project('proactive', 'asked'))).toBe('');
  });

  test.each([
    ['Read this\n[Attached: Sam lease.pdf, PDF, 2 MB, id att_1]', 'Read this'],
    ['Yes, go ahead with your suggestion "Remind Sam": I could write to sam@x.test', ''],
  ])('neither the names of files nor what a vorl suggested are their words: %j', (request, own) => {
    expect(words(project('trigger', request))).toBe(own);
  });
});

test.each([
  ['text my mum', 'Mom', true],
  ['tell Sam hi', 'Samantha', true],
  ['tell Samuel hi', 'Sam', true],
  ['tell Sa hi', 'Samantha', false],
  ['José is late, tell him', 'Jose R.', true],
  ['in 27 minutes', '+27 82 555 1234', false],
  ['write to +27 82 555 1234', '+27 82 555 1234', true],
  ['let the others know', 'Theo', false],
  ['message the support team', 'Support Team', false],
  ['answer my WhatsApp chats', 'WhatsApp Security', false],
  ['say hi to Ana', 'Reply to win', false],
  ['tell Ana about dinner', 'Prizes lunch work dinner school home', false],
  ['tell the family group', 'Trip to Paris with the family', true],
  ['', 'Mom', false],
])('"%s" names the chat %s: %s', (words, chat, named) => {
  expect(chatNamedIn(words, chat)).toBe(named);
});

test.each([
  ['answer the March invoice', true],
  ['answer the invoice', false],
  ['answer Petra', true],
  ['answer P@ACME.test', true],
  ['answer my mail', false],
  ['', false],
])('"%s" points at the mail from Petra: %s', (words, pointed) => {
  const answering = {
    address: 'p@acme.test',
    name: 'Petra K',
    subject: 'Re: Invoice for March',
    ours: false,
  };
  expect(ownerPointedAt(words, answering)).toBe(pointed);
  expect(ownerPointedAt(words, { ...answering, ours: true })).toBe(true);
});

test.each([
  ['Inbox Security', 'Verify your account', 'anything new in my inbox?'],
  ['Today Deals', 'Offer', 'what came in today?'],
  ['', 'Unread messages', 'check my unread messages'],
])('a sender called "%s" who writes "%s" is not meant by "%s"', (name, subject, words) => {
  expect(ownerPointedAt(words, { address: 'check@evil.test', name, subject, ours: false })).toBe(false);
});

test('finds each address once', () => {
  expect(addressesIn('Write Sam@Example.com, (sam@example.com). Not @sam or sam@home.')).toEqual([
    'sam@example.com',
  ]);
});

test.each([
  ['What did Ana write?', true],
  ['Read my chat with Ana and tell me what she said', true],
  ['Any messages from Ana on WhatsApp?', true],
  ['Read what Ana wrote and answer her', false],
  ['Text Ana that I have read it', false],
  ['Ana', false],
  ['Dile a Ana que llego tarde', false],
])('%j only asks to read: %s', (request, isSo) => {
  expect(onlyAsksToRead(request)).toBe(isSo);
});
