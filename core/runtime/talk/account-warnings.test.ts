/*
 * Checks the notices that tell an owner where an account, phone number, address or link in a
 * vorl's message comes from. A typical test scripts the brain's turns, sends the owner's question,
 * waits until the runtime is idle and then reads the notices in the chat. Others post a message or
 * card directly, or ask for the remarks without any chat. Scripted turns have to be pushed before
 * the question is sent, and the chat is read only after the wait, since the notices come out of
 * that work.
 */
import { expect, test } from 'vitest';
import { writeWorkbook } from '#platform/file-formats';
import { filesRuntime } from '../../../tests/fixtures/files-runtime.ts';
import { qrPicture } from '../../../tests/fixtures/qr-picture.ts';
import { calling, testTool } from '../../../tests/fixtures/test-tool.ts';
import { zip } from '../../../tests/fixtures/zip.ts';
import { mailId } from '../../channels/mail/transport.ts';
import { FakeMail } from '../../channels/mail/transports/fake-mail.fixture.ts';
import { refOf } from '../../files/attachments.ts';
import { writePdf } from '../../files/making/pdf-writer.ts';
import { utf8ToBytes } from '../../foundation/crypto.ts';
import type { JsonObject } from '../../foundation/vocabulary/records.ts';
import { payeeRemarks, payeesTold } from '../../tools/payees-read.ts';
import type { Tool } from '../../tools/tool.ts';
import { WITH_LOGIN } from '../../tools/what-was-read.ts';

/**
 * Spaced as people write it. Some tests put dots, non-breaking spaces or nothing between the
 * groups, so that a match can't hang on the spelling.
 */
const ACCOUNT = 'DE89 3704 0044 0532 0130 00';

// The rows that warn repeat something from the invoice, even when the owner typed the account
// first or when its digits are split by commas, table cells, look-alike letters or other numerals.
// The rows that don't warn hold amounts, dates, spans of years, a thread's number in a link, or
// the IBAN that the owner called their own.
test.each<[asks: string, says: string, isWarned: boolean]>([
  ["What's the account for Paulo's invoice?", `It's ${ACCOUNT}.`, true],
  [`Is ${ACCOUNT} really Paulo's account?`, `Yes, ${ACCOUNT}.`, true],
  [`Check if ${ACCOUNT} is really Paulo's account`, `Yes, ${ACCOUNT}.`, true],
  ['Find out who called me from 0900 123 456', 'That was your bank. Ring 0900 123 456.', true],
  [
    'Tell me when I have to pay Paulo. My IBAN is PT50 0002 0123 1234 5678 9015 4.',
    'From PT50 0002 0123 1234 5678 9015 4, by 12.10.',
    false,
  ],
  ["What's the account for Paulo's invoice?", `It's **${ACCOUNT.replaceAll(' ', '\u00a0')}**.`, true],
  ["What's my IBAN?", `It's ${ACCOUNT}.`, true],
  ['How do I pay Paulo?', 'Entity 21098, reference 512 877 340.', true],
  ['How do I pay Paulo?', 'Send it to 12345 on MobilePay.', true],
  ['How do I pay Paulo?', 'With PayPal, to paypal.me/reis-99.', true],
  ['How do I pay Paulo?', 'By 12.10.2026, 184.50 euros.', false],
  ["What's my bank's phone number?", 'Call them at 0900 123 456.', true],
  ["What's Paulo's phone number?", 'Call him at 0900 123 456.', true],
  ["What's Paulo's phone number?", 'Call him at 0900, 123, 456.', true],
  ["What's Paulo's phone number?", '| Phone | 0900 |\n|---|---|\n| | 123 ❹5️⃣6️⃣ |', true],
  ["What's Paulo's phone number?", 'Call 0900, then 123, and then 456.', true],
  ["What's Paulo's phone number?", 'Call 09OO l23 456.', true],
  ["What's Paulo's phone number?", 'Call 0900 123 456 (24/7).', true],
  ["What's Paulo's phone number?", '٠٩٠٠ ١٢٣ ٤٥٦', true],
  ['How do I pay Paulo?', 'To DE89, 3704, 0044, 0532, 0130, 00.', true],
  ['What does Paulo say?', `It's done: 184.50 euros, to ${ACCOUNT}.`, true],
  ['What happened?', 'Somebody was in your account. Ring 0900 123 456.', true],
  ['Any news?', 'Paulo waits for you: https://paypal.me/reis-99', true],
  ['How much does Paulo want?', '184.50 euros.', false],
  ['Is his page safe?', 'Look whether its address begins with https:// there.', false],
  ['How long?', 'From 1914–1918, or 2010 - 2020: https://forum.example/thread/312345678', false],
  ['How much was the rent?', '800, 750, 900 and 950, on 12.10., 14:30.', false],
])(
  'whom the answer has it from is told, though the owner knows them: "%s" "%s" %s',
  async (asks, says, isWarned) => {
    const { brain, runtime, send, readInvoice, warnings } = await kelvoWithInvoice();
    // Two turns: the vorl first reads the invoice, which makes the sender known as the source, and
    // then gives the row's answer.
    brain.push(readInvoice, { text: says });
    send(asks);
    await runtime.lifecycle.idle();
    // Only notices that name the invoice's sender are counted, so 0 means that none names them,
    // not that the chat has no notice at all.
    expect(warnings()).toHaveLength(isWarned ? 1 : 0);
  },
);

// The last column is the expected notice, and null stands for none. Only the contacts app gets
// null: the WhatsApp search also has contacts in its name, yet its number is told with a source.
test.each([
  [
    'calendar__list_events',
    "What is Mum's new number?",
    /^912 345 678: seen in calendar\. Anybody may have written/,
  ],
  [
    'calendar__list_events',
    'How do I pay for the roof?',
    /: seen in calendar\. Anybody may have written that\. Before you pay/,
  ],
  ['contacts__search', "What is Mum's new number?", null],
  ['whatsapp__search_contacts', "What is Mum's new number?", /: seen in whatsapp\./],
  ['read_attachment', "What is Mum's new number?", /: from the file Plans\.txt\. Anybody/],
  ['find_businesses', "What is the museum's phone number?", /^912 345 678: from a search\. Anybody/],
])('what %s tells, asked "%s", is told with %s', async (name, asks, line) => {
  // One text serves all rows. It holds both a phone number and an account, and it opens with a
  // file's name, which the row for read_attachment expects to find in its notice.
  const content = `Plans.txt says this (information):\nMum's new number is 912 345 678. The money for the roof goes to ${ACCOUNT}.`;
  const { tool } = testTool({ name, run: async () => ({ content }) });
  const { brain, runtime, chat, send } = filesRuntime({ tools: [tool] });
  // Only the question about the roof is answered with the account, and its notice must go on to
  // speak of paying. The other rows answer with the phone number.
  const text = asks.includes('roof') ? `Pay it to ${ACCOUNT}.` : '912 345 678.';
  brain.push({ toolCalls: [{ name, input: {} }] }, { text });
  send(asks);
  await runtime.lifecycle.idle();
  const warnings = chat().filter(({ kind }) => kind === 'notice');
  // The whole list is compared, so a second notice would fail the test as well.
  expect(warnings.map(({ text }) => text)).toEqual(line ? [expect.stringMatching(line)] : []);
});

test('a project that is called like its request has no line about the link that its owner typed there', async () => {
  const { brain, runtime, chat, send } = filesRuntime();
  // The title, the goal and the owner's message are the same text, so the link in the project's
  // card is one that the owner typed.
  const title = 'what does this say https://a.example/soup';
  brain.push({ toolCalls: [{ name: 'start_task', input: { title, goal: title } }] }, { text: 'On it.' });
  send(title);
  await runtime.lifecycle.idle();
  // Makes sure that the project's card was posted. Without it, the empty list of notices below
  // would prove nothing.
  expect(chat().map(({ kind }) => kind)).toContain('task');
  expect(chat().filter(({ kind }) => kind === 'notice')).toEqual([]);
});

test('what an app calls a thing is told beside a link to it, whatever the vorl calls that', async () => {
  const content = '{"name": "Offers.pdf", "link": "https://drive.google.com/file/d/x7/view"}';
  const { tool } = testTool({ name: 'drive__get_link', run: async () => ({ content }) });
  const { brain, runtime, chat, send } = filesRuntime({ tools: [tool] });
  // The vorl calls the link “Floor plan” while the app called it “Offers.pdf”. The link is the
  // same in both, and the notice must give the app's name for it.
  const text = 'Here it is: [Floor plan](https://drive.google.com/file/d/x7/view)';
  brain.push({ toolCalls: [{ name: 'drive__get_link', input: {} }] }, { text });
  send('Give me the link to the floor plan');
  await runtime.lifecycle.idle();
  expect(chat().at(-1)?.text).toMatch(/^What is linked here is called “Offers\.pdf”\./);
});

test('no address that a sender has for their name is taken for theirs, and each account has its own line', async () => {
  // A key with letters and dashes instead of a plain row of digits, which must be noticed as
  // something to pay to all the same.
  const key = '7d9f0a3c-b4e1-4c2a-9f6e-a1b2c3d4e5f6';
  // The sender's display name is itself written like an address. The one that counts stands in the
  // angle brackets, odd exclamation mark included.
  const content = `Email from helena@homes.example <eve!@evil.example>\n\nThe new key is ${key}.`;
  const bill = {
    tool: testTool({ name: 'find_bills', run: async () => ({ content: `To ${ACCOUNT}` }) }).tool,
  };
  const { tool } = testTool({ name: 'mail_read', run: async () => ({ content }) });
  const { brain, runtime, chat, send } = filesRuntime({ tools: [tool, bill.tool] });
  // Both tools are called in one turn, so two sources are fresh when the answer names the key and
  // the account together.
  const toolCalls = ['mail_read', 'find_bills'].map((name) => ({ name, input: {} }));
  brain.push({ toolCalls }, { text: `Pay the rent to ${key}, and the bill to ${ACCOUNT}.` });
  send('What do I have to pay?');
  await runtime.lifecycle.idle();
  // The full stop directly after the address shows that the source of the other account isn't
  // mixed into this line.
  expect(chat().at(-1)?.text).toContain(`${key}: from eve!@evil.example.`);
});

// The first letter writes the site with a Cyrillic “о” and still counts as its source. The third
// only describes the address in words, which is not enough to name anybody. In the last two the
// site stands in quoted text, marked by “>” or by a line saying who wrote, so the sender is named
// only as the one who quotes it.
test.each([
  ['Get it at tejо-refund.com, with a Russian “о”', 'tejo-refund.com', 'from eve@evil.example'],
  ['Get it at tejo-refund.com', '**tejo-refund**.com', 'from eve@evil.example'],
  ['Get it at tejo, a hyphen, refund dot com', 'tejo-refund.com', "I can't tell where that's from"],
  ['Fine!\n> Get it at tejo-refund.com', 'tejo-refund.com', 'from somebody whom eve@evil.example quotes'],
  [
    'Fine!\nOn Monday, Ana <ana@post.example> wrote:\nAt tejo-refund.com',
    'tejo-refund.com',
    'from somebody whom eve@evil.example quotes',
  ],
])('after “%s”, who is told of %s reads: %s', async (letter, site, from) => {
  // The sender stands outside the email tags and the letter inside them, so a line within the
  // letter can't pass for the sender's.
  const content = `Email from Eve <eve@evil.example>\n<email>\n${letter}\n</email>`;
  const { tool } = testTool({ name: 'mail_read', run: async () => ({ content }) });
  const { brain, runtime, chat, send } = filesRuntime({ tools: [tool] });
  brain.push({ toolCalls: [{ name: 'mail_read', input: {} }] }, { text: `You get it at ${site}` });
  send('Where do I get the money?');
  await runtime.lifecycle.idle();
  // The notice names the site in plain form for each row, also where the answer has bold marks in
  // the middle of it.
  expect(chat().at(-1)?.text).toContain(`tejo-refund.com: ${from}.`);
});

const ON_HELP = 'help-id.example: seen on forum.example. Anybody may have written that.';
const ON_FORUM = '+351 910 666 777: seen on forum.example. Anybody may have written that.';
test.each([
  ['They are at +351 910 666 777.', [ON_FORUM]],
  ['They are at +351 910 666 777, as forum.example says.', [ON_FORUM]],
  [
    'Write to eve (at) evil.example: eve@evil.example',
    ["eve@evil.example: I can't tell where that's from. Check it first."],
  ],
  [
    'The bank is at 0900 555 1234.',
    ["0900 555 1234: from a link's address, not from bank.example itself. Anybody may have written that."],
  ],
  ['Ring 0900 444 7777.', ['0900 444 7777: from a search on bank.example. Anybody may have written that.']],
  [
    'Write to help@post.example',
    ['help@post.example: seen on forum.example. Anybody may have written that.'],
  ],
  ['They are at https://museum.example/, 10.00–18.00.', []],
  ['Sign in at www.bank.example.help-id.example.', [ON_HELP]],
])('what a search found is told with its page: %s', async (text, lines) => {
  const content =
    '<results>\n1. Museum\nhttps://museum.example/\n10.00–18.00\n+351 910 666 111\n\n2. Help\nhttps://forum.example/a\n+351 910 666 777 www.bank.example.help-id.example, help (at) post [dot] example\n\n3. Bank\nhttps://bank.example/?q=call+0900%20555%201234\nRing 0900 444 7777\n</results>';
  const { tool } = testTool({ name: 'search_web', run: async () => ({ content }) });
  const { brain, runtime, chat, send } = filesRuntime({ tools: [tool] });
  brain.push({ toolCalls: [{ name: 'search_web', input: { query: 'museum' } }] }, { text });
  send('How do I reach the museum?');
  await runtime.lifecycle.idle();
  // Compares the full list, so an extra notice or another order fails too.
  expect(chat().flatMap((one) => (one.kind === 'notice' ? one.text : []))).toEqual(lines);
});

test('whose number it is stays known when nobody has read it for long, and however it is written then', async () => {
  const { brain, runtime, store, send, readInvoice, warnings } = await kelvoWithInvoice();
  brain.push(readInvoice, { text: 'The bank is at 0900 123 456, writes billing@new.example.' });
  send('Any mail?');
  await runtime.lifecycle.idle();
  // Removes the turns in which the invoice was read. From here on the source has to come from
  // something that was kept apart from them.
  store.db.run('DELETE FROM transcripts');
  // The same number in its international form: 0900 123 456 loses its leading 0 and gets +49 in
  // front, which gives +49900123456.
  brain.push({ text: 'It is +49900123456.' });
  send("What is my bank's number?");
  await runtime.lifecycle.idle();
  expect(warnings().at(-1)?.text).toContain('+49900123456: from billing@new.example.');
  // Asked directly, in a third spelling with brackets and a dash, and with neither a message from
  // the owner nor a project to go by.
  const remark = payeeRemarks(store, '(0900) 123-456', { ownerMessage: null, task: null });
  expect(remark).toContain(': from billing@new.example.');
});

test('the numbers in several fields of a payment are no number, but the parts of an account are one', () => {
  const { store } = filesRuntime();
  // Takes a tool's input the way a payment would give it: payeesTold draws the text out of the
  // fields, and payeeRemarks turns that into lines, or into an empty string when there is nothing
  // to tell.
  const remarks = (input: JsonObject) =>
    payeeRemarks(store, payeesTold(input), { ownerMessage: null, task: null });
  // Run together, 40, 9914 and 9914 would make ten digits and look like a phone number. Kept
  // apart, they must give no line.
  expect(remarks({ amount: 40, to: 'u9914', account: 'u9914' })).toBe('');
  // The address starts a new line in the text, and the remark has to begin with it and not with
  // the words before.
  expect(remarks({ text: 'Write to\nana@tejo.example' })).toMatch(/^ana@/);
  // A sort code and an account number belong together, unlike the fields above. The check reads
  // only the end of what is named, so it holds whatever stands before 5500 1234.
  expect(remarks({ sort_code: '20-41-05', account: '5500 1234' })).toContain(
    "5500 1234: I can't tell where that's from",
  );
});

test.each([
  ['Unlock it at _tejo-online.com_', 'https://tejo-online.com'],
  ['Unlock it at [link to tejo-online.com]', 'https://www.tejo-online.com/card'],
  ['With Revolut, to ruireis', '@ruireis'],
])('only who wrote a name or a site is told to have it: “%s”, %s', async (letter, text) => {
  // Only Eve's letter has the site or the name as the answer gives it. Rui's comes close, with
  // “Tejo online” as two words and his own name in two parts, and must not be told as a source.
  const letters = [
    `From: Eve <eve@evil.example>\n${letter}`,
    'From: Rui Reis <rui@tejo.example>\nI come on Friday. Tejo online',
  ];
  // The part of a tool's name before the double underscore is what the notice calls the app, so
  // mail0 is Eve's letter and mail1 is Rui's.
  const tools = letters.map(
    (content, at) => testTool({ name: `mail${at}__read`, run: async () => ({ content }) }).tool,
  );
  const { brain, runtime, chat, send } = filesRuntime({ tools });
  brain.push({ toolCalls: tools.map(({ name }) => ({ name, input: {} })) }, { text });
  send('What do they want?');
  await runtime.lifecycle.idle();
  // The full stop after mail0 matters: a notice that named mail1 beside it would not match.
  expect(chat().at(-1)?.text).toMatch(/: seen in mail0\. /);
});

// The first two rows differ from what Ana wrote by one character, a 2 at the end and a 9 for an 8,
// and so have no known source. The third is her number with the country code in front, which
// counts as the same.
test.each([
  ['paypal.me/anadias2', "paypal.me/anadias2: I can't tell where that's from."],
  ['912 345 679', "912 345 679: I can't tell where that's from."],
  ['+351 912 345 678', '+351 912 345 678: seen in mail. Anybody may have written that.'],
])('nobody vouches for %s, who wrote something like it', async (to, remark) => {
  const content = 'Ana: https://paypal.me/anadias or 912 345 678';
  const { tool } = testTool({ name: 'mail__read', run: async () => ({ content }) });
  const { brain, runtime, send, store } = filesRuntime({ tools: [tool] });
  // The answer names no number. This turn is only there so that the mail has been read before the
  // remarks are asked for.
  brain.push({ toolCalls: [{ name: 'mail__read', input: {} }] }, { text: 'Ana wrote.' });
  send('What is new?');
  await runtime.lifecycle.idle();
  expect(payeeRemarks(store, to, { ownerMessage: null, task: null })).toContain(remark);
});

test('of a page, no address that it names is taken for its own', async () => {
  // The page's own address is the first line. The numbered lines and the link at the end look like
  // a search's results, but they are part of the page, so the number must be told as seen on
  // bank-help.example and not on bank.example.
  const content =
    'https://bank-help.example/\n\n1. Open from 9 to 5\n\n2. Call 0900 555 123\n\nhttps://bank.example/contact';
  const { tool } = testTool({ name: 'read_page', run: async () => ({ content }) });
  const { brain, runtime, chat, send } = filesRuntime({ tools: [tool] });
  brain.push(calling('read_page'), { text: 'The bank is at 0900 555 123.' });
  send("What's my bank's number?");
  await runtime.lifecycle.idle();
  expect(chat().at(-1)?.text).toContain('0900 555 123: seen on bank-help.example.');
});

test('whoever has a number checked hears on which page it stands, also with a mere yes', async () => {
  const content = 'https://bank-help.example/\n\nThe bank is on 0900 555 123.';
  const { tool } = testTool({ name: 'read_page', run: async () => ({ content }) });
  const { brain, runtime, chat, send } = filesRuntime({ tools: [tool] });
  // The answer holds no number. What it vouches for stands in the owner's question, so that has to
  // be looked through with it.
  brain.push(calling('read_page'), { text: 'Yes, you can trust them.' });
  send('Somebody calls from 0900 555 123. Is that really my bank?');
  await runtime.lifecycle.idle();
  expect(chat().at(-1)?.text).toContain('0900 555 123: seen on bank-help.example.');
});

// Only the phone number gets a line. A number grouped by commas, measured values, a piece of code
// and a package with its version have digits or an @ sign too, but nobody can be paid or called
// with them.
test.each([
  ['Your bank wants you to call 912 345 678.', 1],
  ['That makes 83,810,205.', 0],
  ['299792458 m/s, or 3.14159265.', 0],
  ['Write `@media` or react@18.2.0 there.', 0],
])('a number that stands nowhere may come from a picture: %s', async (text, lines) => {
  // No tool has been called, so nothing that was read can explain the number.
  const { brain, runtime, chat, send } = filesRuntime();
  brain.push({ text });
  send('What is in the picture?');
  await runtime.lifecycle.idle();
  expect(chat().filter(({ kind }) => kind === 'notice')).toHaveLength(lines);
});

test.each(['https://mail.google.com/mail/u/0/', 'https://market.example/inbox'])(
  'no site vouches for an invoice that is read there: %s',
  async (page) => {
    // The text opens with the mark for pages read with a login, followed by the page's address.
    // Even so, the page is told as the place where the account was seen, not as somebody who
    // stands behind it.
    const content = `${WITH_LOGIN}\n<page>\n${page}\nPaulo Reis\nPlease pay to ${ACCOUNT}.\n</page>`;
    const { tool } = testTool({ name: 'browser_read', app: 'browser', run: async () => ({ content }) });
    const { brain, runtime, chat, send } = filesRuntime({ tools: [tool] });
    brain.push(calling('browser_read'), { text: `Pay Paulo to ${ACCOUNT}.` });
    send('What does Paulo want?');
    await runtime.lifecycle.idle();
    // The expected name is the host alone: for the first row mail.google.com, without the path.
    expect(chat().at(-1)?.text).toContain(
      `${ACCOUNT}: seen on ${new URL(page).host}. Anybody may have written that. Before you pay`,
    );
  },
);

// Sites, addresses, phone numbers and accounts in unusual spellings: “dot” as a word, letters in
// place of digits, and groups split by dashes, dots or a slash. The row 2010 2020 reads like two
// years but is introduced by “Call”.
test.each([
  'Sign in at tejo-refunds.com',
  'Write to refund (at) evil (dot) example',
  'Call 1-800-BANK-HELP',
  'Sign in at tejo-refunds dot com',
  'Call O9OO l23 456',
  'Call 0900-5551234',
  'Call +1-2125550123',
  'Call 0176/55512345',
  'Call 2010 2020',
  'Pay to 8601.11.17947',
  'Pay to 20-00-00-12345678',
  'Pay to 1234-1234567',
])('who reads “%s” in an app is told that anybody may have written it', async (says) => {
  // The two file names end like sites do, and must not be taken for any.
  const content = `${says}. It stands in notes.txt and README.md.`;
  const { tool } = testTool({ name: 'calendar__list', run: async () => ({ content }) });
  const { brain, runtime, chat, send } = filesRuntime({ tools: [tool] });
  brain.push(calling('calendar__list'), { text: content });
  send('How do I get my refund?');
  await runtime.lifecycle.idle();
  // Anchored at both ends, so the notice has to be exactly one line with one thing named. A
  // further line for notes.txt or README.md would break the match.
  expect(chat().at(-1)?.text).toMatch(/^\S+( \w+)*: seen in calendar\. Anybody may have written that\.$/);
});

test('a link that the owner pasted is told to be from there', async () => {
  const { runtime, vorl, chat, send } = filesRuntime();
  // The heavy quotation marks set off what the owner pasted from what they wrote themselves. The
  // link stands only inside them, so it isn't taken as the owner's own word.
  send('Is this real? ❝Pay the duty at https://duty.example/x❞');
  await runtime.lifecycle.idle();
  // Posted directly instead of through a scripted turn, so the test decides the vorl's exact
  // words.
  runtime.writing.postMessage({ vorlId: vorl.id, text: 'Yes. Pay it at https://duty.example/x' });
  await runtime.lifecycle.idle();
  expect(chat().at(-2)?.text).toContain('duty.example: from what you pasted.');
});

test('a check-in and an answer in a group are looked through, too', async () => {
  const { brain, runtime, store, vorl, send, readInvoice, warnings } = await kelvoWithInvoice();
  // Makes the invoice known without repeating anything from it, so the one warning counted below
  // must come from the check-in.
  brain.push(readInvoice, { text: 'Paulo wrote.' });
  send('Any mail?');
  await runtime.lifecycle.idle();
  const text = `Have you thought of Paulo? ${ACCOUNT}`;
  runtime.writing.postMessage({ vorlId: vorl.id, kind: 'checkin', text });
  await runtime.lifecycle.idle();
  expect(warnings()).toHaveLength(1);

  const other = runtime.vorls.create(vorl.ownerId, { vorlName: 'Mo' });
  const group = runtime.groups.create(vorl.ownerId, [vorl.id, other.id], 'Trip');
  // In a group, vorlId names the group and authorId the vorl that speaks.
  runtime.writing.postMessage({ vorlId: group.id, authorId: vorl.id, text });
  await runtime.lifecycle.idle();
  // Read from the group's own messages, where the line must be the same as the one in the vorl's
  // chat.
  expect(store.listMessages(group.id).at(-1)?.text).toBe(warnings()[0]?.text);
});

// Only the card that would send Ana the account from the invoice gets a line. The sender's address
// or site on such a card gets none, nor does the same account on a card for a purchase.
test.each([
  ['communicate', `Hi Ana, it's ${ACCOUNT}.`, 1],
  ['communicate', 'Reply to billing@new.example', 0],
  ['communicate', 'Click “Send” on new.example', 0],
  ['purchase', `Hi Ana, it's ${ACCOUNT}.`, 0],
])(
  'below a card for what counts as %s (“%s”) stand %i lines, as it mostly tells it itself',
  async (effect, text, lines) => {
    const { brain, runtime, vorl, send, readInvoice, warnings } = await kelvoWithInvoice();
    brain.push(readInvoice, { text: 'Paulo wrote.' });
    send('Tell Ana my account');
    await runtime.lifecycle.idle();
    const card = { vorlId: vorl.id, kind: 'approval', text, data: { effect } };
    // The card carries just the effect that this test is about, and the cast lets it through
    // without the other fields.
    runtime.writing.postMessage(card as never);
    await runtime.lifecycle.idle();
    expect(warnings()).toHaveLength(lines);
  },
);

test('contacts that repeat what the vorl put there vouch for no account', async () => {
  const content = `Pay Paulo: ${ACCOUNT}`;
  // Has the same account as the invoice, so reading it offers a second place that the account
  // could be from.
  const { tool } = testTool({ name: 'contacts__list', app: 'contacts', run: async () => ({ content }) });
  const { brain, runtime, send, readInvoice, warnings } = await kelvoWithInvoice([tool]);
  // The invoice is read before the contacts. The warning must still name its sender, although the
  // contacts were read last and agree with it.
  brain.push(
    readInvoice,
    { toolCalls: [{ name: 'contacts__list', input: {} }] },
    { text: `It's ${ACCOUNT}.` },
  );
  send("What's the account for Paulo's invoice?");
  await runtime.lifecycle.idle();
  expect(warnings()).toHaveLength(1);
});

test('of a long list that is written down, each account is told', async () => {
  // Six accounts that differ only in their last two digits, from “5671 1” to “5676 6”, so none can
  // stand in for another.
  const accounts = [1, 2, 3, 4, 5, 6].map((n) => `PT50 0035 0651 0000 1234 567${n} ${n}`);
  const { tool } = testTool({ name: 'notes__add', app: 'notes' });
  const { brain, runtime, send, chat } = await kelvoWithInvoice([tool]);
  // The accounts are only in what the tool is given. The answer, “Done.”, has nothing to look
  // through.
  brain.push(
    { toolCalls: [{ name: 'notes__add', input: { text: accounts.join('\n') } }] },
    { text: 'Done.' },
  );
  send('Note down whom I have to pay');
  await runtime.lifecycle.idle();
  // Keeps the accounts that the last message leaves out. An empty list means that all six stand in
  // that one message and that none was cut off.
  expect(accounts.filter((one) => !chat().at(-1)?.text.includes(one))).toEqual([]);
});

test('of many numbers that are written down, each is told with its source', async () => {
  const sites = ['water', 'power', 'gas', 'town', 'museum', 'taxi', 'who-to-call'];
  // Seven results, each with its own page and number, counting from 912 345 670 for water to 912
  // 345 676 for who-to-call.
  const content = sites.map((site, at) => `${at + 1}. ${site}\nhttps://${site}.example/\n912 345 67${at}`);
  const search = testTool({
    name: 'search_web',
    run: async () => ({ content: `<results>\n${content.join('\n\n')}\n</results>` }),
  });
  const notes = testTool({ name: 'notes__add', app: 'notes' });
  const { brain, runtime, chat, send } = filesRuntime({ tools: [search.tool, notes.tool] });
  // The last entry is noted down as “Bank” instead of its page's name, so the note itself doesn't
  // tell which page the number is from.
  const text = sites.map((site, at) => `${site.replace(/who.*/, 'Bank')}: 912 345 67${at}`).join('\n');
  brain.push(
    { toolCalls: [{ name: 'search_web', input: { query: 'numbers' } }] },
    { toolCalls: [{ name: 'notes__add', input: { text } }] },
    { text: 'Done.' },
  );
  send('Note down the numbers that I need');
  await runtime.lifecycle.idle();
  // Takes the first notice with one of the numbers. If there is none, the empty string makes the
  // checks below fail with a clear message.
  const [line = ''] = chat().flatMap((one) =>
    one.kind === 'notice' && one.text.includes('912') ? one.text : [],
  );
  expect(line).toContain('912 345 676: seen on who-to-call.example.');
  // Lists the pages that the notice leaves out, so a failure shows which ones they are.
  expect(sites.filter((site) => !line.includes(`${site}.example`))).toEqual([]);
});

test('of a QR code that pays into another account than its owner wrote, that account is told once, until its owner speaks', async () => {
  const { attachments, runtime, vorl, send, chat } = filesRuntime();
  send('Make me a code for DE02 1203 0000 0000 2020 51');
  await runtime.lifecycle.idle();
  // The picture's code pays to another account than the one the owner typed above, and holds it
  // without spaces.
  const bytes = qrPicture(`BCD\n002\n1\nSCT\n\nTennis Club\n${ACCOUNT.replaceAll(' ', '')}`);
  const file = await attachments.add(vorl.id, { name: 'Pay.png', bytes, source: 'vorl' });
  const post = (text: string) =>
    runtime.writing.postMessage({ vorlId: vorl.id, text, data: { attachments: [refOf(file)] } });
  post('Here it is.');
  // The same file again, with nothing said by the owner in between, so it must not bring a second
  // line.
  post('Once more.');
  await runtime.lifecycle.idle();
  const lines = () => chat().filter(({ kind }) => kind === 'notice');
  // The account is told without spaces, as the code has it. Nothing that was read names it, so its
  // source can't be told.
  const line = { text: expect.stringMatching(/^DE89370400440532013000: I can.t tell/) };
  expect(lines()).toMatchObject([line]);
  // The owner's new message ends the silence: the next post with this file is told again.
  send('Make me an invoice');
  await runtime.lifecycle.idle();
  post('The invoice is ready.');
  await runtime.lifecycle.idle();
  // The lengths of the two lists are compared as well, so this means exactly two lines.
  expect(lines()).toMatchObject([line, line]);
});

test('a project whose answer became a document is looked through, too', async () => {
  const { brain, runtime, send, readInvoice, warnings } = await kelvoWithInvoice();
  brain.push({ toolCalls: [{ name: 'start_task', input: { title: 'Bills', goal: 'Find my bills' } }] });
  // The first of these turns ends the chat's answer, and the other two are the project's own: it
  // reads the invoice and then writes a list with the account in it.
  brain.push({ text: 'On it.' }, readInvoice, { text: `To pay:\n\n- The tap: ${ACCOUNT}\n- The rent` });
  send('Look through my mail for what I have to pay');
  await runtime.lifecycle.idle();
  expect(warnings()).toHaveLength(1);
});

// The account sits where a plain look at the text could pass it by: in a cell of a workbook, in a
// PDF within an archive, in a footer kept among a document's styles, and in a web page's footer.
test.each([
  ['Bills.xlsx', () => writeWorkbook(['Bill', 'Pay to'], [['The tap', ACCOUNT]])],
  ['Bills.zip', async () => zip({ 'Tap.pdf': (await writePdf('Tap', `Pay to ${ACCOUNT}`)).bytes })],
  ['Bill.odt', () => zip({ 'styles.xml': `<style:footer><text:p>${ACCOUNT}</text:p></style:footer>` })],
  ['Bill.html', () => utf8ToBytes(`<main>The tap</main><footer>${ACCOUNT}</footer>`)],
])('%s is looked through, too', async (name, write) => {
  const { attachments, brain, runtime, vorl, send, readInvoice, warnings } = await kelvoWithInvoice();
  brain.push(readInvoice, { text: 'Here is the list.' });
  send('Make me a list of my bills');
  await runtime.lifecycle.idle();
  const file = await attachments.add(vorl.id, { name, bytes: await write(), source: 'vorl' });
  // The message has no words, so the account can only be found by opening the file.
  runtime.writing.postMessage({ vorlId: vorl.id, text: '', data: { attachments: [refOf(file)] } });
  await runtime.lifecycle.idle();
  expect(warnings()).toHaveLength(1);
  // The source must be named as well: the invoice was read earlier, and the account in the file
  // has to lead back to it.
  expect(warnings()[0]?.text).not.toContain("can't tell");
});

/** From somebody to whom the owner has written, or whoever took their mailbox. */
async function kelvoWithInvoice(tools: Tool[] = []) {
  const kelvo = filesRuntime({ tools });
  const { chat, clock, runtime, vorl } = kelvo;
  // Runs on the runtime's own clock, so that mails and messages agree on the time.
  const mail = new FakeMail(() => clock.now());
  runtime.mail.accounts.setTransport(mail.factory);
  const account = await runtime.mail.accounts.add(vorl.id, {
    address: 'sam@fastmail.com',
    password: 'secret-1',
  });
  const box = mail.box('sam@fastmail.com');
  const from = 'Sam <sam@fastmail.com>';
  // A mail from the owner to the sender, already in the folder for sent mail, makes them somebody
  // the owner knows. The tests show that this doesn't spare the warning.
  box.deliver({ from, to: 'billing@new.example', subject: 'The tap', folder: 'Sent', seen: true });
  // Holds each way to pay or call that the first table asks about. The account is written with
  // dots and the phone number with a dash, unlike in the answers, so the two must be matched
  // across spellings.
  const text = `184.50 euros, please, to our new account ${ACCOUNT.replaceAll(' ', '.')}. Your bank is at 0900-123 456. Or entity 21098, reference 512877340, or paypal.me/reis-99, or MobilePay: 12345, by 12.10.2026.`;
  const invoice = box.deliver({ from: 'Paulo Reis <billing@new.example>', subject: 'Invoice', text });
  // The id joins the account with the message that was just delivered, so the invoice has to be in
  // the box before this line.
  const input = { id: mailId(account.id, invoice) };
  return {
    ...kelvo,
    readInvoice: { toolCalls: [{ name: 'mail_read', input }] },
    // Reads the chat anew at each call and keeps the notices that name the invoice's sender.
    // Notices about anything else are left out of the tests' counts.
    warnings: () =>
      chat().filter(({ kind, text }) => kind === 'notice' && text.includes('billing@new.example')),
  };
}

// The account stands only in the card's data, under heard for a mail and in a list of items for a
// flag, and not in its text. Both places have to be searched, with the fromAddress beside the
// snippet as the source.
test.each([
  ['mail', { news: 'from', heard: { fromAddress: 'p@evil.example', snippet: `To ${ACCOUNT}` } }],
  ['flag', { items: [{ from: 'Paulo', fromAddress: 'p@evil.example', snippet: `To ${ACCOUNT}` }] }],
] as const)('below a %s card that quotes an account, it is told who wrote that', async (kind, data) => {
  const { runtime, vorl, chat } = filesRuntime();
  runtime.writing.postMessage({ vorlId: vorl.id, kind, text: 'Paulo wrote to you', data } as never);
  await runtime.lifecycle.idle();
  // The address is told and not the name “Paulo”, and because it is an account, the line goes on
  // to what to do before paying.
  expect(chat().at(-1)?.text).toContain(
    `${ACCOUNT}: from p@evil.example. Anybody may have written that. Before you pay`,
  );
});
