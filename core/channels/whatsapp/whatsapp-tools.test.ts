import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';
import type { WhatsAppService } from './whatsapp-service.ts';
import { whatsappTools } from './whatsapp-tools.ts';

test.each([
  ["What's new in my mail?", 'Mum', false],
  ['Anything important today?', 'Mum', false],
  ['What does my mother say?', 'Mum', true],
  ['What did Jo write?', 'Jo', true],
  ['Any new messages?', 'Mum', true],
  ["Good morning! What's new?", 'Mum', true],
])('%s: may the chat with %s be opened? %s', async (says, name, isOpened) => {
  const opened: string[] = [];
  const service: Partial<WhatsAppService> = {
    canRead: () => undefined,
    readChat: async (_, { chat }) => {
      opened.push(chat);
      return { chat, total: 0, messages: [] };
    },
  };
  const brain = new ScriptedProvider({
    handler: ({ transcript }) =>
      transcript.at(-1)?.role === 'tool_results'
        ? { text: 'Hi.' }
        : { toolCalls: [{ name: 'whatsapp_read_chat', input: { chat: name } }] },
  });
  const { runtime, send, chat } = testRuntime({ brain, tools: whatsappTools(service as WhatsAppService) });
  send(says);
  await runtime.lifecycle.idle();
  expect(opened).toEqual(isOpened ? [name] : []);
  const lines = chat().flatMap(({ kind, text }) => (kind === 'notice' ? text : []));
  expect(lines).toEqual(isOpened ? [`Opened in WhatsApp, which shows it as read: ${name}`] : []);
});
