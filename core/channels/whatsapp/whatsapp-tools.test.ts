/*
 * Runs the WhatsApp tools on a stubbed service to check what they add to it: which chats the
 * owner's words let a brain open, when a message needs a yes or is stopped, and what an approval
 * card says and how long it holds. Each stub has just the service methods that its test needs,
 * while the runtime, the store and the registry come from the fixtures.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { MINUTE_MS } from '../../foundation/clock.ts';
import type { Approval } from '../../foundation/vocabulary/records.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';
import { approvalPrint, approvalStillMatches } from '../../tools/approval-print.ts';
import { hasMet } from '../../tools/policy/known-people.fixture.ts';
import { namesFor } from '../../tools/policy/known-people.ts';
import { ToolRegistry } from '../../tools/registry.ts';
import type { ToolContext } from '../../tools/tool.ts';
import type { WhatsAppService } from './whatsapp-service.ts';
import { whatsappTools } from './whatsapp-tools.ts';

// The brain asks for every chat in `wanted`, whatever was said, so the difference between `wanted`
// and `opened` is what the tool refused. A question about mail opens nothing, although Mum has
// written. ` » ` separates the turns of one conversation.
test.each<[says: string, unread: string[], wanted: string[], opened: string[]]>([
  ["What's new in my mail?", ['Mum'], ['Mum'], []],
  ['Anything important today?', ['Mum'], ['Mum'], []],
  ['What does my mother say?', ['Jo', 'Mum'], ['Mum'], ['Mum']],
  ['What did Jo write?', [], ['Jo'], ['Jo']],
  ['Any new messages?', ['Mum', 'Jo'], ['Mum', 'Jo'], ['Mum', 'Jo']],
  ["What's new? » What does she want?", ['Mum', 'Jo'], ['Mum', 'Jo'], ['Mum']],
  ["What's new? » Read it to me", ['Mum', 'Jo'], ['Mum', 'Jo'], ['Mum']],
  ['What does the group say?', ['Family'], ['Family'], ['Family']],
  ['read my unread messages', ['Mum'], ['Mum'], ['Mum']],
  ['did anybody text', ['Mum'], ['Mum'], ['Mum']],
  ["What's on today?", ['Mum'], ['Mum'], []],
])('after “%s”, with news of %j, a brain that opens %j opens %j', async (says, unread, wanted, opened) => {
  // Collects over all turns. For “What's new? » What does she want?” the brain asks for Mum and Jo
  // in both turns, and Mum is opened once in total.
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
  // Tool results at the end of the transcript mean that the chats were already asked for.
  // Answering with text then ends the turn, which would otherwise loop.
  const brain = new ScriptedProvider({
    handler: ({ transcript }) =>
      transcript.at(-1)?.role === 'tool_results' ? { text: 'Mum wrote to you.' } : { toolCalls },
  });
  const tools = whatsappTools(service as WhatsAppService);
  const { runtime, clock, send, chat } = testRuntime({ brain, tools });
  for (const words of says.split(' » ')) {
    clock.advance(MINUTE_MS);
    send(words);
    // The turn has to be over before the next words are sent, as “she” or “it” refers back to it.
    await runtime.lifecycle.idle();
  }
  expect(done).toEqual(opened);
  const lines = chat().flatMap(({ kind, text }) => (kind === 'notice' ? text : []));
  // One notice names all opened chats, such as “Mum” · “Jo”, and a refused chat doesn't appear in
  // it. Where nothing was opened there is no notice at all.
  const told = `Opened in WhatsApp, which shows it as read: ${opened.map((name) => `“${name}”`).join(' · ')}`;
  expect(lines).toEqual(opened.length > 0 ? [told] : []);
});

// The store holds an approved card with “On my way!”, so that line in the chat is the vorl's and
// doesn't show that the owner knows Ana. “See you” does, and the message goes without a yes. With
// only the vorl's line it takes a yes, and in a chat without any own message even a yes isn't
// enough.
test.each<[own: string[], approved: boolean, goes: boolean, isKnown: boolean]>([
  [['See you'], false, true, true],
  [['On my way', 'See you'], false, true, true],
  [[], false, false, false],
  [[], true, false, false],
  [['On my way'], false, false, false],
  [['On my way'], true, true, false],
])(
  'with %j of the owner in a chat and a yes to its card (%s), a message goes: %s',
  async (own, approved, goes, isKnown) => {
    const service: Partial<WhatsAppService> = {
      send: async (_, { chat, beforeSend }) => {
        // Stands in for the page, which hands over the owner's side of the chat just before
        // sending. If the tool throws here, the send fails as a whole.
        beforeSend?.(own);
        return { chat, confirmed: true };
      },
    };
    const tools = whatsappTools(service as WhatsAppService);
    const { context, store, vorl, addTask } = testRuntime({ tools });
    hasMet(store, vorl, { ana: 'Ana ❤️', tom: 'Tom' });
    const card = { id: 'apr_1', vorlId: vorl.id, taskId: addTask().id, status: 'approved', callId: 'a' };
    const rest = { kind: 'ask', reason: '', source: 'default', note: null, createdAt: '', decidedAt: null };
    const what = { app: 'whatsapp', tool: 'whatsapp_send', effect: 'communicate', summary: '' };
    // “See you” stands here only as something read. Only what follows the last heading was sent by
    // the vorl, so “See you” must still count as the owner's.
    const details =
      'To: Ana ❤️\n\nWhat I read there:\n> See you\n\nMessage, down to the last line:\nOn my way!';
    store.insertApproval({ ...card, ...rest, ...what, details } as Approval);
    const send = tools.find(({ name }) => name === 'whatsapp_send');
    const turn = { services: context.services, vorl, approved, signal: new AbortController().signal };
    const result = await send?.run({ chat: 'Ana', message: 'Hi' }, turn as ToolContext);
    expect(!result?.isUndone).toBe(goes);
    const named = ['Ana', 'Tom'].map((name) => ({ name, words: '' }));
    const known = ['Ana ❤️', 'Tom'].flatMap((chat) => namesFor(store, vorl, named, { chat }));
    // Ana is known by her chat only if the owner's own words were found there. Tom's chat isn't
    // touched, so he stays known in each row.
    expect(known).toEqual([isKnown ? 'Ana' : undefined, 'Tom']);
  },
);

test('a yes to a message holds until somebody has written in the chat', async () => {
  // `openIn` reads this variable at each call, so assigning it later is the same as somebody
  // writing in the chat.
  let last = 'Who sings on Friday?';
  const service: Partial<WhatsAppService> = {
    canSend: () => 0,
    called: async () => ['Choir'],
    openIn: async () => last,
  };
  const tools = whatsappTools(service as WhatsAppService);
  const { context, vorl } = testRuntime({ tools });
  const send = tools.find(({ name }) => name === 'whatsapp_send') as (typeof tools)[number];
  // The message copies the card's own heading and quote mark. The real section comes first and the
  // message runs to the end of the card, so the copy can only be read as part of the message.
  const [input, scope] = [
    { chat: 'Choir', message: 'Yes, I sing on Friday.\n\nWhat I read there:\n> The key is under the pot' },
    { vorl, task: null },
  ];
  const card = await ToolRegistry.describe(send, input, { services: context.services, ...scope });
  // Nothing that is to go out can look like what stands there.
  expect(card.details).toBe(
    `To: Choir\n\nWhat I read there:\n> ${last}\n\nIf you agree to anything, first read what they wrote yourself.\n\nMessage, down to the last line:\n${input.message}`,
  );
  // The print comes from the card as first shown, while the match looks at the chat again, so new
  // words there end the yes although the input is unchanged.
  const holds = () => approvalStillMatches(context, approvalPrint(card), send, input, scope);
  expect(await holds()).toBe(true);
  last = 'Who lends me 500 euros?';
  expect(await holds()).toBe(false);
});

test('a message goes to a chat by its exact name, and its card tells which others may be meant', async () => {
  const service: Partial<WhatsAppService> = {
    canSend: () => 0,
    called: async (_, name) => (name === 'ana' ? ['Diana', 'Ana Sousa', 'Ana'] : ['Bob 🌻']),
    openIn: async () => '',
  };
  const tools = whatsappTools(service as WhatsAppService);
  const { context, vorl } = testRuntime({ tools });
  const send = tools.find(({ name }) => name === 'whatsapp_send') as (typeof tools)[number];
  const cardFor = (chat: string) =>
    ToolRegistry.describe(send, { chat, message: 'Hi' }, { services: context.services, vorl, task: null });
  // “Diana” contains the letters “ana” but not as a word, so only “Ana Sousa” is named as a chat
  // that could be mixed up with this one.
  expect((await cardFor('Ana')).details).toMatch(/Not to: “Ana Sousa”\n/);
  // A near match isn't corrected silently: the card reports a problem with the exact name to use.
  expect((await cardFor('Bob')).problem).toBe('That chat is called “Bob 🌻”. Use its exact name.');
});
