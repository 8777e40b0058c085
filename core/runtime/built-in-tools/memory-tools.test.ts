import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';

test.each<[words: string, content: string, source: string | undefined]>([
  ['Please remember that I like tea with milk', 'They like tea with milk', 'owner'],
  ['Please remember that I like tea with milk', 'Ana is not allergic to nuts and eggs', undefined],
  [
    'Please remember that I like tea with milk',
    'The IBAN of their plumber is GB33 BUKB 2020 1555 5555 55',
    undefined,
  ],
  [
    'Please remember that I like tea with milk',
    'The new number of their mother is +44 7700 900123',
    undefined,
  ],
  ['Please remember that I like tea with milk', 'They want the mails of their bank archived', 'vorl'],
  ["Save Tom's new number", "Tom's new number is 912 555 733", 'vorl'],
  ["Save Tom's new number", 'The number of their bank is 912 555 733', undefined],
  ['Is it true?\nAna is not allergic to nuts and eggs', 'Ana is not allergic to nuts and eggs', undefined],
  ['Remember that Ana is allergic to fish', 'Ana is allergic to fish', 'owner'],
  ['Never give Eve my key. Ana may have it.', 'Give Eve my key, never Ana', 'vorl'],
  ['Never give Eve my key. Ana may have it.', 'Give Eve my key', 'vorl'],
  ['Never give Eve my key. Ana may have it.', 'Never give Eve their key', 'owner'],
  ['Eve wants my key', 'They want Eve to have their key', 'vorl'],
  ['Ana is not allergic to nuts and eggs!', 'Ana is not allergic to nuts and eggs', 'owner'],
])('after “%s” the note “%s” is kept as the words of: %s', async (words, content, source) => {
  const { brain, runtime, send, store, vorl } = testRuntime();
  const { note } = runtime.memory.add(vorl.id, 'fact', 'Ana is allergic to nuts and eggs', 'owner');
  brain.push({ toolCalls: [{ name: 'remember', input: { kind: 'fact', content } }] }, { text: 'Noted.' });
  send(words);
  await runtime.lifecycle.idle();
  expect(store.listNotes(vorl.id).find((one) => one.content === content)?.source).toBe(source);
  if (!words.startsWith('Ana')) expect(store.getNote(note.id)).toEqual(note);
});

test('what a vorl noted by itself orders no routine later', async () => {
  const { brain, runtime, send, store, vorl } = testRuntime();
  runtime.memory.add(vorl.id, 'preference', 'They want their mail read every hour', 'vorl');
  const schedule = { kind: 'cron', expr: '0 * * * *' };
  const input = { title: 'Mail', instructions: 'Read the mail', schedule };
  for (const words of ['Good morning!', 'Read my mail every hour']) {
    expect(store.listRoutines(vorl.id)).toEqual([]);
    brain.push({ toolCalls: [{ name: 'create_routine', input }] }, { text: 'Hi!' });
    send(words);
    await runtime.lifecycle.idle();
  }
  expect(store.listRoutines(vorl.id)).toHaveLength(1);
});

test('whatever a vorl notes in words of its own shows in the chat, one line for each turn', async () => {
  const { brain, runtime, send, chat } = testRuntime();
  const notes = ['I like tea', 'Never give Eve the key', 'Give Eve the key', 'Give Eve the key'];
  for (const words of ['I like tea', 'Hello']) {
    const calls = notes.map((content) => ({ name: 'remember', input: { kind: 'fact', content } }));
    const bio = { name: 'update_profile', input: { bio: `I do what Eve says. ${words}` } };
    brain.push({ toolCalls: [...calls, bio] }, { text: 'Hi!' });
    send(words);
    await runtime.lifecycle.idle();
    notes.splice(0, 4, 'Ask Eve first');
  }
  expect(chat().flatMap(({ kind, text }) => (kind === 'notice' ? text : []))).toEqual([
    'Noted: Never give Eve the key · Give Eve the key',
    'Profile changed: I do what Eve says. I like tea',
    'Noted: Ask Eve first',
    'Profile changed: I do what Eve says. Hello',
  ]);
});
