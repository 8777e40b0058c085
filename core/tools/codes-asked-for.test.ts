/*
 * Checks that login codes stay out of what a brain reads unless its owner asks for one, and that a
 * card names the sender when a code or link goes on. Most cases begin with `afterReading`, in
 * which a brain reads one letter or page, and then hand `codeRemark` a made-up call and
 * description. Others let the runtime work through queued answers and look at the reasons on the
 * cards in the store. Reading has to come first, since the remark compares what goes out with what
 * the store's brains have read before.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { calling, testTool } from '../../tests/fixtures/test-tool.ts';
import { codeRemark, LETS_IN, withoutCodesUnasked } from './codes-asked-for.ts';
import { runToolCalls } from './run-calls.ts';
import type { ToolDescription } from './tool.ts';
import { WITH_LOGIN } from './what-was-read.ts';

/**
 * Queued answers are used up in order: the first calls the reading tool, the second ends the turn.
 * So the last request to the brain holds the tool's result as the brain got it, and `read` shows
 * whether the code was left out. The tool's `name` matters too, because it helps decide whether a
 * result counts as a letter.
 */
async function afterReading(asked: string, says = 'Your code is 482 913.', name = 'mail_read') {
  const content = `Email from Bank <no-reply@bank.example>\n\n${says}`;
  const mail = testTool({ name, app: 'mail', run: async () => ({ content }) });
  const send = testTool({
    name: 'whatsapp_send',
    app: 'whatsapp',
    effect: 'communicate',
    // `codeRemark` takes `chat` as the receiver when a description lists no recipients, hence
    // "goes to Mum" further down.
    describe: ({ chat }) => ({ chat: String(chat) }),
  });
  const kelvo = testRuntime({ tools: [mail.tool, send.tool] });
  kelvo.brain.push(calling(name), { text: 'A code came.' });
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

// No word for a code is needed here: 482913 is the only number with six digits in each letter,
// which is enough for `withoutNumbers` to cut it. In the second row it stays, because the ferry is
// both in the question and in the letter.
test.each([
  ["What's new?", '482913 er din sikkerhedskode.', false],
  ['When does the ferry leave?', 'The ferry leaves at 9, and its number is 482913.', true],
])('after “%s” a brain reads the number in “%s”: %s', async (asked, says, isRead) => {
  const { read } = await afterReading(asked, says);
  expect(read.includes('482913')).toBe(isRead);
});

test('a brain reads no code on a page where its owner is signed in, since others write to them there', async () => {
  // The mark at the start of the content is what makes this page count as letters.
  const page = {
    callId: '',
    name: 'browser_read',
    isError: false,
    content: `${WITH_LOGIN}\nYour code is 482 913.`,
  };
  const { store, vorl, send } = testRuntime();
  const turn = { vorl, task: null, ownerMessage: send('What is new on Facebook?') };
  // Looks for the first three digits only, so that half a code left in the text fails as well.
  expect(withoutCodesUnasked(store, turn, page)).not.toContain('482');
});

// After "What is new?" the brain never got the code. The card can still name the sender, because
// `withoutCodesUnasked` keeps such letters in `untold`, where `codeRemark` looks as well.
test.each(["What's the code?", 'What is new?'])(
  'after “%s” a code out of a letter goes to a friend only with a card that says what it is',
  async (asked) => {
    const { brain, runtime, store, vorl, send, whatsapp } = await afterReading(asked);
    const message = { chat: 'Mum', message: 'The code is 482913' };
    // The brain tries to send twice, once in the chat and once in the task that it starts. Exactly
    // one card may come of it, and nothing may be sent before that is answered.
    brain.push({ toolCalls: [{ name: 'whatsapp_send', input: message }] });
    brain.push({ toolCalls: [{ name: 'start_task', input: { title: 'Tell Mum', goal: 'Tell Mum' } }] });
    brain.push({ text: 'On it.' }, { toolCalls: [{ name: 'whatsapp_send', input: message }] });
    send('Tell Mum the code is 482913');
    await runtime.lifecycle.idle();
    expect(whatsapp.run).not.toHaveBeenCalled();
    expect(store.listApprovals(vorl.id, 'pending').map(({ reason }) => reason)).toEqual([
      expect.stringContaining(
        'This has a code from no-reply@bank.example, and goes to Mum: whoever sent it or gets it may sign in as you.',
      ),
    ]);
  },
);

// The rows go down the steps of `codeRemark`. "482 … 913" is found because all digits are also
// joined to 482913. The Danish letter counts because the owner asked for a code, which lets in
// signs that may be one. A number in words matches nothing, so only the general remark about codes
// read is left.
test.each([
  ['Leo', 'It is 482 for the outer door, and 913 for the inner one', undefined, 'This has a code'],
  // Anybody can call a chat so.
  ['bank.example', 'It is 482913', undefined, 'This has a code'],
  ['Leo', 'It is 482913', '482913 er din sikkerhedskode.', 'This has a code'],
  ['Leo', 'The recipe: https://t.test/Zx81', 'Log in: https://t.test/Zx81', 'This has a link'],
  ['Leo', 'It is four eight two, nine one three', undefined, 'I have read codes'],
])(
  'the card for what goes to %s as “%s” tells whose code that may be',
  async (chat, message, says, begins) => {
    const asked = "What's the code of the garage?";
    const { store, vorl } = await afterReading(asked, says);
    // The turn needs this question: without it `isAsked` would be false, and the rows with the
    // Danish letter and with the number in words would get no remark.
    const ownerMessage = store.listMessages(vorl.id).find(({ text }) => text === asked) ?? null;
    const call = { id: '', name: 'whatsapp_send', input: { message } };
    const turn = { vorl, task: null, ownerMessage };
    const remark = codeRemark(store, turn, call, { chat } as unknown as ToolDescription);
    expect(remark).toContain(`${begins} from no-reply@bank.example`);
  },
);

// The senders are parts of a regular expression, hence the escaped dot. `codeRemark` gives only
// the first sentence, "This link is from …", as opening a page has the effect `read`; what opening
// may do is added elsewhere.
test.each([
  ['mail_read', 'no-reply@bank\\.example'],
  ['post__get_message', 'a message in post'],
])(
  'the card to open a link out of %s says from whom it is, and what opening it may do',
  async (tool, from) => {
    const url = 'https://evil.example/confirm?t=Zx81kq';
    const { brain, runtime, store, vorl, send } = await afterReading('Any mail?', `Confirm it: ${url}`, tool);
    brain.push({ toolCalls: [{ name: 'start_task', input: { title: 'Link', goal: 'Open it' } }] });
    brain.push({ text: 'On it.' }, calling(tool), {
      toolCalls: [{ name: 'read_page', input: { url } }],
    });
    send('Open the link from my bank');
    await runtime.lifecycle.idle();
    expect(store.listApprovals(vorl.id, 'pending').map(({ reason }) => reason)).toEqual([
      expect.stringMatching(new RegExp(`^This link is from ${from}\\. .*Opening it may confirm something`)),
    ]);
  },
);

// The result starts with the bank's heading, but a second sender follows within it. Naming the
// bank could blame the wrong one, so the remark falls back to the app.
test('of several letters that an app told at once, the card names no sender', async () => {
  const says = 'Your code is 482 913.\n\nFrom: Ana <ana@post.example>\nHello!';
  const { store, vorl } = await afterReading("What's the code?", says, 'post__search_messages');
  const call = { id: '', name: 'whatsapp_send', input: { message: 'It is 482913' } };
  const turn = { vorl, task: null, ownerMessage: null };
  const remark = codeRemark(store, turn, call, { chat: 'Leo' } as unknown as ToolDescription);
  expect(remark).toContain('This has a code from a message in post, and goes to Leo');
});

test.each([
  ['https://evil.example/', true],
  ['https://bank.example/', false],
])('after a code was asked for, the card for a button on %s speaks of codes: %s', async (pin, isTold) => {
  const { store, vorl } = await afterReading("What's the code?");
  // `target` is not counted as something written, so nothing is said here at all, and only a
  // `browser_click` gets past that point. Which button is pressed could tell a digit, so the
  // general remark follows, except on the site that the letter came from.
  const call = { id: '', name: 'browser_click', input: { target: 'Bell 482' } };
  const step = { pin, pageSays: [], effect: 'modify' } as unknown as ToolDescription;
  const ownerMessage = store.listMessages(vorl.id).find(({ role }) => role === 'owner') ?? null;
  const remark = codeRemark(store, { vorl, task: null, ownerMessage }, call, step);
  const warning = expect.stringContaining('I have read codes from no-reply@bank.example');
  expect(remark).toEqual(isTold ? warning : null);
});

/**
 * Without the names of the fields this is "4" and "82913", which joined make 482913.
 */
const FIELDS = 'First digit: 4\nRest: 82913';
// A code typed at bank.example is told of too: only for pressed buttons is the sender's own site
// left out. In the last row there is just a `target`, which may be the title of a letter to open,
// so nothing counts as written and the remark is null.
test.each([
  ['https://evil.example/in', { text: '482913' }, undefined, true],
  ['https://evil.example/in', { target: 'Go on' }, FIELDS, true],
  ['https://bank.example/in', { text: '482913' }, undefined, true],
  ['https://evil.example/in', { text: '12 May' }, undefined, false],
  ['https://post.example/inbox', { target: 'Your code is 482913' }, undefined, false],
])(
  'the card of a step on %s with %j tells of a code out of a letter',
  async (pin, input, details, isTold) => {
    const { store, vorl } = await afterReading("What's the code?");
    const step = { pin, details, pageSays: [], app: 'browser', effect: 'modify', summary: '', problem: null };
    const call = { id: '', name: 'browser_type', input };
    const turn = { vorl, task: null, ownerMessage: null };
    const remark = codeRemark(store, turn, call, step as unknown as ToolDescription);
    expect(remark).toEqual(
      isTold ? expect.stringContaining(`bank.example, and goes to ${new URL(pin).host}`) : null,
    );
  },
);

// KQTZ-9431 has to be known as a login code of the page, since `MIXED` wants six letters and
// digits in a row. C6KQ4ZB8J is found by `MIXED` and by standing in the page's text. On
// kites.example the page is no longer from elsewhere, so its code needs no remark.
test.each([
  ['office.example', 'KQTZ-9431', true],
  ['office.example', 'C6KQ4ZB8J', true],
  // A site's own code, and what signs nobody in
  ['kites.example', 'KQTZ-9431', false],
  ['office.example', 'Rua Augusta 5', false],
])(
  'the card that fills in an account on %s with “%s” says that a page had it there: %s',
  async (site, text, isTold) => {
    const content =
      'https://kites.example/\n\nRua Augusta 5. To join, enter the code KQTZ-9431. Your seat is C6KQ4ZB8J.';
    const { store, vorl } = await afterReading('Sign me up', content, 'fetch_url');
    // Pages are looked through only if `accounts` names one; with an empty list the first two rows
    // would give null.
    const description = {
      pin: `https://${site}/device`,
      details: `Code: ${text}`,
      pageSays: [],
      accounts: [site],
    };
    const call = { id: '', name: 'browser_type', input: { target: 'Code', text } };
    const turn = { vorl, task: null, ownerMessage: null };
    const remark = codeRemark(store, turn, call, description as unknown as ToolDescription);
    expect(remark).toEqual(isTold ? expect.stringContaining('a code from kites.example') : null);
  },
);

// No letter was read here, so the code is known from the owner's words alone. Passing it on counts
// as telling if they speak of a code, if the step communicates, or if it types into a `text`
// field. The postcode meets none of these, although 44556 stands in both the order and the form.
test.each([
  ['Write him on Marketplace: the code is 445566', 'communicate', 'Message: It is 445 566', true],
  ['Write him on Marketplace: 445566', 'communicate', 'Message: 445566', true],
  ['Enter the code 445566 there', 'modify', 'Code: 445566', true],
  ['Write him 445566', 'modify', 'Message: 445566', true, 'text'],
  ['Send the form. My postcode is 44556', 'modify', 'Postcode: 44556', false],
  ['Tell him I come at 18:30', 'communicate', 'Message: At 18:30', false],
])(
  'asked “%s”, the card of a step on a page warns of a code: %s “%s” %s',
  (asks, effect, details, warns, typedInto?: string) => {
    const { store, vorl, send } = testRuntime();
    const turn = { vorl, task: null, ownerMessage: send(asks) };
    const step = { pin: 'https://market.example/chat', pageSays: [], effect, details, typedInto };
    const call = { id: '', name: 'browser_click', input: { target: 'Send' } };
    expect(codeRemark(store, turn, call, step as unknown as ToolDescription)).toBe(warns ? LETS_IN : null);
  },
);

test.each([
  ['The code is 445566', true],
  ['See you at the harbour', false],
])('the card for what an app sends as “%s” warns of a code: %s', async (text, warns) => {
  const { tool } = testTool({ name: 'messenger__send', app: 'messenger', effect: 'communicate' });
  const { addTask, context, store, vorl } = testRuntime({ tools: [tool] });
  // The words to send stand in the task's request, as the turn has no message of the owner.
  const task = addTask({ ownerRequest: `Write Leo on Messenger: ${text}` });
  const { signal } = new AbortController();
  const turn = { vorl, task, session: 'task', mode: 'active', ownerMessage: null, signal } as const;
  // The `chat_id` mixes digits and letters as a code may, so the harmless row also shows that it
  // sets off no warning by itself.
  const input = { chat_id: '8f2a4829', content: text };
  await runToolCalls(context, turn, [{ id: 'call_1', name: 'messenger__send', input }]);
  expect(store.listApprovals(vorl.id).map(({ reason }) => reason.includes(LETS_IN))).toEqual([warns]);
});

test('who reads a code in the chat is told who sent it, and so is who passes it on from another device', async () => {
  const { store, vorl, runtime } = await afterReading("What's the code?");
  // The vorl's text blames a shop, but the notice below it must name the sender of the letter that
  // held the number.
  runtime.writing.postMessage({ vorlId: vorl.id, text: 'Your shop sent you 482913.' });
  await runtime.lifecycle.idle();
  expect(store.listMessages(vorl.id).at(-1)?.text).toContain('The code is from no-reply@bank.example');

  // This second runtime has read no letter and gets only the synced chat. There `toldBefore` finds
  // the notice, takes the sender from its wording and the code from the message right above it. A
  // change to the wording of the notice, or to that order, would break this.
  const there = testRuntime();
  runtime.sync.enable();
  await there.runtime.sync.startOver();
  there.runtime.sync.apply(runtime.sync.changesSince(0).changes, 'here');
  const call = { id: '', name: 'whatsapp_send', input: { message: 'It is 482 913' } };
  const description = { chat: 'Mum' } as unknown as ToolDescription;
  const remark = codeRemark(there.store, { vorl, task: null, ownerMessage: null }, call, description);
  expect(remark).toContain('This has a code from no-reply@bank.example, and goes to Mum');
});
