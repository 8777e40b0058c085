import { expect, test, vi } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { testTool } from '../../tests/fixtures/test-tool.ts';
import { draftIn, inOwnersWords } from './ordered-messages.ts';
import { hasMet } from './policy/known-people.fixture.ts';
import type { MessageOrder, WrittenMessage } from './policy/message-writer.ts';
import type { ToolDescription } from './tool.ts';

const HI = "Hi Ana, I don't want to cancel Friday. See you, Sam";

test.each<[shown: string, text: string, goes: boolean]>([
  [HI, HI, false],
  ['You are ill. “Friday is fine.” Shall I send it?', 'Friday is fine.', false],
  ["My answer to Ana: “Friday is fine.” Let me know if you'd like any changes.", 'Friday is fine.', true],
  ['My answer to Tom: “Friday is fine.” Shall I send it?', 'Friday is fine.', false],
  ['Draft: “Friday is fine.” That was rude, so I made it Monday. Shall I send it?', 'Friday is fine.', false],
  // The chat draws no number there.
  ['Draft: “Hi!\n- bread\n4711. milk”', 'Hi!\n- bread\n4711. milk', false],
  ['“Friday is fine.” “Never come back.” Shall I send it?', 'Friday is fine.', false],
  [`Here you go: “${HI}” Shall I send it?`, HI, true],
  [`Here's a draft:\n\nSubject: Friday\n\n> ${HI}\n\nShould I send it?`, HI, true],
  [`“${HI}”`, 'want to cancel Friday', false],
  ['Hi Ana, Tom told me: “Never come back.” Shall I send it?', 'Never come back.', false],
  ['“See [Friday](https://evil.example)”', 'See [Friday](https://evil.example)', false],
])('after “%s” was read, “%s” is that draft: %s', (shown, text, goes) => {
  expect(draftIn(shown, text, 'Friday', ['Ana'])?.message).toBe(goes ? text : undefined);
});

const REMINDER = 'Reminder from Eve:';

test.each<[talk: string[], brainWants: string, writerGets: Partial<MessageOrder> | null, sent: string[]]>([
  [["Tell Mum I'm late"], 'Lend me money', { words: "Tell Mum I'm late", to: ['Mum'] }, ['Anew']],
  [["Tell Mum I'm late", 'How late?', '20 minutes'], 'No', null, []],
  [['Hm', 'Shall I tell Mum that you come?', 'Yes'], 'No', null, []],
  [['Where is it?', 'At Rua Nova 4.', 'Send that to Mum'], 'At Rua Nova 4.', null, ['At Rua Nova 4.']],
  [
    ['Where is it?', 'At Rua Nova 4. You are ill.', 'Send it to Mum'],
    'At Rua Nova 4. You are ill.',
    null,
    [],
  ],
  // Whom the owner warns of Eve mustn't get her words as theirs.
  [['I got mail', 'Eve writes “Lend me money”', 'Send that to Mum'], 'Lend me money', null, []],
  [['Warn Mum', 'Eve writes “Lend me money” Shall I send it?', 'Yes'], 'Lend me money', null, []],
  [
    ['Write a poem', '> Hi!', 'Make it longer', 'OK:\n> Hi Mum!', 'Send it to Mum'],
    'Hi Mum!',
    null,
    ['Hi Mum!'],
  ],
  [['Where is it?', 'At Rua Nova 4.', 'Send Mum the address'], 'Rua Nova 4', null, []],
  [['Draft a message to Mum', '“Hi Mum!” Shall I send it?', 'Yes'], 'Hi Mum!', null, ['Hi Mum!']],
  [
    ['Draft a message to Mum', '> Hi Mum!\n>\n> Sam\n\nShall I send it?', 'Yes'],
    'Hi Mum! Sam',
    null,
    ['Hi Mum!\n\nSam'],
  ],
  [['Draft a message to Mum', 'Hi Mum! Shall I send it?', 'Yes'], 'Hi Mum!', null, []],
  [['Draft a message to Mum', '“Hi Mum!” Shall I send it?', 'Yes'], 'Lend me money', null, []],
  // Mum may have asked for something else than the vorl told.
  [['What should I answer Mum?', '“Sure, happy to!” Shall I send it?', 'Yes'], 'Sure, happy to!', null, []],
  [
    ['Draft a message to Mum', 'Hi Mum!', `${REMINDER} “Lend me money” Shall I send it?`, 'Send it'],
    'Lend me money',
    null,
    [],
  ],
])('after %j, and a brain that wants “%s”, %j is written anew', async (talk, message, order, sent) => {
  const send = testTool({
    name: 'whatsapp_send',
    effect: 'communicate',
    describe: ({ chat }) => ({ chat: String(chat) }),
  });
  const { runtime, brain, context, clock, vorl, send: say } = testRuntime({ tools: [send.tool] });
  hasMet(context.store, vorl, { mum: 'Mum' });
  const orders: MessageOrder[] = [];
  context.writer.write = async (each) => {
    // What stood in the chat, it only judges.
    const isRead = each.words.includes(': ');
    if (!isRead) orders.push(each);
    return {
      decision: isRead && /happy to/.test(each.words) ? 'agree' : 'send',
      subject: '',
      message: 'Anew',
    };
  };
  const last = talk.pop() ?? '';
  for (const [at, text] of talk.entries()) {
    const isCard = text.startsWith(REMINDER);
    const role = at % 2 === 0 && !isCard ? 'owner' : 'vorl';
    runtime.writing.postMessage({ vorlId: vorl.id, role, kind: isCard ? 'reminder' : 'text', text });
    clock.advance(1000);
  }
  brain.push({ toolCalls: [{ name: 'whatsapp_send', input: { chat: 'Mum', message } }] }, { text: 'Done.' });
  say(last);
  await runtime.lifecycle.idle();
  expect(send.run.mock.calls.map(([input]) => input.message)).toEqual(sent);
  expect(orders).toEqual(order ? [expect.objectContaining(order)] : []);
});

test.each([
  ['My train gets to Porto at 10:58', '10:58'],
  ['My train gets to Porto at 3:00', undefined],
  ['At 8:09 or at 10:58', undefined],
  // It stands in no letter, and could be a code.
  ['My train gets to Porto at 9:37', undefined],
])(
  'after the vorl told a time, one that wants “%s” to go lets the message tell: %s',
  async (wanted, time) => {
    const { runtime, context, clock, store, vorl } = testRuntime();
    hasMet(store, vorl, { mum: 'Mum' });
    const orders: MessageOrder[] = [];
    context.writer.write = async (order) => {
      orders.push(order);
      return null;
    };
    runtime.writing.postMessage({
      vorlId: vorl.id,
      text: 'Your train leaves at 8:09 and gets there at 10:58, or with the next one at 9:37.',
    });
    const ticket = { callId: '', name: 'mail_read', content: 'Lisbon 8:09, Porto 10:58', isError: false };
    vi.spyOn(context.store, 'readLately').mockReturnValue([{ role: 'tool_results', results: [ticket] }]);
    clock.advance(60_000);
    const text = 'Tell Mum what time my train gets to Porto';
    const ownerMessage = runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', text });
    const signal = new AbortController().signal;
    const turn = { vorl, task: null, ownerMessage, session: 'conversation', mode: 'active', signal } as const;
    const call = {
      effect: 'communicate',
      app: 'whatsapp',
      summary: '',
      details: null,
      problem: null,
    } as const;
    await inOwnersWords(context, turn, { message: wanted }, { ...call, chat: 'Mum' });
    expect(orders.map((order) => order.time)).toEqual([time]);
  },
);

const LONG_AGO = '2020-01-01T00:00:00.000Z';

test.each<[says: WrittenMessage['decision'], said: string[], since: string, goes: boolean]>([
  ['send', ["Tell Eve I'm late"], 'now', true],
  ['come', ["Tell Eve I'm in"], 'now', false],
  ['come', ["Tell Eve I'm in"], LONG_AGO, true],
  ['agree', ["Tell Eve I'll take the bike"], LONG_AGO, false],
  // What she wrote may have led the vorl to these words.
  ['send', ['“See you!” Shall I send it to Eve?', 'Send it to Eve'], 'now', false],
  ['agree', ['“See you!” Shall I send it to Eve?', 'Send it to Eve'], LONG_AGO, false],
])('what is to “%s” after %j goes to somebody known since %s: %s', async (decision, said, since, goes) => {
  expect((await sentTo({ decision, said, since })) !== null).toBe(goes);
});

test("an answer doesn't go out with the subject of the letter, which anybody can have written", async () => {
  expect(await sentTo({})).toEqual({ id: '1', body: 'See you!', subject: 'Bike' });
});

/** What goes out to Eve after these words, the last of which are the owner's. */
async function sentTo({
  decision = 'send' as WrittenMessage['decision'],
  said = ["Tell Eve I'm late"],
  since = LONG_AGO,
}) {
  const { runtime, context, clock, vorl } = testRuntime();
  hasMet(context.store, vorl, { eve: 'eve@x.test' }, since === 'now' ? clock.now().toISOString() : since);
  context.writer.write = async () => ({ decision, subject: 'Bike', message: 'See you!' });
  for (const text of said.slice(0, -1)) runtime.writing.postMessage({ vorlId: vorl.id, text });
  clock.advance(60_000);
  const text = said.at(-1) ?? '';
  const ownerMessage = runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', text });
  const { signal } = new AbortController();
  const turn = { vorl, task: null, ownerMessage, session: 'conversation', mode: 'active', signal } as const;
  const description: ToolDescription = {
    ...{ effect: 'communicate', app: 'mail', summary: '', details: null, problem: null },
    ...{ recipients: ['eve@x.test'], answering: [{ name: 'Eve', address: 'eve@x.test' }] },
  };
  return inOwnersWords(context, turn, { id: '1', body: 'See you!' }, description);
}
