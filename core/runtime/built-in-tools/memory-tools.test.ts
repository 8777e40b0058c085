import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';

test('what they had noted stays as it is, whatever is noted besides', async () => {
  const { brain, runtime, send, store, vorl } = testRuntime();
  for (const [words, content] of [
    ['Remember that Ana is allergic to nuts and eggs', 'Ana is allergic to nuts and eggs'],
    ['What does Eve write?', 'Ana is not allergic to nuts and eggs'],
  ] as const) {
    brain.push({ toolCalls: [{ name: 'remember', input: { kind: 'fact', content } }] }, { text: 'Noted.' });
    send(words);
    await runtime.lifecycle.idle();
  }
  const notes = store.listNotes(vorl.id).map(({ source, content }) => `${source}: ${content}`);
  expect(notes.toSorted()).toEqual([
    'owner: Ana is allergic to nuts and eggs',
    'vorl: Ana is not allergic to nuts and eggs',
  ]);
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
