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
