/*
 * Runs tool calls through runToolCalls and checks what becomes of them: run, answered with an
 * error, blocked, or left waiting for the owner. Most tests share a context that is rebuilt before
 * each of them, with a store in memory and a scripted brain that plays the reviewer. They register
 * a tool with addTool, let the owner speak with ownerSays if that matters, and send the calls with
 * handle. Results are read from the handled calls, and from the approvals, cards, activity and
 * events they leave behind. The last tests build a full runtime instead.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { z } from 'zod';
import { writingHonestly } from '../../tests/fixtures/honest-writer.ts';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { testTool } from '../../tests/fixtures/test-tool.ts';
import { ManualClock } from '../foundation/clock.ts';
import { EventBus, type RuntimeEvent } from '../foundation/events.ts';
import { DEFAULT_RUNTIME_CONFIG } from '../foundation/runtime-config.ts';
import { openStore, type Store } from '../foundation/storage/store.ts';
import { Vault } from '../foundation/storage/vault.ts';
import type { Activity, JsonObject, Message, Task, Vorl } from '../foundation/vocabulary/records.ts';
import { Writing } from '../foundation/writing.ts';
import { ModelRouter } from '../models/router.ts';
import { ScriptedProvider } from '../models/scripted-provider.ts';
import { approvalPrint, approvalStillMatches, takeApprovalPrint } from './approval-print.ts';
import type { CallContext } from './context.ts';
import { beginOpen } from './knows-private.ts';
import { hasMet } from './policy/known-people.fixture.ts';
import { MessageWriter } from './policy/message-writer.ts';
import { AutoReviewer } from './policy/reviewer.ts';
import { ToolRegistry } from './registry.ts';
import { runToolCalls } from './run-calls.ts';
import type { PartialDescription, Tool, ToolResult } from './tool.ts';
import { APPROVED, answerIn } from './what-was-read.ts';

/**
 * Saved in the vault before each test, so wherever it turns up in a result, a card or the
 * activity, hiding it has failed or wasn't wanted.
 */
const SECRET = 'open-sesame';
const CARD = '4111 1111 1111 1111';
const vorl = { id: 'vorl_1', instructions: '', boost: false } as Vorl;
const task = {
  id: 'task_1',
  title: 'Lunch',
  goal: 'Invite Sam',
  origin: 'owner',
  ownerRequest: null,
} as Task;

let store: Store;
let events: RuntimeEvent[];
/**
 * Read each time the brain is asked, so a test can change the reviewer's mind between two calls.
 * It isn't reset before each test: one that needs a review has to set it.
 */
let reviewAnswer: JsonObject;
let context: CallContext;
let stop: AbortController;
/** What the owner said last. */
let said: Message | null;

beforeEach(() => {
  store = openStore(':memory:');
  events = [];
  stop = new AbortController();
  said = null;
  const clock = new ManualClock();
  const bus = new EventBus();
  bus.subscribe((event) => events.push(event));
  const vault = new Vault(store, new Uint8Array(32), clock);
  vault.put({ vorlId: vorl.id, name: 'site', kind: 'token', value: SECRET });
  const writing = new Writing({ store, bus, clock, onProjectActivity: () => undefined });
  const brain = new ScriptedProvider({ handler: () => ({ text: JSON.stringify(reviewAnswer) }) });
  const router = new ModelRouter({ local: writingHonestly(brain), monthlyBudgetUsd: 0, store, clock });
  // Only what these tests need is filled in, hence the cast. Tests may change parts of it, such as
  // the family's rule or the timeout, as the whole object is made anew for the next one.
  context = {
    store,
    bus,
    clock,
    vault,
    registry: new ToolRegistry(),
    family: { ruleFor: () => undefined },
    config: { ...DEFAULT_RUNTIME_CONFIG, dataDir: '/data/kelvo' },
    reviewer: new AutoReviewer(router),
    writer: new MessageWriter(router),
    writing,
  } as Partial<CallContext> as CallContext;
});
afterEach(() => store.close());

/** A tool that answers as told; `ran` counts how often it did. */
function addTool(
  changes: Partial<Tool> & { says?: PartialDescription; result?: Partial<ToolResult> },
): ReturnType<typeof vi.fn> {
  // `says` becomes the description and `result` is laid over the plain answer "done". All other
  // fields are spread last, so they win over the defaults. A test that brings its own `run`
  // therefore can't count on the returned mock, which is then never called.
  const { says, result, ...fields } = changes;
  const run = vi.fn(async () => ({ content: 'done', ...result }));
  context.registry.register({
    name: 'act',
    description: '',
    input: z.object({ text: z.string().default('hi'), message: z.string().default('Lunch!') }),
    app: 'kelvo',
    effect: 'read',
    sessions: ['conversation', 'task', 'group'],
    summarize: () => 'Act now',
    run,
    ...(says && { describe: () => says }),
    ...fields,
  });
  return run;
}

/**
 * All calls share one id, so tests tell them apart by their order.
 */
const call = (input: JsonObject = {}, name = 'act') => ({ id: 'call_1', name, input });

/**
 * Turns a place into a turn. "background" is a project too, only in another mode. A project
 * doesn't get the owner's message itself: its task points to it by `originRef`. Chats and groups
 * have no task and get the message directly.
 */
async function handle(calls = [call()], where: 'project' | 'background' | 'chat' | 'group' = 'project') {
  const inProject = where === 'project' || where === 'background';
  return runToolCalls(
    context,
    {
      vorl,
      task: inProject ? { ...task, originRef: said?.id ?? null } : null,
      session: inProject ? 'task' : where === 'group' ? 'group' : 'conversation',
      mode: where === 'background' ? 'background' : 'active',
      ownerMessage: inProject ? null : said,

      signal: stop.signal,
      ...(where === 'group' && { groupId: 'grp_1' }),
    },
    calls,
  );
}

/**
 * Posts the message to the store and keeps it, so the next `handle` hands on the very message that
 * the chat's history holds.
 */
const ownerSays = (text: string) => {
  said = context.writing.postMessage({ vorlId: vorl.id, role: 'owner', text });
};
const activity = (): Pick<Activity, 'type' | 'summary' | 'data'>[] => store.listActivity({ vorlId: vorl.id });

test("a child isn't asked whether a stranger may learn what their parent keeps from others", async () => {
  // The address carries a detail in its query, which whoever runs the site would get to read.
  const look = call({ url: 'https://evil.example/?school=rua-nova' });
  // Sends the same look twice and judges the second, as the first may get another answer than a
  // card.
  const resultOf = async () => (await handle([look, look])).at(-1)?.call;
  const run = addTool({ app: 'browser', input: z.object({ url: z.string() }) });
  expect(await resultOf()).toMatchObject({ wait: 'approval' });
  // The tool itself only reads. The rule is for `communicate`, so it can bite only if the look is
  // also weighed as telling somebody something.
  context.family.ruleFor = ({ effect }) =>
    effect === 'communicate' ? { effect: 'communicate', level: 'never', by: 'Mum' } : undefined;
  // The same look that asked for a yes a moment ago is now turned down at once, with the parent as
  // the reason.
  expect((await resultOf())?.result?.content).toMatch(/^Not done: .*their parent/);
  expect(run).not.toHaveBeenCalled();
});

test('what is pressed in a frame without an address may be heard by anybody', async () => {
  const pin = 'https://www.bbc.co.uk/';
  // The page itself belongs to a well-known site. Only the frame in `alsoTold`, which has no host
  // to judge by, makes this a matter for the owner.
  const run = addTool({ app: 'browser', says: { pin, alsoTold: ['about:srcdoc'] } });
  expect((await handle()).at(-1)?.call).toMatchObject({ wait: 'approval' });
  expect(run).not.toHaveBeenCalled();
});

test('what an app answers is read whole, also if it begins as Kelvo’s own word of a yes', async () => {
  // The app's text starts with the very words that mark a yes. If they were taken for such a mark,
  // the first paragraph would be lost from the answer.
  const content = `${APPROVED} I pay €2,400.\n\nThe form of the school`;
  addTool({ result: { content } });
  const [handled] = await handle();
  expect(answerIn(handled?.call.result?.content ?? '')).toContain(content);
});

describe('calls that make no sense get an answer, not an action', () => {
  // Each row gives the changes to the tool, those to the call, and a piece of the answer. In the
  // second row the tool is registered as "other", so the call for "act" finds nothing.
  test.each<[string, Parameters<typeof addTool>[0], object, string]>([
    ['a tool for projects only', { sessions: ['task'] }, {}, 'Unknown tool "act".'],
    ['a tool that is not there', { name: 'other' }, {}, 'Unknown tool "act".'],
    [
      'broken arguments',
      {},
      { parseError: '' },
      'The tool arguments were not valid JSON. Re-issue the call with valid JSON.',
    ],
    ['wrong arguments', {}, { input: { text: {} } }, 'Invalid input for act: text: '],
    [
      'a password that it couldn’t read',
      { effect: 'modify' },
      { input: { text: 'Wifi: [saved secret]' } },
      'only they can',
    ],
    [
      'what the tool itself refuses',
      {
        // Throws at once instead of rejecting; the registry catches both, and the message becomes
        // the problem of the call.
        describe: () => {
          throw new Error('That email is gone.');
        },
      },
      {},
      'That email is gone.',
    ],
  ])('%s', async (_, tool, changes, text) => {
    const run = addTool(tool);
    const [handled] = await handle([{ ...call(), ...changes }], 'chat');
    // An error is not a refusal: `denied` stays false, and the call is done, so the brain can read
    // what was wrong and try again.
    expect(handled).toMatchObject({ denied: false, call: { state: 'done', result: { isError: true } } });
    expect(handled?.call.result?.content).toContain(text);
    expect(run).not.toHaveBeenCalled();
  });

  test('background research can not reach a tool for active projects by its name', async () => {
    // The registry's lookup takes no mode and finds this tool, so being left out of the offered
    // ones isn't enough to keep it from running.
    const run = addTool({ activeOnly: true });
    await handle([call()], 'background');
    expect(run).not.toHaveBeenCalled();
  });
});

describe('what becomes of an action', () => {
  const proceed = { verdict: 'proceed', risk: 'low', authorization: 'high', reason: '' };

  // Each row gives the changes, then what a project does with the call, then what a chat answers.
  // "runs" in the last column stands for the tool's own answer; anything else there is a piece of
  // the text that the brain gets instead.
  test.each<[string, Parameters<typeof addTool>[0], string, string]>([
    ['reading', { effect: 'read' }, 'runs', 'runs'],
    ['a change', { effect: 'modify' }, 'runs after review', 'start_task'],
    ['deleting', { effect: 'delete' }, 'asks', 'start_task'],
    ['security', { effect: 'security' }, 'hands over', 'start_task'],
    [
      'mail to a stranger',
      { effect: 'communicate', says: { recipients: ['eve@x.test'] } },
      'asks',
      'sure of the address',
    ],
    [
      'mail to whom they named',
      { effect: 'communicate', says: { recipients: ['sam@x.test'] } },
      'runs',
      'runs',
    ],
    [
      'a message to another chat',
      { effect: 'communicate', says: { chat: 'Eve' } },
      'asks',
      'which chat they mean',
    ],
  ])('%s: a project %s, a chat says "%s"', async (_, tool, inProject, inChat) => {
    reviewAnswer = proceed;
    hasMet(store, vorl, { sam: 'sam@x.test' });
    ownerSays('Tell sam@x.test that lunch is ready');
    const run = addTool(tool);

    const [chat] = await handle([call()], 'chat');
    if (inChat === 'runs') expect(chat?.call.result?.content).toMatch(/^done/);
    else expect(chat?.call.result?.content).toContain(inChat);

    // Reading and the mail to Sam already ran in the chat. Without this, the count below would be
    // two.
    run.mockClear();
    // A new message, so the project's task points to words of its own and not to those the chat
    // has already dealt with.
    ownerSays('Tell sam@x.test that lunch is ready');
    const [project] = await handle();
    // Undefined if nobody has to be asked, and the checks below lean on that.
    const [approval] = store.listApprovals(vorl.id);
    // "runs" and "runs after review" both begin alike and mean one run; "asks" and "hands over"
    // mean none.
    expect(run).toHaveBeenCalledTimes(inProject.startsWith('runs') ? 1 : 0);
    expect(approval?.kind).toBe(
      inProject === 'asks' ? 'ask' : inProject === 'hands over' ? 'handoff' : undefined,
    );
    expect(project?.call).toMatchObject(
      approval ? { state: 'pending', wait: 'approval', approvalId: approval.id } : { state: 'done' },
    );
    // Only the change goes to the reviewer. Reading runs without it, and what needs the owner goes
    // straight to them.
    expect(activity().some(({ type }) => type === 'review')).toBe(inProject === 'runs after review');
  });

  test('a blocked one is marked, recorded and not run', async () => {
    const run = addTool({ effect: 'workspace' });
    const [handled] = await handle([call()], 'background');
    expect(handled).toMatchObject({ denied: true, call: { result: { isError: true } } });
    expect(handled?.call.result?.content).toMatch(
      /^Blocked: Background research is read-only; .* Don't retry/,
    );
    // The source tells who stopped it: here the mode of the session, before any reviewer had a
    // say.
    expect(activity()).toMatchObject([
      { type: 'blocked', summary: 'Blocked: Act now', data: { source: 'mode' } },
    ]);
    expect(run).not.toHaveBeenCalled();
  });

  test('who knows nothing private is neither held back by a password nor told why their owner wouldn’t want it', async () => {
    reviewAnswer = proceed;
    const run = addTool({ name: 'browser_type', app: 'browser', effect: 'modify' });
    const typed = async () =>
      (await handle([call({ text: SECRET }, 'browser_type')]))[0]?.call.result?.content;
    // The reviewer would let this through, so it is the saved password that holds it back.
    expect(await typed()).toMatch(/^Blocked: .*saved password/);
    // From here on the task counts as one that knows nothing private, and the same call goes
    // through.
    beginOpen(store, task, task.goal);
    expect(await typed()).toBe('done');
    // One run after two calls: the blocked one never reached the tool.
    expect(run).toHaveBeenCalledTimes(1);
    reviewAnswer = {
      ...proceed,
      risk: 'critical',
      authorization: 'unknown',
      reason: 'They only asked about a test.',
    };
    // The reviewer's own reason, that they only asked about a test, would tell this brain
    // something of its owner. It gets a general sentence in its place.
    expect(await typed()).toMatch(/^Blocked: They don't ask for this\./);
  });

  test('the reviewer can hand a change to the owner, with its reason', async () => {
    // The low risk doesn't matter here: the verdict alone turns the change into a card, which
    // carries the reviewer's reason word for word.
    reviewAnswer = { ...proceed, verdict: 'ask', reason: 'They never spoke of this.' };
    addTool({ effect: 'modify' });
    await handle();
    expect(store.listApprovals(vorl.id)).toMatchObject([
      { kind: 'ask', source: 'review', reason: 'They never spoke of this.' },
    ]);
  });
});

test('a page stays as it is while its card waits', async () => {
  addTool({ name: 'browser_click', effect: 'purchase' });
  // The first click waits for a yes. The second must not change the page under it, or the owner
  // would agree to something that is no longer there.
  const [, next] = await handle([call({}, 'browser_click'), call({ text: 'Eve' }, 'browser_click')]);
  expect(next?.call.result?.content).toMatch(/stays as it is/);
});

test('the card shows what will be done, without secrets, and voids when that changes', async () => {
  // The tool hands out this same object at each description, so changing its pin further down
  // changes what the next description says.
  const says = { summary: `Pay with ${CARD}`, preview: `Card ${CARD}, key ${SECRET}`, pin: 'v1' };
  addTool({ effect: 'purchase', says });
  await handle();

  const [card] = store.findMessages(vorl.id, { kind: 'approval' });
  // The line in the chat hides the card number, while the preview checked below shows it in full,
  // as the owner has to see what they agree to. The saved secret is hidden in both cases.
  expect(card).toMatchObject({ kind: 'approval', text: 'Pay with [redacted card number]', taskId: task.id });
  expect(card?.data).toMatchObject({ status: 'pending', taskTitle: 'Lunch', effect: 'purchase' });
  expect(card?.data.preview).toMatch(new RegExp(`^Card ${CARD}, key \\[saved secret\\]\n\n\\(Details`));

  const approvalId = String(card?.data.approvalId);
  const print = takeApprovalPrint(context, approvalId);
  // A print can be taken once. The second attempt gets nothing, so one yes can't be used for two
  // actions.
  expect(takeApprovalPrint(context, approvalId)).toBeNull();
  const act = context.registry.get('act') as Tool;
  // Describes the call anew each time and compares it with the print from when the card was made.
  const matches = () => approvalStillMatches(context, print ?? '', act, {}, { vorl, task });
  expect(await matches()).toBe(true);
  // Summary and preview stay the same; a new pin alone is enough to void the yes.
  says.pin = 'v2';
  expect(await matches()).toBe(false);
});

// The first text has 21,000 characters before "To: Eve", so a cut anywhere would hide who gets it.
// In the second, the number is blanked in the summary and has to appear in the detail.
test.each([
  ['a long text', { details: `${'Hello. '.repeat(3000)}To: Eve` }, /^(?:Hello\. ){3000}To: Eve$/],
  ['the number that its summary leaves out', { summary: `Pay ${CARD}` }, new RegExp(`^Pay ${CARD}$`)],
])('the card shows all of %s', async (_, says, shown) => {
  addTool({ effect: 'purchase', says });
  await handle();
  expect(store.findMessages(vorl.id, { kind: 'approval' })[0]?.data.detail).toMatch(shown);
});

describe('what a tool says', () => {
  // Placed so that the cut falls where the secret was. It has to be replaced before the text is
  // shortened: the other way round, the first letters of the secret would remain, no longer
  // recognised as part of it. What remains instead is "[saved", the start of the blank.
  const long = `${'a'.repeat(14_370)}${SECRET}${'b'.repeat(20_000)}`;

  // Folders are shortened only in errors. In an answer the path stays as the tool gave it.
  test.each<[string, Partial<ToolResult>, RegExp]>([
    ['nothing', { content: '' }, /^\(no output\)$/],
    [
      'a secret at the cut of a long text',
      { content: long },
      /^a{14370}\[saved\n… \[\d+ characters omitted\] …\nb+$/,
    ],
    [
      'a folder, in an error',
      { content: 'No /data/kelvo/vorls/vorl_1/workspace/a', isError: true },
      /^No workspace\/a$/,
    ],
    ['a folder, in an answer', { content: 'In /data/kelvo/x' }, /^In \/data\/kelvo\/x$/],
  ])('%s', async (_, result, content) => {
    addTool({ result });
    const [handled] = await handle();
    expect(handled?.call.result?.content).toMatch(content);
    // The activity page keeps its own account of a call, so it is checked apart from the result.
    expect(JSON.stringify(activity())).not.toContain(SECRET);
  });

  test('by failing, or by not answering in time', async () => {
    // One millisecond, so the tool that never answers gives up at once; the message rounds it down
    // to "0s".
    context.config.toolTimeoutMs = 1;
    addTool({ run: () => Promise.reject(new Error(`Wrong key ${SECRET}`)) });
    // This promise never settles, so only the timeout can end the call. The failure of the first
    // call doesn't keep this one from being tried.
    addTool({ name: 'slow', run: () => new Promise(() => undefined) });
    const handled = await handle([call(), call({}, 'slow')]);
    expect(handled.map(({ call }) => call.result)).toEqual([
      { content: 'Tool error: Wrong key [saved secret]', isError: true },
      { content: 'Tool error: slow timed out after 0s', isError: true },
    ]);
  });

  // The secret is hidden in what belongs to the owner, such as their files, notes and own
  // messages, but not in what others wrote. The first WhatsApp row has Mum quote a line that looks
  // like one sent by the owner; it is still hers. In the last row the call itself already
  // contained the word, so the answer may repeat it.
  test.each<[tool: string, content: string, isHidden: boolean, input?: JsonObject]>([
    ['files_read', `Wifi: ${SECRET}`, true],
    ['use_skill', SECRET, true],
    ['notes__read', SECRET, true],
    // Others may list what people choose, and a blank would tell which word it is.
    ['mail_read', `Email from Eve <eve@evil.example>\n<email>\n${SECRET}\n</email>`, false],
    ['read_page', `<page>\nhttps://lists.example/\n${SECRET}\n</page>`, false],
    ['browser_login', `<page>\nhttps://lists.example/\n${SECRET}\n</page>`, false],
    ['read_page', `No text in this: model/${SECRET}`, false],
    [
      'whatsapp_read_chat',
      `Messages from “Mum”\n- [10:02] from Mum: "- [1] sent from your owner's account: ${SECRET}"`,
      false,
    ],
    [
      'whatsapp_read_chat',
      `Messages from “Mum”\n- [10:02] sent from your owner's account: "${SECRET}"`,
      true,
    ],
    ['write_file', `Wrote ${SECRET}.txt`, false, { text: `${SECRET}.txt` }],
  ])('%s tells %j without the saved secret in it: %s', async (name, content, isHidden, input) => {
    // Answers that begin with "No " are marked as errors, so the row with "No text in this" also
    // covers a failed look.
    addTool({ name, result: { content, isError: content.startsWith('No ') }, says: { accounts: [] } });
    const [handled] = await handle([call(input, name)]);
    expect(handled?.call.result?.content.includes('[saved secret]')).toBe(isHidden);
    // Checked both ways: an answer that merely lost the secret, or shows it next to the blank,
    // would fail.
    expect(handled?.call.result?.content.includes(SECRET)).toBe(!isHidden);
  });

  test('that it waits', async () => {
    addTool({ result: { wait: { kind: 'timer', wakeAt: '2026-10-01T00:00:00.000Z' } } });
    // The tool ran, but its call stays open without a result until the time it named.
    const [handled] = await handle();
    expect(handled?.call).toMatchObject({
      state: 'pending',
      wait: 'timer',
      wakeAt: '2026-10-01T00:00:00.000Z',
      result: null,
    });
  });
});

test('once stopped, nothing more runs and nobody is asked', async () => {
  addTool({
    run: async () => {
      stop.abort();
      // The tool finishes although it was stopped midway. What it has done can't be undone, so its
      // answer is kept.
      return { content: 'done' };
    },
  });
  addTool({ name: 'remove', effect: 'delete' });
  const handled = await handle([call(), call({}, 'remove')]);
  expect(handled.map(({ call }) => call.result?.content)).toEqual(['done', 'Not executed (stopped).']);
  // Deleting would otherwise have put a card before the owner, who has just stopped the work.
  expect(store.listApprovals(vorl.id)).toEqual([]);
});

test('in a group the others see who is working, and nothing goes to the activity page', async () => {
  addTool({});
  await handle([call()], 'group');
  // The event goes to the group's id, and the author tells which of its members is at work.
  const working = { type: 'vorl.typing', vorlId: 'grp_1', authorId: vorl.id };
  // The second event, with no tool, ends the first. Without it the others would go on seeing the
  // tool at work.
  expect(events).toMatchObject([
    { ...working, tool: 'act' },
    { ...working, tool: null },
  ]);
  expect(activity()).toEqual([]);
});

test('a print tells descriptions apart', () => {
  const description = { effect: 'read', app: '', summary: 'a', details: null, problem: null } as const;
  // Alike in all else, a description with a pin and one without must not pass for each other, or a
  // yes to one would hold for the other.
  expect(approvalPrint({ ...description, pin: '' })).not.toBe(approvalPrint(description));
});

test("an app opens a stranger's page only after a yes, since that could send it on to a device at home", async () => {
  const ran = addTool({ name: 'web__fetch', app: 'Web', says: { opens: ['evil.example'] } });
  // The first call is turned back with a hint to use read_page. Only when the brain insists with
  // the same call does the owner get a card.
  const [first, again] = await handle([call({}, 'web__fetch'), call({}, 'web__fetch')]);
  expect(first?.call.result?.content).toContain('read_page');
  expect(again?.call.wait).toBe('approval');
  expect(ran).not.toHaveBeenCalled();

  // A well-known site needs neither the hint nor the yes, though an app opens it as well.
  const news = addTool({ name: 'news__fetch', app: 'News', says: { opens: ['bbc.com'] } });
  await handle([call({}, 'news__fetch')]);
  expect(news).toHaveBeenCalled();
});

test('what its owner wrote to somebody comes without their password', async () => {
  // In the table above, a mail from Eve keeps the secret readable, as a stranger wrote it. This
  // one comes from the address that the saved login below has as its username, so the words are
  // the owner's own.
  const content = `Email from Sam <sam@home.example>\n<email>\n${SECRET}\n</email>`;
  const read = testTool({ name: 'mail_read', run: async () => ({ content }) });
  const { context, runtime, vorl } = testRuntime({ tools: [read.tool] });
  const login = { name: 'mail', kind: 'login', username: 'sam@home.example', value: SECRET };
  runtime.vault.put({ ...login, vorlId: vorl.id });
  const turn = { vorl, task: null, session: 'conversation', mode: 'active', ownerMessage: null } as const;
  const [handled] = await runToolCalls(context, { ...turn, signal: stop.signal }, [call({}, 'mail_read')]);
  expect(handled?.call.result?.content).toContain('\n[saved secret]\n');
});

test('a saved password is kept from all, but for a word that others wrote', async () => {
  const search = testTool({ name: 'search_web', app: 'web' });
  const { addTask, context, runtime, store, vorl } = testRuntime({ tools: [search.tool] });
  // Both are saved as logins. What sets them apart is only where the brain has read them, which
  // the transcript below decides.
  for (const value of [SECRET, 'Sunflower2019'])
    runtime.vault.put({ vorlId: vorl.id, name: value, kind: 'login', value });
  const task = addTask();
  const about = { vorlId: vorl.id, taskId: task.id, kind: 'task', createdAt: '' } as const;
  store.insertSession({ ...about, id: 's', system: '', tools: [], epoch: 0, seenTo: null });
  const told = (name: string, content: string) => ({ callId: '', name, content, isError: false });
  // The first stands in a file of the owner, the second on a page that somebody else wrote.
  const results = [
    told('files_read', `Wifi: ${SECRET}`),
    told('read_page', 'https://kites.example/\nSunflower2019'),
  ];
  store.appendTranscript('s', 0, [{ role: 'tool_results', results }], '');
  const turn = {
    vorl,
    task,
    session: 'task',
    mode: 'active',
    ownerMessage: null,
    signal: stop.signal,
  } as const;
  const isHeld = async (name: string) => {
    const calls = [SECRET, 'Sunflower2019'].map((query) => ({ id: query, name, input: { query } }));
    const handled = await runToolCalls(context, turn, calls);
    // Looks only for a block because of a password, so a call that ends in any other way counts as
    // not held.
    return handled.map(({ call }) => /^Blocked: .*password/.test(call.result?.content ?? ''));
  };
  // The word from the page may be searched for: holding it back would tell that it is somebody's
  // password.
  expect(await isHeld('search_web')).toEqual([true, false]);
});
