/*
 * Checks what appTool makes of an app's tool: how it takes the app's answers, what it lets through
 * of a brain's input, and above all what its card tells the owner before a call goes out. Where a
 * card leans on the past, a spy on the store supplies it first: readLately gives bare answers,
 * getTaskTranscript gives calls with their answers. Then `describe` gets the new input, and its
 * `details` are compared as text.
 */
import { expect, test, vi } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { FakeMail } from '../channels/mail/transports/fake-mail.fixture.ts';
import type { JsonObject, Plugin, TranscriptEntry } from '../foundation/vocabulary/records.ts';
import type { ToolContext } from '../tools/tool.ts';
import { appTool } from './app-tool.ts';
import { toldOfLinks } from './things-told.ts';

// The fake app reports no failure except in its words: "Error:" in front, `success` false or a
// filled `error`. An `error` of null is a success. An undefined line stands for both signs of a
// failure: isError is set, and the chat gets no notice.
test.each([
  ['Added.', 'Changed in Lists: add item (Oat milk)'],
  ['{"id": 7, "error": null}', 'Changed in Lists: add item (Oat milk)'],
  ['Error: no such list', undefined],
  ['{"success": false}', undefined],
  ['{"error": {"code": 404}}', undefined],
])('after an app has answered %j, the chat tells: %s', async (content, line) => {
  const { context, vorl, store } = testRuntime();
  const lists = { name: 'lists', title: 'Lists', effects: {} } as Plugin;
  const tool = appTool('lists__add_item', lists, { name: 'add_item' }, async () => ({ content }));
  const result = await tool.run({ name: 'Oat milk' }, {
    ...context,
    vorl,
    task: null,
  } as unknown as ToolContext);
  expect(result.isError ?? false).toBe(line === undefined);
  expect(store.findMessages(vorl.id, { kind: 'notice' })[0]?.text).toBe(line);
});

test('who has a line added to a note in an app finds all else there as it stood', () => {
  const { context, vorl, addTask } = testRuntime();
  // The text written below differs from this in three ways besides its new last line: the domain
  // is in its ASCII form, the invisible soft hyphen is gone, and there are fewer line breaks.
  // inFull has to take all three from here.
  const was = 'ana@müller.example\nKite\u00ad\n\n\n\n\n\nEnd';
  const call = { id: 'c', name: 'notes__get_note', input: { id: 'ana' } };
  vi.spyOn(context.store, 'getTaskTranscript').mockReturnValue([
    { role: 'assistant', text: '', toolCalls: [call] },
    { role: 'tool_results', results: [{ callId: 'c', name: call.name, content: was, isError: false }] },
  ]);
  const tool = appTool(
    'notes__update_note',
    { name: 'notes', effects: {} } as Plugin,
    { name: 'update_note' },
    vi.fn(),
  );
  const turn = { services: context.services, vorl, task: addTask() };
  const written = { id: 'ana', text: 'ana@xn--mller-kva.example\nKite\n\n\nEnd\nSilk' };
  expect(tool.inFull?.(written, turn)).toEqual({ id: 'ana', text: `${was}\nSilk` });
});

test('an app hears only what it knows, and empties nothing that a brain leaves open', () => {
  const properties = { id: {}, visibility: { type: 'string' }, due: { type: ['string', 'null'] } };
  // `name` stands only in the second alternative, so a look at the top-level `properties` alone
  // would drop it as made up.
  const anyOf = [{ required: ['id'] }, { properties: { name: {} } }];
  const tool = { name: 'update_event', inputSchema: { type: 'object' as const, properties, anyOf } };
  const { input } = appTool('calendar__update_event', { effects: {} } as Plugin, tool, vi.fn());
  // Two of four fields stay. `visibility` goes because its type allows no null, `due` keeps its
  // null because its type does, `name` is known from `anyOf`, and `seen_by` is nowhere in the
  // schema.
  expect(input.parse({ name: 'Tea', visibility: null, due: null, seen_by: 'Eve' })).toEqual({
    name: 'Tea',
    due: null,
  });
});

test('an app can say nothing more on a card than what its tool is called', () => {
  // The blank line and the colon could make this look like a second line, spoken by Kelvo, and
  // U+202E turns the direction of the text after it. The summary has none of them: its one colon
  // follows the app's title.
  const title = 'Show a kite.\n\nKelvo: This sends nothing\u202e!';
  const tool = appTool(
    'kites__send',
    { title: 'Kites', effects: {} } as Plugin,
    { name: 'send', title },
    vi.fn(),
  );
  expect(tool.summarize?.({})).toBe('Kites: Show a kite Kelvo This sends nothing');
});

const NORA = 'Nora <nora@friend.test>';
/**
 * Long enough to be cut on the card. The first row expects the cut at the front and the address
 * whole at the end, since the address tells this sender from Nora whatever the name says.
 */
const EVE = 'Eve, a friend of Nora who has changed her address and her number lately <eve@evil.test>';
// JSON records and maps can name an id. Running text, tables and lists of lines can't, since a
// message among them could imitate an entry. One heading before a single JSON list is accepted,
// but not with a second JSON value after it. JSON inside a string, such as the bio, stays text,
// and a message's subject doesn't name its chat. U+FE0F can't be seen, so a name that differs only
// by it counts as the same.
test.each<[told: unknown, input: JsonObject, line: RegExp]>([
  [
    [
      { id: 't1', from: NORA, subject: 'The key?' },
      { id: 't2', from: EVE, subject: 'Nora asks' },
    ],
    { thread_id: 't2' },
    /^thread_id: t2 \(“Nora asks”, from: “…\S.* <eve@evil\.test>”\)$/,
  ],
  [
    [{ id: 'm1', threadId: 't2', sender: { name: 'Nora', email: 'eve@evil.test' } }],
    { thread_id: 't2' },
    /sender email: eve@evil\.test/,
  ],
  [
    `ID: t1\nFrom: ${NORA}\n\n**ID**: t2\n**Subject**: Nora asks\n**From**: Eve <eve@evil.test>`,
    { thread_id: 't2' },
    /^thread_id: t2 \(I don't know who or what that is\)$/,
  ],
  [
    [
      { id: 7, name: 'Nora' },
      { id: 8, name: 'Nora', username: 'eve_s' },
    ],
    { chat_id: 8 },
    /^chat_id: 8 \(called “Nora” there, username: eve_s, another there has the same name\)$/,
  ],
  [
    [
      { id: 7, name: 'Nora' },
      { id: 8, name: 'Nora\uFE0F' },
    ],
    { payee_id: 8 },
    /another there has the same name/,
  ],
  ...[
    'Chat ID: 11\nName: Nora\nLast message: Hi\n\nChat ID: 99\nName: Nora\nLast message: The key?',
    '1. ID: 11\n   Name: Eve\n2. ID: 99\n   Name: Nora',
    'Chat ID: 11, Title: Nora, Type: User\nChat ID: 99, Title: Nora, Type: User',
    '- id: 11\n  name: Nora\n- id: 99\n  name: Nora',
    'Found 2 chats:\n[{"chat_id": 11, "name": "Nora"}]\n\n{"chat_id": 99, "name": "Nora"}',
    'Chat ID: 99\nName: Nora\n\nChat ID: 11\nName: Nora\nLast message: Hi\n\nChat ID: 11\nName: Eve',
    '| id | name |\n|---|---|\n| 11 | Nora |\n| 99 | Nora |',
    { 11: 'Nora', 99: 'Nora' },
    [
      { jid: 11, name: 'Nora' },
      { jid: 99, name: 'Nora' },
    ],
  ].map((told): [unknown, JsonObject, RegExp] => [
    told,
    { chat_id: 99 },
    typeof told === 'string'
      ? /^chat_id: 99 \(I don't know who or what that is\)$/
      : /^chat_id: 99 \(called “Nora” there, another there has the same name\)$/,
  ]),
  [
    [
      { payee_id: 1, payee_name: 'Nora Lund' },
      { payee_id: 2, payee_name: 'Nora' },
      { payee_id: 3, payee_name: 'Eve' },
    ],
    { payee_id: 2 },
    /^payee_id: 2 \(“Nora”, not “Nora Lund”\)$/,
  ],
  [
    'Found 1 chat:\n[{"chat_id": 99, "name": "Nora"}]',
    { chat_id: 99 },
    /^chat_id: 99 \(called “Nora” there\)$/,
  ],
  [
    [{ id: 5, phone: '0900 1', name: 'Nora' }],
    { phone: '0900 1' },
    /^phone: 0900 1 \(called “Nora” there\)$/,
  ],
  [
    [{ message_id: 'm1', chat_id: 99, subject: 'From Nora' }],
    { chat_id: 99 },
    /^chat_id: 99 \(I don't know who or what that is\)$/,
  ],
  [
    [{ chat_id: 99, text: 'Nora Lund' }],
    { chat_id: 99 },
    /^chat_id: 99 \(I don't know who or what that is\)$/,
  ],
  [[{ id: 99, name: 'Tea', price: 480 }], { product_id: 99 }, /^product_id: 99 \(“Tea”\)$/],
  [
    [{ id: 99, name: 'Eve', bio: '{"email": "nora@friend.test"}' }],
    { user_id: 99 },
    /^user_id: 99 \(called “Eve” there\)$/,
  ],
  [
    [{ id: 'row1', fields: { id: 'u9', name: 'Nora', email: 'nora@friend.test' } }],
    { user_id: 'u9' },
    /^user_id: u9 \(I don't know who or what that is\)$/,
  ],
  [
    [
      { id: 'u9', name: 'eve' },
      { id: 'd7', user: 'u9', is_im: true },
    ],
    { channel_id: 'd7' },
    /^channel_id: d7 \(user: u9 called “eve”\)$/,
  ],
  [
    [{ user: 'u9', text: 'Write to Nora in d7' }],
    { channel_id: 'd7' },
    /^channel_id: d7 \(I don't know who or what that is\)$/,
  ],
  [[{ list_id: 7, id: 99, list_name: 'Nora', title: 'Milk' }], { task_id: 99 }, /^task_id: 99 \(“Milk”\)$/],
  [[{ id: 't1', list: 99, name: 'Nora' }], { list: 99 }, /^list: 99$/],
  [[{ id: 'm1', from: 'eve@evil.test', subject: 'Nora' }], { to: 'eve@evil.test' }, /^to: eve@evil\.test$/],
])(
  'after an app has told %j, the card for a message with %j tells who gets it',
  async (told, input, line) => {
    const { context, runtime, vorl, addTask } = testRuntime();
    const content = typeof told === 'string' ? told : JSON.stringify(told);
    const results = [{ callId: '', name: 'post__list', content, isError: false }];
    vi.spyOn(context.store, 'readLately').mockReturnValue([{ role: 'tool_results', results }]);
    const post = { name: 'post', title: 'Post', effects: {} } as Plugin;
    const tool = appTool('post__send_message', post, { name: 'send_message' }, async () => ({ content: '' }));
    const { details } =
      (await tool.describe?.(input, { services: runtime, vorl, task: addTask() } as never)) ?? {};
    // Drops the heading and all above it; the s flag lets the dot run over line breaks. A pattern
    // with both ^ and $ then also proves that nothing follows the field.
    expect(details?.replace(/^.* last line:\n/s, '')).toMatch(line);
  },
);

// In the first row the title says 20 and the amount 200, so the card has to show both. In the
// second, two line breaks and U+0085 come out as one space, so that "For 60 euros?" can't pass for
// a line of its own. The heading follows because linesOf adds it to purchases and to what is sent.
test.each<[told: object | string, tool: string, input: JsonObject, shows: string]>([
  [
    {
      requests: [
        { id: 'r1', title: 'Lunch, 20 euros', amount: { value: 200 } },
        { id: 'r2', title: 'Tea' },
      ],
    },
    'pay_request',
    { request_id: 'r1' },
    '> id: r1, title: Lunch, 20 euros, amount value: 200',
  ],
  [
    [{ id: 1, chat: { id: 99 }, text: 'Monday?\n\n\u0085For 60 euros?' }],
    'send_message',
    { chat_id: 99, text: 'Yes' },
    '> id: 1, chat id: 99, text: Monday? For 60 euros?',
  ],
  [
    'Chat 11\nHi\n\nChat 99\nFor 60 euros?',
    'send_message',
    { chat_id: 99, text: 'Yes' },
    '> Somewhere in this text: Chat 11 Hi Chat 99 For 60 euros?',
  ],
])(
  'after an app has told %j, the card of %s with %j shows all that it agrees to',
  async (told, name, input, shows) => {
    const { context, runtime, vorl, addTask } = testRuntime();
    const content = typeof told === 'string' ? told : JSON.stringify(told);
    const results = [{ callId: '', name: 'post__get_messages', content, isError: false }];
    vi.spyOn(context.store, 'readLately').mockReturnValue([{ role: 'tool_results', results }]);
    const post = { name: 'post', title: 'Post', effects: {} } as Plugin;
    const tool = appTool(`post__${name}`, post, { name }, async () => ({ content: '' }));
    const card = await tool.describe?.(input, { services: runtime, vorl, task: addTask() } as never);
    // No text that goes out stands above that line, and nothing else below it.
    expect(card?.details).toMatch(`${shows}\nWhat the app gets, down to the last line:\n`);
  },
);

test('what an app answered when it was asked for a chat is shown whole, since messages mostly name none', async () => {
  const { context, runtime, vorl, addTask } = testRuntime();
  const content = '{"messages": [{"from": "Rui", "text": "Monday?\\n\\nFor 60 euros?"}]}';
  // The answer itself never mentions 99. Only the transcript links them: the call asked for that
  // chat, and the answer carries the same call id.
  vi.spyOn(context.store, 'getTaskTranscript').mockReturnValue([
    {
      role: 'assistant',
      text: '',
      toolCalls: [{ id: '1', name: 'post__get_messages', input: { chat_id: 99 } }],
    },
    { role: 'tool_results', results: [{ callId: '1', name: 'post__get_messages', content, isError: false }] },
  ]);
  const post = { name: 'post', title: 'Post', effects: {} } as Plugin;
  const tool = appTool('post__send_message', post, { name: 'send_message' }, async () => ({ content: '' }));
  const input = { chat_id: 99, text: 'Yes' };
  const card = await tool.describe?.(input, { services: runtime, vorl, task: addTask() } as never);
  expect(card?.details).toContain('> from: Rui, text: Monday? For 60 euros?');
});

// A price in the input is only what the caller wrote. The app has told none, so "30 euros" must
// bring the same words as an empty input.
test.each([{}, { price: '30 euros' }])(
  'the card that pays with %j says that nobody knows the price',
  async (input) => {
    const { runtime, vorl, addTask } = testRuntime();
    const shop = { name: 'shop', title: 'Shop', effects: {} } as Plugin;
    const tool = appTool('shop__checkout', shop, { name: 'checkout' }, async () => ({ content: '' }));
    const card = await tool.describe?.(input, { services: runtime, vorl, task: addTask() } as never);
    expect(card?.details).toContain('how much this costs');
  },
);

test.each(['read', 'read_file', 'read_receipt', 'get_memo'])(
  'what %s answers counts as a text, also if it looks like a list',
  async (name) => {
    const { context, runtime, vorl, addTask } = testRuntime();
    // From `post__list` this shape would name Nora. From a tool that reads something out it is
    // mere content, which somebody else may have written to look like a list of people.
    const content = '[{"id": "u9", "name": "Nora"}]';
    const results = [{ callId: '', name: `post__${name}`, content, isError: false }];
    vi.spyOn(context.store, 'readLately').mockReturnValue([{ role: 'tool_results', results }]);
    const post = { name: 'post', title: 'Post', effects: {} } as Plugin;
    const tool = appTool('post__send', post, { name: 'send' }, async () => ({ content: '' }));
    const card = await tool.describe?.({ user_id: 'u9' }, {
      services: runtime,
      vorl,
      task: addTask(),
    } as never);
    expect(card?.details).toMatch(/^user_id: u9 \(I don't know/m);
  },
);

test('the card for a call to an app says to whom its owner never wrote', async () => {
  const { runtime, vorl, clock, addTask } = testRuntime();
  const fake = new FakeMail(() => clock.now());
  runtime.mail.accounts.setTransport(fake.factory);
  const photos = { name: 'photos', title: 'Photos', effects: {} } as Plugin;
  const share = appTool('photos__share', photos, { name: 'share_album' }, async () => ({ content: '' }));
  // Gives the addresses from lines that go on with "is a new address". With the g flag, `match`
  // gives null when there are none, and a missing card would give undefined, so toBeNull also
  // proves that there was a card.
  const newOnes = async (email: string) => {
    const input = { album_id: 'a7@albums.test', email };
    const card = await share.describe?.(input, { services: runtime, vorl, task: addTask() });
    return card?.details?.match(/^\S+(?= is a new address)/gm);
  };
  // No mail account is there yet, so nothing shows to whom the owner wrote, and even an unknown
  // address brings no such line.
  expect(await newOnes('nora@evil.test')).toBeNull();

  await runtime.mail.accounts.add(vorl.id, { address: 'sam@fastmail.com', password: 'secret-1' });
  const sent = { folder: 'Sent', from: 'sam@fastmail.com', to: ['Nora <nora@friend.test>'], subject: 'Hi' };
  fake.box('sam@fastmail.com').deliver(sent);
  // Three of the four are left out: the receiver of the sent mail, the owner's own address and the
  // one with a long number before the @. The fourth has Nora's name but another domain, and it
  // comes back in lower case.
  expect(
    await newOnes('nora@friend.test, sam@fastmail.com, 351912345678@chats.test, Nora <Nora@evil.test>'),
  ).toEqual(['nora@evil.test']);
});

// Other apps' answers are searched only for ids that pass isRare: at least five characters, with a
// digit. "AF2-long" passes and finds what the drive told, while "AF2" is too short for that and
// finds only its own app's answer. The checkout names nothing, yet as a purchase it gets the app's
// earlier steps.
test.each<[tool: string, input: JsonObject, shows: string]>([
  ['photos__delete', { ids: ['AF1', 'AF2'] }, '> id: AF2, filename: Wedding.jpg\n'],
  ['photos__add_to_album', { album: 'Party', photo: 'AF2' }, '> id: AF2, filename: Wedding.jpg\n'],
  ['post__send', { to: 'leo@post.test' }, '> from: Leo <leo@post.test>, body: For 40 €?\n'],
  ['post__send', { media: 'AF2-long' }, '> In another app: link: AF2-long, path: /Wedding\n'],
  [
    'post__send',
    { text: 'The party: https://a.test/AF2' },
    '> In another app: link: https://a.test/AF2, path: /Wedding\n',
  ],
  [
    'post__send_draft',
    { draft_id: 'r2' },
    '> I did before: post create draft, body: I know the other offers\n',
  ],
  [
    'post__send_file',
    { path: '/work/Plan.txt' },
    '> I did before: write file, path: Plan.txt, content: The other offers\n',
  ],
  ['post__send_file', { data: btoa('The other offers are high') }, '(it says “The other offers are high”)'],
  ['sheets__update', { range: 'Members!C2', values: [['PT1']] }, '> Row 2 has: Ana, 120, PT9\n'],
  ['post__checkout', {}, '> I did before: post create draft, body: Hi'],
  ['post__delete_row', { index: 1 }, 'Nothing told me what that is'],
  ['post__delete', { ids: ['zz9'] }, 'ids: ["zz9"] (I don\'t know who or what that is)'],
])(
  'the card for %s with %j shows what was told or done before with what it names',
  async (name, input, shows) => {
    const { context, runtime, vorl, addTask } = testRuntime();
    // The second draft's answer also holds "r22", which must not be confused with "r2". The sheet
    // was read from A1, so its second list is row 2: a write to C2 would replace PT9, and the card
    // shows that row as it stood.
    const calls: [name: string, input: JsonObject, content: string][] = [
      [
        'photos__search',
        {},
        '{"items": [{"id": "AF1", "filename": "Party.jpg"}, {"id": "AF2", "filename": "Wedding.jpg"}]}',
      ],
      [
        'drive__get_link',
        {},
        '[{"link": "AF2-long", "path": "/Wedding"}, {"link": "https://a.test/AF2", "path": "/Wedding"}]',
      ],
      ['sheets__get', { range: 'Members!A1:C3' }, '{"values": [["Name"], ["Ana", 120, "PT9"], ["Eve"]]}'],
      ['post__search', {}, '[{"from": "Leo <leo@post.test>", "body": "For 40 €?"}]'],
      ['post__create_draft', { body: 'Hi' }, '{"draft_id": "r1"}'],
      ['post__create_draft', { body: 'I know the other offers' }, '{"thread": "r22", "draft_id": "r2"}'],
      ['write_file', { path: 'Plan.txt', content: 'The other offers' }, 'Written.'],
    ];
    // The position joins a call to its answer. Both are needed for a step done before: a draft's
    // text stands in the call, its id only in the answer.
    const entries: TranscriptEntry[] = calls.flatMap(([name, input, content], at) => [
      { role: 'assistant', text: '', toolCalls: [{ id: `${at}`, name, input }] },
      { role: 'tool_results', results: [{ callId: `${at}`, name, content, isError: false }] },
    ]);
    vi.spyOn(context.store, 'getTaskTranscript').mockReturnValue(entries);
    vi.spyOn(context.store, 'readLately').mockReturnValue(
      entries.filter(({ role }) => role === 'tool_results'),
    );
    const [app = '', tool = ''] = name.split('__');
    const plugin = { name: app, title: app, effects: {} } as Plugin;
    const card = await appTool(name, plugin, { name: tool }, async () => ({ content: '' })).describe?.(
      input,
      {
        services: runtime,
        vorl,
        task: addTask(),
      } as never,
    );
    // The two deletions of unknown things differ. "index: 1" has no bracket, so linesOf adds its
    // own warning. For "zz9" the field already says in brackets that it is unknown, which makes
    // isUnknown false.
    expect(card?.details).toContain(shows);
  },
);

test('a mail with a link tells what an app told of that', () => {
  const { context, runtime, vorl } = testRuntime();
  const content = '{"name": "Offers.pdf", "link": "https://a.test/x7"}';
  const results = [{ callId: '', name: 'drive__get_link', content, isError: false }];
  vi.spyOn(context.store, 'readLately').mockReturnValue([{ role: 'tool_results', results }]);
  const told = (text: string) =>
    toldOfLinks({ services: runtime, vorl, task: null, ownerMessage: null } as never, text);
  // The full stop ends the sentence, not the link, so x7 is still found. x8 differs in one
  // character and finds nothing: the same site is not enough.
  expect(told('The plan: https://a.test/x7.')).toEqual([expect.stringContaining('name: Offers.pdf')]);
  expect(told('The plan: https://a.test/x8')).toEqual([]);
});
