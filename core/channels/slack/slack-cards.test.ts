import { expect, test } from 'vitest';
import { refusalOf } from '../../../tests/stand-ins/slack.ts';
import type { JsonObject, Message } from '../../foundation/vocabulary/records.ts';
import { slackCardMessage } from './slack-cards.ts';
import { cardsToMrkdwn, fromSlackText, toMrkdwn } from './slack-text.ts';

/**
 * `text` has a default because most cases turn on `data` alone.
 */
const card = (kind: Message['kind'], data: JsonObject, text = 'Send it') =>
  slackCardMessage({ name: 'Pip' }, { id: 'msg_1', kind, text, data });

test.each([
  ['## A **big** plan\n- *one* and __two__', '*A big plan*\n• _one_ and *two*'],
  ['`**a** < b` **c** <!channel>', '`**a** &lt; b` *c* &lt;!channel&gt;'],
  [
    '[docs](https://a.test/__init__?a&b) [x](javascript:1)',
    '<https://a.test/__init__?a&amp;b|docs> [x](javascript:1)',
  ],
  [
    'Ask a@b.test, see a.test/x@y or https://b.test/y.z [It](https://b.test/y_(z))',
    'Ask a@b.test, see a.\u2060test/x@y or https://b.test/y.z <https://b.test/y_(z)|It>',
  ],
  ['2 * 3 * 4, a*b*c', '2 * 3 * 4, a*b*c'],
  ['> 3 pills\n> Hi', '\u2060&gt; 3 pills\n&gt; Hi'],
])('%j goes to Slack as %j', (markdown, mrkdwn) => {
  expect(toMrkdwn(markdown)).toBe(mrkdwn);
});

test("Slack's links and mentions are read as plain text", () => {
  // `&amp;lt;` must come out as `&lt;`: entities are decoded once, not twice.
  const text = '<@UBOT> see <https://a.test?x&amp;y|this> &amp;lt; <@UEVE>, <mailto:eve@b.test|a@b.test>';
  expect(fromSlackText(text, 'UBOT')).toBe('see this (https://a.test?x&y) &lt; @UEVE, a@b.test');
});

test("a product can't break out of its link", () => {
  const facts = { priceText: '€5', rating: 4, reviews: 1200, availability: 'in_stock', source: 'a.test' };
  // The space and ">" in the address and the "|" in the title would each end the link or its
  // address early.
  const items = [{ url: 'https://a.test/a b>', title: 'Mug | <big>', note: 'Blue', ...facts }];
  expect(cardsToMrkdwn({ text: 'Mugs', data: { layout: 'products', items } })).toBe(
    '*Mugs*\n1. <https://a.test/a%20b%3E|Mug ¦ &lt;big&gt;> — €5 · ★ 4.0 (1,200) · In stock · a.test\n      _Blue_',
  );
});

test('a command stands in Slack letter by letter, to its end', () => {
  // The part that matters stands last, after some 1600 characters, and the stars would be taken
  // for bold in ordinary text.
  const command = `rm *.txt *${' && true'.repeat(200)}; curl x.test`;
  const blocks = card('approval', { approvalId: 'a' }, `Reaches out: $ ${command}`)?.blocks;
  expect(JSON.stringify(blocks)).toContain(JSON.stringify(command));
});

test('Slack makes a link of no address in a title', () => {
  // The same address stands in both: the title must stay unlinked, while the text of the result
  // may link.
  const [heading, text] =
    card('result', { title: 'Trips: https://a.test/x' }, 'See https://a.test')?.blocks ?? [];
  expect(heading).toMatchObject({
    text: { text: expect.stringContaining('https://a.test/x'), verbatim: true },
  });
  expect(text).toMatchObject({ text: { text: 'See https://a.test', verbatim: false } });
});

test('what is done on a web page is allowed only where its picture is', () => {
  const answers = (tool: string) =>
    JSON.stringify(card('approval', { approvalId: 'a', tool })).match(/kelvo_(?:approve|deny)/g);
  // Refusing stays possible without the picture; only allowing is held back.
  expect(answers('browser_click')).toEqual(['kelvo_deny']);
  expect(answers('mail_send')).toEqual(['kelvo_approve', 'kelvo_deny']);
});

/**
 * An emoji takes two code units, so the single "x" in front makes a cut at an even length fall
 * into the middle of one.
 */
const LONG = `x${'😀<!here>'.repeat(4000)}`;
const flagged = { itemId: 'inb_1', line: LONG, reason: LONG };

// The last column lists the action ids without their prefix, in the order of the buttons. An empty
// option is dropped before counting, hence `answer_0` and `answer_1` for three options.
test.each<[Message['kind'], JsonObject, string[]]>([
  // Nobody allows what they can't read to its end.
  ['approval', { approvalId: 'a', detail: 'To Bo', reason: LONG, taskTitle: LONG }, ['deny']],
  [
    'approval',
    { approvalId: 'a', kind: 'handoff', detail: '', preview: `x${'😀'.repeat(15_000)}` },
    ['done', 'skip'],
  ],
  ['approval', { approvalId: 'a', status: 'approved' }, []],
  ['question', { status: 'open', options: ['', 'a'.repeat(80), 'b'] }, ['answer_0', 'answer_1']],
  ['question', { status: 'open', options: [] }, []],
  ['result', { title: LONG, document: { id: 'doc_1', title: LONG } }, []],
  ['suggestion', { title: LONG }, ['accept', 'dismiss']],
  ['suggestion', { status: 'accepted' }, []],
  ['flag', { items: [flagged], waiting: 2 }, ['flag_reply', 'flag_skip']],
  ['flag', { items: [{ ...flagged, decision: 'replied' }] }, []],
  ['flag', { items: [flagged, flagged] }, []],
  ['mail', { body: LONG }, []],
  ['notice', {}, []],
])('Slack takes the %s of case %#, however long, and it mentions nobody', (kind, data, buttons) => {
  const message = card(kind, data, LONG);
  const blocks = JSON.stringify(message?.blocks);
  expect(refusalOf(message ?? {})).toBeNull();
  // Slack looks for no mentions in rich text.
  const searched = message?.blocks.filter(({ type }) => type !== 'rich_text');
  // The notification's text is searched as well, since a mention would work there too.
  expect(message?.text + JSON.stringify(searched)).not.toContain('<!here>');
  // No match gives null, which has to equal the empty list of a card without buttons.
  expect(blocks.match(/(?<="kelvo_)\w+/g) ?? []).toEqual(buttons);
});
