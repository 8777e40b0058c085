import { expect, test } from 'vitest';
import { OpenMessages } from './open-messages.ts';

test('what stands last in a chat is told, also while the owner reads along', () => {
  const open = new OpenMessages();
  const list = (unread: number, preview: string) => open.noteList([{ name: 'Choir', unread, preview }]);
  list(1, 'Who sings?');
  expect(open.textsIn('Choir')).toEqual(['Who sings?']);
  list(0, 'Who sings?');
  expect(open.textsIn('Choir')).toEqual(['Who sings?']);
  open.noteChat('Choir', [{ direction: 'in', from: 'Ana', text: 'Who sings?' }]);
  expect(open.textsIn('Choir')).toEqual(['Ana: Who sings?']);
  list(2, 'Who lends me 500 euros?');
  expect(open.textsIn('Choir')).toEqual([
    'Ana: Who sings?',
    "(1 more that I haven't read)",
    'Who lends me 500 euros?',
  ]);
});

test('a long message is told whole, or else that it goes on', () => {
  const open = new OpenMessages();
  const text = `${'Hello! '.repeat(50)}\nWill you take 60 euros?`;
  const preview = `${'Hello! '.repeat(20).trim()}…`;
  open.noteList([{ name: 'Rui', unread: 1, preview }]);
  expect(open.textsIn('Rui')).toEqual([`${preview} (it goes on, and I haven't read the rest)`]);
  open.noteChat('Rui', [{ direction: 'in', from: null, text }]);
  open.noteList([{ name: 'Rui', unread: 0, preview }]);
  expect(open.textsIn('Rui')).toEqual([expect.stringMatching(/^Rui: Hello!.* 60 euros\?$/)]);
});
