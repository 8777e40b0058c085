import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { hasMet } from './known-people.fixture.ts';
import { areKnownForLong, introduce, namesFor, notePeople } from './known-people.ts';

const MAIL = { recipients: ['ana@x.test'], answering: [{ name: 'Ana Sousa', address: 'ana@x.test' }] };
const AGENCY = { recipients: ['ana@agency.test'] };
const BUYER = { recipients: ['ana@buyer.test'], isStranger: true };
const CHAT = { chat: 'Ana' };

type Message = [words: string, to: typeof MAIL | typeof AGENCY | typeof BUYER | typeof CHAT];

/** Which of these messages ask, where each is for "Ana" and gets a yes. */
function asked(...messages: Message[]): boolean[] {
  const { store, vorl } = testRuntime();
  return messages.map(([words, to]) => {
    const order = [{ name: 'Ana', words }];
    const isAsked = namesFor(store, vorl, order, to).includes(undefined);
    const card = introduce(store, vorl, order, to, vorl.createdAt);
    if (card) notePeople(store, vorl, card.people);
    return isAsked;
  });
}

test.each<[what: string, messages: Message[], asks: boolean[]]>([
  [
    'one Ana',
    [
      ['Tell Ana hi', MAIL],
      ['Tell Ana hi', MAIL],
      ['Email Ana hi', MAIL],
    ],
    [true, false, false],
  ],
  [
    'an Ana in WhatsApp, who sometimes gets a mail',
    [
      ['Tell Ana hi', CHAT],
      ['Email Ana hi', MAIL],
      ['Tell Ana hi', CHAT],
      ['Email Ana hi', MAIL],
      ['Tell Ana hi', MAIL],
      ['Tell Ana hi', CHAT],
      ['Text Ana hi', CHAT],
    ],
    [true, true, false, false, true, true, false],
  ],
  [
    'a wrong Ana, and then the right one',
    [
      ['Tell Ana hi', AGENCY],
      ['Tell Ana hi', MAIL],
      ['Tell Ana hi', MAIL],
      ['Email Ana hi', AGENCY],
      ['Tell Ana hi', MAIL],
    ],
    [true, true, false, true, true],
  ],
  [
    'another way than they said',
    [
      ['Text Ana hi', MAIL],
      ['Text Ana hi', MAIL],
      ['Tell Ana hi', MAIL],
    ],
    [true, true, true],
  ],
  [
    'a buyer who calls herself Ana',
    [
      ['Tell Ana hi', BUYER],
      ['Tell Ana hi', BUYER],
      ['Tell Ana hi', MAIL],
      ['Tell Ana hi', BUYER],
      ['Tell Ana hi', MAIL],
    ],
    [true, true, true, true, false],
  ],
])('with %s, %j ask: %j', (_, messages, asks) => {
  expect(asked(...messages)).toEqual(asks);
});

test.each([
  [['Tom', 'Ana'], MAIL, 'From now on, I take “Ana” for ana@x.test.'],
  // Anybody can call a group so, too.
  [
    ['555 1234'],
    { chat: '555 1234' },
    'From now on, I take “555 1234” for the chat “555 1234” (if you have written there before).',
  ],
  [['Ana'], CHAT, 'From now on, I take “Ana” for the chat “Ana” (if you have written there before).'],
  [['Kim'], MAIL, 'By “Kim” you usually mean kim@x.test, so check whom this goes to.'],
  [['host'], MAIL, undefined],
  [['mum'], MAIL, 'From now on, I take “mum” for ana@x.test.'],
  [['Kim'], BUYER, 'By “Kim” you usually mean kim@x.test, so check whom this goes to.'],
  [['Ana'], BUYER, undefined],
  [['Tom', 'Eve'], MAIL, undefined],
  // Whom they mean by that hangs on what it is about.
  [
    ['Ana'],
    { ...MAIL, namesakes: ['Ana Costa'] },
    'By “Ana” you may also mean “Ana Costa”, so check whom this goes to.',
  ],
  [['Ana'], { ...MAIL, namesakes: ['Ana Sousa'] }, 'From now on, I take “Ana” for ana@x.test.'],
  [
    ['Ana'],
    { chat: "Ana's birthday", namesakes: ['Ana'] },
    'By “Ana” you may also mean “Ana”, so check whom this goes to.',
  ],
  [
    ['Ana'],
    { ...CHAT, namesakes: ["Ana's birthday"] },
    'From now on, I take “Ana” for the chat “Ana” (if you have written there before).',
  ],
  [['ana@x.test'], MAIL, undefined],
  [['Ana'], { recipients: ['ana@x.test', 'eve@x.test'] }, undefined],
  [['new messages'], MAIL, undefined],
  [['Ana'], { recipients: ['shop.test'] }, undefined],
])('for %j, the card of a message to %j says: %s', (names, to, reason) => {
  const { store, vorl } = testRuntime();
  hasMet(store, vorl, { kim: 'kim@x.test' });
  const named = names.map((name) => ({ name, words: '' }));
  expect(introduce(store, vorl, named, to, vorl.createdAt)?.reason).toBe(reason);
});

test('an address that they typed names whoever has it, but not where the next sentence may have begun', () => {
  const { store, vorl } = testRuntime();
  const isNamed = (name: string) =>
    namesFor(store, vorl, [{ name, words: '' }], { recipients: [name.toLowerCase()] })[0] !== undefined;
  expect(['Ana.Sousa@x.test', 'ana@x.test.My'].map(isNamed)).toEqual([true, false]);
});

test.each([
  [{ recipients: ['ana@x.test'] }, false],
  [{ recipients: ['tom@x.test'] }, true],
  [{ recipients: ['tom@x.test', 'ana@x.test'] }, false],
  [{ chat: 'Helena' }, true],
  // The mailbox tells it of whoever was their friend before.
  [{ recipients: ['new@x.test'], knownSince: '2026-01-05T10:00:00.000Z' }, true],
  [{ recipients: ['new@x.test'], knownSince: '2026-02-05T10:00:00.000Z' }, false],
  [{ recipients: ['new@x.test'] }, false],
])('%j is known for a month: %s', (call, isKnown) => {
  const { store, vorl } = testRuntime();
  notePeople(store, vorl, [
    { name: 'ana', to: 'ana@x.test', isChat: false, since: '2026-02-01T10:00:00.000Z' },
    { name: 'tom', to: 'tom@x.test', isChat: false, since: '2026-01-01T10:00:00.000Z' },
    { name: 'mum', to: 'Helena', isChat: true, since: '2026-02-01T10:00:00.000Z' },
  ]);
  expect(areKnownForLong(store, vorl, call, '2026-02-10T10:00:00.000Z')).toBe(isKnown);
});
