import { expect, test } from 'vitest';
import { OpenMessages } from './open-messages.ts';

const ABOVE = "(I haven't read what stands above this)";

test('what stands last in a chat is told, also while the owner reads along', () => {
  const open = new OpenMessages();
  const list = (unread: number, preview: string) => open.noteList([{ name: 'Choir', unread, preview }]);
  for (const unread of [1, 0]) {
    list(unread, 'Who sings?');
    expect(open.textsIn('Choir')).toEqual([ABOVE, 'Who sings?']);
  }
  open.noteChat('Choir', [
    { direction: 'in', from: 'Eve', text: 'The notes are 80 euros' },
    { direction: 'out', from: null, text: 'Thanks' },
    { direction: 'in', from: 'Ana', text: 'Who sings?' },
  ]);
  const talk = ['Eve: The notes are 80 euros', 'You: Thanks', 'Ana: Who sings?'];
  expect(open.textsIn('Choir')).toEqual(talk);
  open.noteSent('Choir', 'Not me');
  list(0, 'Not me');
  expect(open.textsIn('Choir')).toEqual([...talk, 'You: Not me']);
  list(2, 'Who lends me 500 euros?');
  expect(open.textsIn('Choir')).toEqual([
    ...talk,
    'You: Not me',
    "(1 more that I haven't read)",
    'Who lends me 500 euros?',
  ]);
});

test('a long message is told whole, or else that it goes on', () => {
  const open = new OpenMessages();
  const text = `${'Hello! '.repeat(50)}\nWill you take 60 euros?`;
  const preview = `${'Hello! '.repeat(20).trim()}…`;
  open.noteList([{ name: 'Rui', unread: 1, preview }]);
  expect(open.textsIn('Rui')).toEqual([ABOVE, `${preview} (it goes on, and I haven't read the rest)`]);
  open.noteChat('Rui', [{ direction: 'in', from: null, text }]);
  open.noteList([{ name: 'Rui', unread: 0, preview }]);
  expect(open.textsIn('Rui')).toEqual([expect.stringMatching(/^Rui: Hello!.* 60 euros\?$/)]);
});

test.each<[now: string[], unread: number, preview: string, hasChanged: boolean]>([
  [['For 400 €', 'OK?'], 0, 'OK?', false],
  [['For 40 €', 'OK?'], 0, 'OK?', true],
  [['For 400 €', 'OK?', 'For 40 €?', 'OK?'], 0, 'OK?', true],
  // What the list told is on the card, too.
  [['For 400 €', 'OK?', 'Hello?'], 1, 'Hello?', false],
  [['For 40 €', 'OK?', 'Hello?'], 1, 'Hello?', true],
  [['For 400 €', 'OK?', 'Hello?', 'For 40 €?'], 1, 'Hello?', true],
])(
  'after “For 400 €” and “OK?”, with %j and %i unread, “%s”, a yes has to be given anew: %s',
  (now, unread, preview, hasChanged) => {
    const open = new OpenMessages();
    const said = (texts: string[]) => texts.map((text) => ({ direction: 'in' as const, from: 'Leo', text }));
    open.noteChat('Leo', said(['For 400 €', 'OK?']));
    open.noteList([{ name: 'Leo', unread, preview }]);
    expect(open.hasChanged('Leo', said(now))).toBe(hasChanged);
  },
);
