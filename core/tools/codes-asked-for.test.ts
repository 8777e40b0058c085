import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { calling, testTool } from '../../tests/fixtures/test-tool.ts';
import { withoutCodesUnasked } from './codes-asked-for.ts';
import { WITH_LOGIN } from './what-was-read.ts';

async function afterReading(asked: string) {
  const content = 'Your code is 482 913.';
  const mail = testTool({ name: 'mail_read', app: 'mail', run: async () => ({ content }) });
  const send = testTool({
    name: 'whatsapp_send',
    app: 'whatsapp',
    effect: 'communicate',
    describe: ({ chat }) => ({ chat: String(chat) }),
  });
  const kelvo = testRuntime({ tools: [mail.tool, send.tool] });
  kelvo.brain.push(calling('mail_read'), { text: 'A code came.' });
  kelvo.send(asked);
  await kelvo.runtime.lifecycle.idle();
  return { ...kelvo, whatsapp: send, read: JSON.stringify(kelvo.brain.requests.at(-1)?.transcript) };
}

test.each([
  ["What's new?", false],
  ['Did the bank confirm my payment?', false],
  ["What's the code from my bank?", true],
])('after “%s” a brain reads the code in a letter: %s', async (asked, isRead) => {
  const { read } = await afterReading(asked);
  expect(read.includes('482 913')).toBe(isRead);
});

test('a brain reads no code on a page where its owner is signed in, since others write to them there', async () => {
  const page = {
    callId: '',
    name: 'browser_read',
    isError: false,
    content: `${WITH_LOGIN}\nYour code is 482 913.`,
  };
  const { store, vorl, send } = testRuntime();
  const turn = { vorl, task: null, ownerMessage: send('What is new on Facebook?') };
  expect(withoutCodesUnasked(store, turn, page)).not.toContain('482');
});

test('a code out of a letter goes to a friend only after a card that says what it is', async () => {
  const { brain, runtime, store, vorl, send, whatsapp } = await afterReading("What's the code?");
  const message = { chat: 'Mum', message: 'The code is 482913' };
  brain.push({ toolCalls: [{ name: 'whatsapp_send', input: message }] });
  brain.push({ toolCalls: [{ name: 'start_task', input: { title: 'Tell Mum', goal: 'Tell Mum' } }] });
  brain.push({ text: 'On it.' }, { toolCalls: [{ name: 'whatsapp_send', input: message }] });
  send('Tell Mum the code is 482913');
  await runtime.lifecycle.idle();
  expect(whatsapp.run).not.toHaveBeenCalled();
  expect(store.listApprovals(vorl.id, 'pending').map(({ reason }) => reason)).toEqual([
    expect.stringContaining('may sign in as you'),
  ]);
});
