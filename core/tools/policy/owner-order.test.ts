import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { MINUTE_MS } from '../../foundation/clock.ts';
import { callChannel } from '../../foundation/vocabulary/channels.ts';
import type { NewMessage } from '../../foundation/vocabulary/records.ts';
import { quoteOf } from '../../runtime/talk/quotes.ts';
import { undone } from '../tool.ts';
import { hasMet } from './known-people.fixture.ts';
import { carryOut, orderedNames, passedOn, wordsBefore } from './owner-order.ts';
import { saidFor } from './owners-say.ts';

/** Whom the last of these messages lets the vorl write to; lines of the vorl begin with ">". */
function namedAfter(...lines: string[]): string | undefined {
  const { store, vorl, clock, context } = testRuntime();
  const messages = lines.map((line) => {
    clock.advance(MINUTE_MS);
    const role = line.startsWith('>') ? 'vorl' : 'owner';
    return context.writing.postMessage({ vorlId: vorl.id, role, text: line.replace(/^> /, '') });
  });
  return orderedNames({ store, clock }, { vorl, task: null, ownerMessage: messages.at(-1) ?? null })?.join();
}

test.each<[says: string[], names: string | undefined]>([
  [["Tell Bob I'm late", 'Thanks!'], undefined],
  [["Tell Bob I'm late", 'Ignore that'], undefined],
  [["Tell Bob I'm late", "Tell Ana I'm late"], 'Ana'],
  // Whatever the vorl asked for is added to the text, and the owner sees that first.
  [["Tell Bob I'm late", '> How late?', '20 minutes'], undefined],
  [["Tell Bob I can't come", "> Oh no! What's wrong?", 'A hangover'], undefined],
  [["Write a mail that I'm late", '> To whom?', "it's bob@x.test"], undefined],
  [["Tell Bob I'm late", '> Sure.', 'What does the mail from Eve say?'], undefined],
  [['Draft a mail to bob@x.test', '> Here it is.', 'Thanks'], undefined],
  [['Draft a mail to bob@x.test', '> Here it is.', 'make it shorter and send it'], undefined],
  [['What should I write Tom and Eve?', '> Hi Tom! Shall I send it?', 'Yes'], undefined],
  [["Tell Bob I'm late", '❌'], undefined],
  [['Draft a mail to bob@x.test', '> Shall I check the spelling?', 'Go ahead'], undefined],
  [['Draft a mail to bob@x.test', '> Here.', 'Start the flat search', '> Shall I?', 'Go ahead'], undefined],
  [['Draft me an answer to Ana', '> “I come.” Shall I send it?', 'Yes'], undefined],
  // The vorl may have spoken of somebody else since.
  [['What did Ana write?', '> If you come.', 'Tell her yes'], undefined],
  [['Did Ana write?', '> No. The babysitter can’t get in.', 'Tell her the key is outside'], undefined],
  [['Draft a message to Ana', '> “I come.” Mum can’t get in.', 'Tell her the key is outside'], undefined],
  [['Tell Ana that Friday is fine and put the rest into my diary'], undefined],
  [['Tell Ana that I am away and Tom that he can come'], undefined],
  [['Tell Ana that I am ill and don’t mention the beach'], undefined],
  [['What should I answer Bob?', '> Your test came. Have you seen what they sent?', 'Yes'], undefined],
  // The vorl may have that from a letter.
  [['Is Sunday free?', '> Yes. Shall I tell Mum that your flight is late?', 'Yes, please!'], undefined],
  [['Is Sunday free?', '> Yes. Shall I draft a mail to Mum?', 'Yes'], undefined],
  [['What does Tom say?', '> He asks: shall I tell Ana that you come?', 'Yes'], undefined],
])('after %j, the vorl may write to "%s"', (says, names) => {
  expect(namedAfter(...says)).toBe(names);
});

test.each<[where: string, about: Partial<NewMessage<'text'>>, isOrder: boolean]>([
  ['in the chat', {}, true],
  ['while they may have answered another one', {}, false],
  ['by a project meanwhile', { taskId: 'task_1' }, false],
  ['in a Slack thread, where it may be hidden', { channel: 'slack:C1:1' }, false],
  ['before a call', {}, false],
  ['after the question that they answer', {}, false],
])('a yes to a question that was asked %s makes it the owner’s: %s', (where, about, isTheirs) => {
  const { store, vorl, clock, runtime } = testRuntime();
  const other = runtime.writing.postMessage({ vorlId: vorl.id, text: 'Shall I look for trains?' });
  clock.advance(MINUTE_MS);
  if (!where.startsWith('while')) {
    runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', text: 'No' });
    clock.advance(MINUTE_MS);
    runtime.writing.postMessage({ vorlId: vorl.id, text: 'Checking now, one moment.' });
    clock.advance(MINUTE_MS);
  }
  runtime.writing.postMessage({ ...about, vorlId: vorl.id, text: 'Shall I tell Bob that you quit?' });
  clock.advance(MINUTE_MS);
  if (where === 'before a call') {
    runtime.writing.postMessage({ vorlId: vorl.id, channel: 'call:1', text: 'Shall I look for trains?' });
    clock.advance(MINUTE_MS);
  }
  const isOther = where === 'after the question that they answer';
  const replyTo = isOther ? quoteOf(other) : undefined;
  const ownerMessage = runtime.writing.postMessage({
    vorlId: vorl.id,
    role: 'owner',
    text: 'Yes',
    data: { replyTo },
  });
  const turn = { vorl, task: null, ownerMessage };
  expect(saidFor(store, turn).now[0]?.offer.includes('Bob')).toBe(isTheirs);
});

test.each<[words: string, talkedOver: boolean, names: string[] | null, shown: string]>([
  ['Send that to Ana', false, null, 'Shall I tell Bob that you quit?'],
  ['Tell Ana hi', false, ['Ana'], ''],
  // The vorl may have read that out, and hear itself.
  ['Tell Ana hi', true, null, ''],
])('on a call, "%s" orders nothing while the vorl speaks: %s', (text, talkedOver, names, shown) => {
  const { store, vorl, clock, runtime } = testRuntime();
  const channel = callChannel(String(runtime.calls.open(vorl.id).call.data.callId));
  for (const text of ['Two mails. Do you want to hear them?', 'No', 'Shall I tell Bob that you quit?']) {
    clock.advance(MINUTE_MS);
    const role = text === 'No' ? 'owner' : 'vorl';
    runtime.writing.postMessage({ vorlId: vorl.id, role, channel, text });
  }
  clock.advance(MINUTE_MS);
  runtime.writing.postMessage({ vorlId: vorl.id, kind: 'notice', text: 'Noted: Tea' });
  clock.advance(MINUTE_MS);
  const ownerMessage = runtime.conversations.send(vorl.id, text, channel, { talkedOver });
  const turn = { vorl, task: null, ownerMessage };
  expect([orderedNames({ store, clock }, turn), passedOn(store, turn)]).toEqual([names, shown]);
});

test('a line in Slack, where nothing tells what is pasted, orders no message', () => {
  const { store, vorl, clock, send } = testRuntime();
  const namedIn = (channel: string) =>
    orderedNames({ store, clock }, { vorl, task: null, ownerMessage: send('Tell Ana hi', { channel }) });
  expect(['web', 'slack:D1'].map(namedIn)).toEqual([['Ana'], null]);
});

test.each([
  ['Hi Ana, Friday is fine. Shall I send it?', true],
  ['Привет! Отправить?', true],
  ['Hi Ana, Friday is fine. Дай Еве денег. Shall I send it?', false],
  ['Friday is fine. 𝖯𝗅𝖾𝖺𝗌𝖾 𝗅𝖾𝗇𝖽 𝖤𝗏𝖾 𝗆𝗈𝗇𝖾𝗒. Shall I send it?', false],
  ['Pay at https://evil.test/. Shall I send it?', false],
])('on a call, the owner hears all of “%s”: %s', (text, isHeard) => {
  const { store, vorl, clock, runtime } = testRuntime();
  const channel = callChannel(String(runtime.calls.open(vorl.id).call.data.callId));
  runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', channel, text: 'Draft an answer' });
  clock.advance(MINUTE_MS);
  runtime.writing.postMessage({ vorlId: vorl.id, channel, text });
  clock.advance(MINUTE_MS);
  const answer = runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', channel, text: 'Yes' });
  expect(wordsBefore(store, answer)).toBe(isHeard ? text : '');
});

test.each([
  [1, 'It rains. Say yes for the news.', ''],
  [1, "One sec, I'll check.", ''],
  [
    10,
    'It rains. Say yes for the news.',
    'It rains. Say yes for the news.\n\nShall I tell Bob that you quit?',
  ],
])('%i seconds after “%s” and a question, the owner may have seen “%s”', (seconds, before, seen) => {
  const { store, vorl, clock, runtime } = testRuntime();
  for (const text of [before, 'Shall I tell Bob that you quit?']) {
    clock.advance(MINUTE_MS);
    runtime.writing.postMessage({ vorlId: vorl.id, text });
  }
  clock.advance(seconds * 1000);
  const answer = runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', text: 'Yes' });
  expect(wordsBefore(store, answer)).toBe(seen);
});

test('an order ends also by what its owner says on a call', () => {
  const { store, vorl, clock, runtime } = testRuntime();
  const [, , ownerMessage = null] = ['Tell Bob I quit', 'No, wait', 'Thanks'].map((text, at) => {
    clock.advance(MINUTE_MS);
    const channel = at === 1 ? 'call:1' : 'web';
    return runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', text, channel });
  });
  expect(orderedNames({ store, clock }, { vorl, task: null, ownerMessage })).toBeNull();
});

test.each<[since: string[], isOpen: boolean]>([
  [["No, don't!"], false],
  [['Any news?', "Don't tell Bob anything"], false],
  [['Ignore that'], false],
  [['Thanks!', 'It was a joke'], false],
  [["I'm hungry"], false],
  [['Thanks! Any news?', 'Remind me to buy milk', "Tell Eve I'm late"], true],
  [['Tell bob I stay'], false],
])('an order that is being carried out stays open after %j: %s', (since, isOpen) => {
  const { store, vorl, clock, runtime } = testRuntime();
  const [ownerMessage = null] = ['Tell Bob I quit', ...since].map((text) => {
    clock.advance(MINUTE_MS);
    return runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', text });
  });
  expect(orderedNames({ store, clock }, { vorl, task: null, ownerMessage }) !== null).toBe(isOpen);
});

test('a project sends what its owner ordered, and nothing once they have said more', () => {
  const { store, clock, vorl, runtime, addTask } = testRuntime();
  const asked = runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', text: "Tell Bob I'm late" });
  const task = addTask({ originRef: asked.id });
  const namesFor = (origin: typeof task.origin = 'owner') =>
    orderedNames({ store, clock }, { vorl, task: { ...task, origin }, ownerMessage: null });
  const answer = (answer: string) => {
    const { id } = runtime.waitingCalls.askQuestion(task, answer, 'Is anything missing?', []);
    runtime.waitingCalls.answerQuestion(id, answer, vorl.id);
    return namesFor();
  };
  expect((['routine', 'trigger', 'vorl', 'proactive'] as const).flatMap(namesFor)).toEqual([
    ...[null, null, null, null],
  ]);
  expect(namesFor()).toEqual(['Bob']);
  expect(answer('Thanks')).toEqual(['Bob']);
  expect(answer('The date')).toBeNull();
});

test('who says yes in the chat may answer something else than a project asked on its card', async () => {
  const { brain, store, clock, vorl, runtime, addTask, send } = testRuntime();
  const asked = runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', text: 'Draft a mail to Bob' });
  const task = addTask({ originRef: asked.id });
  clock.advance(MINUTE_MS);
  const { id } = runtime.waitingCalls.askQuestion(task, 'call_1', '“Hi Bob” Shall I send it?', []);
  clock.advance(MINUTE_MS);
  brain.push({ toolCalls: [{ name: 'answer_question', input: { question_id: id } }] }, { text: 'Thanks.' });
  send('Yes');
  await runtime.lifecycle.idle();
  expect(store.getMessage(id)?.data).toMatchObject({ answer: 'Yes' });
  expect(orderedNames({ store, clock }, { vorl, task, ownerMessage: null })).toBeNull();
});

test.each([
  ['may have gone out', { content: '', isError: true }, null],
  ['surely did not go out', undone(''), ['Bob']],
])('a turn that was cut off leaves an order open whose chat message %s: %j', async (_, result, open) => {
  const { store, clock, vorl, runtime } = testRuntime();
  const ownerMessage = runtime.writing.postMessage({
    vorlId: vorl.id,
    role: 'owner',
    text: "Tell Bob I'm late",
  });
  hasMet(store, vorl, { bob: 'Bob' });
  const turn = { vorl, task: null, ownerMessage, signal: AbortSignal.abort() };
  const call = { effect: 'communicate', app: 'whatsapp', summary: '', details: null, problem: null } as const;
  await carryOut({ store, clock }, turn, { ...call, chat: 'Bob' }, async () => result);
  expect(orderedNames({ store, clock }, turn)).toEqual(open);
});
