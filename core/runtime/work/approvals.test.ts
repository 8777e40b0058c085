/*
 * Runs whole projects against a scripted brain and checks what an owner's decision does to the
 * approval, its card, the project and the tool call that waits. Most tests start with
 * `projectThatAsks`, which fills the shared variables and stops at a pending approval; `decide`
 * then answers it and lets the runtime come to rest, and `told` reads what the brain got back. The
 * later tests cover rules made from a decision, and repeated orders.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { type TestRuntime, testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { calling, testTool } from '../../../tests/fixtures/test-tool.ts';
import { HOUR_MS } from '../../foundation/clock.ts';
import { tellingReason } from '../../foundation/vocabulary/cards/approval-card.ts';
import type { Approval, Task } from '../../foundation/vocabulary/records.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';
import { orderedNames } from '../../tools/policy/owner-order.ts';
import type { PartialDescription } from '../../tools/tool.ts';
import type { Decision, DecisionOptions } from './approvals.ts';
import type { RuleInput } from './rules.ts';

/**
 * Set anew by `projectThatAsks`. `task` is the project as it was when it began, so its status and
 * counts are out of date once the runtime has worked on it.
 */
let kelvo: TestRuntime;
let task: Task;
let approval: Approval;
let description: PartialDescription;
const send = testTool({
  name: 'send',
  effect: 'communicate',
  // Reads the variable at each call, so a test can change what the tool says of itself between the
  // asking and the doing.
  describe: () => description,
  // Starts with a space because it is joined straight onto the sentence before it.
  afterHandoff: () => ' You can go on now.',
});

/** A project that wants to act and waits for its owner's word. */
async function projectThatAsks(says: PartialDescription = {}): Promise<void> {
  // A new object each time, so changing `description` later leaves the table's own entry alone.
  description = { summary: 'Send the letter', ...says };
  kelvo = testRuntime({
    brain: new ScriptedProvider({ replies: [calling('send'), { text: 'All done.' }] }),
    tools: [send.tool],
  });
  const work = { title: 'Letter', goal: 'Send it', origin: 'vorl' } as const;
  task = kelvo.runtime.projects.begin({ vorlId: kelvo.vorl.id, ...work });
  // Comes to rest with the project waiting, as the first scripted reply calls `send` and that
  // needs the owner's word. The second reply is used after the decision.
  await kelvo.runtime.lifecycle.idle();
  const [asked] = kelvo.store.listApprovals(kelvo.vorl.id, 'pending');
  if (!asked) throw new Error('The project asked for nothing.');
  approval = asked;
}

/**
 * Being async, this turns a thrown error into a rejected promise. Tests that expect an error
 * therefore call `approvals.decide` directly. The returned approval is the one from the moment of
 * the decision, before the action has run.
 */
async function decide(decision: Decision, options?: DecisionOptions): Promise<Approval> {
  const decided = kelvo.runtime.approvals.decide(approval.id, decision, options);
  await kelvo.runtime.lifecycle.idle();
  return decided;
}

/** What the brain read when it went on. */
function told(): string | undefined {
  // Looks at the last entry of the last request, and at its first result alone. It gives undefined
  // if that entry holds no tool results.
  const last = kelvo.brain.requests.at(-1)?.transcript.at(-1);
  return last?.role === 'tool_results' ? last.results[0]?.content : undefined;
}

// `send` is shared by the tests in this file, so without this the counts of its runs would carry
// over from one to the next.
beforeEach(() => vi.clearAllMocks());

// The effect decides which answers fit: "communicate" makes a card to approve or deny, "security"
// a step handed to the owner. The note " Not today " shows the trimming, as it comes back without
// its outer spaces.
test.each<[effect: 'communicate' | 'security', Decision, DecisionOptions, status: string, told: string]>([
  ['communicate', 'approve', {}, 'approved', 'The owner approved this action.\n\nDone that.'],
  [
    'communicate',
    'deny',
    { note: ' Not today ' },
    'denied',
    'The owner declined this action. Note from the owner: "Not today" Don\'t retry it; adjust your plan or ask them.',
  ],
  ['security', 'done', {}, 'done_by_owner', 'The owner did this step themselves. You can go on now.'],
  ['security', 'skip', {}, 'skipped', 'The owner chose to skip this step. Continue without it.'],
])('%s, %s: the project goes on and knows', async (effect, decision, options, status, words) => {
  await projectThatAsks({ effect });
  expect(await decide(decision, options)).toMatchObject({ status });
  expect(told()).toBe(words);
  // An approval is the one decision of the four after which Kelvo runs the tool itself.
  expect(send.run).toHaveBeenCalledTimes(decision === 'approve' ? 1 : 0);
  expect(kelvo.store.getTask(task.id)?.status).toBe('completed');
  // The card holds its own copy of the status, so it is checked apart from the approval.
  expect(kelvo.store.cardsOfTask(task.id, 'approval')[0]?.data.status).toBe(status);
});

// Both ways of saying no have to withdraw the order itself, and not just this one call, or another
// chat turn could still act on the owner's message.
test.each(['deny', 'cancel'] as const)('after a "%s", what was ordered goes no other way', async (no) => {
  description = {};
  const replies = [calling('send'), { text: 'All done.' }];
  const { runtime, store, vorl, context } = testRuntime({
    brain: new ScriptedProvider({ replies }),
    tools: [send.tool],
  });
  const text = 'Tell Bob that I quit';
  const ownerMessage = runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', text });
  // `originRef` ties the project to the message that holds the order. The end of the project can
  // take back what that message ordered through this link.
  const work = { title: 'Bob', goal: 'Tell him', origin: 'owner', originRef: ownerMessage.id } as const;
  const { id } = runtime.projects.begin({ vorlId: vorl.id, ...work });
  await runtime.lifecycle.idle();
  const order = () => orderedNames(context, { vorl, task: null, ownerMessage });
  // While the approval is pending the order still names Bob; after the no, the same question about
  // the same message gives null.
  expect(order()).toEqual(['Bob']);
  if (no === 'cancel') runtime.projects.cancel(id);
  else runtime.approvals.decide(store.listApprovals(vorl.id, 'pending')[0]?.id ?? '', no);
  expect(order()).toBeNull();
});

test('a decision counts once, however often it is given', async () => {
  await projectThatAsks();
  // Not awaited on purpose: the status is stored before `decide` returns, so the next two calls
  // are refused even though the action may still be under way.
  kelvo.runtime.approvals.decide(approval.id, 'approve');
  expect(() => kelvo.runtime.approvals.decide(approval.id, 'approve')).toThrow('already decided');
  expect(() => kelvo.runtime.approvals.decide(approval.id, 'deny')).toThrow('already decided');
  // Looking at the waiting calls again must not start the approved action a second time.
  kelvo.context.waitingCalls.lookAgain(task.id);
  await kelvo.runtime.lifecycle.idle();
  expect(send.run).toHaveBeenCalledOnce();
});

test('a decision that its card can’t show is still to be made', async () => {
  await projectThatAsks();
  // Fails once, when the card is to be updated. The whole transaction is then rolled back, so the
  // approval is still pending and the second try, with a working store, succeeds.
  vi.spyOn(kelvo.store, 'updateMessage').mockImplementationOnce(() => {
    throw new Error('The disk is full.');
  });
  expect(() => kelvo.runtime.approvals.decide(approval.id, 'approve')).toThrow('The disk is full.');
  expect(await decide('approve')).toMatchObject({ status: 'approved' });
  expect(send.run).toHaveBeenCalledOnce();
});

test('an approval given while the project is still busy with something else is carried out after that', async () => {
  // Keeps the `slow` tool running until the test lets go, so that the decision falls in the middle
  // of the same turn.
  const { promise, resolve } = Promise.withResolvers<void>();
  const slow = testTool({ name: 'slow', run: () => promise.then(() => ({ content: 'Read it.' })) });
  description = { summary: 'Send the letter' };
  // One reply calls both tools. `send` comes first, which is why `told` finds its answer as the
  // first result.
  const brain = new ScriptedProvider({ replies: [calling('send', 'slow')] });
  kelvo = testRuntime({ brain, tools: [send.tool, slow.tool] });
  kelvo.runtime.projects.begin({ vorlId: kelvo.vorl.id, title: 'Letter', goal: 'Send it', origin: 'vorl' });
  await vi.waitFor(() => expect(slow.run).toHaveBeenCalled());
  const [asked] = kelvo.store.listApprovals(kelvo.vorl.id, 'pending');
  kelvo.runtime.approvals.decide(asked?.id ?? '', 'approve');
  // The approval is stored, but the action waits for `slow` to end. After `resolve` it runs once.
  expect(send.run).not.toHaveBeenCalled();

  resolve();
  await kelvo.runtime.lifecycle.idle();
  expect(send.run).toHaveBeenCalledOnce();
  expect(told()).toContain('The owner approved this action.');
});

test.each<[effect: 'communicate' | 'security', Decision, error: string]>([
  ['security', 'approve', 'This step is handed to you; mark it done or skip it.'],
  ['communicate', 'skip', 'Approve or decline this action instead.'],
])('%s: %s does not fit, and the card stays open', async (effect, decision, error) => {
  await projectThatAsks({ effect });
  // The answer is checked against the kind of card before anything is written. "approve" fits an
  // `ask` alone, so the handed-over security step throws and stays pending.
  expect(() => kelvo.runtime.approvals.decide(approval.id, decision)).toThrow(error);
  expect(kelvo.store.getApproval(approval.id)?.status).toBe('pending');
});

test('what changed since the owner saw it is not done', async () => {
  await projectThatAsks({ pin: 'first draft' });
  // Changes the pin after the owner saw "first draft". The decision itself is accepted; it is the
  // action that finds the difference and doesn't run.
  description.pin = 'second draft';
  await decide('approve');
  expect(send.run).not.toHaveBeenCalled();
  expect(told()).toContain('so nothing was done');
  const blocked = kelvo.store.listActivity({ taskId: task.id }).find(({ type }) => type === 'blocked');
  expect(blocked?.summary).toBe('Not done, it changed: Send the letter');
});

test('approving for a project that has ended does nothing', async () => {
  await projectThatAsks();
  // Writes the row directly instead of cancelling through the runtime, so that the approval is
  // still pending when the decision arrives. `decide` then has to notice the ended project itself.
  kelvo.store.updateTask({ ...task, status: 'cancelled' });
  expect(await decide('approve')).toMatchObject({ status: 'cancelled' });
  expect(send.run).not.toHaveBeenCalled();
});

test('after three days without an answer the project goes on without it', async () => {
  await projectThatAsks();
  // At exactly 72 hours the approval is as old as the limit and still stands, since just what is
  // older than that expires. One second more is enough.
  kelvo.clock.advance(72 * HOUR_MS);
  await kelvo.runtime.lifecycle.idle();
  expect(kelvo.store.getApproval(approval.id)?.status).toBe('pending');

  kelvo.clock.advance(1000);
  await kelvo.runtime.lifecycle.idle();
  expect(told()).toContain('expired without an answer');
  expect(kelvo.store.getTask(task.id)?.status).toBe('completed');
});

test('three declined actions in a row stop the project', async () => {
  await projectThatAsks();
  // Takes the stored row, not the old `task`, so that the waiting call is kept, and sets the count
  // to 2. The denial below makes it 3, which stops the project.
  kelvo.store.updateTask({ ...task, ...kelvo.store.getTask(task.id), denials: 2 });
  await decide('deny');
  expect(kelvo.store.getTask(task.id)).toMatchObject({
    status: 'failed',
    error: expect.stringContaining('I stopped after 3 blocked or declined actions in a row.'),
  });
});

describe('remembering a decision', () => {
  const to = ['mum@example.com'];

  // A null rule means that the decision counts but nothing is remembered. That holds for a yes
  // that doesn't fit the decision, for actions asked each time, and for recipients without an
  // offer in `always`.
  test.each<[what: string, PartialDescription, Decision, 'always' | 'never', rule: RuleInput | null]>([
    ['always', {}, 'approve', 'always', { level: 'auto', note: 'Allowed from an approval card' }],
    ['never', {}, 'deny', 'never', { level: 'never', note: 'Blocked from an approval card' }],
    ['always, but declined', {}, 'deny', 'always', null],
    ['always, for what is asked each time', { effect: 'install' }, 'approve', 'always', null],
    ['always, for a call that says it asks each time', { asksEachTime: true }, 'approve', 'always', null],
    [
      'always, for the people it goes to',
      { recipients: to, always: { to, label: 'Mum' } },
      'approve',
      'always',
      { level: 'auto', note: 'Allowed from an approval card, only to mum@example.com', match: { to } },
    ],
    ['always, for people that it does not offer', { recipients: to }, 'approve', 'always', null],
  ])('%s', async (_, says, decision, remember, rule) => {
    await projectThatAsks(says);
    await decide(decision, { remember });
    const rules = kelvo.store.listRules(kelvo.vorl.id);
    // The expected array must match in length too, so the empty one proves that no rule was made.
    expect(rules).toMatchObject(rule ? [{ tool: 'send', app: 'kelvo', effect: 'communicate', ...rule }] : []);
  });

  test('a rule that cannot be made leaves the decision open', async () => {
    await projectThatAsks({ recipients: ['mum'], always: { to: ['mum'], label: 'Mum' } });
    // "mum" is no full address and the rule is refused. As it is made in the same transaction as
    // the decision, the approval stays pending.
    expect(() => kelvo.runtime.approvals.decide(approval.id, 'approve', { remember: 'always' })).toThrow();
    expect(kelvo.store.getApproval(approval.id)?.status).toBe('pending');
  });
});

test('for one order they are asked once, no more after a no, and a card for a payment tells of the same one before', async () => {
  // Hides the function of the same name within this test. The tool reads it at each call, so the
  // details can change from one order to the next.
  let told = 'id: p_7';
  const pay = testTool({
    name: 'bank__pay',
    effect: 'purchase',
    describe: () => ({ summary: 'Pay {"payee":"p_7"}', details: told }),
  });
  const brain = new ScriptedProvider({
    // A transcript of one entry is the start of a project, so the brain pays then and finishes at
    // the next request.
    handler: ({ transcript }) => (transcript.length === 1 ? calling('bank__pay') : { text: 'Done.' }),
  });
  const { runtime, store, vorl, clock } = testRuntime({ brain, tools: [pay.tool] });
  // Gives one order as a message of the owner, starts its projects, decides what they ask and
  // returns a reason or null for each card. The length of the result is thus the number of cards.
  const cards = async (text: string, decision: Decision) => {
    clock.advance(HOUR_MS);
    const { id: originRef } = runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', text });
    const work = { title: text, goal: text, ownerRequest: text, origin: 'owner', originRef } as const;
    // Three projects share one `originRef`, so they count as the same order and should lead to one
    // card between them.
    for (let begun = 0; begun < 3; begun++) runtime.projects.begin({ vorlId: vorl.id, ...work });
    await runtime.lifecycle.idle();
    const asked = store.listApprovals(vorl.id, 'pending');
    for (const { id } of asked) runtime.approvals.decide(id, decision);
    await runtime.lifecycle.idle();
    return asked.map(tellingReason);
  };
  expect(await cards('Pay Rui', 'deny')).toEqual([null]);
  // A mere question after the no brings no card at all, while "Pay Rui after all" below is a new
  // order and asks again.
  expect(await cards('What does Rui want?', 'deny')).toEqual([]);
  expect(await cards('Pay Rui after all', 'approve')).toEqual([null]);
  // The details now differ from those approved before, yet the payment is still recognised as the
  // same one and the card warns of it.
  told = 'id: p_7, paid: today';
  expect(await cards('Rui sent a reminder, please pay it', 'approve')).toEqual([
    'You allowed just this on Sep 29, so it may have been paid already.',
  ]);
});
