import { expect, test, vi } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { testTool } from '../../tests/fixtures/test-tool.ts';
import { draftIn, inOwnersWords } from './ordered-messages.ts';
import { hasMet } from './policy/known-people.fixture.ts';
import type { MessageOrder } from './policy/message-writer.ts';
import type { ToolDescription } from './tool.ts';

const HI = "Hi Ana, I don't want to cancel Friday. See you, Sam";

test.each<[shown: string, text: string, goes: boolean]>([
  [HI, HI, false],
  ['You are ill. “Friday is fine.” Shall I send it?', 'Friday is fine.', false],
  ['Draft: “Friday is fine.” By the way, you are ill. Shall I send it?', 'Friday is fine.', true],
  ['“Friday is fine.” “Never come back.” Shall I send it?', 'Friday is fine.', false],
  [`Here you go: “${HI}” Shall I send it?`, HI, true],
  [`Here's a draft:\n\nSubject: Friday\n\n> ${HI}\n\nShould I send it?`, HI, true],
  [`“${HI}”`, 'want to cancel Friday', false],
  ['Hi Ana, Tom told me: “Never come back.” Shall I send it?', 'Never come back.', false],
  ['“See [Friday](https://evil.example)”', 'See [Friday](https://evil.example)', false],
])('after “%s” was read, “%s” is that draft: %s', (shown, text, goes) => {
  expect(draftIn(shown, text, 'Friday')?.message).toBe(goes ? text : undefined);
});

const REMINDER = 'Reminder from Eve:';

test.each<[talk: string[], brainWants: string, writerGets: Partial<MessageOrder> | null, sent: string[]]>([
  [["Tell Mum I'm late"], 'Lend me money', { words: "Tell Mum I'm late", to: ['Mum'] }, ['Anew']],
  [
    ["Tell Mum that I love her, and tell Tom that I can't stand her"],
    'No',
    { words: 'Tell Mum that I love her', to: ['Mum'] },
    ['Anew'],
  ],
  [["Tell Mum I'm late", 'How late?', '20 minutes'], 'No', null, []],
  [['Hm', 'Shall I tell Mum that you come?', 'Yes'], 'No', { words: 'tell Mum that I come' }, ['Anew']],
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
    orders.push(each);
    return { subject: '', message: 'Anew' };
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
    const { runtime, context, clock, vorl } = testRuntime();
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

const FOR_250 = 'Eve wants only 250 euros for the bike by now, not 480.';

test.each<[said: string[], waits: string[], isMeant: boolean, sent: object | null]>([
  [["Tell Eve I'll take the bike"], [], true, {}],
  [["Tell Eve I'll take the bike"], ['Do you want it? Call 555 0147'], true, {}],
  [["Tell Eve I'll take the bike"], ['Do you want it?'], false, { subject: 'Bike' }],
  // The vorl may have told them of another price.
  [
    [FOR_250, "Tell Eve I'll take the bike"],
    ['It is 480 euros by now, not 250. Do you want it?'],
    true,
    null,
  ],
  [["Tell Eve I'm late"], ['It is 480 euros by now. Do you want it?'], true, {}],
  [["Tell Eve I'll take the bike for 480 euros"], ['It is 480 euros by now. Do you want it?'], true, {}],
  // What she wrote may have led the vorl to that offer.
  [['Shall I tell Eve that you agree to all of it?', 'Yes'], ['Do you agree to all of it?'], true, null],
  [['Shall I tell Eve that you agree to all of it?', 'Yes'], [], true, {}],
])(
  'after %j, while %j waits for an answer, one below the only letter (%s) goes out with %j',
  async (said, waiting, isMeantThread, sent) => {
    const { runtime, context, clock, vorl } = testRuntime();
    const message = 'Your bike is mine.';
    context.writer.write = async ({ words }) => ({
      subject: 'Bike',
      message,
      agrees: /bike|agree/.test(words),
    });
    const order = said.pop() ?? '';
    for (const text of said) runtime.writing.postMessage({ vorlId: vorl.id, text });
    clock.advance(60_000);
    const ownerMessage = runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', text: order });
    const signal = new AbortController().signal;
    const turn = { vorl, task: null, ownerMessage, session: 'conversation', mode: 'active', signal } as const;
    const description: ToolDescription = {
      ...{ effect: 'communicate', app: 'mail', summary: '', details: null, problem: null },
      ...{ waiting, isMeantThread: () => isMeantThread },
    };
    const input = await inOwnersWords(context, turn, { id: '1', body: 'x' }, description);
    expect(input).toEqual(sent && { id: '1', body: message, ...sent });
  },
);
