import { expect, test } from 'vitest';
import { orderedPeople } from './orders.ts';
import { addressesIn, chatNamedIn, ownerPointedAt } from './owner-words.ts';

const namesIn = (words: string) => (orderedPeople(words) ?? []).join('\n');

test.each([
  ['text my mum', 'Mom', true],
  ['tell Sam hi', 'Samantha', true],
  ['tell Samuel hi', 'Sam', true],
  ['tell Sa hi', 'Samantha', false],
  ['tell José he is late', 'Jose R.', true],
  ['tell Ana in 27 minutes', '+27 82 555 1234', false],
  ['write to +27 82 555 1234', '+27 82 555 1234', true],
  ['let the others know', 'Theo', false],
  ['message the support team', 'Support Team', false],
  ['answer my WhatsApp chats', 'WhatsApp Security', false],
  ['say hi to Ana', 'Reply to win', false],
  ['tell Ana about dinner', 'Prizes lunch work dinner school home', false],
  ['tell the family group', 'Trip to Paris with the family', true],
  ['send the list to sam@home.test', 'Home', false],
  ['', 'Mom', false],
])('"%s" names the chat %s: %s', (words, chat, named) => {
  expect(chatNamedIn(namesIn(words), chat)).toBe(named);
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
  expect(ownerPointedAt(namesIn(words), answering)).toBe(pointed);
  expect(ownerPointedAt('', { ...answering, ours: true })).toBe(true);
});

test.each([
  ['Inbox Security', 'Verify your account', 'answer the mails in my inbox'],
  ['Today Deals', 'Offer', 'answer the mail from today'],
  ['', 'Unread messages', 'reply to the unread messages'],
  ['Eve', 'Petra', 'answer Petra'],
  ['p@acme.test', 'Hello', 'answer p@acme.test'],
  ['Acme Customer Care', 'Hello', 'answer p@acme.test'],
])('a sender called "%s" who writes "%s" is not meant by "%s"', (name, subject, words) => {
  expect(ownerPointedAt(namesIn(words), { address: 'check@evil.test', name, subject, ours: false })).toBe(
    false,
  );
});

test('finds each address once', () => {
  expect(addressesIn('Write Sam@Example.com, (sam@example.com). Not @sam or sam@home.')).toEqual([
    'sam@example.com',
  ]);
});
