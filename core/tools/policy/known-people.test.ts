/*
 * Checks when a message to a named person has to show a card first, and whom the name stands for
 * after a yes. Mail and WhatsApp are fakes that give fixed lists, while the people noted so far
 * sit in the store of a test runtime. A typical test notes somebody, calls introduce and looks at
 * the card or its reason. Null only means that there is nothing to show, so namesFor tells
 * separately whether the name covers who gets the message.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { parseAddressList } from '../../channels/mail/addresses.ts';
import { hasMet } from './known-people.fixture.ts';
import { areKnownForLong, introduce, namesFor, notePeople } from './known-people.ts';

/**
 * The name under answering is what "Ana" is held against. Where there is none, as for BUYER, the
 * part before the @ serves instead.
 */
const MAIL = { recipients: ['ana@x.test'], answering: [{ name: 'Ana Sousa', address: 'ana@x.test' }] };
const AGENCY = { recipients: ['ana@agency.test'] };
const BUYER = { recipients: ['ana@buyer.test'], isStranger: true };
const CHAT = { chat: 'Ana' };

type Message = [words: string, to: typeof MAIL | typeof AGENCY | typeof BUYER | typeof CHAT];

/** An owner who has written to these addresses of late, and has these chats. */
function writingTo(...people: string[]) {
  // What has an @ becomes a mail contact, and the rest are chats. Both fakes ignore which name
  // they are asked for and give the whole list, so picking out who fits is left to introduce.
  const [chats, mails] = [people.filter((to) => !to.includes('@')), people.filter((to) => to.includes('@'))];
  return testRuntime({
    services: {
      mail: { peopleOf: async () => parseAddressList(mails).addresses },
      whatsapp: { latestChats: async () => chats },
    },
  });
}

/** Which of these messages ask, where each is for "Ana" and gets a yes. */
async function asked(...messages: Message[]): Promise<boolean[]> {
  // One store serves all messages of a row, so a yes to one counts for those after it.
  const { store, vorl, context } = writingTo();
  const asks: boolean[] = [];
  for (const [words, to] of messages) {
    const order = [{ name: 'Ana', words }];
    const card = await introduce(context, vorl, order, to, vorl.createdAt);
    // No card isn't yet a message that goes out unasked: "Text Ana hi" to a mail address gives
    // null, but namesFor has undefined for it, as these words mean a chat.
    asks.push(card !== null || namesFor(store, vorl, order, to).includes(undefined));
    // The card's list also holds whoever was noted before, which matters because notePeople
    // overwrites what is stored. Without a card nothing is learned, so the third message of
    // "another way than they said" still asks.
    if (card) notePeople(store, vorl, card.people);
  }
  return asks;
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
    'an Ana in WhatsApp, and one by mail',
    [
      ['Tell Ana hi', CHAT],
      ['Email Ana hi', MAIL],
      ['Tell Ana hi', CHAT],
      ['Email Ana hi', MAIL],
      ['Tell Ana hi', MAIL],
      ['Text Ana hi', CHAT],
    ],
    [true, true, true, false, true, false],
  ],
  [
    'another way than they said',
    [
      ['Text Ana hi', MAIL],
      ['Send Ana a WhatsApp that I am in', MAIL],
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
])('with %s, %j ask: %j', async (_, messages, asks) => {
  expect(await asked(...messages)).toEqual(asks);
});

// With several names, the one like the shown name counts: "Ana" for "Ana Sousa", not "Tom". "mum"
// needs no likeness, being a family nickname, but a role such as "host" never gets noted. Two
// recipients can't share one name, and "shop.test" has no @, so it is no person to introduce.
test.each([
  [['Tom', 'Ana'], MAIL, 'From now on, I take “Ana” for ana@x.test.'],
  // Anybody can call a group so, too.
  [
    ['555 1234'],
    { chat: '555 1234' },
    'From now on, I take “555 1234” for the chat “555 1234” (if you have written there before).',
  ],
  [['Ana'], CHAT, 'From now on, I take “Ana” for the chat “Ana” (if you have written there before).'],
  [['Kim'], MAIL, 'By “Kim” you may also mean kim@x.test, so check whom this goes to.'],
  [['host'], MAIL, undefined],
  [['mum'], MAIL, 'From now on, I take “mum” for ana@x.test.'],
  [['Kim'], BUYER, 'By “Kim” you may also mean kim@x.test, so check whom this goes to.'],
  // Who has a buyer's whole name may be the real one.
  [
    ['Tom Reis'],
    { ...BUYER, answering: [{ name: 'Tom Reis', address: 'ana@buyer.test' }] },
    'By “Tom Reis” you may also mean tom@x.test, so check whom this goes to.',
  ],
  [['Ana'], BUYER, undefined],
  [['Tom', 'Eve'], MAIL, undefined],
  [['ana@x.test'], MAIL, undefined],
  [['Ana'], { recipients: ['ana@x.test', 'eve@x.test'] }, undefined],
  [['new messages'], MAIL, undefined],
  [['Ana'], { recipients: ['shop.test'] }, undefined],
])('for %j, the card of a message to %j says: %s', async (names, to, reason) => {
  const { store, vorl, context } = writingTo();
  hasMet(store, vorl, { kim: 'kim@x.test', 'tom reis': 'tom@x.test' });
  const named = names.map((name) => ({ name, words: '' }));
  expect((await introduce(context, vorl, named, to, vorl.createdAt))?.reason).toBe(reason);
});

// For a short name anybody whom it may fit is a rival, but a full name or a nickname such as "Mum"
// has to match whole. A chat and an address with the same whole name pass as one person, while two
// chats stay two, as with "Mum" and "Mum 🌻".
test.each<[name: string, to: string, others: string[], asks: boolean]>([
  ['Ana', 'Ana', ['Joana', 'Tom <tom@x.test>'], false],
  ['Ana', 'Ana', ['Ana Costa <ana.costa@x.test>'], true],
  ['Ana', 'Ana ❤️', ['Ana'], true],
  ['Ana', 'ana@x.test', ['ana@work.test'], true],
  ['Ana', 'ana@x.test', ['Costa <costa.ana@work.test>'], true],
  ['Ana', 'ana@x.test', ['ANÁ KIM'], true],
  // Named in full, or one person in both places.
  ['Ana Costa', 'Ana Costa', ['Ana', 'Ana Kim', 'Ana Costa <ana@x.test>'], false],
  ['Ana', 'Ana Costa', ['Ana Costa <ana@x.test>'], false],
  ['Mum', 'Mum', ['Mum & Dad', 'Mum <helena@x.test>'], false],
  ['Mum', 'Mum', ['Mum 🌻'], true],
])('a message for “%s” to %s, whom they know, with %j in their mail and chats asks: %s', async (...row) => {
  const [name, to, others, asks] = row;
  const { store, vorl, context } = writingTo(to, ...others);
  // Noted names are compared in their plain form, so a capital in the key would keep the person
  // from being found.
  hasMet(store, vorl, { [name.toLowerCase()]: to });
  const call = to.includes('@') ? { recipients: [to] } : { chat: to };
  const card = await introduce(context, vorl, [{ name, words: `Tell ${name} hi` }], call, vorl.createdAt);
  expect(card !== null).toBe(asks);
});

test.each([MAIL, { chat: 'Ana Sousa' }])(
  '“Ana”, to whom they write mails and in a chat, gets %j',
  async (call) => {
    const { store, vorl, context } = writingTo('Ana Sousa <ana@x.test>');
    const people = [MAIL.recipients, ['Ana Sousa']].flat();
    // hasMet takes a record, which can hold "ana" only once, so both places are noted directly.
    // The mailbox calls the address "Ana Sousa", as the chat is called, and this shared whole name
    // makes them one person.
    notePeople(
      store,
      vorl,
      people.map((to) => ({ name: 'ana', to, isChat: !to.includes('@') })),
    );
    expect(await introduce(context, vorl, [{ name: 'Ana', words: '' }], call, vorl.createdAt)).toBeNull();
  },
);

test.each([
  ['Ana', 'Anna Berg', true],
  ['Marc', 'Mark', true],
  ['Ana Berg', 'Anna Berg', true],
  ['Ana', 'Tom', false],
])('on a call, “%s” may be %s: %s', async (name, other, asks) => {
  const { store, vorl, context } = writingTo(`${other} <x@x.test>`);
  hasMet(store, vorl, { [name.toLowerCase()]: 'ana@x.test' });
  const order = { name, words: '' };
  // Typed, the spelling tells them apart, so the same order has to pass here before it may ask
  // when heard.
  expect(await introduce(context, vorl, [order], MAIL, vorl.createdAt)).toBeNull();
  const heard = await introduce(context, vorl, [{ ...order, isHeard: true }], MAIL, vorl.createdAt);
  expect(heard !== null).toBe(asks);
});

const [LONG_AGO, IN_SPRING, LATELY] = ['2020-01-05', '2025-05-05', '2026-01-05'].map(
  (day) => `${day}T10:00:00.000Z`,
);
// Seen from 2026-01-10, the month begins on 2025-12-11. Only who was known before that day and
// written to after it counts as a friend, and for a friend nobody looks further back for others of
// that name.
test.each([
  [LATELY, LATELY, true],
  [LONG_AGO, IN_SPRING, true],
  [LONG_AGO, LATELY, false],
])(
  'with a João of long ago, a message to one whom they know since %s, and last wrote to on %s, asks: %s',
  async (since, last, asks) => {
    const { context, store, vorl, runtime } = writingTo();
    // Answers only to the owner's own spelling, with its accent. For a friend introduce passes no
    // name, gets nothing back, and so finds no second João.
    runtime.mail.peopleOf = async (_, name) =>
      name === 'joão' ? [{ name: 'João Reis', address: 'joao@friend.test' }] : [];
    runtime.whatsapp.latestChats = async (_, name) => (name === 'joão' ? ['João Reis'] : []);
    notePeople(store, vorl, [{ name: 'joao', to: 'João', isChat: true, since, last }]);
    const mail = { recipients: ['joao@x.test'], knownSince: since, lastWritten: last };
    const isAsked = async (words: string, call: object) => {
      const named = [{ name: 'João', words }];
      const card = await introduce(context, vorl, named, call, '2026-01-10T10:00:00.000Z');
      // A card of another kind, such as the one that offers to take the name from now on, doesn't
      // count as asking here.
      return card?.reason.startsWith('By “João” you may also mean') ?? false;
    };
    expect(await isAsked('Email João hi', mail)).toBe(asks);
    expect(await isAsked('Text João hi', { chat: 'João' })).toBe(asks);
  },
);

test('whom nobody can look up may be meant, too', async () => {
  const { store, vorl, context, runtime } = writingTo();
  hasMet(store, vorl, { ana: 'ana@x.test' });
  // The failed lookup must not pass for an empty mailbox. A short name then asks even for somebody
  // known, though a full name would not.
  runtime.mail.peopleOf = () => Promise.reject(new Error('The server is away.'));
  const card = await introduce(context, vorl, [{ name: 'Ana', words: '' }], MAIL, vorl.createdAt);
  expect(card?.reason).toMatch(/^By “Ana” you may also mean somebody whom I can't look up now/);
});

test('an address that they typed names whom they know there, but not where the next sentence may have begun', () => {
  const { store, vorl } = testRuntime();
  // Both addresses are noted, so only the spelling can refuse one. A capital after a dot counts
  // just behind the @: "Ana.Sousa@" passes, but in "x.test.My" a new sentence may begin with "My".
  hasMet(store, vorl, { Ana: 'ana.sousa@x.test', Bo: 'ana@x.test.my' });
  const isNamed = (name: string) =>
    namesFor(store, vorl, [{ name, words: '' }], { recipients: [name.toLowerCase()] })[0] !== undefined;
  expect(['Ana.Sousa@x.test', 'ana@x.test.My'].map(isNamed)).toEqual([true, false]);
});

// The limit is 2026-01-11, thirty days before the given day, and everybody who gets the message
// has to meet it. Helena does so as "mum", though she was noted in February.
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

test('another vorl may have another WhatsApp, where somebody else is called Ana', () => {
  const { runtime, store, vorl } = testRuntime();
  hasMet(store, vorl, { ana: 'Ana', tom: 'tom@x.test' });
  const other = runtime.vorls.create(vorl.ownerId, { vorlName: 'Max' });
  const knows = (name: string, call: object) => namesFor(store, other, [{ name, words: '' }], call)[0];
  // Addresses are stored by owner and chats by vorl, so the second vorl knows Tom but not the chat
  // "Ana".
  expect([knows('Ana', CHAT), knows('Tom', { recipients: ['tom@x.test'] })]).toEqual([undefined, 'Tom']);
});
