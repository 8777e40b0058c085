/*
 * Checks what happens to chats, groups and projects while the brain is away. The tests steer this
 * through `brainWait.askWhether`, whose function says whether the brain is there, and through a
 * scripted brain that records its requests. Messages stay pending until it returns; a turn or
 * project that it breaks off gets one more try, and a second failure is final.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { ModelError } from '../../models/model.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';

test('what is written before there is a brain is answered in one turn as soon as there is', async () => {
  const kelvo = testRuntime();
  let isThere = false;
  kelvo.runtime.brainWait.askWhether(async () => isThere);
  const settle = () =>
    Promise.allSettled([...kelvo.runtime.state.conversations.values()].map(({ done }) => done));

  kelvo.send('Hello?');
  await settle();
  kelvo.send('Anybody?');
  // A tick looks again whether the brain is there. As it isn't, both messages must stay pending
  // and no request may go out.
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
  // Filtered by job, since the brain may be asked for other things than the answer. One request
  // for two messages shows that they were taken together.
  expect(kelvo.brain.requests.filter(({ meta }) => meta?.job === 'conversation')).toHaveLength(1);
});

test('a brain that can’t be asked whether it is there is asked the question', async () => {
  const kelvo = testRuntime();
  kelvo.runtime.brainWait.askWhether(async () => false);
  kelvo.send('Hello?');
  await Promise.all([...kelvo.runtime.state.conversations.values()].map(({ done }) => done));

  // A failed check counts as "there", or a brain that offers no such check would never be asked
  // anything.
  kelvo.runtime.brainWait.askWhether(() => Promise.reject(new Error('no answer')));
  kelvo.brain.push({ text: 'Here I am.' }, { text: 'Still here.' });
  await kelvo.runtime.lifecycle.idle();
  kelvo.send('And now?');
  await kelvo.runtime.lifecycle.idle();
  expect(kelvo.chat().map(({ text }) => text)).toEqual(['Hello?', 'Here I am.', 'And now?', 'Still here.']);
});

/** A brain that goes away whenever it is asked, until it is well. */
function kelvoWithFaintingBrain() {
  // `isThere` is what the check reports, and `isWell` whether a request succeeds. Each failed
  // request sets `isThere` to false, so a test must set it back before the next try.
  const brain = { isThere: true, isWell: false };
  const handler = () => {
    if (brain.isWell) return { text: 'At eight.' };
    brain.isThere = false;
    throw new ModelError("Can't reach Ollama.", false);
  };
  const kelvo = testRuntime({ brain: new ScriptedProvider({ handler }) });
  kelvo.runtime.brainWait.askWhether(async () => brain.isThere);
  const { state, lifecycle } = kelvo.runtime;
  const comesBack = async () => {
    await Promise.all([...state.conversations.values()].map(({ done }) => done));
    brain.isThere = true;
    lifecycle.tick();
    // The retry starts some time after the tick. Without this wait the map could still be empty,
    // and the last line would end before there was a turn to wait for.
    await expect.poll(() => state.conversations.size).toBeGreaterThan(0);
    await Promise.all([...state.conversations.values()].map(({ done }) => done));
  };
  return { ...kelvo, state: brain, comesBack };
}

test.each([
  ['chat', "I can't think right now: Can't reach Ollama."],
  ['group', "The group can't think right now: Can't reach Ollama."],
])('a question in a %s whose brain goes away is asked once more when it is back', async (where, notice) => {
  const { runtime, store, owner, vorl, state, comesBack } = kelvoWithFaintingBrain();
  const other = runtime.vorls.create(owner.id, { vorlName: 'Mo' });
  const group = runtime.groups.create(owner.id, [vorl.id, other.id]);
  const chat = where === 'chat' ? vorl.id : group.id;
  const ask = (text: string) =>
    where === 'chat' ? runtime.conversations.send(vorl.id, text) : runtime.groups.send(group.id, text);
  const said = () => store.listMessages(chat).map(({ text, data }) => [text, data.pending]);

  ask('Pip, when is dinner?');
  await comesBack();
  expect(said()).toEqual([
    ['Pip, when is dinner?', false],
    [notice, undefined],
  ]);

  state.isThere = true;
  ask('Pip, once more?');
  // The first try has to fail before the brain gets well, or the question would be answered at
  // once and no retry tested.
  await expect.poll(() => state.isThere).toBe(false);
  state.isWell = true;
  await comesBack();
  expect(said().slice(2, 4)).toEqual([
    ['Pip, once more?', false],
    ['At eight.', undefined],
  ]);
});

test('a project whose brain goes away goes on when it is back, and ends if that happens again', async () => {
  const { runtime, store, vorl, state } = kelvoWithFaintingBrain();
  const begin = () => runtime.projects.begin({ vorlId: vorl.id, title: 'Tea', goal: 'Tea', origin: 'vorl' });
  const untilItWaits = () => expect.poll(() => state.isThere).toBe(false);
  const comesBack = async (id: string) => {
    await untilItWaits();
    // A project that waits for its brain keeps the status running; only a second failure turns it
    // to failed.
    expect(store.getTask(id)?.status).toBe('running');
    state.isThere = true;
    await runtime.lifecycle.idle();
    return store.getTask(id)?.status;
  };
  expect(await comesBack(begin().id)).toBe('failed');

  state.isThere = true;
  const { id } = begin();
  await untilItWaits();
  state.isWell = true;
  expect(await comesBack(id)).toBe('completed');
});
