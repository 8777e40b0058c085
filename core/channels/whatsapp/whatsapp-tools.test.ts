import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';
import type { WhatsAppService } from './whatsapp-service.ts';
import { whatsappTools } from './whatsapp-tools.ts';

test.each<[says: string, unread: string[], wanted: string[], opened: string[]]>([
  ["What's new in my mail?", ['Mum'], ['Mum'], []],
  ['Anything important today?', ['Mum'], ['Mum'], []],
  ['What does my mother say?', ['Jo', 'Mum'], ['Mum'], ['Mum']],
  ['What did Jo write?', [], ['Jo'], ['Jo']],
  ['Any new messages?', ['Mum', 'Jo'], ['Mum', 'Jo'], ['Mum', 'Jo']],
  ["Good morning! What's new?", ['Mum'], ['Mum'], ['Mum']],
  // Which ones of hers are read would tell Eve a code.
  ["What's new?", ['Soup 1', 'Soup 2', 'Soup 3'], ['Soup 1', 'Soup 3'], ['Soup 1']],
  ['Did the soup group write?', ['Mum', 'Soup 1', 'Soup 2'], ['Soup 2'], []],
  ["What's new?", [...'abcdefg'], [...'abcdefg'], [...'abcde']],
  // Mum has written again. When that is read could tell her a code.
  ['What does Mum say?', ['Mum'], ['Mum', 'Mum'], ['Mum']],
])('after “%s”, with news of %j, a brain that opens %j opens %j', async (says, unread, wanted, opened) => {
  const done: string[] = [];
  const service: Partial<WhatsAppService> = {
    canRead: () => undefined,
    unread: async () => unread.map((name) => ({ name, unread: 1, time: '', preview: '' })),
    readChat: async (_, { chat }) => {
      done.push(chat);
      return { chat, total: 0, messages: [] };
    },
  };
  const toolCalls = wanted.map((chat) => ({ name: 'whatsapp_read_chat', input: { chat } }));
  const brain = new ScriptedProvider({
    handler: ({ transcript }) =>
      transcript.at(-1)?.role === 'tool_results' ? { text: 'Hi.' } : { toolCalls },
  });
  const { runtime, send, chat } = testRuntime({ brain, tools: whatsappTools(service as WhatsAppService) });
  send(says);
  await runtime.lifecycle.idle();
  expect(done).toEqual(opened);
  const lines = chat().flatMap(({ kind, text }) => (kind === 'notice' ? text : []));
  const told = `Opened in WhatsApp, which shows it as read: ${opened.join(' · ')}`;
  expect(lines).toEqual(opened.length > 0 ? [told] : []);
});
