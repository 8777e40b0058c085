/*
 * Checks what is remembered of a chat from three sources: the list's preview, a reading of the
 * chat, and the vorl's own sent messages. The first test follows one chat through them in order,
 * as each call builds on the state before.
 */
import { expect, test } from 'vitest';
import { OpenMessages } from './open-messages.ts';

test('what stands last in a chat is told, also while the owner reads along', () => {
  const open = new OpenMessages();
  const list = (preview: string) => open.noteList([{ name: 'Choir', preview }]);
  list('Who sings?');
  expect(open.textsIn('Choir')).toEqual(['…', 'Who sings?']);
  open.noteChat('Choir', [
    { direction: 'in', from: 'You', text: 'I pay the notes' },
    { direction: 'out', from: null, text: 'Thanks' },
    { direction: 'in', from: 'Ana', text: `Who sings?${' la'.repeat(99)}` },
  ]);
  // A cut preview is looked for inside the last line read. It is found there, so it adds no "…"
  // and no news.
  list('Who sings? la la…');
  const talk = ['Somebody else: I pay the notes', 'You: Thanks', `Ana: Who sings?${' la'.repeat(99)}`];
  expect(open.textsIn('Choir')).toEqual(talk);
  open.noteSent('Choir', 'Not me');
  list('Not me');
  expect(open.textsIn('Choir')).toEqual([...talk, 'You: Not me']);
  list('Who lends me 500 euros?');
  expect(open.textsIn('Choir')).toEqual([...talk, 'You: Not me', '…', 'Who lends me 500 euros?']);
});

test.each<[now: string[], preview: string, hasChanged: boolean]>([
  [['For 400 €', 'OK?'], 'OK?', false],
  [['For 40 €', 'OK?'], 'OK?', true],
  [['For 400 €', 'OK?', 'For 40 €?', 'OK?'], 'OK?', true],
  [['For 400 €', 'OK?', 'For 40 €', 'Hello?'], 'Hello?', true],
  [['For 40 €', 'OK?', 'OK?'], 'OK?', true],
  // What the list told is on the card, too.
  [['For 400 €', 'OK?', 'Hello?'], 'Hello?', false],
  [['For 40 €', 'OK?', 'Hello?'], 'Hello?', true],
  [['For 400 €', 'OK?', 'Hello?', 'For 40 €?'], 'Hello?', true],
])(
  'after “For 400 €” and “OK?”, with %j and a list that shows “%s”, a yes has to be given anew: %s',
  (now, preview, hasChanged) => {
    const open = new OpenMessages();
    const said = (texts: string[]) => texts.map((text) => ({ direction: 'in' as const, from: 'Leo', text }));
    open.noteChat('Leo', said(['For 400 €', 'OK?']));
    open.noteList([{ name: 'Leo', preview }]);
    // Two lines were read, fewer than the ten that are kept, so the number of lines must fit too:
    // two when the list shows “OK?”, three when it shows “Hello?”.
    expect(open.hasChanged('Leo', said(now))).toBe(hasChanged);
  },
);
