import { expect, test } from 'vitest';
import type { Addressee } from '../tool.ts';
import { addressesIn, areMeant, isCalled } from './owner-words.ts';

test.each<[name: string, addressee: Partial<Addressee>, isMeant: boolean]>([
  ['my mum', { name: 'Mom' }, true],
  ['Sam', { name: 'Samantha' }, true],
  // With a Greek letter
  ['Νora', { name: 'Nora' }, true],
  ['Samuel', { name: 'Sam' }, true],
  ['Sa', { name: 'Samantha' }, false],
  ['Sam', { name: 'Samsung Support' }, false],
  ['Dan', { name: 'Danske Bank' }, false],
  ['my boss', { name: 'Hugo Boss', address: 'news@boss.test' }, false],
  ['the plumber', { name: 'Joe Plumber' }, true],
  ['my mum', { name: 'Mum mobile' }, true],
  ['my boss', { name: 'Boss Ana' }, true],
  ['my mum', { name: "Leo's Mum" }, false],
  ['my mum', { name: 'Mama Leo' }, false],
  ['Paula', { name: 'Paul Becker' }, false],
  ['Daniel', { name: 'Daniela' }, false],
  ['Marianne', { name: 'Maria' }, false],
  ['toms wife', { name: 'Tom' }, false],
  ['Toms Frau', { name: 'Tom' }, false],
  ['José', { name: 'Jose R.' }, true],
  ['मीना', { name: 'मोना' }, false],
  ['Mrs Patel', { name: 'Sunita Patel' }, true],
  ['Bob Miller', { name: 'Bob (new number)' }, false],
  ['+27 82 555 1234', { name: '+27 82 555 1234' }, true],
  ['Ana', { name: '+27 82 555 1234' }, false],
  ['the support team', { name: 'Support Team' }, false],
  ['Ana', { name: 'Prizes lunch work Ana dinner school home' }, false],
  ['meine Oma', { name: 'Oma' }, true],
  ['the family group', { name: 'Trip to Paris with the family' }, true],
  ['sam@home.test', { name: 'Home' }, false],
  ['', { name: 'Mom' }, false],
  ['Petra', { name: 'Petra K', address: 'p@acme.test' }, true],
  ['P@ACME.test', { name: 'Petra', address: 'p@acme.test' }, true],
  ['p@acme.test', { name: 'p@acme.test', address: 'check@evil.test' }, false],
  ['the new', { name: 'Eve (new number)' }, false],
  ['the trash', { name: 'Trash' }, false],
  ['+27 82 555 1234', { name: '82 555 1234' }, false],
])('by "%s" the owner means %j: %s', (name, addressee, isMeant) => {
  expect(isCalled(name, { name: '', ...addressee })).toBe(isMeant);
});

test.each<[what: string, names: string[], known: string[] | null, isMeant: boolean]>([
  ['is the only one of that name', ['Bob'], ['Ana'], true],
  ['shares the name with somebody', ['Bob'], ['Bob (new number)'], false],
  ['may share it', ['Bob'], null, false],
  ['is named in full', ['Bob Miller'], ['Bob (new number)'], true],
  ['is somebody else', ['Ana'], [], false],
])('a message may go to one who %s', async (_, names, known, isMeant) => {
  const namesakes = async () => known?.map((name) => ({ name })) ?? null;
  expect(await areMeant(names, { chat: 'Bob Miller', namesakes }, names.join())).toBe(isMeant);
});

test.each<[name: string, said: string, other: string, isMeant: boolean, isOnlyAnswered?: boolean]>([
  ['Nora Silva', 'Any mail?', 'Nora', false],
  ['Nora Silva', 'Any mail from nora?', 'Nora', false],
  ['Nora Silva', 'Any mail from nora silva?', 'Nora', true],
  ['Nora Silva', 'Any mail?', 'Nora Costa', true],
  ['Norah', 'Any mail?', 'Nora', false, true],
  ['Norah', 'Any mail from Norah?', 'Nora', true, true],
])(
  'a yes to "Shall I tell %s?" after "%s" may mean %s',
  async (name, said, other, isMeant, answered = false) => {
    const call = {
      answering: [{ name, address: 'n@x.test', isOnlyAnswered: answered }],
      namesakes: async () => [{ name: other }],
    };
    expect(await areMeant([name], call, said)).toBe(isMeant);
  },
);

test('one name means one person', async () => {
  const people = ['Ana', 'Joe', 'Joe Hill'].map((name) => ({ name }));
  const isMeant = (count: number) =>
    areMeant(
      ['Ana', 'Joe'],
      { answering: people.slice(0, count), namesakes: async () => [] },
      'Tell Ana and Joe',
    );
  expect([await isMeant(2), await isMeant(3)]).toEqual([true, false]);
});

test('a group that lists people is meant by all their names', async () => {
  const isMeant = (...names: string[]) => areMeant(names, { chat: 'Ana, Tom' }, names.join());
  expect([await isMeant('Ana'), await isMeant('Ana', 'Tom')]).toEqual([false, true]);
});

test('finds each address once', () => {
  expect(addressesIn('Write Sam@Example.com, (sam@example.com). Not @sam or sam@home.')).toEqual([
    'sam@example.com',
  ]);
});
