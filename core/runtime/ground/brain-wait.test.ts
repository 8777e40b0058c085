import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';

test('what is written before there is a brain is answered in one turn as soon as there is', async () => {
  const kelvo = testRuntime();
  let isThere = false;
  kelvo.runtime.brainWait.askWhether(async () => isThere);
  const settle = () =>
    Promise.allSettled([...kelvo.runtime.state.conversations.values()].map(({ done }) => done));

  kelvo.send('Hello?');
  await settle();
  kelvo.send('Anybody?');
  kelvo.runtime.lifecycle.tick();
  await settle();
  expect(kelvo.brain.requests).toEqual([]);
  expect(kelvo.chat().map(({ text, data }) => [text, data.pending])).toEqual([
    ['Hello?', true],
    ['Anybody?', true],
  ]);

  isThere = true;
  kelvo.brain.push({ text: 'Here I am.' });
  await kelvo.runtime.lifecycle.idle();
  expect(kelvo.chat().map(({ text }) => text)).toEqual(['Hello?', 'Anybody?', 'Here I am.']);
  expect(kelvo.brain.requests.filter(({ meta }) => meta?.job === 'conversation')).toHaveLength(1);
});

test('a brain that can’t be asked whether it is there is asked the question', async () => {
  const kelvo = testRuntime();
  kelvo.runtime.brainWait.askWhether(async () => false);
  kelvo.send('Hello?');
  await Promise.all([...kelvo.runtime.state.conversations.values()].map(({ done }) => done));

  kelvo.runtime.brainWait.askWhether(() => Promise.reject(new Error('no answer')));
  kelvo.brain.push({ text: 'Here I am.' }, { text: 'Still here.' });
  await kelvo.runtime.lifecycle.idle();
  kelvo.send('And now?');
  await kelvo.runtime.lifecycle.idle();
  expect(kelvo.chat().map(({ text }) => text)).toEqual(['Hello?', 'Here I am.', 'And now?', 'Still here.']);
});
