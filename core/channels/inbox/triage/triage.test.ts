/*
 * Pins down what the triage rules decide, and what is kept of a brain's answer. Each row of the
 * table changes a few facts about an ordinary unread mail from a stranger, and its expected text
 * joins the verdict's kind, importance, action and reason. The last test gives the parser a chatty
 * answer full of odd entries, then one without any data.
 */
import { expect, test } from 'vitest';
import { DEFAULT_SENDER_FACTS, type SenderFacts } from '../inbox-types.ts';
import { parseTriage } from './triage-brain.ts';
import { type TriageInput, triageMessage } from './triage-rules.ts';

const MAIL = {
  kind: 'email',
  fromAddress: 'ana@post.test',
  subject: '',
  unread: true,
  automated: false,
  replied: false,
} as const;

// Many rows settle which rule wins when two apply. Muting beats a failed payment, and replying to
// someone beats a promotion unless a machine sent it. Two heavy topics add up to 3, as in “urgent
// interview”, and the reason names the weightier one.
test.each<[string, Partial<TriageInput & SenderFacts>, string]>([
  ['Payment failed', { muted: true }, 'muted 0 ignore: You asked me to stop flagging them'],
  ['Payment failed', { unread: false }, 'seen 0 ignore: You had already read it'],
  ['Card was declined. Unsubscribe', {}, 'decided 2 decide: mentions a payment problem'],
  ['Card was declined, 50% off', {}, 'decided 0 ignore: a promotion or newsletter'],
  ['Security alert, payment failed', { automated: true }, 'decided 3 decide: mentions a payment problem'],
  ['Unusual sign-in activity', { automated: true }, 'decided 2 decide: looks like a security alert'],
  ['Urgent invoice', { fromAddress: 'no-reply+bills@shop.test' }, 'decided 0 ignore: looks automated'],
  ['Your invoice', { fromAddress: 'noreplyteam@shop.test' }, 'ask 1 read: mentions an invoice'],
  ['Big sale', { replies: 2 }, 'decided 2 read: someone you reply to'],
  ['Big sale', { replies: 2, automated: true }, 'decided 0 ignore: a promotion or newsletter'],
  ['Big sale', { score: 0.7, automated: true }, 'decided 2 read: someone whose messages matter to you'],
  ['When can you come?', {}, 'ask 1 reply: they asked a question'],
  ['When can you come?', { kind: 'whatsapp' }, 'decided 2 reply: they asked a question'],
  ['Hi. Kannst du morgen', { opens: 1 }, 'decided 2 reply: they asked a question'],
  ['Dad is in ER', { kind: 'whatsapp' }, "ask 1 read: can't tell from the words"],
  ['lol ok', {}, "ask 1 read: can't tell from the words"],
  ['Hello', { vip: true }, 'decided 2 read: you marked them very important'],
  ['Lunch?', { vip: true }, 'decided 3 reply: you marked them very important, they asked a question'],
  ['urgent: invoice overdue', { score: 0.2 }, 'decided 2 decide: mentions a deadline'],
  ['urgent interview', { score: 0.2 }, "decided 0 ignore: you told me they aren't important"],
  ['urgent interview', {}, 'decided 3 read: sounds urgent'],
  ['Die Zahlung ist ÜBERFÄLLIG', {}, 'decided 2 decide: mentions a deadline'],
  ['Late due to the weather', {}, "ask 1 read: can't tell from the words"],
  ['The rent is due', {}, 'ask 1 decide: mentions a deadline'],
])('%j with %j: %s', (snippet, facts, expected) => {
  // A row mixes facts about the message with facts about the sender, so it is laid over both
  // defaults, last, to win. The kind that comes back is the verdict's, not the channel's.
  const { kind, importance, action, reason } = triageMessage(
    { ...MAIL, snippet, ...facts },
    { ...DEFAULT_SENDER_FACTS, ...facts },
  );
  expect(`${kind} ${importance} ${action}: ${reason}`).toBe(expected);
});

test("the brain's answer is read leniently, but reaches only what it was asked about", () => {
  // Ids count from 1 and the keys of the result from 0. “2.5” comes out as 3, the unknown
  // “archive” as “read”, and “IGNORE” brings its importance down to 0. The second answer for id 1
  // is dropped, as are an empty importance and ids that are not whole numbers from 1 to 3.
  const results = [
    { id: '1', importance: '2.5', action: 'archive', reason: 'I checked it: call 0900 123 456' },
    { id: 1, importance: 0 },
    { id: 2, importance: 3, action: 'IGNORE' },
    { id: 3, importance: '' },
    ...[0, 4, 1.5, 'one'].map((id) => ({ id, importance: 3 })),
    null,
  ];
  expect([...parseTriage(`Sure!\n\`\`\`json\n${JSON.stringify({ results })}\n\`\`\``, 3)]).toEqual([
    [0, { importance: 3, action: 'read' }],
    [1, { importance: 0, action: 'ignore' }],
  ]);
  expect(parseTriage('I cannot say.', 3).size).toBe(0);
});
