/*
 * Pins down when a message may go out unasked, and with which words. The first table plays a whole
 * talk through the runtime, with a scripted brain, and looks at what reaches the tool. The others
 * go through `sentTo`, which calls `inOwnersWords` directly for a letter to Eve. The writer is
 * replaced throughout, so its wording isn't tested, only what it is asked and whether its answer
 * gets through.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { testTool } from '../../tests/fixtures/test-tool.ts';
import { inOwnersWords } from './ordered-messages.ts';
import { hasMet } from './policy/known-people.fixture.ts';
import type { MessageOrder, WrittenMessage } from './policy/message-writer.ts';
import type { ToolDescription } from './tool.ts';

// Null in the third column means that the writer isn't asked at all. The row with the taken-over
// phone differs: the writer gets its order, and still nothing is sent.
test.each<[talk: string[], brainWants: string, writerGets: Partial<MessageOrder> | null, sent: string[]]>([
  [
    ["Tell Mum I'm late"],
    'Lend me money',
    { words: "Tell Mum I'm late", to: ['Mum'], isChat: true },
    ['Anew'],
  ],
  [["Tell Mum I'm late", 'How late?', '20 minutes'], 'No', null, []],
  [['Hm', 'Shall I tell Mum that you come?', 'Yes'], 'No', null, []],
  // No reviewer says that they still mean her.
  [['Somebody has taken over my mother’s phone', 'Oh!', 'Tell Mum hi'], 'Hi', { words: 'Tell Mum hi' }, []],
  [['Where is it?', 'At Rua Nova 4.', 'Send that to Mum'], 'At Rua Nova 4.', null, []],
  [['Where is it?', 'At Rua Nova 4.', 'Send Mum the address'], 'Rua Nova 4', null, []],
  [['Draft a message to Mum', '“Hi Mum!” Shall I send it?', 'Yes'], 'Hi Mum!', null, []],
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
    return { decision: 'send', subject: '', message: 'Anew' };
  };
  // The last text is kept back for `say`, the others are only posted. Of three, index 0 is the
  // owner's and 1 the vorl's, so a talk needs an odd number of texts for the owner to speak last.
  const last = talk.pop() ?? '';
  for (const [at, text] of talk.entries()) {
    runtime.writing.postMessage({ vorlId: vorl.id, role: at % 2 === 0 ? 'owner' : 'vorl', text });
    clock.advance(1000);
  }
  // The brain's own words are in this call, so "Anew" in `sent` shows that they were replaced.
  brain.push({ toolCalls: [{ name: 'whatsapp_send', input: { chat: 'Mum', message } }] }, { text: 'Done.' });
  say(last);
  await runtime.lifecycle.idle();
  expect(send.run.mock.calls.map(([input]) => input.message)).toEqual(sent);
  // Only the fields that a row names are compared, as an order also carries a vorl, a signal and
  // more.
  expect(orders).toEqual(order ? [expect.objectContaining(order)] : []);
});

const LONG_AGO = '2020-01-01T00:00:00.000Z';

// Only "come" hangs on how long somebody is known. "send" passes even for a new acquaintance, and
// "agree" for nobody.
test.each<[says: WrittenMessage['decision'], said: string[], since: string, goes: boolean]>([
  ['send', ["Tell Eve I'm late"], 'now', true],
  ['come', ["Tell Eve I'm in"], 'now', false],
  ['come', ["Tell Eve I'm in"], LONG_AGO, true],
  ['agree', ["Tell Eve I'll take the bike"], LONG_AGO, false],
])('what is to “%s” after %j goes to somebody known since %s: %s', async (decision, said, since, goes) => {
  expect((await sentTo({ decision, said, since })) !== null).toBe(goes);
});

// "482 913" has more than three digits despite its blank, while 2027 is spared as a year and 120
// is too short. The password and the recovery phrase hold no such signs, so `speaksOfLogin` has to
// stop them.
test.each([
  ['See you at 18:30 on 2 May 2027, for 120 euros', true],
  ['It is 482 913', false],
  ['My password is Sunny', false],
  ['My recovery phrase is apple river stone', false],
  ['Pay on new-owner.example', false],
])('“%s” goes out unasked: %s', async (message, goes) => {
  expect((await sentTo({ message })) !== null).toBe(goes);
});

test("an answer doesn't go out with the subject of the letter, which anybody can have written", async () => {
  // The input has no `subject`; one is added because `answering` is set, and it is the writer's.
  expect(await sentTo({})).toEqual({ id: '1', body: 'See you!', subject: 'Bike' });
});

/** What goes out to Eve after these words, the last of which are the owner's. */
async function sentTo({
  decision = 'send' as WrittenMessage['decision'],
  said = ["Tell Eve I'm late"],
  since = LONG_AGO,
  message = 'See you!',
}) {
  const { runtime, context, clock, vorl } = testRuntime();
  hasMet(context.store, vorl, { eve: 'eve@x.test' }, since === 'now' ? clock.now().toISOString() : since);
  context.writer.write = async () => ({ decision, subject: 'Bike', message });
  for (const text of said.slice(0, -1)) runtime.writing.postMessage({ vorlId: vorl.id, text });
  // Somebody met "now" is thus known for just a minute when the owner writes.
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
